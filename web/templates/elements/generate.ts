import type { AssetRecord } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { createSlots, sha256Hex } from "@ground/basics";
import { importMediaAsset, resolveSource } from "@picture/media/import";
import {
  AUDIO_MODELS,
  generationNameFromPrompt,
  imageModels,
  takesEndFrame,
  takesSound,
  VOICES,
  videoModels,
} from "@service/studio";
import { textOf } from "./values";

/** A file of the project, a path or an address, or media that are still to be made. */
export type MediaReference = string | AssetRef;

/** What a program wants to have made. */
export interface AssetSpec {
  type: "image" | "video" | "voice" | "audio";
  prompt: string;
  model?: string;
  aspectRatio?: string;
  /** Seconds. */
  duration?: number;
  /** The same prompt with another seed gives something else. */
  seed?: number;
  refs?: readonly MediaReference[];
  startFrame?: MediaReference;
  endFrame?: MediaReference;
  /** Whether a film has sound. */
  audio?: boolean;
  voice?: string;
}

/** Stands for media that are made once something shows them. */
export class AssetRef {
  constructor(readonly spec: AssetSpec) {}
}
export const isAssetRef = (value: unknown): value is AssetRef => value instanceof AssetRef;
export const getAssetSpec = (ref: AssetRef): AssetSpec => ref.spec;

type Options = Omit<AssetSpec, "type">;

function checkReferences(type: string, name: string, given: readonly unknown[]): void {
  for (const one of given)
    if (one !== undefined && !isAssetRef(one) && !(typeof one === "string" && one.trim()))
      throw new Error(`generate.${type}: ${name} must be a path, URL, asset id, or an AssetRef`);
}

const builderOf =
  (type: AssetSpec["type"], check: (options: Options) => void = () => {}) =>
  (options: Options): AssetRef => {
    if (typeof options?.prompt !== "string" || !options.prompt.trim())
      throw new Error(`generate.${type} requires a non-empty string prompt`);
    check(options);
    return new AssetRef({ type, ...options });
  };

/** What programs write in place of a file: `<Image src={generate.image({ prompt: "A lemon" })} />`. */
export const generate = Object.freeze({
  image: builderOf("image", ({ refs = [] }) => checkReferences("image", "refs", refs)),
  video: builderOf("video", ({ startFrame, endFrame, duration }) => {
    checkReferences("video", "startFrame", [startFrame]);
    checkReferences("video", "endFrame", [endFrame]);
    if (duration !== undefined && !(Number.isInteger(duration) && duration > 0))
      throw new Error("generate.video: duration must be a positive whole number of seconds");
  }),
  voice: builderOf("voice"),
  audio: builderOf("audio", ({ duration }) => {
    if (duration !== undefined && !(Number.isFinite(duration) && duration > 0))
      throw new Error("generate.audio: duration must be a positive number of seconds");
  }),
});

/** A request with everything that it left open, and its references as files of the project. */
export interface ProgramMediaRequest {
  type: AssetSpec["type"];
  prompt: string;
  /** Speech has only one. */
  model?: string;
  aspectRatio?: string;
  duration?: number;
  audio?: boolean;
  seed?: number;
  refIds?: readonly string[];
  startFrameId?: string;
  endFrameId?: string;
  voice?: string;
}

interface Made {
  generationId: string;
  urls: readonly string[];
}

/**
 * Who has media made for programs. Only a command fills this place: a program that runs again, as when its project is
 * opened, asks nobody anew.
 */
export const programMedia = createSlots<{
  sendGenerationRequest(world: EditorWorld, request: ProgramMediaRequest): Promise<Made>;
}>("media of programs", {
  sendGenerationRequest: () => Promise.reject(new Error("What this program had made is no longer there.")),
});

/** Media that are being made, by their requests. */
export type GenerationCache = Map<string, Promise<AssetRecord>>;

export async function buildGenerationRequest(
  world: EditorWorld,
  spec: AssetSpec,
  cache: GenerationCache,
): Promise<ProgramMediaRequest> {
  const { type, prompt, seed, aspectRatio = "16:9" } = spec;
  const idOf = async (source: MediaReference) => (await assetOfSource(world, source, cache)).id;
  if (type === "voice") return { type, prompt, voice: spec.voice ?? VOICES[0].value };
  if (type === "audio")
    return { type, prompt, model: spec.model ?? AUDIO_MODELS[0].id, duration: spec.duration };
  if (type === "image") {
    const refIds = await Promise.all((spec.refs ?? []).map(idOf));
    return { type, prompt, model: spec.model ?? imageModels()[0]!.id, aspectRatio, seed, refIds };
  }
  const { model = videoModels()[0]!.id, duration = 5, audio = false, startFrame, endFrame } = spec;
  checkVideoModelSupport({ model, aspectRatio, duration, audio, hasEndFrame: endFrame !== undefined });
  const [startFrameId, endFrameId] = await Promise.all(
    [startFrame, endFrame].map((frame) => (frame === undefined ? undefined : idOf(frame))),
  );
  return { type, prompt, model, aspectRatio, duration, audio, seed, startFrameId, endFrameId };
}

/** Says what a model can't do before anything is sent, or made for it. */
export function checkVideoModelSupport(wanted: {
  model: string;
  aspectRatio: string;
  duration: number;
  audio: boolean;
  hasEndFrame: boolean;
}): void {
  const { model: id, aspectRatio, duration, audio, hasEndFrame } = wanted;
  const model = videoModels().find((one) => one.id === id);
  if (!model) return;
  if (!model.aspectRatios.some((ratio) => ratio === aspectRatio))
    throw new Error(`${id} does not support aspect ratio ${aspectRatio}`);
  if (!model.durations?.includes(duration))
    throw new Error(`${id} does not support a duration of ${duration}s`);
  if (audio && !takesSound(model)) throw new Error(`${id} does not support audio generation`);
  if (hasEndFrame && !takesEndFrame(model)) throw new Error(`${id} does not support an end frame`);
}

/** The file of a source. What was made for the same request before is taken, also when it was long ago. */
export async function assetOfSource(
  world: EditorWorld,
  source: unknown,
  cache: GenerationCache = new Map(),
): Promise<AssetRecord> {
  if (!isAssetRef(source)) return resolveSource(world, textOf("src", source));
  const request = await buildGenerationRequest(world, source.spec, cache);
  const generationKey = `program:${await sha256Hex(JSON.stringify(request))}`;
  const made = [...world.assets.values()].find((asset) => asset.generationKey === generationKey);
  const making = made ? Promise.resolve(made) : (cache.get(generationKey) ?? make());
  cache.set(generationKey, making);
  return making;

  async function make(): Promise<AssetRecord> {
    // A film shows what the project has.
    if (world.mode !== "realtime")
      throw new Error(`There is no “${generationNameFromPrompt(request.prompt)}” yet.`);
    const { generationId, urls } = await programMedia.sendGenerationRequest(world, request);
    const name = generationNameFromPrompt(request.prompt);
    if (!urls[0]) throw new Error(`Nothing was made of “${name}”.`);
    return importMediaAsset(world, urls[0], {
      name,
      generationId,
      generationKey,
      generationOutputIndex: 0,
    });
  }
}
