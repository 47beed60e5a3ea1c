import { parseSubtitles, parseTranscript } from "@document/clips";
import { type AssetRecord, openMediaInput, soundStartOf } from "@document/sources";
import type { InputTrack, InputVideoTrack } from "mediabunny";
import { readSvgSize, UNREADABLE_PICTURE } from "./svg";

export type ProbedFields = Pick<AssetRecord, "type"> &
  Partial<
    Pick<AssetRecord, "width" | "height" | "frameRate" | "bitRate" | "duration" | "sampleRate" | "channels">
  >;

const TRANSCRIPTS = new Set(["application/json", "application/x-subrip", "text/vtt"]);

/** More than 100,000 captions: no film has so many. */
const MAX_TRANSCRIPT_BYTES = 10_000_000;

/** Coded sound always lasts a little longer than its picture. */
const SOUND_BEYOND_S = 0.5;

/** The end of a track; where the file was cut off on its way, of what there is. */
async function endOf(track: InputTrack): Promise<number> {
  const end = await track.computeDuration();
  if (end > 0) return end;
  const { EncodedPacketSink } = await import("mediabunny");
  let last = 0;
  for await (const { timestamp, duration } of new EncodedPacketSink(track).packets())
    last = timestamp + duration;
  return last;
}

/** What a media file holds. Rejects with a sentence when it isn't what its type says. */
export async function probeMediaFile(file: Blob, mimeType: string): Promise<ProbedFields> {
  if (mimeType.startsWith("image/")) return { type: "IMAGE", ...(await readImageSize(file, mimeType)) };
  if (TRANSCRIPTS.has(mimeType)) {
    if (file.size > MAX_TRANSCRIPT_BYTES)
      throw new Error("These subtitles are larger than 10 MB. Split them into several files.");
    const text = await file.text();
    if (mimeType === "application/json" && !holdsWords(text)) throw new Error("Unsupported file type");
    if (mimeType !== "application/json" && !(await parseSubtitles(text)).length)
      throw new Error("There are no subtitles in this file that can be read here.");
    return { type: "TRANSCRIPT" };
  }
  if (!mimeType.startsWith("audio/") && !mimeType.startsWith("video/"))
    throw new Error("Unsupported file type");
  const input = await openMediaInput(file);
  try {
    const sound = await input.getPrimaryAudioTrack();
    const channels = await sound?.getNumberOfChannels();
    const sampleRate = await sound?.getSampleRate();
    if (mimeType.startsWith("audio/")) {
      if (!sound || !sampleRate) throw new Error("Sample rate not found");
      if (!channels) throw new Error("Channels not found");
      const duration = (await endOf(sound)) - (await soundStartOf(sound));
      // In many a file of another kind some bytes look like a moment of sound. One that is tagged may have a large cover.
      const isMoment = mimeType === "audio/mpeg" && duration < 0.25 && file.size > 100_000;
      if (isMoment && (await file.slice(0, 3).text()) !== "ID3") throw new Error("Unsupported file type");
      return { type: "AUDIO", duration, sampleRate, channels };
    }
    const picture = await input.getPrimaryVideoTrack();
    if (!picture) throw new Error("Video track not found");
    const { averageBitrate, averagePacketRate } = await picture.computePacketStats();
    // Some containers start counting later than at 0; the film begins with its first picture.
    const begin = Math.max(0, await picture.getFirstTimestamp());
    const pictureEnd = await endOf(picture);
    // Recorders leave out pictures that are the same as before, while somebody goes on talking.
    const soundEnd = sound ? await endOf(sound) : 0;
    const end = soundEnd > pictureEnd + SOUND_BEYOND_S ? soundEnd : pictureEnd;
    return {
      type: "VIDEO",
      width: await picture.getDisplayWidth(),
      height: await picture.getDisplayHeight(),
      frameRate: await frameRateOf(picture, averagePacketRate),
      bitRate: averageBitrate,
      duration: end - begin,
      ...(sampleRate && channels ? { sampleRate, channels } : {}),
    };
  } finally {
    input.dispose();
  }
}

/** Many other things are kept as JSON, such as animations. */
function holdsWords(text: string): boolean {
  try {
    return parseTranscript(text).length > 0;
  } catch {
    return false;
  }
}

/** Films that were cut without being encoded anew may lack a picture with which a browser could begin. */
async function hasBeginning(picture: InputVideoTrack): Promise<boolean> {
  const { EncodedPacketSink } = await import("mediabunny");
  return (await new EncodedPacketSink(picture).getFirstKeyPacket({ verifyKeyPackets: true })) !== null;
}

/** Whether a film or sound lacks its end, as where its copy broke off or is still under way. */
export async function isCutOff(file: Blob): Promise<boolean> {
  const input = await openMediaInput(file);
  try {
    const tracks = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()];
    const ends = await Promise.all(tracks.flatMap((track) => track?.computeDuration() ?? []));
    return ends.some((end) => end <= 0);
  } finally {
    input.dispose();
  }
}

/** What of a film or sound file this browser has no decoder for. */
export async function listUnplayable(file: Blob): Promise<("picture" | "sound")[]> {
  const input = await openMediaInput(file);
  try {
    const video = await input.getPrimaryVideoTrack();
    const audio = await input.getPrimaryAudioTrack();
    const isShown = video && (await video.canDecode()) && (await hasBeginning(video));
    return [
      ...(video && !isShown ? (["picture"] as const) : []),
      ...(audio && !(await audio.canDecode()) ? (["sound"] as const) : []),
    ];
  } finally {
    input.dispose();
  }
}

/**
 * The average, except for recordings that skip unchanged frames: theirs would let all movement stutter, so
 * they get the rate at which frames follow one another while something moves. So do films that lack some frames where
 * they were cut without being encoded anew.
 */
async function frameRateOf(track: InputVideoTrack, average: number): Promise<number> {
  const { frameRateIsConstant, bestGuessFrameRate, underlyingFrameRate } =
    await track.computeFrameRateMetrics();
  if (underlyingFrameRate && underlyingFrameRate > average && underlyingFrameRate < 1.05 * average)
    return underlyingFrameRate;
  if (frameRateIsConstant || !(bestGuessFrameRate > 1.05 * average)) return average;
  return Math.min(bestGuessFrameRate, 120);
}

export async function readImageSize(
  file: Blob,
  mimeType: string,
): Promise<{ width: number; height: number }> {
  if (mimeType.startsWith("image/svg+xml")) return readSvgSize(file);
  const bitmap = await createImageBitmap(file).catch(() => {
    throw new Error(UNREADABLE_PICTURE);
  });
  const { width, height } = bitmap;
  bitmap.close();
  return { width, height };
}
