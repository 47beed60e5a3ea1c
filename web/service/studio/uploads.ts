import type { AnswerTo } from "@contracts/endpoint";
import { type MediaMeta, saveLibraryFile } from "@contracts/library";
import { signMedia } from "@contracts/projects";
import type { UploadedPart } from "@contracts/uploads";
import * as contract from "@contracts/uploads";
import { pause } from "@ground/basics";
import { ask } from "./ask";
import { announceLibraryChange } from "./library-changes";
import { StudioApiError, type StudioRequest, withinPatience } from "./studio-api";

export interface UploadedFile {
  /** Permanent, but only its signed form can be read. */
  url: string;
  key: string;
  /** Its row in the account's library. */
  rowId?: string;
}

export interface FileUpload {
  file: Blob;
  name: string;
  mimeType: string;
  signal?: AbortSignal;
  folderId?: string | null;
  meta?: MediaMeta;
  /** Hears how much of a file is in the account that goes there in parts, from 0 to 1. */
  onShare?(share: number): void;
}

const PART_ATTEMPTS = 4;
const FIRST_PAUSE_MS = 500;
const KEYS_SIGNED_AT_ONCE = 200;

const VALID_TYPE = /^[\w.+-]+\/[\w.+-]+$/;
const contentTypeOf = (mimeType: string): string => {
  const type = mimeType.split(";", 1)[0]!.trim().toLowerCase();
  return VALID_TYPE.test(type) ? type : "application/octet-stream";
};

const describeUpload = ({ file, name, mimeType }: FileUpload) => ({
  filename: name,
  contentType: contentTypeOf(mimeType),
  size: file.size,
  assetType: "assets" as const,
});

/** Enters an uploaded file into the account's library, and answers where that has it. It may be told twice. */
export async function saveAssetRow(
  { key, url }: UploadedFile,
  { name, mimeType, signal, folderId, meta }: FileUpload,
  isNew = false,
): Promise<UploadedFile> {
  const body = {
    key,
    isNew,
    name,
    mime: contentTypeOf(mimeType),
    ...(folderId && { folder_id: folderId }),
    ...(meta && { meta }),
  };
  const { row } = await ask(saveLibraryFile, { body, signal });
  announceLibraryChange();
  return { key: row?.path ?? key, url: row?.url ?? url, rowId: row?.id };
}

/** An upload that was broken off by trouble that may pass, to be gone on with at the next attempt. */
interface BrokenUpload {
  place?: UploadedFile;
  started?: MultipartUpload;
  parts: UploadedPart[];
}

const broken = new Map<string, BrokenUpload>();

/** The same file, as far as anybody can tell without reading it; null where nobody can. */
const nameOfFile = ({ file, name }: FileUpload) =>
  file instanceof File ? `${name}|${file.size}|${file.lastModified}` : null;

/** Hands the work what an earlier attempt has done, and keeps what this one has when it is broken off, too. */
async function resumeUpload(
  upload: FileUpload,
  work: (done: BrokenUpload) => Promise<UploadedFile>,
): Promise<UploadedFile> {
  const name = nameOfFile(upload);
  const earlier = name !== null ? broken.get(name) : undefined;
  // Nobody else is to go on with it at the same time.
  if (name !== null) broken.delete(name);
  const done = earlier ?? { parts: [] };
  try {
    return await work(done);
  } catch (error) {
    if (name !== null && (mayPass(error) || upload.signal?.aborted)) broken.set(name, done);
    // The service has given it up meanwhile.
    else if (earlier) return resumeUpload(upload, work);
    else if (done.started) {
      const { key, uploadId } = done.started;
      ask(contract.dropParts, { body: { key, uploadId } }).catch(() => {});
    }
    throw error;
  }
}

/** Uploads a file in one request. */
export const uploadAssetFile = (upload: FileUpload): Promise<UploadedFile> =>
  resumeUpload(upload, async (done) => {
    done.place ??= await sendWhole(upload);
    return saveAssetRow(done.place, upload, true);
  });

