/*
 * Turns a photo or video into the record that goes with a message: scaled pictures, a thumbnail
 * and, for a video, notes on its motion. Both entry points first keep the original under the
 * attachment's id, then choose the photo or the video path. A photo is decoded once and encoded
 * twice. A video is read in one pass that measures motion and picks key frames together, after
 * which single frames are fetched for the times that pass didn't reach. Failures are thrown to the
 * caller.
 */
import { type AttachmentKind, type AttachmentRecord, MOTION_NOTES_LIMIT } from "@contracts/agent";
import { clampRound, createPlaces, type Size, toHundredths } from "@ground/basics";
import type { VideoSample } from "mediabunny";
import { analyseMotion, atEvenPace, describeMotion, type GreyFrame, measureFrameMotion } from "./motion";
import {
  keepAttachmentOriginal,
  NAMELESS_PHOTO,
  UNSUPPORTED_FILE,
  velkIsPhotoFile,
  velkIsVideoFile,
} from "./originals";
import {
  drawingContext,
  type EncodedPicture,
  encodePicture,
  FRAME_EDGE,
  fitToLongestEdge,
  PHOTO_EDGE,
  readPicture,
  thumbnailDataUrl,
} from "./pictures";
import { withVideo } from "./video";

export const MAX_PHOTO_BYTES = 40 * 1024 * 1024;
/** Of a longer video only the beginning is measured. */
export const MOTION_MAX_SECONDS = 120;
/**
 * The analysis is given this same width along with the measured series, so the two must stay in
 * step.
 */
export const MOTION_FRAME_WIDTH = 96;
const FRAME_QUALITY = 0.8;
/**
 * Seconds of slack when frame times are compared, so that a frame at 5.2499999 still counts for a
 * wanted 5.25.
 */
const NEAR = 1e-6;

const toTenths = (value: number) => Math.round(value * 10) / 10;

/**
 * What is known before the file is read. It is spread unchanged into the finished record.
 */
type Subject = Pick<AttachmentRecord, "id" | "name" | "kind" | "mediaId">;

/** A large photo takes 100 MB while it is read, and keeps the page busy when it is drawn. */
const inTurn = createPlaces(2);

async function readPhotoAttachment(subject: Subject, file: File): Promise<AttachmentRecord> {
  // Checked before waiting for a place, so an oversized photo fails at once. The limit is
  // 41,943,040 bytes, while the message counts in millions: 50,000,000 bytes reads as 50 MB.
  if (file.size > MAX_PHOTO_BYTES) throw new Error(`Too big to send (${Math.round(file.size / 1e6)} MB)`);
  return inTurn(() => readPhoto(subject, file));
}

async function readPhoto(subject: Subject, file: File): Promise<AttachmentRecord> {
  const picture = await readPicture(file);
  try {
    const { source, width, height } = picture;
    // A JPEG can't be transparent, so its pixels needn't be searched for alpha. A file with an
    // empty type is searched.
    const keepAlpha = !/jpe?g/i.test(file.type);
    const image = await encodePicture(source, { width, height }, PHOTO_EDGE, { keepAlpha });
    return {
      ...subject,
      width,
      height,
      images: [image],
      thumb: await thumbnailDataUrl(source, { width, height }),
    };
  } finally {
    // The thumbnail is awaited inside the returned object, so both encodings are done with the
    // source by now.
    picture.close();
  }
}

/** The middles of equal parts of a clip. */
export function videoKeyFrameTimes(length: number): number[] {
  // A 6 s clip gives 4 parts, with middles at 0.75, 2.25, 3.75 and 5.25. A 1 s clip still gets 3,
  // anything over 10.5 s gets 8, and up to half a second a single one.
  const count = length <= 0.5 ? 1 : clampRound(Math.ceil(length / 1.5), 3, 8);
  return Array.from({ length: count }, (_, at) => (length * (at + 0.5)) / count);
}

/** Makes small grey pictures of frames, one after another. */
function greyReader({ width, height }: Size) {
  const w = MOTION_FRAME_WIDTH;
  // 1920 × 1080 becomes 96 × 54. An upright 1080 × 1920 would need 171 rows and is squeezed into
  // 96, which bounds the work for each frame.
  const h = clampRound((w * height) / Math.max(1, width), 1, w);
  const context = drawingContext(new OffscreenCanvas(w, h));
  return (
    draw: (context: OffscreenCanvasRenderingContext2D, width: number, height: number) => void,
  ): GreyFrame => {
    draw(context, w, h);
    const pixels = context.getImageData(0, 0, w, h).data;
    const data = new Uint8Array(w * h);
    // The weights add up to 256, so the shift by 8 divides them out again and white stays 255.
    // Green counts most, as it does for the eye.
    for (let at = 0; at < data.length; at++)
      data[at] = (77 * pixels[4 * at]! + 150 * pixels[4 * at + 1]! + 29 * pixels[4 * at + 2]!) >> 8;
    return { w, h, data };
  };
}

