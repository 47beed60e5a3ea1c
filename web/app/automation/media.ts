/*
 * Answers the commands that look into films and sounds or listen to them. A handler turns an id or
 * a path into a record, and those that need a certain kind of media refuse the rest before any
 * work starts. Reading the container happens here; pictures, transcripts and answers to questions
 * come from the functions it calls. Listening alone is wrapped in requireAuth.
 */
import { transcribeAsset } from "@canvas/speech";
import { type AssetRecord, openMediaInput, readAssetFile } from "@document/sources";
import {
  renderFilmFrames,
  renderFrameSheets,
  renderVideoFilmstrip,
  renderWaveformImage,
} from "@picture/media/analysis";
import type { InputTrack } from "mediabunny";
import * as z from "zod";
import { ASSET_REF, resolveAssetRef } from "./assets";
import { listenTo } from "./listen";
import { listOf, openWorld, type Procedure, procedure, requireAuth, text } from "./procedure";

/** The most pixels of a frame. */
const FRAME_QUALITY_PIXELS = {
  small: 384 ** 2,
  medium: 768 ** 2,
  large: 1536 ** 2,
  fullres: Number.POSITIVE_INFINITY,
} as const;
/**
 * So many packets are enough for the rates of a track, which spares reading a long file to its
 * end.
 */
const PROBE_PACKET_SAMPLE = 200;

/**
 * Shared by the filmstrip and the waveform, which take the scale out and pass the rest on as the
 * window.
 */
const WINDOW = { start: z.number().optional(), end: z.number().optional(), scale: z.number().optional() };

function requireKind(asset: AssetRecord, kinds: readonly AssetRecord["type"][], what: string): void {
  if (!kinds.includes(asset.type)) throw new Error(`Asset ${asset.id} is not ${what}.`);
}

/** Those below 0 count from the end. */
function checkTimes(times: readonly number[], duration: number): void {
  const length = `${duration.toFixed(2)}s`;
  // For a clip of 10 seconds, 10 and -3 pass, the latter meaning 7, while 12 and -12 are refused.
  for (const time of times) {
    if (time > duration) throw new Error(`--time ${time}s is past the asset's duration (${length}).`);
    if (time < -duration)
      throw new Error(`--time ${time}s counts past the start of the clip (duration ${length}).`);
  }
}

/** The picture of an answer as base64, as all procedures give it. */
const withBase64 = ({ dataUrl, ...rest }: { dataUrl: string }) => ({
  base64: dataUrl.slice(dataUrl.indexOf(",") + 1),
  ...rest,
});

async function describeTrack(track: InputTrack): Promise<object> {
  const facts = {
    id: track.id,
    type: track.type,
    codec: await track.getCodec(),
    language: await track.getLanguageCode(),
    firstTimestamp: await track.getFirstTimestamp(),
    duration: await track.computeDuration(),
    ...(await track.computePacketStats(PROBE_PACKET_SAMPLE)),
  };
  if (track.isVideoTrack())
    return {
      ...facts,
      codedWidth: await track.getCodedWidth(),
      codedHeight: await track.getCodedHeight(),
      displayWidth: await track.getDisplayWidth(),
      displayHeight: await track.getDisplayHeight(),
      rotation: await track.getRotation(),
    };
  // Tracks that are neither picture nor sound, such as subtitles, end with the common facts.
  if (!track.isAudioTrack()) return facts;
  return {
    ...facts,
    sampleRate: await track.getSampleRate(),
    channels: await track.getNumberOfChannels(),
  };
}

