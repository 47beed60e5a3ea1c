import { GENERATION_MODELS, type GenerationModel, SPEECH_MODEL } from "@contracts/generation";
import type { WantedGeneration } from "@contracts/generations";
import { isLoopback, refuse } from "../server";

/** What is made, as it is kept: references are keys of the store, or addresses that lead elsewhere. */
export type GenerationRequest = WantedGeneration;

/** A text to speak is no row of the catalogue, which holds pictures and films. */
export type Maker = GenerationModel | "speech";

/** Of all that can be asked for. */
export const makerIds = [
  SPEECH_MODEL,
  ...GENERATION_MODELS.filter(({ retired }) => !retired).map(({ id }) => id),
];

export function findMaker(id: string): Maker | null {
  if (id === SPEECH_MODEL) return "speech";
  return GENERATION_MODELS.find((model) => model.id === id && !model.retired) ?? null;
}

/** Refuses, in the words that pages know, what the model can't do. */
export function checkRequest(id: string, request: GenerationRequest): Maker {
  const maker = findMaker(id) ?? refuse(400, "unknown_model");
  const takes: Partial<GenerationModel> = maker === "speech" ? {} : maker;
  const pictures = request.images?.length ?? 0;
  if ((pictures > 0 || request.styleImage) && !takes.references) refuse(400, "images_unsupported");
  if ((request.startFrame && !takes.startFrame) || (request.endFrame && !takes.endFrame)) {
    refuse(400, "frames_unsupported");
  }
  if (takes.tool && pictures !== 1) {
    refuse(400, "image_required", { message: "A tool works on one picture." });
  }
  return maker;
}

/** The key of a file that the service itself has, or the address as it came. */
export function keyOfReference(given: string, origins: readonly string[]): string {
  if (!URL.canParse(given)) return given;
  const { origin, hostname, pathname } = new URL(given);
  const key = /^\/v1\/file\/((?:uploads|generations)\/.+)$/.exec(pathname)?.[1];
  // One's own machine has several names.
  const isOwn = origins.some(
    (own) => own === origin || (isLoopback(hostname) && isLoopback(new URL(own).hostname)),
  );
  return key && isOwn ? decodeURI(key) : given;
}

export const isStoredKey = (reference: string): boolean => /^(uploads|generations)\//.test(reference);

/** The request with each reference changed. */
export function mapReferences(
  { images, styleImage, startFrame, endFrame, ...settings }: GenerationRequest,
  change: (reference: string) => string,
): GenerationRequest {
  return {
    ...settings,
    ...(images && { images: images.map(change) }),
    ...(styleImage && { styleImage: change(styleImage) }),
    ...(startFrame && { startFrame: change(startFrame) }),
    ...(endFrame && { endFrame: change(endFrame) }),
  };
}

export const referencesOf = ({
  images = [],
  styleImage,
  startFrame,
  endFrame,
}: GenerationRequest): string[] =>
  [...images, styleImage, startFrame, endFrame].filter((one) => one !== undefined);