const MESSAGES = {
  noVideo: "This file has no video",
  cannotDecode: "This video's format can't be decoded here",
};

function readVideoAttachment(subject: Subject, file: File, signal?: AbortSignal): Promise<AttachmentRecord> {
  return withVideo(file, signal, MESSAGES, async ({ track, begin, length, width, height }) => {
    // Counted from the first picture, not in file time. A 200 s clip wants 12.5, 37.5 and so on up
    // to 187.5: the first five fall within the measured 120 s, the last three are fetched singly.
    const wanted = videoKeyFrameTimes(length);
    const images: EncodedPicture[] = [];
    let thumb = "";
    const motion = measureFrameMotion();
    const readGrey = greyReader({ width, height });
    const times: number[] = [];

    const { VideoSampleSink } = await import("mediabunny");
    const sink = new VideoSampleSink(track);
    const size = fitToLongestEdge({ width, height }, FRAME_EDGE);
    const show = async (sample: VideoSample) => {
      const canvas = new OffscreenCanvas(size.width, size.height);
      sample.draw(drawingContext(canvas), 0, 0, size.width, size.height);
      // Only the first key frame makes the thumbnail; later calls find it filled.
      thumb ||= await thumbnailDataUrl(canvas, size);
      const image = await encodePicture(canvas, size, FRAME_EDGE, { quality: FRAME_QUALITY });
      images.push({ ...image, at: toTenths(sample.timestamp - begin) });
    };
    for await (const sample of sink.samples(begin, begin + MOTION_MAX_SECONDS + NEAR)) {
      try {
        signal?.throwIfAborted();
        const time = sample.timestamp - begin;
        // One time is stored for each frame that is measured, in the same order, because
        // atEvenPace takes the two together.
        times.push(time);
        motion.add(readGrey((context, w, h) => sample.draw(context, 0, 0, w, h)));
        // The number of images is also the index of the next wanted time. The first frame to reach
        // that time is taken, and one frame may serve several times where frames lie far apart.
        while (images.length < wanted.length && wanted[images.length]! <= time + NEAR) await show(sample);
      } finally {
        // Decoded frames hold memory outside the garbage collector's care, so each is closed even
        // when measuring throws or the reading is ended.
        sample.close();
      }
    }
    // All that lies between the others would take minutes to decode.
    for (const time of wanted.slice(images.length)) {
      signal?.throwIfAborted();
      const sample = await sink.getSample(begin + time);
      if (sample) await show(sample).finally(() => sample.close());
    }
    if (!images.length) throw new Error("No frames could be read from this video");

    const { fps, ...series } = atEvenPace(motion.series, times);
    const isCut = length > MOTION_MAX_SECONDS;
    const more = isCut
      ? `\n- Measured the first ${MOTION_MAX_SECONDS} s only (the clip is ${Math.round(length)} s).`
      : "";
    const analysis = analyseMotion(series.change, fps, { ...series, width: MOTION_FRAME_WIDTH });
    return {
      ...subject,
      width,
      height,
      duration: toTenths(length),
      fps: toHundredths(fps),
      motion: describeMotion(analysis, MOTION_NOTES_LIMIT - more.length) + more,
      images,
      thumb,
    };
  });
}

/** Reads a file into what an assistant can see of it. An error is a sentence for the person. */
export async function velkReadFileAttachment(
  id: string,
  file: File,
  signal?: AbortSignal,
): Promise<AttachmentRecord> {
  // Kept before the type is checked or anything is decoded, so the original is there even when
  // reading fails.
  keepAttachmentOriginal(id, { file, name: file.name });
  if (velkIsVideoFile(file)) return readVideoAttachment({ id, name: file.name, kind: "video" }, file, signal);
  if (!velkIsPhotoFile(file)) throw new Error(UNSUPPORTED_FILE);
  return readPhotoAttachment({ id, name: file.name || NAMELESS_PHOTO, kind: "image" }, file);
}

/** The same for a file of the project's media. */
export async function velkReadMediaAttachment(
  id: string,
  mediaId: string,
  name: string,
  file: File,
  isVideo: boolean,
  signal?: AbortSignal,
): Promise<AttachmentRecord> {
  // No file is kept here: the media id is the way back to it.
  keepAttachmentOriginal(id, { name, mediaId });
  // The kind is "media" for photos and videos alike; only a video's record gets a duration, fps
  // and motion.
  const subject = { id, name, kind: "media" as AttachmentKind, mediaId };
  return isVideo ? readVideoAttachment(subject, file, signal) : readPhotoAttachment(subject, file);
}
