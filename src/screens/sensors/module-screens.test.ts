/*
 * Renders the module screens to plain markup, with the methods of the module reader replaced by
 * fixed answers. Effects do not run in such a render, so no navigation takes place.
 */
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { afterEach, expect, test, vi } from 'vitest';
import { brovikModule } from '../../model/readers/module-reader.client';
import { DeviceData, DeviceList } from './module-screens';

afterEach(() => vi.restoreAllMocks());

const module = { _id: '1', name: 'Top', address: 'aa:bb' };

test('a module’s readings are shown as signed numbers, and fill the table column by column', () => {
  vi.spyOn(brovikModule, 'getDevice').mockReturnValue(module);
  // Read as signed 16-bit numbers, 40000 becomes 40000 - 65536 = -25536, 65535 becomes -1 and
  // 32768 becomes -32768, while 32767 stays.
  vi.spyOn(brovikModule, 'sensorDataA').mockReturnValue([40_000, 2, 65_535, 32_768, 32_767]);
  const shown = renderToStaticMarkup(createElement(DeviceData));
  expect(shown).toContain('- Connected to aa:bb');
  expect(shown).toContain('Data: 40000');
  const cells = [...shown.matchAll(/<td>(.*?)<\/td>/g)].map(([, cell]) => cell);
  // The cells are matched row by row, so the first three readings stand at places 1, 4 and 7. The
  // last nine belong to the second table, which has no readings here.
  expect(cells).toEqual(['-25536', '-32768', '', '2', '32767', '', '-1', '', '', ...Array(9).fill('')]);
});

test('modules in range are listed by name and address', () => {
  vi.spyOn(brovikModule, 'listAvailableModules').mockReturnValue(() => [module]);
  expect(renderToStaticMarkup(createElement(DeviceList))).toContain('Top (aa:bb)');
});
