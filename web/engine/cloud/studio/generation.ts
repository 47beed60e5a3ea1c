import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import { hearVoice, readGeneration } from "@contracts/generations";
import { beginReference } from "@contracts/uploads";
import { addressOf, requestOf } from "../request";
import { serviceOrigin } from "../service";
import { askForResponse } from "./ask";
import { type StudioApiError, type StudioRequest, studioAccessToken } from "./studio-api";

/** What callers of remote procedures know as a failure. */
export interface ProcedureError extends Error {
  code: number;
  data: { code: string; httpStatus: number };
}

const INTERNAL_RPC_ERROR = -32603;

export const createStudioApiError = (message: string, code: string, httpStatus: number): ProcedureError =>
  Object.assign(new Error(message), { code: INTERNAL_RPC_ERROR, data: { code, httpStatus } });

const failed = (message: string) => createStudioApiError(message, "INTERNAL_SERVER_ERROR", 500);

/** What the service says, be it what was asked for or why not. */
type Told<E extends Endpoint> = Partial<AnswerTo<E>> & { error?: unknown; message?: unknown };

async function readTold<E extends Endpoint>(response: Response): Promise<Told<E>> {
  const told: unknown = await response.json().catch(() => null);
  return (told !== null && typeof told === "object" ? told : {}) as Told<E>;
}

/** Asks the service as the person who is signed in, and answers whatever it says. */
export async function fetchStudioApi<E extends Endpoint>(
  endpoint: E,
  question: Question<E>,
  { ownerId, signal }: Pick<StudioRequest, "ownerId" | "signal"> = {},
): Promise<{ status: number; body: Told<E> }> {
  const token = await studioAccessToken(ownerId);
  if (!token) throw createStudioApiError("Sign in to Velk to generate.", "UNAUTHORIZED", 401);
  const { address, method, contentType, body } = requestOf(endpoint, question);
  const response = await fetch(serviceOrigin() + address, {
    method,
    headers: { Authorization: `Bearer ${token}`, ...(contentType && { "Content-Type": contentType }) },
    body,
    signal,
    credentials: "omit",
    redirect: "error",
    cache: "no-store",
  });
  return { status: response.status, body: await readTold<E>(response) };
}

/** A sentence as one of the voices says it. */
export const readVoiceSample = async (voice: string): Promise<Blob> =>
  (await askForResponse(hearVoice, { path: { id: voice } })).blob();

const LONGEST_NAME = 42;
/** What media are called that were made from a prompt. */
export function generationNameFromPrompt(prompt: string): string {
  const text = prompt.replace(/\s+/g, " ").trim();
  return text.length > LONGEST_NAME ? `${text.slice(0, LONGEST_NAME)}…` : text;
}

/** An address that takes a file in pieces, for what is to be generated from it. */
export async function startResumableUpload(wanted: {
  id: string;
  contentType: string;
}): Promise<AnswerTo<typeof beginReference>> {
  const { status, body } = await fetchStudioApi(beginReference, { body: wanted });
  const { uploadUrl, fileRef } = body;
  if (status !== 200 || !uploadUrl || !fileRef) throw failed("Upload failed to start.");
  return { uploadUrl, fileRef };
}

/** Why generated media can't be brought back, in words for the person. */
export class GenerationRestoreError extends Error {
  override name = "GenerationRestoreError";
}

/** Keys of stored outputs as addresses; a key that leads elsewhere is left out. */
function storedUrls(keys: readonly string[] = []): string[] {
  return keys.flatMap((key) => {
    const segments = key.split("/");
    const isSafe = segments[0] === "generations" && !segments.some((one) => ["", ".", ".."].includes(one));
    return isSafe ? [`${serviceOrigin()}/v1/file/${segments.map(encodeURIComponent).join("/")}`] : [];
  });
}

/** Which of several outputs an asset was: by its own note, else by its name's number. */
function variantOf(asset: { name: string; generationOutputIndex?: number | null }, count: number): number {
  const { generationOutputIndex: index } = asset;
  if (typeof index === "number" && Number.isInteger(index) && index >= 0 && index < count) return index;
  if (count === 1) return 0;
  const number = Number(/ \((\d+)\)$/.exec(asset.name)?.[1]);
  if (number >= 1 && number <= count) return number - 1;
  throw new GenerationRestoreError(
    "This older generation has several outputs and its exact variant cannot be identified safely. Choose a local copy instead.",
  );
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
  const token = await studioAccessToken().catch((error: StudioApiError) => {
    throw new GenerationRestoreError(error.message);
  });
  if (!token) throw new GenerationRestoreError("Sign in again to restore this generated media.");
  const response = await fetchOrExplain(
    serviceOrigin() + addressOf(readGeneration, { path: { id: generationId } }),
    { headers: { Authorization: `Bearer ${token}` }, signal },
    "Could not reach Studio cloud recovery.",
  );
  const isFromService = response.headers.get("Content-Type")?.includes("json");
  if (!isFromService && (response.status === 404 || response.status === 405)) {
    throw new GenerationRestoreError("Studio cloud recovery is not configured in this build.");
  }
  if (response.status === 404) {
    throw new GenerationRestoreError(
      "This generation is no longer available in Studio cloud recovery. You can still choose a local copy.",
    );
  }
  if (response.status === 401) {
    throw new GenerationRestoreError("Your session expired. Sign in again and retry.");
  }
  if (!response.ok) {
    throw new GenerationRestoreError(`Studio cloud recovery failed (HTTP ${response.status}).`);
  }
  const { status, r2_keys: keys, outputs = [] } = await readTold<typeof readGeneration>(response);
  const stored = storedUrls(keys);
  const urls = stored.length > 0 ? stored : outputs.map(({ url }) => url);
  if (status !== "completed" || urls.length === 0) {
    throw new GenerationRestoreError("This generation has no completed output to restore.");
  }
  const url = urls[variantOf(asset, urls.length)] as string;
  const file = await fetchOrExplain(url, { signal }, "Could not download the generated media.");
  if (!file.ok) throw new GenerationRestoreError(`Generated media download failed (HTTP ${file.status}).`);
  return file.blob();
}
