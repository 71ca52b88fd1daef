/** A named event that one part of the page announces and another watches. */
interface NamedEvent {
  id: string;
  state: { started: boolean; finished: boolean };
}

/**
 * The inherited `id` is the watch's own, and the inherited `state` notes what it has already
 * reported, not how the event stands.
 */
interface Watch extends NamedEvent {
  eventId: string;
  watchPollingRateMs: number;
  removeWatchWhenFinished: boolean;
  timer: ReturnType<typeof setInterval>;
}

interface NewWatch {
  eventId: string;
  watchId?: string;
  watchPollingRateMs?: number;
  removeWatchWhenFinished?: boolean;
  onStarted?: (event: NamedEvent, watch: Watch) => void;
  onFinished?: (event: NamedEvent, watch: Watch) => void;
  onPoll?: (event: NamedEvent | undefined, watch: Watch) => void;
}

const events = new Map<string, NamedEvent>();
const watches = new Map<string, Watch>();

/** Events and watches live as long as the page. A watch looks at its event again and again, so none is missed. */
export const EventUtils = {
  startEvent({ eventId }: { eventId: string }): void {
    events.set(eventId, { id: eventId, state: { started: true, finished: false } });
  },

  stopEvent({ eventId }: { eventId: string }): void {
    const event = events.get(eventId);
    // The record stays in the map, so a later poll can still find the end. Stopping an unknown
    // event does nothing.
    if (event) event.state.finished = true;
  },

  removeEvent({ eventId }: { eventId: string }): void {
    events.delete(eventId);
  },

  addWatch({
    eventId,
    watchId = `watch-${watches.size}`,
    watchPollingRateMs = 1000,
    removeWatchWhenFinished = true,
    onStarted,
    onFinished,
    onPoll,
  }: NewWatch): void {
    // Compares the event's flags with the watch's own. If both were set since the last poll, one
    // look calls `onStarted`, `onFinished` and `onPoll`, in this order.
    const look = () => {
      const event = events.get(eventId);
      if (event?.state.started && !watch.state.started) {
        // Set before the callback, so one that throws isn't called again at the next poll.
        watch.state.started = true;
        onStarted?.(event, watch);
      }
      if (event?.state.finished && !watch.state.finished) {
        watch.state.finished = true;
        onFinished?.(event, watch);
        if (removeWatchWhenFinished) clearInterval(watch.timer);
      }
      onPoll?.(event, watch);
    };
    // `look` may use this constant although it is defined earlier: the timer first fires after
    // this statement has ended.
    const watch: Watch = {
      id: watchId,
      eventId,
      state: { started: false, finished: false },
      watchPollingRateMs,
      removeWatchWhenFinished,
      timer: setInterval(look, watchPollingRateMs),
    };
    watches.set(watchId, watch);
  },

  removeWatch({ watchId }: { watchId: string }): void {
    // An unknown id gives undefined, which `clearInterval` ignores.
    clearInterval(watches.get(watchId)?.timer);
  },
};