async function sendWhole(upload: FileUpload): Promise<UploadedFile> {
  const { file, signal } = upload;
  const place = await ask(contract.beginUpload, { body: describeUpload(upload), signal });
  const response = await fetch(place.putUrl, {
    method: "PUT",
    headers: { "Content-Type": place.contentType },
    body: file,
    credentials: "omit",
    signal,
  }).catch((error) => {
    signal?.throwIfAborted();
    throw new StudioApiError("offline", (error as Error).message || "Upload failed");
  });
  if (!response.ok) {
    const { status } = response;
    throw new StudioApiError("failed", `Upload failed (HTTP ${status})`, { status });
  }
  return { url: place.publicUrl, key: place.key };
}

type MultipartUpload = AnswerTo<typeof contract.beginParts>;

const mayPass = (error: unknown) =>
  error instanceof StudioApiError &&
  (error.kind === "offline" || (error.status ?? 0) >= 500 || error.status === 429);

/** Uploads one part, again when the trouble may pass. Parts count from 1. */
export async function uploadMultipartPart(
  { key, uploadId }: MultipartUpload,
  partNumber: number,
  body: Blob,
  signal?: AbortSignal,
): Promise<UploadedPart> {
  const query = { key, uploadId, part: partNumber };
  const bytes = body.slice(0, body.size, "application/octet-stream");
  for (let attempt = 1; ; attempt++) {
    try {
      return await ask(contract.savePart, { query, body: bytes, signal });
    } catch (error) {
      if (attempt === PART_ATTEMPTS || signal?.aborted || !mayPass(error)) throw error;
      await pause(FIRST_PAUSE_MS * 2 ** (attempt - 1));
      signal?.throwIfAborted();
    }
  }
}

/** Uploads a large file in parts, so that a lost connection costs one of them. */
export const uploadAssetMultipart = (upload: FileUpload): Promise<UploadedFile> =>
  resumeUpload(upload, async (done) => {
    done.place ??= await sendParts(upload, done);
    try {
      return await saveAssetRow(done.place, upload, true);
    } catch (error) {
      const status = error instanceof StudioApiError ? (error.status ?? 0) : 0;
      if (status < 500) throw error;
      console.warn(
        `[velk/cloud] multipart upload completed but its library row was not created (HTTP ${status}); the object survives a 5xx and save-asset is idempotent by key, so a later save can still file it:`,
        error,
      );
    }
    return done.place;
  });

async function sendParts(upload: FileUpload, done: BrokenUpload): Promise<UploadedFile> {
  const { file, signal } = upload;
  done.started ??= await ask(contract.beginParts, { body: describeUpload(upload), signal });
  const { key, uploadId, partSize } = done.started;
  const count = Math.max(1, Math.ceil(file.size / partSize));
  while (done.parts.length < count) {
    const number = done.parts.length + 1;
    const part = file.slice((number - 1) * partSize, number * partSize);
    upload.onShare?.(done.parts.length / count);
    done.parts.push(await uploadMultipartPart(done.started, number, part, signal));
  }
  const { parts } = done;
  const place = await ask(contract.finishParts, { body: { key, uploadId, parts }, signal });
  return { url: place.publicUrl, key: place.key };
}

/** Addresses under which the files can be read for a while. Keys without a right are missing in the answer. */
export async function signMediaUrls(
  keys: readonly string[],
  options: Pick<StudioRequest, "ownerId" | "signal"> = {},
): Promise<Map<string, string>> {
  const signed = new Map<string, string>();
  for (let at = 0; at < keys.length; at += KEYS_SIGNED_AT_ONCE) {
    const batch = keys.slice(at, at + KEYS_SIGNED_AT_ONCE);
    const { urls } = await ask(signMedia, {
      ...options,
      body: { keys: batch },
      signal: withinPatience(options.signal),
    });
    for (const [key, url] of Object.entries(urls ?? {})) signed.set(key, url);
  }
  return signed;
}
