import AddIcon from '@mui/icons-material/Add';
import Button from '@mui/material/Button';
import { useRef, useState } from 'react';
import type { SentDrill } from '../../../model/sessions/drills';
import type { TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { useOnce } from '../../../ui/kit/once';
import { notify } from '../../../ui/notice';
import { EditedTagRow } from './edited-tag-row';
import { changeTags, type EditedTag, newTag, onTopOf, verifyTags } from './edited-tags';
import type { SessionRun } from './session-run';

export const notSaved = 'The tags could not be saved. Please try again.';

interface EditedInputs {
  run: SessionRun;
  draft: readonly EditedTag[];
  change: (next: (draft: EditedTag[]) => EditedTag[]) => void;
  leave: () => void;
  allTags: readonly TeamSessionTagDoc[];
}

/** The list between "Edit Tags" and "Save Changes". */
export function EditedTags({ run, draft, change, leave, allTags }: EditedInputs) {
  const [asked, setAsked] = useState<string>();
  // What is typed while the server answers stays.
  const latest = useRef(draft);
  latest.current = draft;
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
    const forget = () =>
      latest.current.length > 1 ? change((before) => before.filter(({ key }) => key !== tag.key)) : leave();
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
            isAsked={asked === tag.key}
            onTagChange={(changed) => change((before) => changeTags(before, place, changed, allTags))}
            onDelete={() => setAsked(tag.key)}
            onKeep={() => setAsked(undefined)}
            onConfirmDelete={() => remove(tag)}
          />
        ))}
      </ol>
      <div className="session__bar session__bar--save" aria-busy={isBusy}>
        <Button startIcon={<AddIcon />} onClick={() => change((before) => [...before, newTag()])}>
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
