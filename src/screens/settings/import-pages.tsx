/*
 * Takes a chosen file, turns its bytes into text and passes that text to the server as players or
 * as a session. ImportPage holds the steps that both imports share: finding the file, reading it,
 * decoding it with textOf and awaiting the send function. ImportPlayers and ImportSessions supply
 * that function and the instructions around the file field. Players end in a note with counts and
 * a step back, a session in its editor.
 */
import Button from '@mui/material/Button';
import { type ReactNode, useRef } from 'react';
import { withTeam } from '../../frame/for-team';
import { Navigation, router, unlessLeft } from '../../frame/navigation';
import { Player } from '../../model/roster/player.client';
import { pathOf, ROUTES } from '../../model/routes';
import { TeamSession } from '../../model/sessions/team-session.client';
import { serverOrigin } from '../../platform/phone-shell';
import { BusyForm } from '../../ui/busy-form';
import { save } from '../../ui/kit/saving';
import { notify } from '../../ui/notice';
import './import-pages.css';

/** Pages that fill a team from a spreadsheet. The file is only read here; the server makes records of it. */

const template = '/Brovik_Import_Players.csv';

interface ImportInputs {
  /**
   * A function, because ImportPage owns the ref to the file field while the caller decides where
   * in its text the field stands. The caller must render what it gets: otherwise the ref stays
   * null and each submit asks for a file.
   */
  children: (file: ReactNode) => ReactNode;
  button: string;
  send: (contents: string) => Promise<unknown>;
}

function ImportPage({ children, button, send }: ImportInputs) {
  const input = useRef<HTMLInputElement>(null);
  const submit = async () => {
    const [file] = input.current?.files ?? [];
    if (!file) return notify('Please choose a file first.');
    // Browsers read no file that has changed since it was chosen, such as one that was mended in the spreadsheet.
    const bytes = await file.arrayBuffer().catch((error) => console.error(error));
    // A failed read leaves undefined here, as the catch handler only logs. An empty file still
    // gives a buffer, which is truthy, so it goes on to the server as empty text.
    if (!bytes) return notify('The file could not be read. Please choose it again.');
    await send(textOf(bytes));
  };
  return (
    <BusyForm className="import-page card" onSubmit={submit}>
      {children(
        <input ref={input} id="playerCSVFile" type="file" accept=".csv,text/csv,text/plain" aria-label="File" />,
      )}
      <Button type="submit" variant="contained">
        {button}
      </Button>
    </BusyForm>
  );
}

/** Spreadsheets still write the letters of Western Europe in a code of their own. */
export function textOf(bytes: ArrayBuffer): string {
  try {
    // With fatal set, bytes that aren't UTF-8 throw instead of turning into replacement
    // characters, and that error picks the other decoder. "José" saved with the single byte E9 at
    // its end fails here and is read properly below.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // This decoder has a character for every byte, so it must come second: tried first, it would
    // accept UTF-8 too and garble its accents.
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

const Help = () => (
  <p>
    <strong>This works best on a computer: open {serverOrigin()} in its browser.</strong>
  </p>
);

type Imported = Record<'imported' | 'known' | 'withoutNumber' | 'numbered', number>;

/**
 * Counts of zero are left out, except for the imported players. With 3 imported, 2 withoutNumber,
 * 1 known and 0 numbered it reads "3 players were imported. 2 have no phone number. 1 was on the
 * team already."
 */
const importNote = ({ imported, known, withoutNumber, numbered }: Imported) =>
  [
    `${imported} ${imported === 1 ? 'player was' : 'players were'} imported.`,
    ...(withoutNumber > 0 ? [`${withoutNumber} ${withoutNumber === 1 ? 'has' : 'have'} no phone number.`] : []),
    ...(known > 0 ? [`${known} ${known === 1 ? 'was' : 'were'} on the team already.`] : []),
    ...(numbered > 0 ? [`${numbered} on the team got ${numbered === 1 ? 'a phone number' : 'phone numbers'}.`] : []),
  ].join(' ');

export const ImportPlayers = withTeam(({ teamId }) => (
  <ImportPage
    button="Import Players"
    send={(contents) => {
      // Stands outside both callbacks because the second takes no argument and still needs the
      // counts that the first one got.
      let answer: Awaited<ReturnType<typeof Player.addPlayerByCSV>>;
      const back = unlessLeft(Navigation.goBack);
      return save(
        async () => {
          answer = await Player.addPlayerByCSV({ contents, teamId });
          return answer;
        },
        () => {
          // Who doesn't hear of it imports the file again.
          if (answer) notify(importNote(answer), { duration: 10_000 });
          back();
        },
        'No players were imported. Please look at the file and try again.',
      );
    }}
  >
    {(file) => (
      <>
        <p>
          Adding players one-by-one is no fun, to speed up the process download this spreadsheet and upload when ready.
        </p>
        <Help />
        <p>
          Step 1:{' '}
          <a href={template} target="_blank" rel="noreferrer">
            Click here to download template
          </a>
        </p>
        <p>Step 2: Populate the template with player names and phone numbers</p>
        <p>Step 3: Upload the template when populated with players</p>
        {file}
      </>
    )}
  </ImportPage>
));

/** Milliseconds in which the server has the new session ready for its editor. */
const pause = 1000;

export const ImportSessions = withTeam(({ teamId }) => (
  <ImportPage
    button="Import Session"
    send={async (contents) => {
      let teamSessionId = '';
      // Made before the upload begins, though the id is still empty: the inner function builds the
      // path only when it runs, after send has filled in the id.
      const edit = unlessLeft(() => router.load(pathOf(ROUTES.TEAM_SESSION_EDIT_WITH_TAGS, { teamSessionId })));
      const send = async () => {
        teamSessionId = (await TeamSession.addSessionsFromCSV({ contents, teamId })) ?? '';
        return teamSessionId || undefined;
      };
      // The step after success is empty because the editor must wait for the pause. Without a
      // result, both the pause and the move are skipped.
      const imported = await save(send, () => {}, 'No session was imported. Please look at the file and try again.');
      if (!imported) return;
      // ImportPage awaits this function, so the submit stays pending through the pause as well.
      await new Promise((done) => setTimeout(done, pause));
      edit();
    }}
  >
    {(file) => (
      <>
        <p>Import session data from another system using CSV</p>
        <Help />
        <p>Browse and upload CSV with session data</p>
        {file}
      </>
    )}
  </ImportPage>
));
