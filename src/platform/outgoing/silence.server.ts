/**
 * How long a service may keep silent (ms) that has got a message, while somebody waits for it and in a job. Some look at length
 * through it before they say that they have it: one given up too early would be sent again, although it has arrived.
 */
export const silence = { awaited: 30_000, queued: 10 * 60_000 };
