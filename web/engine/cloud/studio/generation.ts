import { serviceOrigin } from "../service";
import { type StudioApiError, type StudioRequest, studioAccessToken, studioApiRequest } from "./studio-api";

/** What callers of remote procedures know as a failure. */
export interface ProcedureError extends Error {
  code: number;
  data: { code: string; httpStatus: number };
}

const INTERNAL_RPC_ERROR = -32603;

export const createStudioApiError = (message: string, code: string, httpStatus: number): ProcedureError =>
  Object.assign(new Error(message), { code: INTERNAL_RPC_ERROR, data: { code, httpStatus } });

const failed = (message: string) => createStudioApiError(message, "INTERNAL_SERVER_ERROR", 500);

type Answer = Record<string, unknown>;
const recordOf = (value: unknown): Answer =>
  value !== null && typeof value === "object" ? (value as Answer) : {};

/** Asks the service as the person who is signed in, and answers whatever it says. */
export async function fetchStudioApi(
  path: string,
  { ownerId, method = "GET", body, signal }: Omit<StudioRequest, "contentType"> = {},
): Promise<{ status: number; body: Answer }> {
  const token = await studioAccessToken(ownerId);
  if (!token) throw createStudioApiError("Sign in to Velk to generate.", "UNAUTHORIZED", 401);
  const response = await fetch(serviceOrigin() + path, {
    method,
    headers: { Authorization: `Bearer ${token}`, ...(body && { "Content-Type": "application/json" }) },
    body,
    signal,
    credentials: "omit",
    redirect: "error",
    cache: "no-store",
  });
  return { status: response.status, body: recordOf(await response.json().catch(() => null)) };
}

/** A sentence as one of the voices says it. */
export const readVoiceSample = async (voice: string): Promise<Blob> =>
  (await studioApiRequest(`/v1/voices/${encodeURIComponent(voice)}/sample`)).blob();

const LONGEST_NAME = 42;
/** What media are called that were made from a prompt. */
export function generationNameFromPrompt(prompt: string): string {
  const text = prompt.replace(/\s+/g, " ").trim();
  return text.length > LONGEST_NAME ? `${text.slice(0, LONGEST_NAME)}…` : text;
}

/** The addresses in a finished generation's answer, in their order. */
function outputUrls(output: unknown): string[] {
  const { images, image, video, audio, url } = recordOf(output);
  const items = [...(Array.isArray(images) ? images : []), image, video, audio, { url }];
  return items.map((item) => recordOf(item).url).filter((one) => typeof one === "string");
}

/** An address that takes a file in pieces, for what is to be generated from it. */
export async function startResumableUpload(wanted: {
  id?: unknown;
  contentType?: unknown;
}): Promise<Answer & { uploadUrl: string }> {
  const texts = Object.entries(wanted).filter(([, value]) => typeof value === "string");
  const request = { method: "POST", body: JSON.stringify(Object.fromEntries(texts)) };
  const { status, body } = await fetchStudioApi("/v1/uploads", request);
  if (status !== 200 || typeof body.uploadUrl !== "string") throw failed("Upload failed to start.");
  return body as Answer & { uploadUrl: string };
}

/** Why generated media can't be brought back, in words for the person. */
export class GenerationRestoreError extends Error {
  override name = "GenerationRestoreError";
}

/** Keys of stored outputs as addresses; a key that leads elsewhere is left out. */
function storedUrls(keys: unknown): string[] {
  return (Array.isArray(keys) ? keys : []).flatMap((key) => {
    const segments = typeof key === "string" ? key.split("/") : [];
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
    `${serviceOrigin()}/v1/generations/${encodeURIComponent(generationId)}`,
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
  const { status, r2_keys: keys, output } = recordOf(await response.json().catch(() => null));
  const stored = storedUrls(keys);
  const urls = stored.length > 0 ? stored : outputUrls(output);
  if (status !== "completed" || urls.length === 0) {
    throw new GenerationRestoreError("This generation has no completed output to restore.");
  }
  const url = urls[variantOf(asset, urls.length)] as string;
  const file = await fetchOrExplain(url, { signal }, "Could not download the generated media.");
  if (!file.ok) throw new GenerationRestoreError(`Generated media download failed (HTTP ${file.status}).`);
  return file.blob();
}
