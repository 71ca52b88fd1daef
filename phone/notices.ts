/** How an Android phone tells of what the server sends: it shows over other apps, sounds and shakes. Players can change that. */
export const channel = { id: 'messages', name: 'Surveys and announcements', importance: 4, vibration: true } as const;
