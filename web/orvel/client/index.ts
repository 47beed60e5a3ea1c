/*
 * Gathers the calls for media, profiles, boards and feeds into one client object. All four are
 * handed the same request functions, built once from the caller's options.
 */
import { createBoardClient } from "./boards";
import { createFeedClient } from "./feeds";
import { createMediaClient } from "./media";
import { createProfileClient } from "./profiles";
import { createRequests, type OrvelClientOptions } from "./requests";

export type { BoardTarget } from "./boards";
export * from "./errors";
export type { SearchRequest, SimilarMode } from "./media";
export { clearOrvelPrefetch, prefetchOrvelFeeds, prefetchOrvelGrid } from "./prefetch";
export * from "./record";
export { createOrvelFetch } from "./session-fetch";

/** All that pages ask of Orvel's service. A new subject is a file and a line here. */
export function createOrvelApiClient(options: OrvelClientOptions) {
  const requests = createRequests(options);
  // Later spreads win, so a method name used by two subjects would silently hide the earlier one.
  return {
    ...requests,
    ...createMediaClient(requests, options),
    ...createProfileClient(requests),
    ...createBoardClient(requests),
    ...createFeedClient(requests, options),
  };
}
export type OrvelClient = ReturnType<typeof createOrvelApiClient>;
