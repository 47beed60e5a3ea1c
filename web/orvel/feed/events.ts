/*
 * Turns what happens with feed cards into events and sends them in groups. An outcome stamps an
 * action with an id, a time and the session, while normalizeFeedEvent checks and trims a raw event
 * before the batcher queues it. The queue is sent when its timer ends, when it is full enough or
 * when somebody calls flush. Groups that fail return to the front, so an event can go out more
 * than once, under the same eventId.
 */
import type { FeedEntry } from "./format";

/**
 * Serves both as the source of the type and as the list that is checked at run time, so a new kind
 * of event is added here alone.
 */
const FEED_EVENT_TYPES = [
  ...(["feed.dwell", "feed.impression", "feed.open", "feed.profile_open"] as const),
  ...(["feed.share", "feed.similar", "feed.source_open"] as const),
];
export type FeedEventType = (typeof FEED_EVENT_TYPES)[number];

/** The card that an event is about. */
export interface FeedTarget {
  targetType: "media" | "board";
  targetId: string;
  placement: Pick<FeedEntry["placement"], "placementId" | "requestId" | "snapshotId">;
}
/** Something that happened with a card. */
export interface RawFeedEvent {
  type: FeedEventType;
  target: FeedTarget;
  occurredAt: string;
  destinationBoardId?: string | undefined;
  visibleMs?: number;
  maxVisibilityPercent?: number;
}
/** The same as it is sent. */
export interface FeedEvent {
  destinationBoardId?: string;
  eventId: string;
  maxVisibilityPercent?: number;
  occurredAt: string;
  placement: FeedTarget["placement"] & Pick<FeedTarget, "targetId" | "targetType">;
  sessionId: string;
  type: FeedEventType;
  visibleMs?: number;
}

const SESSION_KEY = "velk-orvel.feed.session.v1";

/** By these the service knows which card was acted on; null for one that it hasn't ranked. */
export function createFeedOutcome({
  storage,
  uuid,
  now,
}: {
  storage: Pick<Storage, "getItem" | "setItem">;
  uuid: () => string;
  now: () => Date;
}) {
  let known: string | null = null;
  function sessionId(): string {
    // Once known, the id no longer depends on what happens to the storage.
    if (known) return known;
    try {
      const kept = storage.getItem(SESSION_KEY);
      if (kept) known = kept;
      else {
        const made = uuid();
        storage.setItem(SESSION_KEY, made);
        known = made;
      }
      return known;
    } catch {
      return uuid();
    }
  }
  const outcome = ({ placement }: Pick<FeedEntry, "placement">) => {
    if (!placement) return null;
    // Only the three ids are picked, so other fields of the placement, such as its position, are
    // not sent along.
    const { placementId, requestId, snapshotId } = placement;
    return {
      eventId: uuid(),
      occurredAt: now().toISOString(),
      sessionId: sessionId(),
      placement: { placementId, requestId, snapshotId },
    };
  };
  // The session goes with the function, so that a batcher can be given the same one.
  return Object.assign(outcome, { sessionId });
}
export type FeedOutcome = ReturnType<typeof createFeedOutcome>;

const LONGEST_ID = 160;
const LONGEST_TARGET = 80;
const DAY_MS = 86_400_000;
const within = (value: number, most: number) => Math.min(most, Math.max(0, value));
/**
 * Anything but a string becomes empty, which the check of the ids below refuses.
 */
const cut = (value: unknown, most: number) => (typeof value === "string" ? value.trim().slice(0, most) : "");