/** What a file holds. One that no container library reads is told as far as the project knows it. */
async function probe(asset: AssetRecord): Promise<object> {
  const file = await readAssetFile(asset);
  const { id, name, type, mimeType, width, height } = asset;
  const known = { id, name, type, mimeType, size: file.size, width, height };
  // Opened outside the try, so only what fails from here on falls back to the facts of the
  // project.
  const input = await openMediaInput(file);
  try {
    // The raw tags and the attached images are held back, as they can carry whole files of bytes;
    // of the images only the number is told.
    const { raw: _, images, ...tags } = await input.getMetadataTags();
    const tracks: object[] = [];
    for (const track of await input.getTracks()) tracks.push(await describeTrack(track));
    return {
      ...known,
      format: (await input.getFormat()).name,
      mimeType: await input.getMimeType(),
      duration: await input.computeDuration(),
      tags: { ...tags, ...(images?.length && { attachedImages: images.length }) },
      tracks,
    };
  } catch {
    return { ...known, format: null, tracks: [] };
  } finally {
    // Runs after a failure as well, so that the input is given back either way.
    input.dispose();
  }
}

export const mediaProcedures: Record<string, Procedure> = {
  "media.probe": procedure(ASSET_REF, async (ref) => probe(await resolveAssetRef(await openWorld(), ref))),
  "media.frame": procedure(
    {
      ...ASSET_REF,
      times: listOf(z.number()).optional(),
      count: z.number().int().positive().optional(),
      start: z.number().optional(),
      end: z.number().optional(),
      quality: z.enum(["small", "medium", "large", "fullres"]).optional(),
      auto: z.boolean().optional(),
      combine: z.boolean().optional(),
      perSheet: z.number().int().positive().optional(),
    },
    async ({ id, path, quality, combine = true, perSheet, times, ...choice }) => {
      const asset = await resolveAssetRef(await openWorld(), { id, path });
      requireKind(asset, ["VIDEO"], "a video");
      // With --auto or --count the moments are picked elsewhere, so --times is neither checked nor
      // passed on.
      const isChosen = choice.auto || choice.count !== undefined;
      // An asset of unknown length counts as 0 seconds long, so any time but 0 is refused for it.
      if (!isChosen) checkTimes(times ?? [], asset.duration ?? 0);
      // With no choice and no times at all, the picture at 0 seconds is taken.
      const wanted = { ...choice, times: isChosen ? undefined : times?.length ? times : [0] };
      // A sheet starts from full size, single pictures from small, which is at most 384 × 384 =
      // 147456 pixels each. A quality that is named goes before both.
      const mostPixels = FRAME_QUALITY_PIXELS[quality ?? (combine ? "fullres" : "small")];
      if (combine) return renderFrameSheets(asset, wanted, { perSheet, mostPixels });
      return renderFilmFrames(asset, wanted, mostPixels);
    },
  ),
  "media.filmstrip": procedure({ ...ASSET_REF, ...WINDOW }, async ({ id, path, scale, ...window }) => {
    const asset = await resolveAssetRef(await openWorld(), { id, path });
    requireKind(asset, ["VIDEO"], "a video");
    return withBase64(await renderVideoFilmstrip(asset, window, scale));
  }),
  "media.waveform": procedure({ ...ASSET_REF, ...WINDOW }, async ({ id, path, scale, ...window }) =>
    withBase64(
      await renderWaveformImage(await resolveAssetRef(await openWorld(), { id, path }), window, scale),
    ),
  ),
  "media.transcribe": procedure(ASSET_REF, async (ref) => {
    const asset = await resolveAssetRef(await openWorld(), ref);
    requireKind(asset, ["AUDIO", "VIDEO"], "a video or audio asset");
    return { segments: await transcribeAsset(asset) };
  }),
  "media.listen": requireAuth(
    procedure(
      {
        ...ASSET_REF,
        prompt: text,
        start: z.number().optional(),
        end: z.number().optional(),
        stripVideo: z.boolean().optional(),
      },
      async ({ id, path, ...question }) => {
        // Kept in a variable because listenTo needs it too: the name of the upload is made from
        // the project and its assets.
        const world = await openWorld();
        const asset = await resolveAssetRef(world, { id, path });
        requireKind(asset, ["AUDIO", "VIDEO"], "a video or audio asset");
        return listenTo(world, asset, question);
      },
    ),
  ),
};
