import { limitSignal } from "@ground/basics";
import { type Accessor, batch, createSignal, onCleanup, untrack } from "solid-js";
import { CHANGE_MS, READ_MS } from "../../changes/latest";
import { type MediaItem, type OrvelClient, statusOf } from "../../client";
import type { MediaChangeLock } from "./lock";

export interface Likes {
  count: number;
  liked: boolean;
}
interface LikeState extends Likes {
  /** The service has said so; before that they are only what the picture's record tells. */
  known: boolean;
  pending: boolean;
  refreshing: boolean;
  error: string;
  /** Goes up whenever the service has said it anew. */
  revision: number;
}

const KEPT = 20;
const READ_AGAIN_MS = [700, 2000];
const NOT_TAKEN = "Could not update like. Your confirmed state is shown. Try again.";

type LikeClient = Pick<OrvelClient, "reaction" | "react">;
const readLikes = (client: LikeClient, id: string, signal: AbortSignal): Promise<Likes> =>
  client.reaction(id, limitSignal(signal, READ_MS));

/** Likes a picture, or takes that back; answers what the service says then, whatever became of the request. */
export async function sendLike(
  client: LikeClient,
  id: string,
  like: boolean,
  signal: AbortSignal,
  feedEvent?: unknown,
): Promise<Likes> {
  try {
    const inTime = limitSignal(signal, CHANGE_MS);
    const { count, liked } = await client.react(id, like, inTime, feedEvent);
    return { count, liked };
  } catch {
    return readLikes(client, id, signal);
  }
}

const likesOf = (item: MediaItem): Likes => ({
  count: item.likeCount ?? 0,
  liked: item.viewerReacted ?? false,
});

const pause = (ms: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms);
    signal.addEventListener("abort", () => {
      clearTimeout(timer);
      resolve();
    });
  });

interface Kept {
  state: Accessor<LikeState>;
  set(fields: Partial<LikeState>): void;
  item: MediaItem;
  users: number;
  reading: AbortController;
}

/** Who likes what, for all of Orvel: places that show the same picture share one state. */
export function createLikeStore(client: LikeClient, lock: MediaChangeLock) {
  /** The one that was asked for last is the last. */
  const entries = new Map<string, Kept>();
  const listeners = new Set<(id: string, likes: Likes) => void>();
  const life = new AbortController();
  onCleanup(() => {
    life.abort();
    for (const { reading } of entries.values()) reading.abort();
    entries.clear();
  });

  const busy = () => lock.holder("like") !== undefined;

  function trim(): void {
    for (const [id, entry] of entries) {
      if (entries.size <= KEPT) return;
      if (entry.users > 0 || untrack(entry.state).pending) continue;
      entry.reading.abort();
      entries.delete(id);
    }
  }
  function confirm(id: string, likes: Likes, error = ""): void {
    batch(() => {
      const entry = entries.get(id);
      entry?.set({
        ...likes,
        known: true,
        pending: false,
        refreshing: false,
        error,
        revision: untrack(entry.state).revision + 1,
      });
      for (const listener of listeners) listener(id, likes);
    });
  }
  const readAnew = (entry: Kept): AbortSignal => {
    entry.reading.abort();
    entry.reading = new AbortController();
    return entry.reading.signal;
  };

  async function refresh(entry: Kept): Promise<void> {
    const { item } = entry;
    if (life.signal.aborted || untrack(entry.state).pending) return;
    const signal = readAnew(entry);
    const asRecorded = { ...likesOf(item), known: false, refreshing: false, error: "" };
    if (item.status && item.status !== "ready") return entry.set(asRecorded);
    entry.set({ refreshing: true, error: "" });
    for (const waitMs of [0, ...READ_AGAIN_MS]) {
      if (waitMs) await pause(waitMs, signal);
      if (signal.aborted) return;
      try {
        const likes = await readLikes(client, item.id, signal);
        if (!signal.aborted) confirm(item.id, likes);
        return;
      } catch (reason) {
        if (signal.aborted) return;
        if (statusOf(reason) === 404) return entry.set(asRecorded);
      }
    }
    entry.set({ known: false, refreshing: false, error: "Couldn't load likes." });
  }

  async function toggle(entry: Kept): Promise<void> {
    const { item } = entry;
    const { count, liked, known, refreshing } = untrack(entry.state);
    if (life.signal.aborted || !known || refreshing) return;
    const free = lock.take("like", item.id);
    if (!free) return;
    const signal = readAnew(entry);
    entry.set({ liked: !liked, count: Math.max(0, count + (liked ? -1 : 1)), pending: true, error: "" });
    try {
      const likes = await sendLike(client, item.id, !liked, signal);
      if (!life.signal.aborted) confirm(item.id, likes, likes.liked === liked ? NOT_TAKEN : "");
    } catch {
      const error = "Couldn't confirm your like.";
      if (!life.signal.aborted) entry.set({ count, liked, pending: false, known: false, error });
    } finally {
      free();
      trim();
    }
  }

  return {
    busy,
    /** For a place that shows a picture's likes, until it releases them. */
    acquire(item: MediaItem) {
      let entry = entries.get(item.id);
      if (entry) entry.item = item;
      else {
        const [state, setState] = createSignal<LikeState>({
          ...likesOf(item),
          ...{ known: false, pending: false, refreshing: false, error: "", revision: 0 },
        });
        const set = (fields: Partial<LikeState>) => void setState((before) => ({ ...before, ...fields }));
        entry = { state, set, item, users: 0, reading: new AbortController() };
      }
      const own = entry;
      entries.delete(item.id);
      entries.set(item.id, own);
      own.users++;
      trim();
      void refresh(own);
      let isReleased = false;
      return {
        state: own.state,
        refresh: () => refresh(own),
        toggle: () => toggle(own),
        release(): void {
          if (isReleased) return;
          isReleased = true;
          own.users--;
          if (own.users === 0 && !untrack(own.state).pending) {
            own.reading.abort();
            own.set({ refreshing: false });
          }
          trim();
        },
      };
    },
    /** For lists that keep likes of their own: hears of every picture what the service has said, while it is shown. */
    listen(listener: (id: string, likes: Likes) => void): void {
      listeners.add(listener);
      onCleanup(() => listeners.delete(listener));
    },
    /** Tells others what such a list has learnt. */
    confirm,
  };
}
export type LikeStore = ReturnType<typeof createLikeStore>;
export type LikeEntry = ReturnType<LikeStore["acquire"]>;
