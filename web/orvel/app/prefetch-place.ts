import { prefetchOrvelFeeds, prefetchOrvelGrid } from "../client/prefetch";
import { isOrvelReturn } from "./wall-seed";

/** Asks for what the page will show first, while it is still being put together. */
export function prefetchOrvelPlace(owner: string, routeBase: string): void {
  const path = location.pathname.replace(/\/+$/, "");
  // Whoever comes back sees the wall in the order of before, which is another request.
  if (path === routeBase && !isOrvelReturn()) prefetchOrvelGrid(owner);
  else if (path === `${routeBase}/feed`) prefetchOrvelFeeds(owner);
}
