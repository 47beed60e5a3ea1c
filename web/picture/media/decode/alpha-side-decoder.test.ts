/*
 * Drives `AlphaSideDecoder` with a fake host, so neither a real decoder nor WebGL is needed. Tests
 * submit packets to announce timestamps, then hand in colour and alpha frames in a chosen order.
 * What the host is told to show gathers in `shown` as text, which makes both the outcome and its
 * order checkable.
 */
import { expect, test } from "vitest";
import { AlphaSideDecoder } from "./alpha-side-decoder";

class Frame {
  closed = false;
  constructor(readonly timestamp: number) {}
  close() {
    this.closed = true;
  }
}
const asFrame = (frame: Frame) => frame as unknown as VideoFrame;

function create(merge: (color: Frame, alpha: Frame) => Promise<unknown> = async () => ({})) {
  const shown: string[] = [];
  // Does nothing until the first accepted packet has the decoder made. After a reset it still
  // carries the old epoch, which is how a late frame is imitated.
  let output = (_: VideoFrame) => {};
  const decoder = new AlphaSideDecoder({
    makeDecoder(made) {
      output = made;
      return { decode: () => {}, flush: async () => {}, close: () => {} };
    },
    merge: merge as never,
    emit: (_, timestamp) => shown.push(`joined ${timestamp}`),
    emitColor: (frame) => shown.push(`plain ${frame.timestamp}`),
    discard: () => {},
  });
  const packet = (timestamp: number, type = "delta") =>
    decoder.submit({
      type,
      sideData: { alpha: new Uint8Array(1) },
      microsecondTimestamp: timestamp,
      alphaToEncodedVideoChunk: () => ({}),
    } as never);
  return { decoder, shown, packet, alpha: (frame: Frame) => output(asFrame(frame)) };
}
/**
 * A timer fires only after the pending promise callbacks, so merges that need no timer of their
 * own are through by then.
 */
const settled = () => new Promise((done) => setTimeout(done));

test("colour and alpha are joined in whichever order they come", async () => {
  const { decoder, shown, packet, alpha } = create();
  packet(1, "key");
  packet(2);
  const frames = [new Frame(1), new Frame(1), new Frame(2), new Frame(2)];
  alpha(frames[0]!);
  expect(decoder.color(asFrame(frames[1]!))).toBe(true);
  decoder.color(asFrame(frames[2]!));
  alpha(frames[3]!);
  await settled();
  expect(shown).toEqual(["joined 1", "joined 2"]);
  expect(frames.every(({ closed }) => closed)).toBe(true);
  // No packet announced timestamp 3, so the frame is refused and stays with the caller.
  expect(decoder.color(asFrame(new Frame(3)))).toBe(false);
});

test("when alpha stops coming the colour goes on", () => {
  const { decoder, shown, packet } = create();
  for (let i = 0; i < 10; i++) packet(i, i === 0 ? "key" : "delta");
  for (let i = 0; i < 10; i++) decoder.color(asFrame(new Frame(i)));
  // Eight frames may wait: the ninth pushes out 0 and the tenth pushes out 1, while 2 to 9 still
  // wait.
  expect(shown).toEqual(["plain 0", "plain 1"]);
});

test("at the end nothing is left behind", async () => {
  const { decoder, shown, packet, alpha } = create(
    () => new Promise((resolve) => setTimeout(() => resolve({}), 20)),
  );
  for (const i of [1, 2]) packet(i, "key");
  for (const i of [1, 2]) decoder.color(asFrame(new Frame(i)));
  alpha(new Frame(1));
  await decoder.drain();
  // The merge takes 20 ms, yet comes first: `drain` awaits running merges before it releases
  // colour frames left without a partner.
  expect(shown).toEqual(["joined 1", "plain 2"]);
});

test("a jump closes what waits, and what arrives late", async () => {
  let finish = (_: unknown) => {};
  const { decoder, shown, packet, alpha } = create(() => new Promise((resolve) => (finish = resolve)));
  for (const i of [1, 2]) packet(i, "key");
  const frames = [1, 1, 2].map((timestamp) => new Frame(timestamp));
  decoder.color(asFrame(frames[0]!));
  alpha(frames[1]!);
  decoder.color(asFrame(frames[2]!));
  decoder.reset();
  const late = new Frame(2);
  alpha(late);
  // The pair being merged at the reset is closed only now, once its merge ends.
  finish({});
  await settled();
  expect([...frames, late].every(({ closed }) => closed)).toBe(true);
  expect(shown).toEqual([]);
});

test("a failed join costs the transparency, not the picture", async () => {
  const { decoder, shown, packet, alpha } = create(() => Promise.reject(new Error("no")));
  packet(1, "key");
  packet(2);
  // Frame 2 is handed in first, but waits for its alpha. The failed merge gives out frame 1, and
  // only then does `fail` release frame 2.
  decoder.color(asFrame(new Frame(2)));
  decoder.color(asFrame(new Frame(1)));
  alpha(new Frame(1));
  await settled();
  expect(shown).toEqual(["plain 1", "plain 2"]);
});
