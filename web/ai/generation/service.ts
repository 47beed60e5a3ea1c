import { type AssetRecord, readAssetFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { pause } from "@ground/basics";
import { untilOnline } from "@ground/page";
import { currentUser, mayReachService } from "@service/session";
import { createStudioApiError, VOICES } from "@service/studio";
import {
  createGenerationService,
  isRetryableGenerationError,
  type NewGeneration,
  REFERENCE_TYPES,
} from "../creations/jobs/client";

export type GenerationRequest = NewGeneration & { mode: "image" | "video" | "voice"; prompt: string };

export interface GenerationResult {
  generationId: string;
  urls: readonly string[];
}

/** What nobody makes here yet: said before anybody writes a prompt, and refused all the same. */
export const REFUSED: Readonly<Record<string, string>> = {
  AUDIO: "Music and sound effects can’t be made in Velk yet.",
};
export const refused = (what: keyof typeof REFUSED): Error =>
  createStudioApiError(REFUSED[what]!, "NOT_IMPLEMENTED", 501);

const ASK_EVERY_MS = 3000;
const LONGEST_MS = 15 * 60_000;

/** A project that was closed waits for nothing any more. */
export class ProjectClosed extends Error {
  override name = "ProjectClosed";
}
export const isOpen = (world: EditorWorld): boolean => !world.store.queue.isClosed;

const LOOK_EVERY_MS = 500;

/** Resolves once the project can be changed: what comes while somebody may only look would be taken back. */
export async function untilEditable(world: EditorWorld): Promise<void> {
  for (;;) {
    await world.history.whenFree();
    if (!isOpen(world)) throw new ProjectClosed();
    if (!world.history.locked) return;
    await pause(LOOK_EVERY_MS);
  }
}

/** Throws where nobody is signed in. */
export function serviceOfPerson() {
  const id = currentUser()?.id;
  if (!id) throw createStudioApiError("Sign in to Velk to generate.", "UNAUTHORIZED", 401);
  return createGenerationService(id);
}

/** Goes on where a line broke, and ends with what the service says. */
export async function insist<T>(
  world: EditorWorld,
  ask: () => Promise<T>,
  isBroken = isRetryableGenerationError,
): Promise<T> {
  const giveUpAt = Date.now() + LONGEST_MS;
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!isBroken(error) || Date.now() > giveUpAt) throw error;
      if (!isOpen(world)) throw new ProjectClosed();
      if (mayReachService()) await pause(ASK_EVERY_MS);
      else await untilOnline();
    }
  }
}

/**
 * Has something made and waits until it is there. However often the line breaks, it is made once: each try bears the
 * same name.
 */
export async function requestGeneration(
  world: EditorWorld,
  request: GenerationRequest,
  name: string = crypto.randomUUID(),
  onStarted?: (generationId: string) => void,
): Promise<GenerationResult> {
  const service = serviceOfPerson();
  const giveUpAt = Date.now() + LONGEST_MS;
  const voice = VOICES.find(({ value }) => value === request.voice)?.label;
  const sent = { ...request, ...(request.voice !== undefined && { voice }) };
  const { generationId } = await insist(world, () => service.start(sent, name));
  onStarted?.(generationId);
  while (Date.now() < giveUpAt) {
    await pause(ASK_EVERY_MS);
    if (!isOpen(world)) throw new ProjectClosed();
    const answer = await insist(world, () => service.poll(generationId));
    if (answer.status === "failed") {
      throw createStudioApiError(answer.error, "INTERNAL_SERVER_ERROR", 500);
    }
    if (answer.status === "completed") return { generationId, urls: answer.outputs.map(({ url }) => url) };
  }
  const advice = request.mode === "voice" ? "Try again later." : "The result will be among your creations.";
  throw createStudioApiError(`This is taking longer than usual. ${advice}`, "TIMEOUT", 504);
}

/** More than any model looks at. */
const LONGEST_SIDE = 4096;

/** The picture in a form that models read: they know neither drawings nor rarer formats. */
async function asPng(file: File): Promise<File> {
  const { fitToLongestEdge, readPicture } = await import("../assistant/chat/attachments/pictures");
  const picture = await readPicture(file);
  try {
    const { width, height } = fitToLongestEdge(picture, LONGEST_SIDE);
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext("2d")!.drawImage(picture.source, 0, 0, width, height);
    return new File([await canvas.convertToBlob()], file.name, { type: "image/png" });
  } finally {
    picture.close();
  }
}

/** Gives the service a picture of the project to work from; answers its address. */
export async function uploadForGeneration(asset: AssetRecord): Promise<string> {
  const service = serviceOfPerson();
  const file = await readAssetFile(asset);
  const picture = new File([file], asset.name, { type: file.type || asset.mimeType });
  return service.upload(REFERENCE_TYPES.includes(picture.type) ? picture : await asPng(picture));
}
