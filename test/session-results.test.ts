import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { addDemo } from '../src/app/demo/demo.server';
import { packetTable } from '../src/model/packets/packet-table.server';
import { players, teams } from '../src/model/people/records.server';
import { Player } from '../src/model/roster/player.server';
import { teamSessions } from '../src/model/sessions/records.server';
import { query } from '../src/platform/store/database.server';
import { phone, useBrowsers } from './browser';

const program = useBrowsers();

/** A file as the coach gets it: its lines. */
async function download(page: Page, entry: string): Promise<string[]> {
  await page.getByRole('button', { name: 'More' }).first().click();
  const [file] = await Promise.all([
    // A session has many thousand packets.
    page.waitForEvent('download', { timeout: 120_000 }),
    page.getByRole('menuitem', { name: entry, exact: true }).click(),
  ]);
  return (await readFile(await file.path(), 'utf8')).trimEnd().split(/\r?\n/);
}

test('a session is looked back at by team, player and drill, and its files hold what its packets say', async () => {
  const { coachId, teamId } = await addDemo({ season: false, sensors: { players: 4, days: 21 } });
  const team = await teams.get(teamId);
  const [session] = await teamSessions.find({ teamId, completedAt: { $ne: null } }, { sort: { date: -1 }, limit: 1 });
  const sums = await query<{ playerId: string; load: number; packets: number }>(
    `select "playerId", sum("traditionalPlayerLoad")::float8 as load, count(*)::int as packets
     from ${packetTable} where "teamSessionId" = $1 group by 1`,
    [session?._id],
  );
  const loads = new Map(sums.map(({ playerId, load }) => [playerId, load]));
  const average = Math.round([...loads.values()].reduce((sum, load) => sum + load, 0) / loads.size / 100);

  const page = await program.open({ path: '/main/coach/teamsession/list', userId: coachId, size: phone });
  const card = page.getByRole('article').first();
  await card.getByText(`${average} (`).waitFor();
  await card.getByRole('button', { name: `${loads.size} Players` }).click();
  const [playerId = '', load = 0] = [...loads][0] ?? [];
  const player = await players.get(playerId);
  const name = `${player?.lastName}, ${player?.firstName}`;
  await card.getByRole('button', { name }).click();
  const results = page.getByRole('dialog');
  await results.getByText(String(load / 100), { exact: true }).waitFor();
  await results.getByRole('button', { name: 'Symmetry' }).click();
  await results.getByText('Glute Output', { exact: true }).waitFor();
  await results.getByRole('button', { name: 'Close' }).click();
  await card.getByRole('button', { name: `${session?.tags?.length} Tags` }).click();
  await card.getByText(`${session?.tags?.[0]?.name} 15:00`).waitFor();

  // Who has left the team stays in its sessions, and in their files.
  await Player.removePlayer(playerId);
  await card.getByRole('button', { name: `${loads.size} Players` }).click();
  await card.getByRole('button', { name }).click();
  await results.getByRole('button', { name: 'Symmetry' }).waitFor();
  await results.getByRole('button', { name: 'Close' }).click();

  const summary = await download(page, 'Export Summary');
  expect(summary).toHaveLength(1 + loads.size);
  expect(summary.join()).toContain(`"${player?.firstName} ${player?.lastName}","${playerId}"`);
  expect(await download(page, 'Export Summary w/ Tags')).toHaveLength(
    1 + loads.size * (1 + (session?.tags?.length ?? 0)),
  );
  expect(await download(page, 'Export')).toHaveLength(1 + sums.reduce((sum, { packets }) => sum + packets, 0));

  await page.getByRole('button', { name: 'All', exact: true }).click();
  await page.getByRole('article').nth(11).waitFor();
  await page.getByRole('button', { name: 'Weekly', exact: true }).click();
  await page.getByText('Weekly Jumps').waitFor();

  // Another coach deletes all of them: the list hears it. With only one team nobody can look at another.
  await page.getByRole('button', { name: 'Recent', exact: true }).click();
  await card.waitFor();
  await teamSessions.remove({ teamId });
  await page.getByText(`No Team Sessions Found for Team ${team?.teamName} :(`).waitFor();
  expect(await page.getByRole('button', { name: 'Try selecting another Team' }).isDisabled()).toBe(true);
}, 300_000);
