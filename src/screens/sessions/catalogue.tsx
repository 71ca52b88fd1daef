/*
 * Lists a team's drills in a table and adds or edits one in a form. A row or the button for an
 * empty list leads to the form's page, which loads the stored tag first when it is in edit mode.
 * The form keeps its figures as typed text and turns them into numbers or null only when it is
 * submitted.
 */
import Button from '@mui/material/Button';
import { withTeam } from '../../frame/for-team';
import { useKeptList } from '../../frame/kept-lists';
import { goTo, Navigation, router, unlessLeft } from '../../frame/navigation';
import { sessionTypeNames, type TeamSessionTagDoc } from '../../model/sessions/sessions';
import { TeamSessionTag } from '../../model/sessions/team-session-tag.client';
import { typedNumber } from '../../platform/typed-number';
import { CheckedField, NumberField } from '../../ui/kit/checked-field';
import { useTyped } from '../../ui/kit/following';
import { FormPage, SwitchRow, WholeRow } from '../../ui/kit/form-page';
import { LoadedView, useLoaded } from '../../ui/kit/loaded';
import { PlainTable } from '../../ui/kit/plain-table';
import { Radios } from '../../ui/kit/radios';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';
import './catalogue.css';

/** The team's catalogue of drills, from which its sessions are planned. */

export const TagList = withTeam(function TagList({ teamId }) {
  // Inactive tags are asked for too, because the table shows them as idle rows and they can be
  // made active again only through their form.
  const tags = useKeptList(`tags ${teamId}`, () => TeamSessionTag.getTagsForTeam({ teamId, activeOnly: false }), {
    about: 'tags',
  });
  return (
    <LoadedView of={tags} failure="The tags could not be loaded.">
      {(found) =>
        found.length > 0 ? (
          <TagTable tags={found} />
        ) : (
          <Empty action={<Button onClick={() => goTo('TAG_ADD')}>New Team Session Tag</Button>}>
            No tags yet. Add the drills that your sessions are made of.
          </Empty>
        )
      }
    </LoadedView>
  );
});

/**
 * The cells of each row in TagTable stand in this same order, and `naming` and `figures` point
 * into it, so a column that is added or moved must be changed there as well.
 */
const columns = ['Seq', 'Tag', 'Session Type', 'Load per Min', 'Default Duration (mins)', 'Active?'] as const;
const figures = [columns[3], columns[4]];

/** All loads have as many, so that their points stand below each other. */
const writtenDecimals = (load: number | null | undefined) => Math.min(2, String(load ?? '').split('.')[1]?.length ?? 0);

/**
 * A sequence that is missing or 0 leaves its cell blank, and a tag without a session type reads
 * "any".
 */
function TagTable({ tags }: { tags: readonly TeamSessionTagDoc[] }) {
  // The longest fraction sets the decimals for all rows, up to two. Loads of 2.5, 3 and 0.75 have
  // 1, 0 and 2, so they read 2.50, 3.00 and 0.75. TagList hands over at least one tag, since
  // Math.max of nothing would be minus infinity.
  const decimals = Math.max(...tags.map(({ defaultLoadPerMinute }) => writtenDecimals(defaultLoadPerMinute)));
  return (
    <div className="card card--flush card--page drill-catalogue">
      <PlainTable
        columns={columns}
        figures={figures}
        naming={1}
        rows={tags.map(({ _id, sequence, name, sessionType, defaultLoadPerMinute, defaultDuration, isActive }) => ({
          id: _id,
          cells: [
            sequence || '',
            name,
            sessionType || 'any',
            defaultLoadPerMinute?.toFixed(decimals),
            defaultDuration,
            isActive ? 'YES' : 'NO',
          ],
          isIdle: !isActive,
          onTouchTap: () => goTo('TAG_EDIT', { tagId: _id }),
        }))}
      />
    </div>
  );
}

/**
 * Serves both pages: with mode "edit" it changes the tag named in the address, otherwise it begins
 * a new one.
 */
