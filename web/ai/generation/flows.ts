import type { AssetRecord } from "@document/sources";
import { type EditorWorld, noneOf, queryEntities, saveWorldState } from "@document/world/core";
import type { Size } from "@ground/basics";
import { notices } from "@ground/page";
import { importMediaAsset } from "@picture/media/import";
import { generationNameFromPrompt } from "@service/studio";
import { generationEvents } from "./events";
import { aloneWith, type PendingMedia, pendingMedia, tellItWaits } from "./pending";
import {
  fillPlaceholders,
  findPlace,
  type Place,
  type Placeholders,
  placePlaceholders,
  removePlaceholders,
  showPlace,
} from "./placeholders";
import {
  type GenerationRequest,
  type GenerationResult,
  insist,
  isOpen,
  ProjectClosed,
  refused,
  requestGeneration,
  serviceOfPerson,
  untilEditable,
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

function findRoom(world: EditorWorld, settings: GenerationSettings): Place {
  if (settings.mode === "VOICE" || settings.mode === "AUDIO") {
    return findPlace(world, { count: 1, size: "sound", gap: 0 });
  }
  const size = SIZES[settings.aspectRatio] ?? SIZES["16:9"]!;
  return findPlace(world, { count: settings.mode === "IMAGE" ? settings.count : 1, size, gap: GAP });
}

/** Has something made as the settings say, and answers where it lies. Nothing of it is in the project yet. */
export async function requestMedia(
  world: EditorWorld,
  settings: GenerationSettings,
): Promise<GenerationResult> {
  const request = await describe(world, settings);
  return requestGeneration(world, { ...request, config: generationConfigOf(settings) });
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

/** Whether a layer shows what was made: the page may have ended right after it was put there. */
function isInPlace(world: EditorWorld, generationId: string | undefined): boolean {
  const { AssetId, Deleted } = world.components;
  return queryEntities(world, [AssetId, noneOf(Deleted)]).some(
    (one) => !!generationId && world.assets.get(AssetId[one] ?? "")?.generationId === generationId,
  );
}

/** Waits for what is being made, and puts it where room was kept. It is forgotten once that is on the disk. */
async function bringToPlace(
  world: EditorWorld,
  pending: PendingMedia,
  places: Placeholders,
): Promise<readonly AssetRecord[]> {
  const { name, mode, request } = pending;
  try {
    const result = await requestGeneration(world, request, name, (generationId) =>
      pendingMedia.keep(world, { ...pending, generationId }),
    );
    await untilEditable(world);
    const assets = await importGenerated(world, generationNameFromPrompt(request.prompt), result);
    await untilEditable(world);
    fillPlaceholders(world, LABELS[mode], places, assets);
    // Whoever waits for their turn finds it done.
    await world.store.queue.drain().then(
      () => pendingMedia.forget(world, name),
      () => {},
    );
    return assets;
  } catch (error) {
    if (!(error instanceof ProjectClosed)) {
      pendingMedia.forget(world, name);
      removePlaceholders(world, places.layers);
      console.error("Generation failed:", error);
    }
    throw error;
  }
}

/**
 * Makes something new for the canvas: places are kept at once, and filled when it is there. Rejects when it fails. What
 * comes after the project was closed is put there when it opens again. `covered` pixels at the canvas's bottom are hidden.
 */
export async function generateMedia(
  world: EditorWorld,
  settings: GenerationSettings,
  covered = 0,
): Promise<void> {
  if (settings.mode === "AUDIO") throw refused("AUDIO");
  // Whoever has to sign in first finds the canvas as it was.
  serviceOfPerson();
  const { about, asked } = describeUse(settings);
  const startedAt = performance.now();
  const tell = (event: string, more: object) =>
    generationEvents.track(`generation_${event}`, { ...about, ...more });
  const soFar = () => ({ duration_ms: Math.round(performance.now() - startedAt) });
  tell("started", asked);
  const place = findRoom(world, settings);
  const places = placePlaceholders(world, place);
  const before = world.camera;
  showPlace(world, place, covered);
  const shown = world.camera;
  try {
    const request = await describe(world, settings).catch((error) => {
      removePlaceholders(world, places.layers);
      throw error;
    });
    const pending: PendingMedia = {
      name: crypto.randomUUID(),
      mode: settings.mode,
      request: { ...request, config: generationConfigOf(settings) },
      place,
      askedAt: Date.now(),
    };
    pendingMedia.keep(world, pending);
    const assets = await aloneWith(pending, () => bringToPlace(world, pending, places));
    tell("completed", { ...(settings.mode === "IMAGE" && { count: assets.length }), ...soFar() });
  } catch (error) {
    if (error instanceof ProjectClosed) {
      tellItWaits();
      return;
    }
    // Unless the person has moved on, they see what they saw before.
    if (world.camera === shown) {
      world.camera = before;
      saveWorldState(world);
    }
    const reason = error instanceof Error ? error.message.slice(0, 200) : "unknown";
    tell("failed", { error: reason, ...soFar() });
    throw error;
  }
}

/** Goes on with what was being made for a project when it was closed. */
export function resumeGenerations(world: EditorWorld): void {
  for (const kept of pendingMedia.list(world)) {
    aloneWith(kept, async () => {
      const pending = pendingMedia.find(world, kept.name);
      if (!pending || !isOpen(world)) return;
      if (isInPlace(world, pending.generationId)) return pendingMedia.forget(world, pending.name);
      await bringToPlace(world, pending, placePlaceholders(world, pending.place));
    }).catch((error) => {
      if (!(error instanceof ProjectClosed)) notices.error("Couldn’t generate", notices.explain(error));
    });
  }
}
