import { type LayoutPlace, readLayout, writeLayout } from '../saved-layout';

/** Where a block stands among those of its pane, and whether it's shown. */
export interface PaneContentRecord {
  id: string;
  title: string;
  visible: boolean;
  order: number;
}

type Entries = readonly PaneContentRecord[];

export const inOrder = <Entry extends { order: number }>(entries: readonly Entry[]): Entry[] =>
  entries.toSorted((a, b) => a.order - b.order);

/** Changes places with its neighbour. At the end of the list it stays. */
export function changeContentOrder(settings: Entries, index: number, by: -1 | 1): Entries {
  const [moved, other] = [settings[index], settings[index + by]];
  if (!moved || !other || index + by < 0) return settings;
  return settings
    .with(index, other)
    .with(index + by, moved)
    .map((entry, order) => ({ ...entry, order }));
}

export const changeContentVisibility = (settings: Entries, id: string, visible: boolean): Entries =>
  settings.map((entry) => (entry.id === id ? { ...entry, visible } : entry));

/** What was changed in the settings counts from now on. */
export function copySettingsToContent(content: Entries, settings: Entries): Entries {
  const changed = new Map(settings.map((entry) => [entry.id, entry]));
  return content.map((entry) => {
    const { visible, order } = changed.get(entry.id) ?? entry;
    return { ...entry, visible, order };
  });
}

/** The blocks as this coach has left them for this team, or `undefined`. What can't be read counts as nothing. */
export function loadSettingsFromLocalStorage(place: LayoutPlace): Entries | undefined {
  try {
    const layout = readLayout(place);
    if (!layout) return undefined;
    if (!hasKeys(layout, ['settings', 'userId', 'teamId'])) throw new Error('bad save state composition');
    return validSettings(layout.settings);
  } catch (error) {
    console.warn(`The layout of ${place.saveId} can't be used:`, error);
    return undefined;
  }
}

export const saveSettingsToLocalStorage = (settings: Entries, place: LayoutPlace): void =>
  writeLayout(place, { settings });

function validSettings(settings: unknown): Entries | undefined {
  if (!Array.isArray(settings)) throw new Error('is not an array');
  if (!settings.every(isEntry)) throw new Error('fields have the wrong type');
  return settings.length > 0 ? settings : undefined;
}

function isEntry(entry: unknown): entry is PaneContentRecord {
  if (!hasKeys(entry, ['id', 'title', 'visible', 'order'])) throw new Error('bad save state');
  const { id, title, visible, order } = entry;
  return (
    typeof id === 'string' && typeof title === 'string' && typeof visible === 'boolean' && typeof order === 'number'
  );
}

/** These, and no others. */
const hasKeys = <Key extends string>(value: unknown, keys: readonly Key[]): value is Record<Key, unknown> =>
  typeof value === 'object' &&
  value !== null &&
  Object.keys(value).length === keys.length &&
  keys.every((key) => key in value);
