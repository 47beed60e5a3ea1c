import type { AssetRecord } from "@document/sources";
import { framesAt } from "./film-frames";
import { createFrameFingerprinter, FINGERPRINT_SIDE, fingerprintDistance } from "./fingerprint";

/** Looks at a film so many times a second. */
const FINGERPRINT_RATE = 2;
/** A frame that differs less from the one before is still. */
const STILL_THRESHOLD = 2 / 1024;
/** One that differs less from the last that was picked shows nothing new. */
const NOVELTY_THRESHOLD = 2 / 1024;
/** Seconds of motion, after which its calmest frame is offered. */
const MOTION_WINDOW = 4;

export interface Look {
  seconds: number;
  fingerprint: Float32Array;
}

/** Picks the frames that show something new, most of them still ones, and answers their seconds. */
export async function pickNovelFrames(
  looks: AsyncIterable<Look> | Iterable<Look>,
  most: number,
): Promise<number[]> {
  const picked: { seconds: number; novelty: number }[] = [];
  let lastPicked: Float32Array | undefined;
  let before: Float32Array | undefined;
  /** The calmest frame since the picture began to move. */
  let moving: { since: number; calmest: Look; motion: number } | undefined;

  function offer({ seconds, fingerprint }: Look) {
    const novelty = lastPicked ? fingerprintDistance(fingerprint, lastPicked) : Number.POSITIVE_INFINITY;
    if (novelty < NOVELTY_THRESHOLD) return;
    picked.push({ seconds, novelty });
    lastPicked = fingerprint;
  }

  for await (const look of looks) {
    const motion = before ? fingerprintDistance(look.fingerprint, before) : 0;
    before = look.fingerprint;
    if (motion <= STILL_THRESHOLD) {
      moving = undefined;
      offer(look);
      continue;
    }
    if (!moving) moving = { since: look.seconds, calmest: look, motion };
    else if (motion < moving.motion) moving = { ...moving, calmest: look, motion };
    if (look.seconds - moving.since < MOTION_WINDOW) continue;
    offer(moving.calmest);
    moving = undefined;
  }
  if (!picked.length) throw new Error("No frames could be decoded for auto frame selection.");
  return picked
    .sort((a, b) => (a.novelty === b.novelty ? 0 : b.novelty - a.novelty))
    .slice(0, most)
    .map(({ seconds }) => seconds)
    .sort((a, b) => a - b);
}

/** The telling frames of a part of a film, as seconds of the clip. */
export async function selectNovelFrames(
  asset: AssetRecord,
  { from, to, max }: { from: number; to: number; max: number },
): Promise<number[]> {
  const fingerprinter = await createFrameFingerprinter();
  const times = Array.from(
    { length: Math.ceil((to - from) * FINGERPRINT_RATE) },
    (_, at) => from + at / FINGERPRINT_RATE,
  );
  async function* looks() {
    let last = -1;
    const size = { width: FINGERPRINT_SIDE, height: FINGERPRINT_SIDE };
    for await (const frame of framesAt(asset, times, size, "fill")) {
      if (!frame || frame.seconds === last) continue;
      last = frame.seconds;
      yield { seconds: last, fingerprint: await fingerprinter.fingerprint(frame.canvas) };
    }
  }
  try {
    return await pickNovelFrames(looks(), max);
  } finally {
    fingerprinter.dispose();
  }
}
