import { join } from "node:path";
import type { Input } from "mediabunny";
import { encode } from "../../encoder";
import { LIMITS } from "../../server";

/** The film as it was sent, and its copy. */
export const SENT = "sent";
export const COPY = "copy.mp4";

/** No page shows a film larger than this. */
const LONG_SIDE = 1920;
const MOST_FRAMES_PER_SECOND = 60;
/** So that the longest film keeps below what may be sent. */
const MOST_BITS = 5_000_000;

interface Played {
  pictures: readonly string[];
  sounds: readonly string[];
}
/** What every browser plays in MP4 files, and in Matroska ones. */
const IN_ISO: Played = { pictures: ["avc", "vp9", "av1"], sounds: ["aac", "mp3", "opus", "flac"] };
const IN_MATROSKA: Played = { pictures: ["vp8", "vp9", "av1"], sounds: ["opus", "vorbis"] };
/** Cameras write H.264 also with more colours than browsers know: its profile is told behind the first dot. */
const PLAIN_H264 = /^avc1\.(42|4d|58|64)/i;

/** Whether a file is one of the MP4 family. */
export async function isIsoFormat(input: Input): Promise<boolean> {
  const { MP4, QTFF } = await import("mediabunny");
  const format = await input.getFormat();
  return format === MP4 || format === QTFF;
}

/** Which parts of a film have to be written anew so that browsers play it, if only in an MP4 file; null when they do. */
export async function findUnplayable(input: Input): Promise<{ pictures: boolean; sound: boolean } | null> {
  const { MPEG_TS } = await import("mediabunny");
  const [film, sound] = await Promise.all([input.getPrimaryVideoTrack(), input.getPrimaryAudioTrack()]);
  const [codec, soundCodec] = [(await film?.getCodec()) ?? "", (await sound?.getCodec()) ?? ""];
  const isPlain = codec !== "avc" || PLAIN_H264.test((await film?.getCodecParameterString()) ?? "");
  const isPlayed = ({ pictures, sounds }: Played) => ({
    pictures: isPlain && pictures.includes(codec),
    sound: !sound || sounds.includes(soundCodec),
  });
  const now = isPlayed((await isIsoFormat(input)) ? IN_ISO : IN_MATROSKA);
  if (now.pictures && now.sound && (await input.getFormat()) !== MPEG_TS) return null;
  const then = isPlayed(IN_ISO);
  // A sound that can't be read here, such as a camcorder's uncompressed one, passes for none.
  return { pictures: !then.pictures, sound: !sound || !then.sound };
}

/**
 * Writes a copy that every browser plays beside a film that was sent, with nothing in it but what is seen and heard. False
 * when the film does as it is. It runs in a process of its own.
 */
export async function writePlayableCopy(encoder: string, folder: string): Promise<boolean> {
  const { FilePathSource, Input, MATROSKA, MP4, MPEG_TS, QTFF, WEBM } = await import("mediabunny");
  using input = new Input({
    formats: [MP4, QTFF, WEBM, MATROSKA, MPEG_TS],
    source: new FilePathSource(join(folder, SENT)),
  });
  const anew = await findUnplayable(input);
  if (!anew) return false;
  const isStream = (await input.getFormat()) === MPEG_TS;
  const format = (await isIsoFormat(input)) ? "mov" : isStream ? "mpegts" : "matroska";
  const size = `scale='min(iw,${LONG_SIDE})':'min(ih,${LONG_SIDE})':force_original_aspect_ratio=decrease:force_divisible_by=2`;
  const pictures = [
    ...["-vf", `${size},format=yuv420p`, "-fpsmax", String(MOST_FRAMES_PER_SECOND)],
    ...["-c:v", "libx264", "-preset", "veryfast", "-crf", "21"],
    ...["-maxrate", String(MOST_BITS), "-bufsize", String(2 * MOST_BITS)],
  ];
  const threads = String(LIMITS.asideThreads);
  await encode(
    encoder,
    [
      ...["-hide_banner", "-loglevel", "error", "-protocol_whitelist", "file", "-threads", threads],
      ...["-f", format, "-i", SENT],
      ...["-map", "0:V:0", "-map", "0:a:0?", "-map_metadata", "-1", "-map_chapters", "-1", "-dn", "-sn"],
      ...(anew.pictures ? pictures : ["-c:v", "copy"]),
      ...(anew.sound ? ["-c:a", "aac", "-b:a", "160k", "-ac", "2"] : ["-c:a", "copy"]),
      ...["-threads", threads, "-movflags", "+faststart", COPY],
    ],
    folder,
    LIMITS.aside.copying.seconds * 1000,
  );
  return true;
}
