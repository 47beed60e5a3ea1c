/*
 * Defines which settings a generation can have, one shape per mode, and translates them to and
 * from the form the account keeps. The types are inferred from the schema, so a change to it
 * reaches them and the parser at once. Settings name assets by flat ids, whereas the kept form
 * wraps each in an object with an assetId; parseGenerationConfig and generationConfigOf are the
 * two directions and must change together.
 */
import { GENERATION_RATIOS, SPEECH_MODEL } from "@contracts/generation";
import { isRecord } from "@contracts/values";
import { AUDIO_MODELS, imageModels, MAX_VARIANTS, VOICES, videoModels } from "@service/studio";
import * as z from "zod/mini";

const ratio = z.enum(GENERATION_RATIOS);
const text = z.string();
const common = { model: text, prompt: text };

/**
 * The mode picks the one shape that is checked, and keys which that shape doesn't list are dropped
 * from the result.
 */
const settings = z.discriminatedUnion("mode", [
  z.object({
    ...common,
    mode: z.literal("IMAGE"),
    aspectRatio: ratio,
    count: z.int().check(z.minimum(1), z.maximum(MAX_VARIANTS)),
    resolution: z.optional(text),
    /** Assets of the project. */
    imageRefIds: z.optional(z.array(text)),
  }),
  z.object({
    ...common,
    mode: z.literal("VIDEO"),
    aspectRatio: ratio,
    duration: z.int().check(z.minimum(1), z.maximum(60)),
    resolution: z.optional(text),
    generateAudio: z.boolean(),
    startFrameImageId: z.optional(text),
    endFrameImageId: z.optional(text),
  }),
  z.object({ ...common, mode: z.literal("VOICE"), voice: text }),
  z.object({ ...common, mode: z.literal("AUDIO") }),
]);

/** What the person has chosen for something new on the canvas. */
export type GenerationSettings = z.infer<typeof settings>;
export type GenerationMode = GenerationSettings["mode"];
export type SettingsOf<Mode extends GenerationMode> = Extract<GenerationSettings, { mode: Mode }>;

export const MAX_IMAGE_REFERENCES = 5;

/**
 * Takes the first entry of each model list, so the order of those lists decides the default. AUDIO
 * is what remains after the other three modes.
 */
export function defaultGenerationSettings(mode: GenerationMode, prompt = ""): GenerationSettings {
  if (mode === "IMAGE") return { mode, prompt, model: imageModels()[0]!.id, aspectRatio: "16:9", count: 1 };
  if (mode === "VIDEO") {
    const model = videoModels()[0]!.id;
    return { mode, prompt, model, aspectRatio: "16:9", duration: 6, generateAudio: true };
  }
  if (mode === "VOICE") return { mode, prompt, model: SPEECH_MODEL, voice: VOICES[0].value };
  return { mode, prompt, model: AUDIO_MODELS[0].id };
}

const assetOf = (value: unknown): string | undefined =>
  isRecord(value) && typeof value.assetId === "string" ? value.assetId : undefined;

/** The settings that something was made with, as the account keeps them; null for what can't be made again. */
export function parseGenerationConfig(config: unknown): GenerationSettings | null {
  if (!isRecord(config)) return null;
  const { images, startFrame, endFrame, ...rest } = config;
  // Entries without a string assetId are skipped instead of failing the whole config. If none are
  // left, imageRefIds is omitted.
  const references = Array.isArray(images) ? images.flatMap((image) => assetOf(image) ?? []) : [];
  const parsed = settings.safeParse({
    ...rest,
    ...(references.length > 0 && { imageRefIds: references }),
    ...(assetOf(startFrame) && { startFrameImageId: assetOf(startFrame) }),
    ...(assetOf(endFrame) && { endFrameImageId: assetOf(endFrame) }),
  });
  // All or nothing: a VIDEO with a duration of 61 gives null, not a duration cut to 60.
  return parsed.success ? parsed.data : null;
}

/** The same settings as the account is to keep them. */
export function generationConfigOf(given: GenerationSettings): Record<string, unknown> {
  // An absent frame becomes undefined, which JSON leaves out and assetOf reads back as absent.
  const named = (assetId: string | undefined) => (assetId ? { assetId } : undefined);
  if (given.mode === "IMAGE") {
    const { imageRefIds = [], ...rest } = given;
    return { ...rest, images: imageRefIds.map(named) };
  }
  if (given.mode === "VIDEO") {
    const { startFrameImageId, endFrameImageId, ...rest } = given;
    return { ...rest, startFrame: named(startFrameImageId), endFrame: named(endFrameImageId) };
  }
  return { ...given };
}
