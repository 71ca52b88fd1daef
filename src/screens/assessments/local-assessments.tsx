/*
 * Lists a player's assessments from the phone and the server as one, and opens one of them in a
 * dialog. Both lists load on their own and are joined in each render, so whichever comes first is
 * shown already. On a phone, copies that it lacks are then fetched and its list is read again.
 * Renaming, deleting and changes reported by `Assessments` reload both lists, and viewing turns a
 * file's table into samples before the dialog opens.
 */
import Link from '@mui/material/Link';
import { observer } from 'mobx-react-lite';
import { lazy, Suspense, useEffect, useRef, useState } from 'react';
import { router } from '../../frame/navigation';
import { samplesIn } from '../../model/assessments/assessment';
import {
  type AssessmentFileRecord,
  Assessments,
  type KnownAssessment,
} from '../../model/assessments/assessments.client';
import { Team } from '../../model/roster/team.client';
import { phoneShell } from '../../platform/phone-shell';
import { saidTime } from '../../platform/time/said-time';
import { Dialog } from '../../ui/dialog';
import { useLoaded, useLoadedOf } from '../../ui/kit/loaded';
import { Empty, Failed } from '../../ui/kit/states';
import { useWide } from '../../ui/kit/tap';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { notify } from '../../ui/notice';
import { TileGroup } from '../../ui/tiles';
import { viewerZone } from '../../ui/zones';
import { AssessmentFileRow } from './assessment-file-row';
import type { Stored } from './muscle-view';
import './local-assessments.css';

// Whoever only looks at the list does without the charts.
const LivePlayerMuscle = lazy(async () => ({ default: (await import('./live-player-muscle')).LivePlayerMuscle }));

/** The recordings of a player's muscles, on this phone and on the server, the newest first. */
export const LocalAssessments = observer(function LocalAssessments({ playerId }: { playerId: string }) {
  const isPhone = phoneShell.files !== undefined;
  const phone = useLoaded(playerId, () => Assessments.onPhone(playerId));
  // The team belongs to the key beside the player, as the server's answer is asked for under both.
  const copies = useLoadedOf({ playerId, teamId: Team.getCurrentTeamId() }, () => Assessments.onServer(playerId));
  // A list that hasn't come counts as empty here, which is why `missing` can be trusted only after
  // both have loaded.
  const { all, missing } = Assessments.together(phone.answer ?? [], copies.answer ?? []);
  const isWide = useWide();
  // `undefined` means that the dialog is closed.
  const [viewed, setViewed] = useState<Stored & { title: string }>();

  // What was recorded elsewhere comes to this phone, once both lists are here.
  const wanted = isPhone && phone.answer && !phone.loading && !copies.loading ? missing : [];
  // `wanted` is a new array in each render, but this text stays equal while the same copies are
  // wanted. So the effect doesn't start again with every render, nor over and over for a copy that
  // could not be fetched and is still missing after the reload.
  const names = wanted.map(({ _id }) => _id).join(' ');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names stand for what is wanted
  useEffect(() => {
    if (wanted.length === 0) return;
    // Each failure is caught by itself, so one copy that can't be fetched doesn't keep the others
    // from being shown. Only the phone's list is read again, as nothing has changed on the server.
    Promise.all(wanted.map((copy) => Assessments.fetch(copy).catch((error) => console.error(error)))).then(
      phone.reload,
    );
  }, [names]);

  // Both lists, since a new name or a deletion can concern the file as well as its copy.
  const reload = () => {
    phone.reload();
    copies.reload();
  };
  // Who comes from a recording is here before its copy is on the server.
  const changes = Assessments.changes();
  // Starts with the present value, so the effect's first run finds no change and doesn't load a
  // second time what is loading already.
  const seen = useRef(changes);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change counts
  useEffect(() => {
    if (seen.current !== changes) reload();
    // Remembered after the comparison; set before it, no change would ever be seen.
    seen.current = changes;
  }, [changes]);
  const view = async (file: AssessmentFileRecord, title: string) => {
    // `void` makes a failure end as `undefined`, so an error and a missing table lead to the same
    // message below.
    const table = await Assessments.tableOf(file).catch((error) => void console.error(error));
    if (table === undefined) return notify('The assessment could not be opened. Please try again.');
    // The dialog opens only now, with all samples read, their times taken in the viewer's zone.
    setViewed({ file: file as KnownAssessment, samples: samplesIn(table, viewerZone()), title });
  };

  return (
    <div className="assessments">
      <TileGroup
        header={
          <span className="assessments__header">
            Assessments{' '}
            {isPhone && (
              <Link
                component="button"
                onClick={() => router.go(`/coach/players/${encodeURIComponent(playerId)}/livemuscle`)}
              >
                + New Assessment
              </Link>
            )}
          </span>
        }
      >
        {all.map((file) => (
          <AssessmentFileRow
            key={file.fileInfo.name}
            fileObj={file}
            isLinked={copies.answer !== undefined}
            nameToShow={nameToShow(file)}
            onViewAssessment={() => view(file, nameToShow(file))}
            onRenameFile={reload}
            onDeleteFile={reload}
          />
        ))}
      </TileGroup>
      {copies.failed && !copies.loading && all.length === 0 && (
        <Failed retry={reload}>The assessments could not be loaded.</Failed>
      )}
      {all.length === 0 && copies.answer && <Empty>Nothing has been recorded yet.</Empty>}
      {viewed && (
        <Dialog open fullScreen={!isWide} maxWidth="lg" fullWidth close={() => setViewed(undefined)}>
          <h2 className="assessments__title">{viewed.title}</h2>
          <Suspense fallback={<LoadingIndicator />}>
            <LivePlayerMuscle stored={viewed} onPaneClose={() => setViewed(undefined)} onRenameFile={reload} />
          </Suspense>
        </Dialog>
      )}
    </div>
  );
});

/** When it was saved. A file that somebody else named says nothing of it. */
const nameToShow = ({ date, fileInfo }: AssessmentFileRecord): string =>
  date === undefined ? fileInfo.name : saidTime(new Date(date), 'MM/DD/YY hh:mm:ss a', viewerZone());