/** Null for an event that can't be sent. */
export function normalizeFeedEvent(
  raw: RawFeedEvent,
  { eventId, sessionId }: { eventId: () => string; sessionId: () => string },
): FeedEvent | null {
  const { type, target, destinationBoardId, visibleMs, maxVisibilityPercent } = raw;
  const { targetType, placement } = target;
  const time = Date.parse(raw.occurredAt);
  // A card without a placement ends up with empty ids here and is refused, rather than causing an
  // error.
  const ids = {
    placementId: cut(placement?.placementId, LONGEST_ID),
    requestId: cut(placement?.requestId, LONGEST_ID),
    snapshotId: cut(placement?.snapshotId, LONGEST_ID),
    targetId: cut(target.targetId, LONGEST_TARGET),
  };
  const isRight =
    FEED_EVENT_TYPES.includes(type) &&
    (targetType === "media" || targetType === "board") &&
    Object.values(ids).every(Boolean) &&
    !Number.isNaN(time);
  if (!isRight) return null;
  // Optional, unlike the ids above: a blank board is left out and the event still goes.
  const board = cut(destinationBoardId, LONGEST_TARGET);
  // Ids are asked for only after the checks, so a refused event uses none. Percentages keep one
  // decimal and stay within 0 and 100: 79.96 becomes 80, and 140 becomes 100.
  return {
    ...(board && { destinationBoardId: board }),
    eventId: eventId(),
    ...(maxVisibilityPercent !== undefined && {
      maxVisibilityPercent: within(Math.round(maxVisibilityPercent * 10) / 10, 100),
    }),
    occurredAt: new Date(time).toISOString(),
    placement: { ...ids, targetType },
    sessionId: sessionId(),
    type,
    ...(visibleMs !== undefined && { visibleMs: within(Math.round(visibleMs), DAY_MS) }),
  };
}

/** Calls back later; answers how to prevent that. */
export type Schedule = (run: () => void, delayMs: number) => () => void;
export const later: Schedule = (run, delayMs) => {
  const timer = setTimeout(run, delayMs);
  return () => clearTimeout(timer);
};

const FLUSH_MS = 3000;
/**
 * From this many waiting events on, report sends without waiting for the timer.
 */
const FULL = 16;
const MOST_SENT = 32;
const MOST_AT_ONCE = 4;
const MOST_WAITING = 256;

/** Sends events a few at a time, and again as long as nobody has heard them. */
export function createFeedEventBatcher({
  send,
  uuid,
  sessionId,
  schedule = later,
}: {
  send: (events: readonly FeedEvent[]) => Promise<unknown>;
  uuid: () => string;
  sessionId: () => string;
  schedule?: Schedule;
}) {
  let waiting: FeedEvent[] = [];
  const running = new Set<Promise<void>>();
  // Set exactly while a timer is running.
  let cancel: (() => void) | null = null;

  function arm(): void {
    // A running timer is left alone, so a steady stream of events can't keep putting off the
    // sending.
    cancel ??= schedule(() => {
      cancel = null;
      void flush();
    }, FLUSH_MS);
  }
  async function deliver(events: readonly FeedEvent[]): Promise<void> {
    try {
      // Also one that fails at once is put back only after the others have gone.
      await Promise.resolve().then(() => send(events));
    } catch {
      // Older events go back in front, which keeps the order. If there are too many, the newest
      // fall away: 32 put back before 240 leave 256, and the last 16 are lost.
      waiting = [...events, ...waiting].slice(0, MOST_WAITING);
    }
  }
  // With force, the limit on groups under way is ignored. The promise also waits for groups of
  // earlier calls, and it resolves even if some failed; their events are then waiting again.
  async function flush(force = false): Promise<void> {
    cancel?.();
    cancel = null;
    while (waiting.length > 0 && (force || running.size < MOST_AT_ONCE)) {
      const sent = deliver(waiting.splice(0, MOST_SENT)).then(() => {
        running.delete(sent);
        // Picks up what was put back or had no free place, by the timer and not at once.
        if (waiting.length > 0) arm();
      });
      running.add(sent);
    }
    if (waiting.length > 0) arm();
    await Promise.all(running);
  }
  return {
    /** False for an event that can't be sent. */
    report(raw: RawFeedEvent): boolean {
      const event = normalizeFeedEvent(raw, { eventId: uuid, sessionId });
      if (!event) return false;
      // A full queue gives up its oldest event for the new one.
      waiting = [...waiting, event].slice(-MOST_WAITING);
      if (waiting.length >= FULL) void flush();
      else arm();
      return true;
    },
    flush,
    // Events that are under way are not counted.
    size: () => waiting.length,
  };
}
export type FeedEventBatcher = ReturnType<typeof createFeedEventBatcher>;
