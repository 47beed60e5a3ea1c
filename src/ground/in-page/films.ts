interface Place {
  x: number;
  y: number;
}

/** In the page's own world: films of an area, cut out of that of the whole desktop. */
export function pageFilms() {
  /** Until the process knows of a window that has vanished, and has said so. */
  const VANISHED_MS = 150;
  const { MediaStreamTrackProcessor: Processor, MediaStreamTrackGenerator: Generator } =
    window as unknown as {
      MediaStreamTrackProcessor: new (from: { track: MediaStreamTrack }) => { readable: ReadableStream };
      MediaStreamTrackGenerator: new (of: {
        kind: "video";
      }) => MediaStreamTrack & {
        writable: WritableStream;
      };
    };
  /** Colours have half as many pixels, so that an area begins and ends on even ones. */
  const even = (length: number) => Math.floor(length / 2) * 2;
  const ends = new Set<() => void>();
  const stills = new Set<() => void>();
  /** Where the area begins; null while there is nothing to film, undefined where it doesn't move. */
  let filmAt: Place | null | undefined;

  /** Of a window that vanishes, the newest picture may show what lay behind it. The one before stays instead. */
  const keepLast = () => {
    const last: VideoFrame[] = [];
    let keptAt = 0;
    let latest = 0;
    return {
      keep(picture: VideoFrame) {
        latest = picture.timestamp;
        if (!filmAt || performance.now() - keptAt < VANISHED_MS) return;
        keptAt = performance.now();
        last.push(picture.clone());
        if (last.length > 2) last.shift()!.close();
      },
      still: () => last[0] && new VideoFrame(last[0], { timestamp: latest + 1 }),
      drop() {
        for (const picture of last.splice(0)) picture.close();
      },
    };
  };

  const cut = (track: MediaStreamTrack, area: Place & { width: number; height: number }) => {
    const visibleRect = {
      x: even(area.x),
      y: even(area.y),
      width: even(area.width),
      height: even(area.height),
    };
    const size = { displayWidth: visibleRect.width, displayHeight: visibleRect.height };
    const output = new Generator({ kind: "video" });
    const kept = keepLast();
    let controller: TransformStreamDefaultController<VideoFrame> | undefined;
    const standStill = () => {
      const still = kept.still();
      if (still) controller?.enqueue(still);
    };
    stills.add(standStill);
    const part = new TransformStream<VideoFrame, VideoFrame>({
      start(next) {
        controller = next;
      },
      transform(frame, next) {
        try {
          if (filmAt === null) return;
          const isWhole = frame.codedWidth === visibleRect.width && frame.codedHeight === visibleRect.height;
          if (filmAt) {
            const inside = (at: number, most: number) => even(Math.max(0, Math.min(at, most)));
            visibleRect.x = inside(filmAt.x, frame.codedWidth - visibleRect.width);
            visibleRect.y = inside(filmAt.y, frame.codedHeight - visibleRect.height);
          }
          const picture = isWhole ? frame.clone() : new VideoFrame(frame, { visibleRect, ...size });
          kept.keep(picture);
          next.enqueue(picture);
        } finally {
          frame.close();
        }
      },
    });
    const stop = output.stop.bind(output);
    output.stop = () => {
      stop();
      track.stop();
    };
    const ending = new AbortController();
    const end = () => ending.abort();
    ends.add(end);
    new Processor({ track }).readable
      .pipeThrough(part)
      .pipeTo(output.writable, { signal: ending.signal })
      // The page has stopped the picture, or the screen has gone.
      .catch(() => {})
      .finally(() => {
        ends.delete(end);
        stills.delete(standStill);
        kept.drop();
        track.stop();
        if (output.readyState === "live") {
          stop();
          output.dispatchEvent(new Event("ended"));
        }
      });
    return output;
  };

  return {
    cut,
    move(to: Place | null | undefined) {
      filmAt = to;
      if (to === null) for (const standStill of stills) standStill();
    },
    endAll() {
      for (const end of [...ends]) end();
    },
  };
}
