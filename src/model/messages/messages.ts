import type { Doc } from '../../platform/store/documents';

/** A coach's short message to players, who each confirm it as read. */
export interface AnnouncementDoc extends Doc {
  message: string;
  schedule: 'send_now' | 'send_later';
  audience: 'all_players' | 'player_groups' | 'some_players';
  sendDate: Date;
  coach: string;
  teamId: string;
  playerArray: string[];
  groupArray?: string[] | null;
  playersConfirmed: string[];
  status: 'new' | 'sent';
  created: Date;
  updated: Date;
}