export const NewTag = withTeam<{ mode?: 'edit' }>(function NewTag({ teamId, mode }) {
  const { tagId = '' } = router.place.parameters;
  // Hooks must run on every render, so this one is called for a new tag too, then without a key. A
  // tag that isn't found becomes null, which leads to the message that it doesn't exist.
  const tag = useLoaded(
    mode === 'edit' ? `${teamId} ${tagId}` : undefined,
    async () => (await TeamSessionTag.getTagById({ teamId, tagId })) ?? null,
  );
  if (mode !== 'edit') return <TagForm teamId={teamId} />;
  return (
    <LoadedView of={tag} failure="The tag could not be loaded.">
      {(found) =>
        found ? <TagForm key={found._id} teamId={teamId} tag={found} /> : <Empty>This tag doesn't exist.</Empty>
      }
    </LoadedView>
  );
});

const { practice, game } = sessionTypeNames;
/**
 * The empty key stands for no session type, and startOf gives the same empty text for a tag
 * without one, so "Any" is then chosen.
 */
const types: Readonly<Record<string, string>> = { '': 'Any', practice, game };

/** What a new tag begins with, and what a stored one shows for what it lacks. */
const startOf = (tag: TeamSessionTagDoc | undefined) => ({
  name: tag?.name ?? '',
  sessionType: tag?.sessionType ?? '',
  sequence: String(tag?.sequence ?? ''),
  defaultLoadPerMinute: String(tag ? (tag.defaultLoadPerMinute ?? 0) : 3),
  defaultDuration: String(tag?.defaultDuration ?? 10),
  isActive: tag ? Boolean(tag.isActive) : true,
});

/**
 * Text that yields no number is stored as null, not left out as undefined would be in JSON.
 */
const numberOf = (typed: string) => typedNumber(typed) ?? null;

/**
 * What the form holds: every figure is text here, so half-typed input can stay in its field.
 */
type Typed = ReturnType<typeof startOf>;

/** As they are stored. */
const fieldsOf = ({ sequence, defaultLoadPerMinute, defaultDuration, ...others }: Typed) => ({
  ...others,
  sequence: placeOf(sequence),
  defaultLoadPerMinute: numberOf(defaultLoadPerMinute),
  defaultDuration: numberOf(defaultDuration),
});

/**
 * Places are whole numbers: "2.7" becomes 2. Null is passed on, so a sequence left without a
 * number isn't stored as 0.
 */
function placeOf(typed: string): number | null {
  const place = numberOf(typed);
  return place === null ? null : Math.trunc(place);
}

/**
 * With a tag the form updates it, without one it adds a new tag.
 */
function TagForm({ teamId, tag }: { teamId: string; tag?: TeamSessionTagDoc }) {
  const { values: typed, changed, change } = useTyped(startOf(tag));

  // An update sends all the fields along with the names of those that were changed here, so that
  // the others can be told apart. A new tag has no such list, as all its fields count.
  const submit = () =>
    save(
      () =>
        tag
          ? // Another coach may have changed the rest.
            TeamSessionTag.updateTagById(
              { teamId, tagId: tag._id },
              { ...fieldsOf(typed), changed: Object.keys(changed) },
            )
          : TeamSessionTag.addTag({ teamId, ...fieldsOf(typed) }),
      unlessLeft(Navigation.goBack),
      'The tag could not be saved. Please try again.',
      "This tag doesn't exist any more.",
    );

  // The name is both the id of the field and the key in the typed values, so it must be one of the
  // keys that startOf gives.
  const figure = (name: 'sequence' | 'defaultLoadPerMinute' | 'defaultDuration', label: string) => (
    <NumberField id={name} label={label} value={typed[name]} change={(text) => change({ [name]: text })} />
  );
  return (
    <FormPage button={tag ? 'Update Tag' : 'Add New Tag'} onSubmit={submit}>
      <WholeRow>
        <CheckedField
          id="tagName"
          label="Tag Name"
          fault={!typed.name.trim() && 'Tag name is required.'}
          value={typed.name}
          onChange={({ target }) => change({ name: target.value })}
        />
      </WholeRow>
      <WholeRow>
        <Radios
          row
          label="Session Type"
          options={types}
          value={typed.sessionType}
          change={(sessionType) => change({ sessionType })}
        />
      </WholeRow>
      {figure('sequence', 'Sequence (optional)')}
      {figure('defaultLoadPerMinute', 'Default load per minute')}
      {figure('defaultDuration', 'Default Duration (mins)')}
      <SwitchRow label="Is Active?" checked={typed.isActive} change={(isActive) => change({ isActive })} />
    </FormPage>
  );
}
