/** What coaches have open lists of, and others may change meanwhile. */
export type TeamNews = 'sessions' | 'tags' | 'surveys' | 'weights';

/** As pages get it: each value is another one after a change. `begun` tells one run of the server from the next. */
export type TeamNewsRecord = { _id: string; begun: string } & Partial<Readonly<Record<TeamNews, string>>>;
