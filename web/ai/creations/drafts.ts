import {
  type GenerationModel,
  type GenerationRatio,
  type LightDirection,
  type PixelSize,
  ratioNumber,
  type Upscaler,
} from "@contracts/generation";
import { firstLetters } from "@ground/basics";
import { readImageHeaderSize } from "@picture/media/import/image-header";
import { pictureTypeOf } from "@picture/media/import/picture-type";
import {
  findGenerationModel,
  imageModels,
  MAX_VARIANTS,
  takesEndFrame,
  takesReferenceImages,
  takesStartFrame,
  videoModels,
} from "@service/studio";
import { REFERENCE_TYPES } from "./jobs/client";
import type { GenerationJob, GenerationOutput } from "./jobs/record";

export type GenerationMode = GenerationModel["mode"];

/** What a person has set, before anything is made of it. */
export interface GenerationDraft {
  mode: GenerationMode;
  model: string;
  prompt: string;
  aspectRatio: GenerationRatio;
  resolution?: string | undefined;
  count: number;
  duration?: number | undefined;
  generateAudio?: boolean | undefined;
  upscaleFactor?: 2 | 4 | undefined;
  upscaler?: Upscaler | undefined;
  lightDirection?: LightDirection | undefined;
}

const FIRST_MODELS = { image: "nano-banana-pro", video: "kling-3-pro" } as const;

export function defaultGenerationDraft(mode: GenerationMode): GenerationDraft {
  const offered = mode === "image" ? imageModels() : videoModels();
  const model = offered.find(({ id }) => id === FIRST_MODELS[mode]) ?? offered[0]!;
  const aspectRatio = mode === "image" ? "1:1" : "16:9";
  return applyModelToDraft({ mode, model: model.id, prompt: "", aspectRatio, count: 1 }, model.id);
}

const keepOffered = <T>(value: T | undefined, offered: readonly T[] | undefined, otherwise = offered?.[0]) =>
  value !== undefined && offered?.includes(value) ? value : otherwise;

/** The draft with another model: settings that it also offers stay. */
export function applyModelToDraft(draft: GenerationDraft, modelId: string): GenerationDraft {
  const model = findGenerationModel(modelId);
  if (!model || model.mode !== draft.mode) return draft;
  if (model.retired) return model.successor ? applyModelToDraft(draft, model.successor) : draft;
  const { audio = "none" } = model;
  return {
    mode: draft.mode,
    model: model.id,
    prompt: draft.prompt,
    aspectRatio: keepOffered(draft.aspectRatio, model.aspectRatios)!,
    resolution: keepOffered(draft.resolution, model.resolutions, model.defaultResolution),
    count: model.mode === "image" && !model.tool ? Math.min(MAX_VARIANTS, Math.max(1, draft.count)) : 1,
    duration: keepOffered(draft.duration, model.durations, model.defaultDuration),
    generateAudio: audio === "none" ? undefined : audio === "built-in" || (draft.generateAudio ?? true),
    upscaleFactor: keepOffered(draft.upscaleFactor, model.upscaleFactors as readonly (2 | 4)[]),
    upscaler: keepOffered(draft.upscaler, model.upscalers),
    lightDirection: keepOffered(draft.lightDirection, model.lightDirections, model.lightDirections && "none"),
  };
}

/** The settings that a job was made with. */
export const draftOfJob = (job: GenerationJob): GenerationDraft => ({
  mode: job.mode,
  model: job.model,
  prompt: job.prompt,
  aspectRatio: job.aspectRatio,
  resolution: job.resolution,
  count: job.count,
  duration: job.duration,
  generateAudio: job.generateAudio,
  upscaleFactor: job.upscaleFactor,
  upscaler: job.upscaler,
  lightDirection: job.lightDirection,
});

/** A picture to generate from. */
export interface GenerationReference {
  id: string;
  name: string;
  previewUrl: string;
  /** Until it is uploaded. */
  file?: File;
  /** Where the service reads it. */
  url?: string;
  width?: number;
  height?: number;
}

