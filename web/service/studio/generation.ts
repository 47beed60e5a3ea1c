import type { AnswerTo } from "@contracts/endpoint";
import { hearVoice, readGeneration } from "@contracts/generations";
import { beginReference } from "@contracts/uploads";
import { firstLetters } from "@ground/basics";
import { serviceOrigin } from "@service/session/service";
import { currentUser } from "@service/session/session";
import { ask, askForResponse } from "./ask";
import { StudioApiError } from "./studio-api";

/** What callers of remote procedures know as a failure. */
export interface ProcedureError extends Error {
  code: number;
  data: { code: string; httpStatus: number };
}

const INTERNAL_RPC_ERROR = -32603;

export const createStudioApiError = (message: string, code: string, httpStatus: number): ProcedureError =>
  Object.assign(new Error(message), { code: INTERNAL_RPC_ERROR, data: { code, httpStatus } });

/** A sentence as one of the voices says it. */
export const readVoiceSample = async (voice: string): Promise<Blob> =>
  (await askForResponse(hearVoice, { path: { id: voice } })).blob();

const LONGEST_NAME = 42;
/** What media are called that were made from a prompt. */
export function generationNameFromPrompt(prompt: string): string {
  const text = prompt.replace(/\s+/g, " ").trim();
  return text.length > LONGEST_NAME ? `${firstLetters(text, LONGEST_NAME)}…` : text;
}

/** Throws where nobody is signed in, whom the service needs to know. */
export function requireAccount(): void {
  if (!currentUser()) throw createStudioApiError("Sign in to Velk to generate.", "UNAUTHORIZED", 401);
}

/** An address that takes a file in pieces, for what is to be generated from it. */
export async function startResumableUpload(wanted: {
  id: string;
  contentType: string;
}): Promise<AnswerTo<typeof beginReference>> {
  requireAccount();
  return ask(beginReference, { body: wanted });
}

/** Why generated media can't be brought back, in words for the person. */
export class GenerationRestoreError extends Error {
  override name = "GenerationRestoreError";
}

/** Where the service gives a file that it has stored. */
export const studioFileUrl = (key: string): string =>
  `${serviceOrigin()}/v1/file/${key.split("/").map(encodeURIComponent).join("/")}`;

/** Keys of stored outputs as addresses; a key that leads elsewhere is left out. */
function generationFileUrls(keys: readonly string[] = []): string[] {
  return keys.flatMap((key) => {
    const segments = key.split("/");
    const isSafe = segments[0] === "generations" && !segments.some((one) => ["", ".", ".."].includes(one));
    return isSafe ? [studioFileUrl(key)] : [];
  });
}

/** Which of several outputs an asset was: by its own note, else by its name's number. */
function matchGenerationOutput(
  asset: { name: string; generationOutputIndex?: number | null },
  count: number,
): number {
  const { generationOutputIndex: index } = asset;
  if (typeof index === "number" && Number.isInteger(index) && index >= 0 && index < count) return index;
  if (count === 1) return 0;
  const number = Number(/ \((\d+)\)$/.exec(asset.name)?.[1]);
  if (number >= 1 && number <= count) return number - 1;
  throw new GenerationRestoreError(
    "This older generation has several outputs and its exact variant cannot be identified safely. Choose a local copy instead.",
  );
}

function whyNotRestored({ kind, status, detail, message }: StudioApiError): string {
  if (!status) return kind === "unauthenticated" ? "Sign in again to restore this generated media." : message;
  if (status === 401) return "Your session expired. Sign in again and retry.";
  if (!detail && (status === 404 || status === 405))
    return "Studio cloud recovery is not configured in this build.";
  if (status === 404)
    return "This generation is no longer available in Studio cloud recovery. You can still choose a local copy.";
  return `Studio cloud recovery failed (HTTP ${status}).`;
}

async function fetchOrExplain(url: string, init: RequestInit, fallback: string): Promise<Response> {
  try {
    return await fetch(url, { credentials: "omit", ...init });
  } catch (error) {
    if (init.signal?.aborted) throw error;
    throw new GenerationRestoreError((error as Error).message || fallback);
  }
}

/** The file of generated media that is missing on this device. */
export async function restoreGeneratedMedia(
  generationId: string,
  asset: { name: string; generationOutputIndex?: number | null },
  signal?: AbortSignal,
): Promise<Blob> {
  const question = { path: { id: generationId }, signal };
  const told = await ask(readGeneration, question).catch((error) => {
    throw error instanceof StudioApiError ? new GenerationRestoreError(whyNotRestored(error)) : error;
  });
  const { status, r2_keys: keys, outputs = [] } = told;
  const stored = generationFileUrls(keys);
  const urls = stored.length > 0 ? stored : outputs.map(({ url }) => url);
  if (status !== "completed" || urls.length === 0) {
    throw new GenerationRestoreError("This generation has no completed output to restore.");
  }
  const url = urls[matchGenerationOutput(asset, urls.length)] as string;
  const file = await fetchOrExplain(url, { signal }, "Could not download the generated media.");
  if (!file.ok) throw new GenerationRestoreError(`Generated media download failed (HTTP ${file.status}).`);
  return file.blob();
}
