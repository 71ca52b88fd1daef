/*
 * Draws the choices of a report: pills for the period, and a side column for the session type and
 * the view. It keeps no state: the selected indexes come in from the page, and a tap hands an
 * index back. An index is a place in `periods`, `sessionTypeOptions` or the list of views, so
 * reordering one of these changes what a given index means.
 */
import { sessionTypeNames, TeamSessionType } from '../../model/sessions/sessions';
import { ChoiceField } from '../../ui/kit/choice-field';
import { Pill, Pills } from '../../ui/kit/choices';
import { periods } from './periods';

interface Choice {
  /**
   * An index that fits no entry marks none, and then a tap on any entry is told.
   */
  selectedIndex: number;
  /** Not told when the selected entry is tapped again. */
  onSelect: (index: number) => void;
}

/**
 * Shared by the pills and the side menu. The session type field calls its handler directly,
 * without this check.
 */
const choose = ({ selectedIndex, onSelect }: Choice, index: number) => index !== selectedIndex && onSelect(index);

/** The periods. None is marked while the dates are picked by hand. */
export const TeamReportsTopNav = (of: Choice) => (
  <Pills label="Period">
    {periods.map(({ label }, index) => (
      <Pill key={label} chosen={index === of.selectedIndex} onTouchTap={() => choose(of, index)}>
        {label}
      </Pill>
    ))}
  </Pills>
);

interface SessionTypeOptionRecord {
  label: string;
  /**
   * The types that count under this option. Several of them widen it, as with lift and
   * conditioning.
   */
  sessionTypes: readonly string[];
}

const { PRACTICE, GAME, CONDITIONING, LIFT, SCRIMMAGE } = TeamSessionType;

/**
 * The side column shows only the labels and hands back a place in this list, from which the types
 * have to be looked up. Game and Game Day stand for the same type but are two entries with places
 * of their own.
 */
export const sessionTypeOptions: readonly SessionTypeOptionRecord[] = [
  { label: 'All', sessionTypes: [PRACTICE, GAME, CONDITIONING, LIFT, SCRIMMAGE] },
  { label: sessionTypeNames.practice, sessionTypes: [PRACTICE] },
  { label: sessionTypeNames.lift, sessionTypes: [LIFT] },
  { label: sessionTypeNames.conditioning, sessionTypes: [CONDITIONING] },
  { label: 'Lift+Conditioning', sessionTypes: [LIFT, CONDITIONING] },
  { label: sessionTypeNames.scrimmage, sessionTypes: [SCRIMMAGE] },
  // No session is of this kind.
  { label: 'Walk-thru / Pre-game', sessionTypes: ['???'] },
  { label: sessionTypeNames.game, sessionTypes: [GAME] },
  { label: 'Game Day', sessionTypes: [GAME] },
];

interface SideNavInputs {
  selectedSessionTypeIndex: number;
  onSessionTypeSelect: (index: number) => void;
  /**
   * The labels are also the keys of the menu's buttons, so no two may be the same.
   */
  views: readonly string[];
  selectedViewIndex: number;
  onViewSelect: (index: number) => void;
}

/** Which sessions count, and what the table compares. Only wide windows have room for it. */
export const TeamReportsSideNav = (of: SideNavInputs) => (
  <aside className="reports__side">
    <h2 id="reports-session-type">Session Type</h2>
    <ChoiceField
      labelId="reports-session-type"
      choices={sessionTypeOptions.map(({ label }) => label)}
      value={of.selectedSessionTypeIndex}
      change={of.onSessionTypeSelect}
    />
    <VerticalSidebarMenu
      header="View"
      items={of.views}
      selectedIndex={of.selectedViewIndex}
      onSelect={of.onViewSelect}
    />
  </aside>
);

interface SidebarInputs extends Choice {
  header: string;
  items: readonly string[];
}

/**
 * `aria-current` tells screen readers which view is open, and the other buttons go without the
 * attribute.
 */
const VerticalSidebarMenu = ({ header, items, ...of }: SidebarInputs) => (
  <nav aria-label={header}>
    <h2>{header}</h2>
    {items.map((label, index) => (
      <button
        key={label}
        type="button"
        aria-current={index === of.selectedIndex ? 'page' : undefined}
        onClick={() => choose(of, index)}
      >
        {label}
      </button>
    ))}
  </nav>
);
