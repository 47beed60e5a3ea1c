import { type AssetRecord, loadPrimaryVideoTrack } from "@document/sources";
import { notePictureChange } from "@document/world/core";
import type { Size } from "@ground/basics";
import { hasGraphicsCard } from "@ground/page";
import type { InputVideoTrack, VideoSample } from "mediabunny";
import { shrinkFrame } from "./shrink";

/** One that can't be read must not keep the others' pictures back for ever. */
const PATIENCE_MS = 2000;
const TURN_MS = 10_000;
const FIRST_PICTURE_WIDTH = 480;

/** Films and photos whose picture at the playhead is still to come, and since when. */
const due = new Map<object, number>();
let waiting: (() => void)[] = [];

/** Tells whether a film or photo still owes the playhead its picture; others wait for that. */
export function notePlayheadPicture(film: object, isDue: boolean): void {
  if (isDue) due.set(film, performance.now());
  else due.delete(film);
  if (due.size > 0) return;
  for (const goOn of waiting) goOn();
  waiting = [];
}

export function isPlayheadWaiting(): boolean {
  const latest = performance.now() - PATIENCE_MS;
  for (const since of due.values()) if (since > latest) return true;
  return false;
}

export async function playheadServed(): Promise<void> {
  if (!isPlayheadWaiting()) return;
  await new Promise<void>((resolve) => {
    waiting.push(resolve);
    setTimeout(resolve, PATIENCE_MS);
  });
}

let held: Promise<void> | undefined;

/** Keeps lists and strips from decoding films until the function returned here is called. */
export function holdFilmPictures(): () => void {
  let goOn = () => {};
  held = new Promise((resolve) => {
    goOn = resolve;
  });
  return goOn;
}

async function* inTheirTime(seconds: readonly number[]) {
  for (const time of seconds) {
    await held;
    await playheadServed();
    yield time;
  }
}

export interface FilmPicture {
  canvas: HTMLCanvasElement | OffscreenCanvas;
  /** Seconds of the file. */
  timestamp: number;
}

interface SmallPicture {
  picture: ImageBitmap;
  /** Seconds of the file. */
  timestamp: number;
}
const smallPictures = new WeakMap<InputVideoTrack, SmallPicture[]>();
const SMALL_PICTURES_APART = 0.5;
const MOST_SMALL_PICTURES = 200;

/** The nearest of the pictures that were made for lists and strips: better than none while a frame is awaited. */
export function smallPictureNear(track: InputVideoTrack, seconds: number): SmallPicture | undefined {
  const away = ({ timestamp }: SmallPicture) => Math.abs(timestamp - seconds);
  return smallPictures
    .get(track)
    ?.reduce((nearest, picture) => (away(picture) < away(nearest) ? picture : nearest));
}

/** Whether the picture is kept. */
function keepSmallPicture(track: InputVideoTrack, picture: ImageBitmap, timestamp: number): boolean {
  const known = smallPictures.get(track) ?? [];
  const isSuperfluous = known.some((other) => Math.abs(other.timestamp - timestamp) < SMALL_PICTURES_APART);
  if (isSuperfluous || known.length >= MOST_SMALL_PICTURES) return false;
  smallPictures.set(track, [...known, { picture, timestamp }]);
  notePictureChange();
  return true;
}

/** Makes the small picture before the film is shown. Where a graphics card helps, the first frame is as quick. */
export async function prepareFirstPicture(asset: AssetRecord): Promise<void> {
  const track = hasGraphicsCard() ? null : await loadPrimaryVideoTrack(asset);
  if (!track || (await track.canBeTransparent())) return;
  const { width = 16, height = 9 } = asset;
  const size = { width: FIRST_PICTURE_WIDTH, height: Math.ceil((FIRST_PICTURE_WIDTH * height) / width) };
  const begin = await track.getFirstTimestamp();
  for await (const _ of shrunkenPictures(track, size, [Math.max(0, begin)])) return;
}

/** Decoded on the way, a frame becomes small on a thread of its own: drawing it would hold up a film that plays. */
async function* shrunkenPictures(
  track: InputVideoTrack,
  { width, height }: Size,
  seconds: AsyncIterable<number> | Iterable<number>,
): AsyncGenerator<FilmPicture | null, void, unknown> {
  const { VideoSampleSink } = await import("mediabunny");
  for await (const sample of new VideoSampleSink(track).samplesAtTimestamps(seconds)) {
    const picture = sample && (await shrinkCovering(sample, width, height));
    if (!picture) {
      yield null;
      continue;
    }
    const canvas = new OffscreenCanvas(width, height);
    const [left, top] = [(width - picture.width) / 2, (height - picture.height) / 2];
    canvas.getContext("2d")!.drawImage(picture, left, top);
    if (!keepSmallPicture(track, picture, sample.timestamp)) picture.close();
    yield { canvas, timestamp: sample.timestamp };
  }
}

async function shrinkCovering(sample: VideoSample, width: number, height: number) {
  try {
    const { displayWidth, displayHeight, rotation, flip } = sample;
    const scale = Math.max(width / displayWidth, height / displayHeight);
    return await shrinkFrame(sample.toVideoFrame(), {
      width: Math.round(displayWidth * scale),
      height: Math.round(displayHeight * scale),
      rotation,
      mirrored: flip,
    });
  } finally {
    sample.close();
  }
}

async function openPictures(track: InputVideoTrack, size: Size) {
  if (!hasGraphicsCard() && !(await track.canBeTransparent()))
    return (seconds: AsyncIterable<number>) => shrunkenPictures(track, size, seconds);
  const { CanvasSink } = await import("mediabunny");
  const sink = new CanvasSink(track, { ...size, fit: "cover", alpha: await track.canBeTransparent() });
  return (seconds: AsyncIterable<number>) => sink.canvasesAtTimestamps(seconds);
}

/** Single pictures are quick to make and don't stand in line behind whole films. */
const lastTurns = { single: Promise.resolve(), many: Promise.resolve() };

/**
 * Small pictures of a film at ascending times, for lists and strips, where nobody waits for them: one film is read
 * after another, once from end to end, and none while the playhead waits. What can't be decoded is left out.
 */
export async function* filmPictures(
  track: InputVideoTrack,
  size: Size,
  seconds: readonly number[],
): AsyncGenerator<FilmPicture, void, unknown> {
  const line = seconds.length > 1 ? "many" : "single";
  const turn = lastTurns[line];
  let endTurn = () => {};
  lastTurns[line] = new Promise((resolve) => {
    endTurn = resolve;
  });
  try {
    await turn;
    // Else one film after another would open a decoder, and all would go on at once in the end.
    await held;
    setTimeout(endTurn, TURN_MS);
    const picturesAt = await openPictures(track, size);
    let done = 0;
    while (done < seconds.length) {
      try {
        for await (const picture of picturesAt(inTheirTime(seconds.slice(done)))) {
          done += 1;
          if (picture) yield picture;
        }
        return;
      } catch {
        done += 1;
      }
    }
  } finally {
    endTurn();
  }
}