export interface Attachments {
  images?: readonly GenerationReference[];
  start?: GenerationReference | undefined;
  end?: GenerationReference | undefined;
  style?: GenerationReference | undefined;
}

const MAX_REFERENCE_BYTES = 64 * 2 ** 20;

/** No browser shows more, and trying to would take all of its memory. */
const MAX_SIDE = 16_384;
const HEADER_BYTES = 262_144;

/** Why a file can't be a reference, or null. */
export async function referenceFileProblem(file: File): Promise<string | null> {
  if (!REFERENCE_TYPES.includes(file.type)) return "Use PNG, JPEG or WebP references.";
  if (file.size === 0 || file.size > MAX_REFERENCE_BYTES) return "Each reference must be smaller than 64 MB.";
  if (!(await pictureTypeOf(file))) return "This file holds no picture.";
  const size = readImageHeaderSize(new Uint8Array(await file.slice(0, HEADER_BYTES).arrayBuffer()));
  return size && Math.max(size.width, size.height) > MAX_SIDE
    ? "References can be up to 16,384 pixels wide and high."
    : null;
}

export const createReferenceFromFile = (file: File): GenerationReference => ({
  id: crypto.randomUUID(),
  name: file.name,
  previewUrl: URL.createObjectURL(file),
  file,
});

export const createReferenceFromOutput = (
  { prompt }: GenerationJob,
  { url, index, width, height }: GenerationOutput,
): GenerationReference => ({
  id: crypto.randomUUID(),
  name: `${firstLetters(prompt.trim(), 60) || "Generated image"} ${index + 1}`,
  previewUrl: url,
  url,
  ...(width && height && { width, height }),
});

export function releaseReferencePreview(reference: GenerationReference | undefined): void {
  if (reference?.previewUrl.startsWith("blob:")) URL.revokeObjectURL(reference.previewUrl);
}

/** The reference with its size in pixels, as far as it can be read. */
export async function measureReference(reference: GenerationReference): Promise<GenerationReference> {
  if (reference.width) return reference;
  const picture = new Image();
  picture.src = reference.previewUrl;
  const isRead = await picture.decode().then(
    () => true,
    () => false,
  );
  const { naturalWidth: width, naturalHeight: height } = picture;
  return isRead && width > 0 && height > 0 ? { ...reference, width, height } : reference;
}

export const sizeOf = ({ width, height }: GenerationReference): PixelSize | null =>
  width && height ? { width, height } : null;

/** A model that takes both takes one of them at a time. */
export const isExclusive = (model: GenerationModel): boolean =>
  takesReferenceImages(model) && takesStartFrame(model);

/** Of all references of one request, whatever their kind. */
export const MAX_SLOTS = 10;

/** How many pictures a model goes by; a style reference takes the place of one. */
export const imageLimit = (model: GenerationModel, hasStyle: boolean): number =>
  Math.min(model.maxReferences ?? MAX_SLOTS, hasStyle ? MAX_SLOTS - 1 : MAX_SLOTS);

/** What a model can use of all that is attached. */
export function attachmentsFor(model: GenerationModel, given: Attachments): Attachments {
  return {
    images: takesReferenceImages(model) ? given.images : [],
    start: takesStartFrame(model) ? given.start : undefined,
    end: takesEndFrame(model) ? given.end : undefined,
    style: model.styleReference ? given.style : undefined,
  };
}

/** The durations that a model offers now. */
export const durationsOf = (model: GenerationModel, hasReferences: boolean): readonly number[] =>
  (hasReferences && model.referenceDurations) || (model.durations ?? []);

/** The shape of what a job makes, as width divided by height; of one output its own. */
export function jobAspectNumber(job: GenerationJob, output = job.outputs[0]): number {
  if (output?.width && output.height) return output.width / output.height;
  if (job.shape) return job.shape;
  const isShapedByFrame = job.frameDriven && !findGenerationModel(job.model)?.framesKeepAspect;
  return ratioNumber((isShapedByFrame && job.frameAspect) || job.aspectRatio);
}

export const modelDisplayName = (modelId: string): string => findGenerationModel(modelId)?.name ?? modelId;
