import { baseName } from "./normalize-image";

const MAY_MOVE = new Set(["image/gif", "image/png", "image/apng", "image/webp", "image/avif"]);
/** Browsers take a shorter delay for a forgotten one, and show such a picture this long. */
const SHORTEST_DELAY_US = 10_000;
const FORGOTTEN_DELAY_US = 100_000;
/** Many formats know hundredths of a second only: delays that differ by less are meant to be the same. */
const SAME_DELAY_US = 10_000;
/** Delays without a common measure are kept to a fiftieth of a second. */
const FINEST_STEP_US = 20_000;
const LIMIT_MS = 180_000;
/** So that flat colours and small print stay as they are. */
const BITS_PER_PIXEL = 4;

const commonMeasure = (a: number, b: number): number => (b === 0 ? a : commonMeasure(b, a % b));

interface Movement {
  /** When each picture begins, in microseconds, and the end of the last one. */
  begins: number[];
  isClear: boolean;
  width: number;
  height: number;
}

async function readMovement(decoder: ImageDecoder, count: number): Promise<Movement> {
  const movement: Movement = { begins: [0], isClear: false, width: 0, height: 0 };
  for (let frameIndex = 0; frameIndex < count; frameIndex++) {
    const { image } = await decoder.decode({ frameIndex });
    const told = image.duration ?? 0;
    movement.begins.push(movement.begins.at(-1)! + (told <= SHORTEST_DELAY_US ? FORGOTTEN_DELAY_US : told));
    movement.isClear ||= /A$/.test(image.format ?? "");
    movement.width = image.displayWidth;
    movement.height = image.displayHeight;
    image.close();
  }
  return movement;
}

/** Films here have frames of one length: the longest with which each picture comes and goes in time. */
function frameLength(begins: readonly number[]): number {
  const delays = begins.slice(1).map((begin, at) => begin - begins[at]!);
  if (Math.max(...delays) - Math.min(...delays) <= SAME_DELAY_US) return begins.at(-1)! / delays.length;
  return Math.max(delays.reduce(commonMeasure), FINEST_STEP_US);
}

async function encodeFilm(file: File, decoder: ImageDecoder, count: number): Promise<File | null> {
  const { BufferTarget, Output, Quality, VideoSample, VideoSampleSource, WebMOutputFormat } = await import(
    "mediabunny"
  );
  const { begins, isClear, width, height } = await readMovement(decoder, count);
  const step = frameLength(begins);
  const frameRate = 1e6 / step;
  const target = new BufferTarget();
  const output = new Output({ format: new WebMOutputFormat(), target });
  const frames = new VideoSampleSource({
    codec: "vp9",
    quality: new Quality({
      bitrate: Math.max(500_000, width * height * BITS_PER_PIXEL * Math.min(frameRate, 10)),
    }),
    alpha: isClear ? "keep" : "discard",
    keyFrameInterval: 1,
  });
  output.addVideoTrack(frames, { frameRate });
  // The same picture gives the same film, byte by byte, by which it is known when it comes again.
  output.setMetadataTags({ creationTime: new Date(file.lastModified) });
  await output.start();
  const end = performance.now() + LIMIT_MS;
  try {
    let at = 0;
    let shown = (await decoder.decode({ frameIndex: 0 })).image;
    try {
      for (let frame = 0; (frame + 0.5) * step < begins.at(-1)!; frame++) {
        if (performance.now() > end) throw new Error("This takes too long.");
        const next = begins.findLastIndex((begin) => begin <= (frame + 0.5) * step);
        if (next !== at) {
          shown.close();
          shown = (await decoder.decode({ frameIndex: next })).image;
          at = next;
        }
        const sample = new VideoSample(shown.clone(), {
          timestamp: frame / frameRate,
          duration: 1 / frameRate,
        });
        await frames.add(sample);
        sample.close();
      }
    } finally {
      shown.close();
    }
    await output.finalize();
  } catch (error) {
    await output.cancel();
    throw error;
  }
  const name = `${baseName(file.name, "picture")}.webm`;
  return new File([target.buffer!], name, { type: "video/webm", lastModified: file.lastModified });
}

/** Whether a picture has more than one frame. */
async function openMoving(
  file: File,
  type: string,
): Promise<{ decoder: ImageDecoder; count: number } | null> {
  if (!MAY_MOVE.has(type) || typeof ImageDecoder === "undefined") return null;
  const decoder = new ImageDecoder({ data: file.stream(), type: type === "image/apng" ? "image/png" : type });
  try {
    await decoder.tracks.ready;
    if (decoder.tracks.selectedTrack?.animated) {
      await decoder.completed;
      const count = decoder.tracks.selectedTrack.frameCount;
      if (count > 1) return { decoder, count };
    }
  } catch {
    // Whoever reads the picture tells what is wrong with it.
  }
  decoder.close();
  return null;
}

/**
 * A picture that moves, as a film of one round with its delays and clear parts. The very same file where nothing
 * moves; null where it does, but no film can be made of it here or `isStill` asks for none.
 */
export async function filmOfAnimatedPicture(
  file: File,
  type: string,
  isStill: boolean,
): Promise<File | null> {
  const moving = await openMoving(file, type);
  if (!moving) return file;
  try {
    return isStill ? null : await encodeFilm(file, moving.decoder, moving.count);
  } catch (error) {
    console.warn("[velk] An animated picture could not be made into a film.", error);
    return null;
  } finally {
    moving.decoder.close();
  }
}
