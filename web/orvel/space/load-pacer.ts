const [FLOOR, OLD_PROTOCOL_CEILING] = [6, 8];
const [HELD_LONG_MS, HELD_SHORT_MS] = [250, 60];

export interface LoadTiming {
  start: number;
  /** How long the browser kept the request before it sent it. */
  held: number;
  protocol?: string | undefined;
}

/** How many pictures may be on their way at once: as many as the browser sends without keeping them waiting. */
export function createLoadPacer({ ceiling, now = () => performance.now() }: LoadPacerOptions) {
  let cap = ceiling;
  let limit = ceiling;
  let cutAt = Number.NEGATIVE_INFINITY;
  return {
    limit: () => limit,
    record({ start, held, protocol }: LoadTiming): void {
      if (protocol && /^http\/1/i.test(protocol)) {
        cap = OLD_PROTOCOL_CEILING;
        limit = Math.min(limit, cap);
      }
      // They tell of the time before.
      if (start < cutAt) return;
      if (held > HELD_LONG_MS && limit > FLOOR) {
        limit = Math.max(FLOOR, Math.floor(limit / 2));
        cutAt = now();
      } else if (held < HELD_SHORT_MS) limit = Math.min(cap, limit + 2);
    },
  };
}
interface LoadPacerOptions {
  ceiling: number;
  now?: () => number;
}
export type LoadPacer = ReturnType<typeof createLoadPacer>;

/** Tells the pacer what becomes of each request for Orvel's media, until it is called back. */
export function observeMediaResourceTiming({ record }: Pick<LoadPacer, "record">): () => void {
  const [navigation] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  if (navigation?.nextHopProtocol) record({ start: 0, held: 0, protocol: navigation.nextHopProtocol });
  const observer = new PerformanceObserver((list) => {
    for (const entry of list.getEntries() as PerformanceResourceTiming[]) {
      if (!entry.requestStart || !entry.name.includes("/orvel/api/media/")) continue;
      const connecting = Math.max(0, entry.connectEnd - entry.connectStart);
      const lookup = Math.max(0, entry.domainLookupEnd - entry.domainLookupStart);
      const held = Math.max(0, entry.requestStart - entry.startTime - connecting - lookup);
      record({ start: entry.startTime, held, protocol: entry.nextHopProtocol });
    }
  });
  observer.observe({ type: "resource" });
  return () => observer.disconnect();
}
