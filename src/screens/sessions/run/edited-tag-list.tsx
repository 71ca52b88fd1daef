/*
 * Lets a coach change, add and delete the drills of a session in a draft that the caller owns.
 * Typing goes to the draft at once through change, while saving and deleting stored drills go
 * through one queue to the run. A save that succeeds leaves the list, and so does deleting its
 * last drill. Work in the queue reads the draft from a ref, as it may have changed since the tap.
 */
import AddIcon from '@mui/icons-material/Add';
import Button from '@mui/material/Button';
import { useRef, useState } from 'react';
import { hasStarted, type TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { Failure } from '../../../platform/failure';
import { TypedArea } from '../../../ui/dialog';
import { useLayer } from '../../../ui/kit/layer';
import { useOnce } from '../../../ui/kit/once';
import { useSettling } from '../../../ui/kit/settling';
import { notify } from '../../../ui/notice';
import { EditedTagRow } from './edited-tag-row';
import { changeTags, type EditedTag, newTag, verifyTags } from './edited-tags';
import type { SessionRun } from './session-run';

export const notSaved = 'The tags could not be saved. Please try again.';

const sinceStarted = 'This tag has started in the meantime. Really delete it?';

interface EditedInputs {
  run: SessionRun;
  draft: readonly EditedTag[];
  change: (next: (draft: EditedTag[]) => EditedTag[]) => void;
  leave: () => void;
  allTags: readonly TeamSessionTagDoc[];
}

/** The list between "Edit Tags" and "Save Changes". */
export function EditedTags({ run, draft, change, leave, allTags }: EditedInputs) {
  useLayer(true, leave);
  // One question at a time, for the tag with this key. With hasStarted set, the wording changes
  // and the next confirmation deletes even a running drill.
  const [asked, setAsked] = useState<{ key: string; hasStarted?: boolean }>();
  // What is typed while the server answers stays.
  const latest = useRef(draft);
  // Set on each draw, so that work whose turn comes later sees the newest draft and not the one
  // its closure was made with.
  latest.current = draft;
  // The stored tags as they were when editing began, kept from the first draw and handed to
  // saveTags along with the new ones. Drills without a stored tag add nothing.
  const [shown] = useState(() => draft.flatMap(({ stored }) => stored ?? []));

  // One after another: what is saved must not bring back a drill that is being deleted.
  const last = useRef<Promise<unknown>>(Promise.resolve());
  // A count and not a flag, since several pieces of work can be queued; the bar is busy until the
  // last has ended.
  const [waiting, setWaiting] = useState(0);
  const inTurn = (work: () => Promise<unknown>, failure: string) => {
    setWaiting((before) => before + 1);
    const fail = (error: unknown) => {
      console.error(error);
      notify(failure);
    };
    // The catch comes before the next link, so a failure is told to the coach but doesn't keep
    // later work from running. The promise returned therefore doesn't reject.
    last.current = last.current
      .then(work)
      .catch(fail)
      .finally(() => setWaiting((before) => before - 1));
    return last.current;
  };

  const save = async () => {
    // Checked again when the turn comes, because a deletion ahead in the queue or more typing may
    // have changed the draft.
    const { verified } = verifyTags(latest.current);
    if (await run.saveTags(verified, shown)) leave();
    else notify(notSaved);
  };
  const [submit] = useOnce(() => {
    const { verified, message } = verifyTags(draft);
    if (message) notify(message);
    // A message doesn't stop the save as long as some tags pass; with none, nothing is queued.
    return verified.length > 0 && inTurn(save, notSaved);
  });
  const remove = (tag: EditedTag) => {
    const forget = () =>
      latest.current.length > 1 ? change((before) => before.filter(({ key }) => key !== tag.key)) : leave();
    setAsked(undefined);
    const { stored } = tag;
    if (!stored) return forget();
    // Reads asked as it was when this row was drawn, so clearing the question above doesn't lose
    // the answer.
    const isKnownToRun = Boolean(stored.startedAt) || asked?.hasStarted === true;
    const work = async () => {
      try {
        // The second argument is true while the drill isn't known to have started. If it has by
        // then, the hasStarted failure brings the question back, and confirming that one passes
        // false.
        await run.deleteTag(stored, !isKnownToRun);
        forget();
      } catch (error) {
        // Other errors go on to inTurn, which reports them; the tag then stays in the draft.
        if (!(error instanceof Failure) || error.error !== hasStarted) throw error;
        setAsked({ key: tag.key, hasStarted: true });
      }
    };
    return inTurn(work, 'The tag could not be deleted. Please try again.');
  };

  const settling = useSettling(`${draft.length} ${asked?.key} ${asked?.hasStarted}`);
  return (
    <TypedArea>
      <div className="session__drills">
        <ol className="session__edited" style={settling}>
          {draft.map((tag, place) => (
            <EditedTagRow
              key={tag.key}
              tag={tag}
              place={place}
              allTags={allTags}
              question={asked?.key === tag.key && (asked.hasStarted ? sinceStarted : 'Really delete this tag?')}
              onTagChange={(changed) => change((before) => changeTags(before, place, changed, allTags))}
              onDelete={() => setAsked({ key: tag.key })}
              onKeep={() => setAsked(undefined)}
              onConfirmDelete={() => remove(tag)}
            />
          ))}
        </ol>
        <div className="session__bar session__bar--save" aria-busy={waiting > 0}>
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
    </TypedArea>
  );
}
