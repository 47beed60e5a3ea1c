import { generationNameFromPrompt } from "@engine/cloud/studio";
import { importMediaAsset } from "@engine/media/import";
import type { AssetRecord } from "@engine/media/source";
import { notices } from "@engine/page";
import type { EditorWorld } from "@engine/world/core";
import { generationEvents } from "./events";
import {
  fillPlaceholders,
  type Placeholders,
  placePlaceholders,
  removePlaceholders,
  type Size,
} from "./placeholders";
import {
  type GenerationRequest,
  type GenerationResult,
  generate,
  insist,
  isOpen,
  ProjectClosed,
  refused,
  uploadForGeneration,
} from "./service";
import { type GenerationSettings, generationConfigOf, type SettingsOf } from "./settings";

/** How large something stands on the canvas until its own size is known. */
const SIZES: Readonly<Record<string, Size>> = {
  "16:9": { width: 1920, height: 1080 },
  "9:16": { width: 1080, height: 1920 },
  "1:1": { width: 1080, height: 1080 },
  "4:3": { width: 1440, height: 1080 },
  "3:4": { width: 1080, height: 1440 },
};
const GAP = 40;

const LABELS = {
  IMAGE: "Generate image",
  VIDEO: "Generate video",
  VOICE: "Generate voice",
  AUDIO: "Generate audio",
} as const;

async function uploadAsset(world: EditorWorld, id: string | undefined): Promise<string | undefined> {
  const asset = id === undefined ? undefined : world.assets.get(id);
  return asset && uploadForGeneration(asset);
}

async function requestImage(world: EditorWorld, given: SettingsOf<"IMAGE">): Promise<GenerationRequest> {
  const { model, prompt, aspectRatio, count, resolution, imageRefIds = [] } = given;
  const images = await Promise.all(imageRefIds.map((id) => uploadAsset(world, id)));
  const known = images.filter((image) => image !== undefined);
  return {
    ...{ mode: "image", model, prompt, aspectRatio, count },
    ...(resolution && { resolution }),
    ...(known.length > 0 && { images: known }),
  };
}

async function requestVideo(world: EditorWorld, given: SettingsOf<"VIDEO">): Promise<GenerationRequest> {
  const { model, prompt, aspectRatio, duration, generateAudio, resolution } = given;
  const [startFrame, endFrame] = await Promise.all([
    uploadAsset(world, given.startFrameImageId),
    uploadAsset(world, given.endFrameImageId),
  ]);
  return {
    ...{ mode: "video", model, prompt, aspectRatio, duration, generateAudio },
    ...(resolution && { resolution }),
    ...(startFrame && { startFrame }),
    ...(endFrame && { endFrame }),
  };
}

function describe(world: EditorWorld, settings: GenerationSettings): Promise<GenerationRequest> {
  if (settings.mode === "IMAGE") return requestImage(world, settings);
  if (settings.mode === "VIDEO") return requestVideo(world, settings);
  if (settings.mode === "AUDIO") return Promise.reject(refused("AUDIO"));
  const { model, prompt, voice } = settings;
  return Promise.resolve({ mode: "voice", model, prompt, voice });
}

function reserve(world: EditorWorld, settings: GenerationSettings, covered: number): Placeholders {
  if (settings.mode === "VOICE" || settings.mode === "AUDIO")
    return placePlaceholders(world, 1, "sound", 0, covered);
  const size = SIZES[settings.aspectRatio] ?? SIZES["16:9"]!;
  return placePlaceholders(world, settings.mode === "IMAGE" ? settings.count : 1, size, GAP, covered);
}

/** Has something made as the settings say, and answers where it lies. Nothing of it is in the project yet. */
export async function requestMedia(
  world: EditorWorld,
  settings: GenerationSettings,
): Promise<GenerationResult> {
  const request = await describe(world, settings);
  return generate(world, { ...request, config: generationConfigOf(settings) });
}

/** What was asked for, without the person's words. */
function describeUse(settings: GenerationSettings): { about: object; asked: object } {
  const { model, prompt } = settings;
  const about = { mode: settings.mode.toLowerCase(), model };
  const asked = { prompt_length: prompt.length };
  if (settings.mode === "IMAGE") {
    const { aspectRatio, count, imageRefIds = [] } = settings;
    return {
      about: { ...about, aspect_ratio: aspectRatio, count },
      asked: { ...asked, reference_count: imageRefIds.length },
    };
  }
  if (settings.mode === "VIDEO") {
    const { aspectRatio, duration, generateAudio, startFrameImageId, endFrameImageId } = settings;
    return {
      about: { ...about, aspect_ratio: aspectRatio },
      asked: {
        ...asked,
        duration,
        generate_audio: generateAudio,
        has_start_frame: !!startFrameImageId,
        has_end_frame: !!endFrameImageId,
      },
    };
  }
  return { about, asked: settings.mode === "VOICE" ? { ...asked, voice: settings.voice } : asked };
}

/** What `fetch` and reading an answer end with when the line breaks. */
const isLostLine = (error: unknown) => error instanceof TypeError;

/** Brings what was made into the project's media. */
export const importGenerated = (
  world: EditorWorld,
  name: string,
  { generationId, urls }: GenerationResult,
): Promise<AssetRecord[]> =>
  Promise.all(
    urls.map((url, at) => {
      const fields = {
        name: urls.length === 1 ? name : `${name} (${at + 1})`,
        generationId,
        generationOutputIndex: at,
      };
      return insist(world, () => importMediaAsset(world, url, fields), isLostLine);
    }),
  );

/**
 * Makes something new for the canvas: places are kept at once, and filled when it is there. Rejects when it fails; what
 * comes after the project was closed is among the person's creations. `covered` pixels at the canvas's bottom are hidden.
 */
export async function generateMedia(
  world: EditorWorld,
  settings: GenerationSettings,
  covered = 0,
): Promise<void> {
  if (settings.mode === "AUDIO") throw refused("AUDIO");
  const { about, asked } = describeUse(settings);
  const startedAt = performance.now();
  const tell = (event: string, more: object) =>
    generationEvents.track(`generation_${event}`, { ...about, ...more });
  const soFar = () => ({ duration_ms: Math.round(performance.now() - startedAt) });
  tell("started", asked);
  const places = reserve(world, settings, covered);
  try {
    const result = await requestMedia(world, settings);
    if (!isOpen(world)) throw new ProjectClosed();
    const name = generationNameFromPrompt(settings.prompt);
    const assets = await importGenerated(world, name, result);
    if (!isOpen(world)) throw new ProjectClosed();
    await fillPlaceholders(world, LABELS[settings.mode], places, assets);
    tell("completed", { ...(settings.mode === "IMAGE" && { count: assets.length }), ...soFar() });
  } catch (error) {
    if (error instanceof ProjectClosed) {
      // Those hold no speech.
      const title = settings.mode === "VOICE" ? "No speech was added" : "It will be among your creations";
      notices.info(title, "The project was closed before it was finished.");
      return;
    }
    removePlaceholders(world, places.layers);
    console.error("Generation failed:", error);
    const reason = error instanceof Error ? error.message.slice(0, 200) : "unknown";
    tell("failed", { error: reason, ...soFar() });
    throw error;
  }
}
