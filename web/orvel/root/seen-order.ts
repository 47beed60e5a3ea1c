/**
 * In which order the person has seen the lists at the present entry of the history, as before a reload: the wall by its
 * seed, the feed by the cursor of its first page. Null for what is new.
 */
export function readSeenOrder() {
  const { wallSeed, feedStart } = (history.state ?? {}) as { wallSeed?: unknown; feedStart?: unknown };
  return {
    wallSeed: typeof wallSeed === "number" ? wallSeed : null,
    feedStart: typeof feedStart === "string" ? feedStart : null,
  };
}
