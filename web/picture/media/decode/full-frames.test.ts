/*
 * Checks when `FullFrameDecodeScheduler` has a source decode a full-size frame, when it gives the
 * bitmap up, and how it gets past decodes that fail or hang. A test makes a request, moves the
 * clock on by hand, then requests again to see whether a bitmap has come. The scheduler gets its
 * clock and its warning function from the test, so seconds of waiting pass at once.
 */
import { expect, test, vi } from "vitest";
import { FullFrameDecodeScheduler } from "./full-frames";

/** A clock that moves only when told. */
function createClock() {
  let now = 0;
  let last = 0;
  const timers = new Map<number, { at: number; callback: () => void }>();
  return {
    now: () => now,
    setTimeout(callback: () => void, delayMs: number) {
      timers.set(++last, { at: now + delayMs, callback });
      return last;
    },
    clearTimeout: (timer: unknown) => void timers.delete(timer as number),
    // Runs the timers due within the span, earliest first, with `now` set to the time each was
    // due. Timers that callbacks set on the way run too if they fall within the span.
    async pass(ms: number) {
      const end = now + ms;
      for (;;) {
        // Promise callbacks get their turn before each look at the timers, or a timer set after an
        // `await` would be missed.
        await new Promise((done) => setImmediate(done));
        const due = [...timers].filter(([, { at }]) => at <= end).sort(([, a], [, b]) => a.at - b.at)[0];
        if (!due) break;
        timers.delete(due[0]);
        now = Math.max(now, due[1].at);
        due[1].callback();
      }
      now = end;
    },
  };
}

const bitmap = () => ({ close: vi.fn() }) as unknown as ImageBitmap & { close: ReturnType<typeof vi.fn> };

function createSource(width = 3840, height = 2160) {
  const source = {
    frame: 10,
    decoded: [] as string[],
    decode: async (): Promise<ImageBitmap | null> => bitmap(),
    // 1280 × 720 is 921,600 too, so a source of that size has no more pixels than its tile.
    velkFullFrameInfo: () => ({ frame: source.frame, width, height, tilePixels: 921_600 }),
    velkDecodeFullFrame(frame: number, software: boolean) {
      source.decoded.push(`${frame}${software ? " in software" : ""}`);
      // Looked up at each call, so a test can replace `decode` after the source was made.
      return source.decode();
    },
  };
  return source;
}

const large = { pixels: 2_000_000, playing: false };

function create() {
  const clock = createClock();
  const warn = vi.fn();
  return { clock, warn, scheduler: new FullFrameDecodeScheduler(clock, warn) };
}

test("a resting playhead gets the frame at its full size, and playback gives it up", async () => {
  const { clock, scheduler } = create();
  const source = createSource();
  const wake = vi.fn();
  expect(scheduler.request(source, { ...large, wake })).toBeNull();
  await clock.pass(100);
  source.frame = 11;
  scheduler.request(source, { ...large, wake });
  // The new frame starts the wait again: it was requested at 100 ms, and nothing is decoded at 279
  // ms but frame 11 is by 281 ms.
  await clock.pass(179);
  expect(source.decoded).toEqual([]);
  await clock.pass(2);
  expect(source.decoded).toEqual(["11"]);
  expect(wake).toHaveBeenCalledOnce();
  const shown = scheduler.request(source, large)!;
  expect(shown).not.toBeNull();
  expect(scheduler.heldPixels).toBe(3840 * 2160);

  expect(scheduler.request(source, { ...large, playing: true, wake })).toBeNull();
  expect(shown.close).toHaveBeenCalled();
  expect(scheduler.heldPixels).toBe(0);
  scheduler.playbackStopped();
  expect(wake).toHaveBeenCalledTimes(2);
});

test("a video no sharper or larger than its preview asks for nothing", async () => {
  const { clock, scheduler } = create();
  const [small, far] = [createSource(1280, 720), createSource()];
  scheduler.request(small, large);
  scheduler.request(far, { ...large, pixels: 900_000 });
  await clock.pass(1000);
  expect([small.decoded, far.decoded]).toEqual([[], []]);
});

test("a video that is drawn small somewhere else, too, gets its full size all the same", async () => {
  const { clock, scheduler } = create();
  const source = createSource();
  const wake = vi.fn();
  scheduler.request(source, { ...large, wake });
  scheduler.request(source, { ...large, pixels: 900_000 });
  await clock.pass(200);
  expect(wake).toHaveBeenCalledOnce();
  expect(scheduler.request(source, large)).not.toBeNull();
});

test("frames share one budget: the one not drawn for longest makes room", async () => {
  const { clock, scheduler } = create();
  const sources = Array.from({ length: 5 }, () => createSource());
  for (const source of sources.slice(0, 4)) {
    scheduler.request(source, large);
    await clock.pass(200);
  }
  await clock.pass(1500);
  for (const source of sources.slice(1, 4)) scheduler.request(source, large);
  // Four frames of 8,294,400 pixels make 33,177,600; a fifth would bring them to 41,472,000, above
  // the 40,000,000 checked below. The first source wasn't requested again, so its frame has to go.
  scheduler.request(sources[4]!, large);
  await clock.pass(200);
  expect(scheduler.request(sources[4]!, large)).not.toBeNull();
  expect(scheduler.heldPixels).toBeLessThanOrEqual(40_000_000);
  expect(scheduler.request(sources[1]!, large)).not.toBeNull();
  expect(scheduler.request(sources[0]!, large)).toBeNull();
});

test("after two failures a video keeps its preview, and the person isn't told twice", async () => {
  const { clock, scheduler, warn } = create();
  const source = createSource();
  source.decode = () => Promise.reject(new Error("broken"));
  // Each frame is tried twice, the second time in software. Once frames 1 and 2 have failed both
  // ways, 3 and 4 aren't tried at all.
  for (source.frame = 1; source.frame < 5; source.frame++) {
    scheduler.request(source, large);
    await clock.pass(300);
  }
  expect(source.decoded).toEqual(["1", "1 in software", "2", "2 in software"]);
  expect(warn).toHaveBeenCalledOnce();
});

test("a decode that never ends frees the way, and its late picture is closed", async () => {
  const { clock, scheduler } = create();
  const [stuck, next] = [createSource(), createSource()];
  const late = bitmap();
  // Gets its real value once `decode` is called, so it must not be used before the stuck decode
  // has begun.
  let finish = (_: ImageBitmap) => {};
  stuck.decode = () => new Promise((resolve) => (finish = resolve));
  scheduler.request(stuck, large);
  await clock.pass(200);
  scheduler.request(next, large);
  await clock.pass(5000);
  expect(next.decoded).toEqual([]);
  await clock.pass(6000);
  expect(next.decoded).toEqual(["10"]);
  finish(late);
  // Moves no time, but lets the promise callbacks run that close the late picture.
  await clock.pass(0);
  expect(late.close).toHaveBeenCalled();
});
