/** Two ways of doing the same work; `bench/<name>.bench.ts` exports one as its default. */
export interface Comparison {
  peerName: string;
  /** The largest ratio of our time to the peer's that we accept. */
  atMost: number;
  /** In Node, or inside a Chromium page, where both sides find `document.body` empty. */
  where: "node" | "page";
  rounds?: number;
  /** Either side may return the milliseconds that count, when preparing shouldn't. */
  ours: () => unknown;
  peer: () => unknown;
  /** Closes what either side has started in Node. */
  end?: () => unknown;
}
