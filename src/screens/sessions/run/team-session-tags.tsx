import AddIcon from '@mui/icons-material/Add';
import EditIcon from '@mui/icons-material/Edit';
import Button from '@mui/material/Button';
import Switch from '@mui/material/Switch';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import type { SentDrill } from '../../../model/sessions/drills';
import type { SessionTagRecord, TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { TeamSessionTag } from '../../../model/sessions/team-session-tag.client';
import { useLoaded } from '../../../ui/kit/loaded';
import { useOnce } from '../../../ui/kit/once';
import { Empty } from '../../../ui/kit/states';
import { notify } from '../../../ui/notice';
import { tagsForType } from '../plan/planned-tags';
import { EditedTagRow } from './edited-tag-row';
import type { SessionRun } from './session-run';
import {
  changeTags,
  type EditedTag,
  editable,
  marksOf,
  newTag,
  onTopOf,
  placeOfActions,
  verifyTags,
  withAgain,
} from './tag-list';
import { TeamSessionTagsItem } from './team-session-tags-item';

const notSaved = 'The tags could not be saved. Please try again.';
/** Milliseconds. */
const doubleTap = 700;

/** The list with which a coach runs a session, drill by drill. */
export const TeamSessionTags = observer(function TeamSessionTags({ run, teamId }: { run: SessionRun; teamId: string }) {
  const id = useId();
  const [draft, setDraft] = useState<EditedTag[]>();
  const catalogue = useLoaded(teamId, () => TeamSessionTag.getTagsForTeam({ teamId }));

  const edit = (tags: EditedTag[]) => {
    run.setPaused(true);
    catalogue.reload();
    setDraft(tags);
  };
  const leave = () => {
    setDraft(undefined);
    run.setPaused(false);
  };
  const [resume] = useOnce(async (tag: SessionTagRecord) => {
    // "Resume" takes the place of "Break", so that a double tap would hit both.
    if (tag.completedAt && Math.abs(Date.now() - tag.completedAt.getTime()) < doubleTap) return;
    const save = async () => {
      const latest = await run.latestTags();
      const tags = withAgain(latest, tag).map((one, sequence) => ({ ...one, sequence }));
      return run.saveTags(
        tags,
        latest.map(({ _id }) => _id),
      );
    };
    const isSaved = await save().catch((error) => console.error(error));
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
          change={setDraft}
          leave={leave}
          allTags={tagsForType(catalogue.answer ?? [], run.stored?.type)}
        />
      ) : (
        <RunningTags
          run={run}
          onResumeTag={resume}
          actions={
            <div className="session__bar">
              <Button startIcon={<AddIcon />} onClick={() => edit([...run.tags.map(editable), newTag()])}>
                Add Tag
              </Button>
              <Button startIcon={<EditIcon />} onClick={() => edit(run.tags.map(editable))}>
                Edit Tags
              </Button>
            </div>
          }
        />
      )}
    </section>
  );
});

interface RunningInputs {
  run: SessionRun;
  onResumeTag: (tag: SessionTagRecord) => void;
  actions: ReactNode;
}

const RunningTags = observer(function RunningTags({ run, onResumeTag, actions }: RunningInputs) {
  const { tags, figures } = run;
  const { active, next } = marksOf(tags);
  const canStart = (place: number) => place === next || (place === active && !tags[active]?.startedAt);
  const rows = tags.map((tag, place) => (
    <TeamSessionTagsItem
      key={tag._id}
      tag={tag}
      place={place}
      canStart={canStart(place)}
      biometricData={figures?.tags.find(({ _id }) => _id === tag._id)}
      onStartTag={run.onStartTag}
      onStopTag={run.onStopTag}
      onResumeTag={onResumeTag}
      onCountdownComplete={run.onCountdownComplete}
    />
  ));
  const at = placeOfActions(tags, Boolean(run.completedAt));
  const list = useRef<HTMLDivElement>(null);
  // Who opens a long session comes to the drill that runs.
  useEffect(() => list.current?.querySelector('.drill--running')?.scrollIntoView({ block: 'nearest' }), []);
  return (
    <div ref={list} className="session__drills">
      {tags.length === 0 && <Empty>No tags yet. Add the drills of this session.</Empty>}
      {rows.slice(0, at)}
      {at !== undefined && actions}
      {at !== undefined && rows.slice(at)}
    </div>
  );
});

interface EditedInputs {
  run: SessionRun;
  draft: readonly EditedTag[];
  change: (draft: EditedTag[]) => void;
  leave: () => void;
  allTags: readonly TeamSessionTagDoc[];
}

function EditedTags({ run, draft, change, leave, allTags }: EditedInputs) {
  const [asked, setAsked] = useState<EditedTag>();
  // What others add to the session meanwhile was never on this list, and stays.
  const held = useRef(run.tags.map(({ _id }) => _id));

  const [once, isBusy] = useOnce(async (work: () => Promise<unknown>, failure: string) => {
    try {
      await work();
    } catch (error) {
      console.error(error);
      notify(failure);
    }
  });

  const save = async (tags: readonly SentDrill[]) => {
    if (!(await run.saveTags(tags, held.current))) notify(notSaved);
    else leave();
  };
  const submit = () => {
    const { verified, message } = verifyTags(draft);
    if (message) notify(message);
    if (verified.length === 0) return undefined;
    return once(async () => save(verifyTags(onTopOf(draft, await run.latestTags())).verified), notSaved);
  };
  const remove = (tag: EditedTag) => {
    const left = draft.filter((one) => one !== tag);
    const forget = () => (left.length > 0 ? change(left) : leave());
    setAsked(undefined);
    const { stored } = tag;
    if (!stored) return forget();
    return once(async () => {
      await run.deleteTag(stored);
      forget();
    }, 'The tag could not be deleted. Please try again.');
  };

  return (
    <div className="session__drills">
      <ol className="session__edited">
        {draft.map((tag, place) => (
          <EditedTagRow
            key={tag.key}
            tag={tag}
            place={place}
            allTags={allTags}
            isAsked={asked === tag}
            onTagChange={(changed) => change(changeTags(draft, place, changed, allTags))}
            onDelete={() => setAsked(tag)}
            onKeep={() => setAsked(undefined)}
            onConfirmDelete={() => remove(tag)}
          />
        ))}
      </ol>
      <div className="session__bar session__bar--save" aria-busy={isBusy}>
        <Button startIcon={<AddIcon />} onClick={() => change([...draft, newTag()])}>
          Add Tag
        </Button>
        <span>
          <Button onClick={leave}>Cancel</Button>
          <Button variant="contained" onClick={submit}>
            Save Changes
          </Button>
        </span>
      </div>
    </div>
  );
}
