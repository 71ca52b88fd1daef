/*
 * Shows what players wrote in their surveys, either for the whole team or for one player. Both
 * pages load once through a loading hook and leave waiting and failure to LoadedView, which calls
 * its child only with a result. The player's page gets its data from GetPlayerCommentsData, which
 * turns the documents into plain texts, so the page itself only lays them out.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import ChatBubbleIcon from '@mui/icons-material/ChatBubble';
import { observer } from 'mobx-react-lite';
import { answerOf } from '../../frame/answers';
import { withTeam } from '../../frame/for-team';
import { router } from '../../frame/navigation';
import { SurveyComments } from '../../model/messages/survey-comments.client';
import { fullNameOf } from '../../model/people/roster';
import { Team } from '../../model/roster/team.client';
import { getPlayerComments } from '../../model/wellness/player-details.client';
import { timeAgo } from '../../platform/time/said-time';
import { daysAgo } from '../../platform/time/spans';
import { LoadedView, useLoaded, useLoadedOf } from '../../ui/kit/loaded';
import { Row, SectionBar } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { headCoachZone } from '../../ui/zones';
import { calendarForm } from './sent-time';
import './comments.css';

/** What players wrote to their coach in the last seven days. */

export const TeamRecentComments = withTeam(function TeamRecentComments() {
  // The team is passed as an argument of the question and not read inside it, so that the hook can
  // see which team the comments belong to.
  const comments = useLoadedOf({ teamId: Team.getCurrentTeamId() }, SurveyComments.getRecentTeamComments);
  return (
    <LoadedView of={comments} failure="The comments could not be loaded.">
      {(found) =>
        found && found.length > 0 ? (
          <div className="card card--flush card--page comments">
            {found.map(({ playerId, playerName, comment, commentDate }) => (
              <Row key={`${playerId} ${commentDate.getTime()}`} icon={<AnnouncementIcon color="disabled" />}>
                <strong>
                  {playerName} - {calendarForm(commentDate, headCoachZone())}
                </strong>
                <span className="comments__text">{comment}</span>
              </Row>
            ))}
          </div>
        ) : (
          <Empty>No comments this week.</Empty>
        )
      }
    </LoadedView>
  );
});

/**
 * Makes one answer of the player's name and comments. A missing player still gives a result, with
 * the name made from an empty object. A survey without completedOn gets an empty date, and one
 * without playerComments an empty message, so the page needs no checks of its own.
 */
export async function GetPlayerCommentsData({ playerId }: { playerId: string }) {
  // Counted back from the moment of the call, so each load has its own range.
  const startRange = daysAgo(7);
  // Both documents come in one answer, so the name and the comments are there together or the load
  // fails as a whole.
  const { playerDoc, surveyInstanceDocs } = await answerOf(getPlayerComments({ playerId, startRange }));
  return {
    playerName: fullNameOf(playerDoc ?? {}),
    comments: surveyInstanceDocs.map(({ _id, completedOn, playerComments = '' }) => ({
      _id,
      date: completedOn ? timeAgo(completedOn) : '',
      message: playerComments,
    })),
  };
}

/**
 * The dates are words made while loading, such as those of timeAgo, so they do not move on while
 * the page stays open.
 */
export const ListPlayerCommentsContainer = observer(function ListPlayerCommentsContainer() {
  const { playerId = '' } = router.place.parameters;
  // The id is handed to the hook as well as used in the question, so the hook can tell one
  // player's comments from another's. Without an id in the address it is an empty text.
  const comments = useLoaded(playerId, () => GetPlayerCommentsData({ playerId }));
  return (
    <LoadedView of={comments} failure="The comments could not be loaded.">
      {({ playerName, comments: found }) => (
        <div className="card card--flush card--page comments">
          <SectionBar>{playerName} said...</SectionBar>
          {found.length === 0 && <Empty>No comments this week.</Empty>}
          {found.map(({ _id, date, message }) => (
            <Row key={_id} icon={<ChatBubbleIcon color="disabled" fontSize="large" />}>
              <strong className="comments__date">{date}</strong>
              <span className="comments__text">{message}</span>
            </Row>
          ))}
        </div>
      )}
    </LoadedView>
  );
});
