/*
 * Reads the wall, the social feed and the onboarding, and sends back preferences and events. The
 * three reads share one path: an answer fetched early is taken if there is one for this address
 * and person, and otherwise a request goes out. The two that send always make a request.
 */
import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import {
  changeFeedPreference,
  readFeed,
  readOnboarding,
  readWall,
  takeFeedEvents,
} from "@contracts/orvel-feed";
import { addressOf } from "@service/session/request";
import { type AnswerErrorClass, FeedUnavailableError, SocialFeedUnavailableError } from "./errors";
import { ORVEL_WALL, type PrefetchKey, takePrefetchedResponse } from "./prefetch";
import {
  type Listed,
  NO_STORE,
  NO_STORE_JSON,
  ORVEL_PAGE_SIZES,
  type OrvelClientOptions,
  type Requests,
} from "./requests";

export interface FeedRequest {
  seed?: number | null;
  cursor?: string | null;
  limit?: number;
}

/** The wall and what others do. */
export function createFeedClient({ requestTyped, send }: Requests, { identity }: OrvelClientOptions) {
  /** What was asked for while the page was still loading has its answer already. */
  async function read<E extends Endpoint>(
    key: PrefetchKey,
    endpoint: E,
    asked: Question<E> & { signal?: AbortSignal },
    Failed: AnswerErrorClass,
  ): Promise<AnswerTo<E>> {
    // The address comes from the same question that would be sent, so an early answer is looked up
    // by exactly what is asked now. Without a known person the identity is an empty string.
    const early = await takePrefetchedResponse(
      key,
      addressOf(endpoint, asked),
      identity?.() ?? "",
      asked.signal,
    );
    // An early answer doesn't pass through requestTyped, so Failed matters only for a request made
    // now.
    return early ? early.json() : requestTyped(endpoint, asked, Failed, NO_STORE_JSON);
  }

  return {
    feed(
      { seed, cursor, limit = ORVEL_PAGE_SIZES.feed }: FeedRequest,
      signal?: AbortSignal,
    ): Promise<Listed<typeof readWall>> {
      // A seed of 0 is kept, since only null and undefined are dropped, whereas an empty cursor
      // counts as none.
      const query = { limit, ...ORVEL_WALL, seed: seed ?? undefined, cursor: cursor || undefined };
      return read("grid", readWall, { query, signal }, FeedUnavailableError);
    },
    socialFeed({ cursor, refresh }: { cursor?: string | null; refresh?: boolean }, signal?: AbortSignal) {
      // refresh is sent only along with a cursor; without one the query is empty, even if refresh
      // is set.
      const query = cursor ? { cursor, refresh: refresh ? ("1" as const) : undefined } : {};
      return read("social", readFeed, { query, signal }, SocialFeedUnavailableError);
    },
    feedPreference: (body: Question<typeof changeFeedPreference>["body"], signal?: AbortSignal) =>
      requestTyped(changeFeedPreference, { body, signal }),
    /** Goes out even while the page closes. */
    async feedEvents(events: Question<typeof takeFeedEvents>["body"]["events"]): Promise<void> {
      await send(takeFeedEvents, { body: { events } }, { ...NO_STORE, keepalive: true });
    },
    feedOnboarding: (signal?: AbortSignal) =>
      read("onboarding", readOnboarding, { signal }, SocialFeedUnavailableError),
  };
}
