import { openMediaInput } from "@document/sources";
import { baseName } from "./normalize-image";

const MAX_MOOV_BYTES = 64 * 1024 * 1024;
/** Seconds: a longer hole between two frames makes some players skip ahead. */
const GAP_LIMIT = 10;
/** Seconds: shorter shifts only make up for the frames that a decoder holds back. */
const EDIT_LIMIT = 0.5;
const REPAIR_LIMIT_MS = 45_000;
const MAX_OUTPUT_BYTES = 512 * 1024 * 1024;

export type TimelineInspection = { suspect: false } | { suspect: true; reason: "timeline-gap" | "edit-list" };

interface Box {
  type: string;
  start: number;
  end: number;
  header: number;
}

const typeAt = (view: DataView, at: number) =>
  String.fromCharCode(view.getUint8(at), view.getUint8(at + 1), view.getUint8(at + 2), view.getUint8(at + 3));

function* boxes(view: DataView, start: number, end: number): Generator<Box> {
  while (start + 8 <= end) {
    let size = view.getUint32(start);
    let header = 8;
    if (size === 1) {
      if (start + 16 > end) return;
      size = Number(view.getBigUint64(start + 8));
      header = 16;
    } else if (size === 0) {
      size = end - start;
    }
    if (size < header || start + size > end) return;
    yield { type: typeAt(view, start + 4), start, end: start + size, header };
    start += size;
  }
}

/** The payload of the first box along a path of nested ones. */
function find(
  view: DataView,
  start: number,
  end: number,
  ...path: string[]
): { start: number; end: number } | null {
  let place = { start, end };
  for (const name of path) {
    const box = [...boxes(view, place.start, place.end)].find(({ type }) => type === name);
    if (!box) return null;
    place = { start: box.start + box.header, end: box.end };
  }
  return place;
}

const timescaleOf = (view: DataView, payload: number) =>
  view.getUint32(payload + (view.getUint8(payload) === 1 ? 20 : 12));

/** The index of an MP4 file, without reading its media. */
async function readMoov(file: Blob): Promise<DataView | null> {
  let at = 0;
  while (at + 8 <= file.size) {
    const head = new DataView(await file.slice(at, at + 16).arrayBuffer());
    let size = head.getUint32(0);
    if (size === 1) {
      if (head.byteLength < 16) return null;
      size = Number(head.getBigUint64(8));
    } else if (size === 0) {
      size = file.size - at;
    }
    if (size < 8 || at + size > file.size) return null;
    if (typeAt(head, 4) === "moov") {
      return size > MAX_MOOV_BYTES ? null : new DataView(await file.slice(at, at + size).arrayBuffer());
    }
    at += size;
  }
  return null;
}

interface VideoTiming {
  timescale: number;
  /** Seconds of the movie, and the place in the track where the edit begins; −1 for an empty one. */
  edits: { segment: number; mediaTime: number }[];
  longestFrame: number;
}

function readVideoTiming(view: DataView, trak: { start: number; end: number }): VideoTiming | null {
  const inTrak = (...path: string[]) => find(view, trak.start, trak.end, ...path);
  const handler = inTrak("mdia", "hdlr");
  const header = inTrak("mdia", "mdhd");
  if (!handler || !header || typeAt(view, handler.start + 8) !== "vide") return null;
  const timescale = timescaleOf(view, header.start);
  if (timescale <= 0) return null;

  let longest = 0;
  const deltas = inTrak("mdia", "minf", "stbl", "stts");
  if (deltas) {
    const count = view.getUint32(deltas.start + 4);
    for (let i = 0, at = deltas.start + 8; i < count && at + 8 <= deltas.end; i++, at += 8) {
      longest = Math.max(longest, view.getUint32(at + 4));
    }
  }

  const edits: VideoTiming["edits"] = [];
  const list = inTrak("edts", "elst");
  if (list) {
    const wide = view.getUint8(list.start) === 1;
    const count = view.getUint32(list.start + 4);
    const length = wide ? 20 : 12;
    for (let i = 0, at = list.start + 8; i < count && at + length <= list.end; i++, at += length) {
      const segment = wide ? Number(view.getBigUint64(at)) : view.getUint32(at);
      const mediaTime = wide ? Number(view.getBigInt64(at + 8)) : view.getInt32(at + 4);
      edits.push({ segment, mediaTime });
    }
  }
  return { timescale, edits, longestFrame: longest / timescale };
}

/** Whether players will disagree about when a video's pictures are shown. */
export async function inspectMp4Timeline(file: Blob): Promise<TimelineInspection> {
  try {
    const view = await readMoov(file);
    if (!view) return { suspect: false };
    const start = view.getUint32(0) === 1 ? 16 : 8;
    const movie = find(view, start, view.byteLength, "mvhd");
    const movieScale = movie ? timescaleOf(view, movie.start) : 0;
    for (const { type, start: at, end, header } of boxes(view, start, view.byteLength)) {
      const timing = type === "trak" ? readVideoTiming(view, { start: at + header, end }) : null;
      if (!timing) continue;
      const { edits, timescale, longestFrame } = timing;
      const [edit] = edits;
      if (!edit) continue;
      if (longestFrame > GAP_LIMIT) return { suspect: true, reason: "timeline-gap" };
      const shift =
        edit.mediaTime < 0 ? (movieScale > 0 ? edit.segment / movieScale : 0) : edit.mediaTime / timescale;
      if (edits.length > 1 || shift > EDIT_LIMIT) return { suspect: true, reason: "edit-list" };
    }
  } catch {
    // A file that can't be read this way is left to the import itself.
  }
  return { suspect: false };
}

/** The video encoded anew with a plain timeline; null when that can't be done here or takes too long. */
export async function repairMp4Timeline(file: File): Promise<File | null> {
  const input = await openMediaInput(file);
  try {
    const { BufferTarget, Conversion, canEncodeVideo, Mp4OutputFormat, Output } = await import("mediabunny");
    if (!(await canEncodeVideo("avc"))) return null;
    const track = await input.getPrimaryVideoTrack();
    if (!track) return null;
    const duration = await track.computeDuration().catch(() => 0);
    const pixels = (await track.getDisplayWidth()) * (await track.getDisplayHeight());
    // Somewhat above the file's own rate, as encoding twice costs quality, within what the size can use.
    const ownRate = duration > 0 ? (1.5 * 8 * file.size) / duration : pixels * 4;
    const bitrate = Math.round(Math.min(Math.max(ownRate, pixels * 2, 500_000), pixels * 12 + 500_000));

    const target = new BufferTarget();
    const output = new Output({ format: new Mp4OutputFormat({ fastStart: "in-memory" }), target });
    const conversion = await Conversion.init({
      input,
      output,
      tracks: "primary",
      // Else the film would be another one each time it is imported.
      tags: { creationTime: null },
      video: { codec: "avc", forceTranscode: true, bitrate },
      showWarnings: false,
    });
    const losesPicture = conversion.discardedTracks.some(({ track: lost }) => lost.isVideoTrack());
    if (!conversion.isValid || losesPicture) return null;
    const timer = setTimeout(() => void conversion.cancel(), REPAIR_LIMIT_MS);
    try {
      await conversion.execute();
    } finally {
      clearTimeout(timer);
    }
    const { buffer } = target;
    if (!buffer?.byteLength || buffer.byteLength > MAX_OUTPUT_BYTES) return null;
    const name = `${baseName(file.name, "video")}.mp4`;
    return new File([buffer], name, { type: "video/mp4", lastModified: file.lastModified });
  } catch {
    return null;
  } finally {
    input.dispose();
  }
}
