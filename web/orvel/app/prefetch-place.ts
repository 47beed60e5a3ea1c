import { prefetchOrvelFeeds, prefetchOrvelGrid } from "../client/prefetch";
import { readSeenOrder } from "../root/seen-order";

/** Asks for what the page will show first, while it is still being put together. */
export function prefetchOrvelPlace(owner: string, routeBase: string): void {
  const path = location.pathname.replace(/\/+$/, "");
  // Whoever comes back sees the same order as before, which is another request.
  const { wallSeed, feedStart } = readSeenOrder();
  if (path === routeBase && wallSeed === null) prefetchOrvelGrid(owner);
  else if (path === `${routeBase}/feed` && feedStart === null) prefetchOrvelFeeds(owner);
}
