/*
 * Draws the drills of a session in one of two forms. While `draft` is undefined the running list
 * is on show, and once it holds tags the editor takes its place. `edit` and `leave` switch between
 * them and keep the pause of the run in step with the draft. A tap on a drill goes straight to the
 * run when the session has started; otherwise it passes through the check for another running
 * session, whose `question` is drawn below either form. The running list works out from the tags
 * which drill may start and where the buttons go.
 */
import AddIcon from '@mui/icons-material/Add';
import EditIcon from '@mui/icons-material/Edit';
import Button from '@mui/material/Button';
import Switch from '@mui/material/Switch';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import type { SessionTagRecord } from '../../../model/sessions/sessions';
import { TeamSessionTag } from '../../../model/sessions/team-session-tag.client';
import { useLoaded } from '../../../ui/kit/loaded';
import { useOnce } from '../../../ui/kit/once';
import { settleScreen, useSettling } from '../../../ui/kit/settling';
import { Empty } from '../../../ui/kit/states';
import { notify } from '../../../ui/notice';
import { tagsForType } from '../edited-drills';
import { EditedTags, notSaved } from './edited-tag-list';
import { type EditedTag, editable, newTag } from './edited-tags';
import { otherRunning, useLoneStart } from './lone-start';
import type { SessionRun } from './session-run';
import { marksOf, placeOfActions, withAgain } from './tag-list';
import { TeamSessionTagsItem } from './team-session-tags-item';

/** Milliseconds. */
const doubleTap = 700;

/** The list with which a coach runs a session, drill by drill. */
export const TeamSessionTags = observer(function TeamSessionTags({ run, teamId }: { run: SessionRun; teamId: string }) {
  // Ties the label to the switch, and stays unique if the component is on the page more than once.
  const id = useId();
  const [draft, setDraft] = useState<EditedTag[]>();
  const catalogue = useLoaded(teamId, () => TeamSessionTag.getTagsForTeam({ teamId }));

  // Pause and draft belong together: the run stays paused as long as there is a draft, and `leave`
  // ends both. The catalogue is asked for anew at each opening, since `useLoaded` is keyed by the
  // team and the team stays the same.
  const edit = (tags: EditedTag[]) => {
    run.setPaused(true);
    catalogue.reload();
    setDraft(tags);
  };
  const leave = () => {
    setDraft(undefined);
    run.setPaused(false);
  };
  const [startAlone, question] = useLoneStart();
  // The first drill starts the session as well, so it needs the check that later drills skip.
  // `known` is looked up at the tap and leaves out this session by its own id.
  const [startFirst] = useOnce((tag: SessionTagRecord) => {
    const known = otherRunning(teamId, run.stored?._id ?? '');
    return startAlone(teamId, (alone) => run.onStartFirstTag(tag, alone), {
      known,
      // A getter, because `run.startedAt` is still unset when this object is made. Whoever reads
      // `from` later gets the start as it is by then; a plain value would stay undefined.
      get from() {
        return run.startedAt;
      },
    });
  });
  const startTag = (tag: SessionTagRecord) => (run.startedAt ? run.onStartTag(tag) : startFirst(tag));
  // A drill completed at 12:00:00.000 and tapped at 12:00:00.400 is left alone, as 400 is below
  // 700; from 700 on the tap counts. The absolute value lets a completion slightly ahead of this
  // device's clock count as recent too.
  const [resume] = useOnce(async (tag: SessionTagRecord) => {
    // "Resume" takes the place of "Break", so that a double tap would hit both.
    if (tag.completedAt && Math.abs(Date.now() - tag.completedAt.getTime()) < doubleTap) return;
    settleScreen();
    // The second argument is the list from which the changed one was made. The catch turns a
    // rejection into undefined, so that a failed save and a falsy answer end in the same notice.
    const isSaved = await run.saveTags(withAgain(run.tags, tag), run.tags).catch((error) => console.error(error));
    if (!isSaved) notify(notSaved);
  });

  return (
    <section className="session__tags">
      <div className="session__bar">
        <h2>Tags</h2>
        <label htmlFor={id}>
          Auto-Start Next Tag
          <Switch id={id} checked={run.isAutoStart} onChange={({ target }) => run.setAutoStart(target.checked)} />
        </label>
      </div>
      {draft ? (
        <EditedTags
          run={run}
          draft={draft}
          change={(next) => setDraft((before) => before && next(before))}
          leave={leave}
          allTags={tagsForType(catalogue.answer ?? [], run.stored?.type)}
        />
      ) : (
        <RunningTags
          run={run}
          onStartTag={startTag}
          onResumeTag={resume}
          actions={
            <>
              <Button startIcon={<AddIcon />} onClick={() => edit([...run.tags.map(editable), newTag()])}>
                Add Tag
              </Button>
              <Button startIcon={<EditIcon />} onClick={() => edit(run.tags.map(editable))}>
                Edit Tags
              </Button>
            </>
          }
        />
      )}
      {question}
    </section>
  );
});

interface RunningInputs {
  run: SessionRun;
  onStartTag: (tag: SessionTagRecord) => void;
  onResumeTag: (tag: SessionTagRecord) => void;
  /**
   * Made by the parent, since the buttons open its draft. The list decides where they stand, and
   * whether they are shown.
   */
  actions: ReactNode;
}

const RunningTags = observer(function RunningTags({ run, onStartTag, onResumeTag, actions }: RunningInputs) {
  const { tags, figures } = run;
  const { active, next } = marksOf(tags);
  // With `active` 1 and `next` 2, drill 2 can start, and drill 1 can as well as long as it has no
  // `startedAt`.
  const canStart = (place: number) => place === next || (place === active && !tags[active]?.startedAt);
  // Figures are matched by `_id` and not by place, so that they stay with their drill when the
  // order changes. Before there are any, a row gets undefined.
  const rows = tags.map((tag, place) => (
    <TeamSessionTagsItem
      key={tag._id}
      tag={tag}
      place={place}
      canStart={canStart(place)}
      biometricData={figures?.tags.find(({ _id }) => _id === tag._id)}
      onStartTag={onStartTag}
      onStopTag={run.onStopTag}
      onResumeTag={onResumeTag}
      onCountdownComplete={run.onCountdownComplete}
    />
  ));
  // With `at` 2 and five drills, the buttons stand between the second and the third. At 0 they
  // come first, hence the comparison with undefined further down. When it is undefined there are
  // no buttons, and `slice(0, undefined)` gives all rows.
  const at = placeOfActions(tags, Boolean(run.completedAt));
  const settling = useSettling(at);
  // The search for the running drill stays inside this list. As the editor replaces this
  // component, closing it mounts the list anew and scrolls again.
  const list = useRef<HTMLDivElement>(null);
  // Who opens a long session comes to the drill that runs.
  useEffect(() => {
    // In newer browsers it returns a promise, which is no clean-up.
    list.current?.querySelector('.drill--running')?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <div ref={list} className="session__drills">
      {tags.length === 0 && <Empty>No tags yet. Add the drills of this session.</Empty>}
      {rows.slice(0, at)}
      {at !== undefined && (
        <div className="session__bar" style={settling}>
          {actions}
        </div>
      )}
      {at !== undefined && rows.slice(at)}
    </div>
  );
});
