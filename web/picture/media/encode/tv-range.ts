import { type EncoderSetup, isOwnEncoder } from "./encoder";

/** A picture to be made anew. */
export interface DrawnFrame {
  drawn: VideoFrame;
  /** For an encoder that overlooks some changes. */
  marksChanges: boolean;
}

export interface TvRangeFrames {
  /** A frame of what the canvas shows now, which must be opaque. */
  take(canvas: OffscreenCanvas, timestamp: number): Promise<VideoFrame>;
  /** Frames still under way are never answered. */
  close(): void;
}

/**
 * Makes frames whose colours every player shows right: in the range of television, BT.709. Left to itself, the
 * browser writes the full range, and players that don't look for that crush dark and bright parts. A thread of its own
 * does the work.
 */
export function createTvRangeFrames(encoder: EncoderSetup): TvRangeFrames {
  const worker = new Worker(new URL("./tv-range.worker.ts", import.meta.url), { type: "module" });
  const marksChanges = isOwnEncoder(encoder);
  const waiting: { fulfil(frame: VideoFrame): void; reject(error: Error): void }[] = [];
  worker.onmessage = ({ data }: MessageEvent<VideoFrame | string>) => {
    const next = waiting.shift()!;
    if (typeof data === "string") next.reject(new Error(data));
    else next.fulfil(data);
  };
  let fault: Error | null = null;
  worker.onerror = ({ message }) => {
    // Where its program can't be loaded, there is no message, and nothing will ever be answered.
    fault = new Error(message || "A part of the program could not be loaded. Check your connection.");
    for (const { reject } of waiting.splice(0)) reject(fault);
  };
  return {
    async take(canvas, timestamp) {
      if (fault) throw fault;
      const drawn = new VideoFrame(canvas, { timestamp });
      const made = new Promise<VideoFrame>((fulfil, reject) => waiting.push({ fulfil, reject }));
      worker.postMessage({ drawn, marksChanges } satisfies DrawnFrame, [drawn]);
      return made;
    },
    close() {
      // A worker takes those that it has started along. When they end just before it, the browser may keep both for good.
      if (typeof document !== "undefined") worker.terminate();
    },
  };
}
