import { goTo } from '../../../frame/navigation';
import { OverflowMenu } from '../../../ui/overflow-menu';

/** What else the calendar's header offers. */
export const TeamSessionCalendarHeaderMenu = () => (
  <OverflowMenu items={{ 'Import Session': () => goTo('COACH_SETTINGS_IMPORT_SESSIONS_AND_TAGS') }} />
);
