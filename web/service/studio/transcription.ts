import type { Question } from "@contracts/endpoint";
import { askAboutMedia, transcribeSpeech } from "@contracts/generations";
import { readServiceStatus, serviceTrouble } from "@service/session/service";
import { ask } from "./ask";
import { createStudioApiError, requireAccount, startResumableUpload } from "./generation";
import { StudioApiError } from "./studio-api";

/** Rejects, with the reason, where the service doesn't say that it can do something. */
async function requireService(can: "transcribes" | "analyses", refusal: string): Promise<void> {
  const { data, error } = await readServiceStatus();
  if (data?.[can]) return requireAccount();
  if (error && serviceTrouble() === "offline") {
    const message =
      "Nobody can listen just now: the service can’t be reached. Check your connection and try again.";
    throw createStudioApiError(message, "UNAVAILABLE", 503);
  }
  throw createStudioApiError(refusal, "NOT_IMPLEMENTED", 501);
}

/** Rejects where the service can't listen to speech. Ask before anything is rendered or encoded for it. */
export const requireTranscription = (): Promise<void> =>
  requireService(
    "transcribes",
    "Velk can’t turn speech into text yet. Add subtitles as an SRT or VTT file instead.",
  );

/** Rejects where the service can't answer questions about films and sounds. */
export const requireAnalysis = (): Promise<void> =>
  requireService("analyses", "Velk can’t answer questions about films and sounds yet.");

/** The service's name for a file that was brought there. */
type UploadedFile = Question<typeof transcribeSpeech>["body"]["audio"];

/** Brings a file to where the service listens, and answers its name there; null when that fails. */
export async function uploadSpeech(speech: File): Promise<UploadedFile | null> {
  const id = speech.name.replace(/\.\w+$/, "");
  const { uploadUrl, fileRef } = await heard(startResumableUpload({ id, contentType: speech.type }));
  const stored = await fetch(uploadUrl, { method: "PUT", body: speech, credentials: "omit" }).catch(
    () => null,
  );
  return stored?.ok ? fileRef : null;
}

/** Services take a multiple of 256 KiB as a piece; only the last may be any size. */
const PIECE_BYTES = 8 * 2 ** 20;

/** Sends one piece of an upload. `total` is known with the last one. */
async function putResumableChunk(
  address: string,
  bytes: Blob,
  offset: number,
  total: number | null,
): Promise<void> {
  const span = bytes.size > 0 ? `${offset}-${offset + bytes.size - 1}` : "*";
  const headers = { "Content-Range": `bytes ${span}/${total ?? "*"}` };
  const { ok, status } = await fetch(address, { method: "PUT", headers, body: bytes, credentials: "omit" });
  if (total === null && status !== 308)
    throw new Error(`Unexpected status during resumable upload: ${status}`);
  if (total !== null && !ok) throw new Error(`Failed to finalize resumable upload: ${status}`);
}

/** Sends what `make` writes to a begun upload, piece by piece. */
async function pipeToResumableUpload(
  make: (file: WritableStream<Uint8Array>) => Promise<void>,
  address: string,
): Promise<void> {
  let waiting = new Blob();
  let sent = 0;
  await make(
    new WritableStream({
      async write(bytes) {
        waiting = new Blob([waiting, bytes as Uint8Array<ArrayBuffer>]);
        if (waiting.size < PIECE_BYTES) return;
        await putResumableChunk(address, waiting.slice(0, PIECE_BYTES), sent, null);
        sent += PIECE_BYTES;
        waiting = waiting.slice(PIECE_BYTES);
      },
      close: () => putResumableChunk(address, waiting, sent, sent + waiting.size),
    }),
  );
}

/** Brings a file to where the service listens while `make` still writes it, and answers its name there. */
export async function uploadWhileMade(
  id: string,
  contentType: string,
  make: (file: WritableStream<Uint8Array>) => Promise<void>,
): Promise<UploadedFile> {
  const { uploadUrl, fileRef } = await heard(startResumableUpload({ id, contentType }));
  const headers = { "x-goog-resumable": "start", "Content-Type": contentType };
  const started = await fetch(uploadUrl, { method: "POST", headers, credentials: "omit" });
  if (!started.ok) throw new Error(`Failed to start resumable upload session: ${started.status}`);
  const address = started.headers.get("Location");
  if (!address) throw new Error("Resumable upload session response is missing the Location header.");
  await pipeToResumableUpload(make, address);
  return fileRef;
}

/** An answer about an uploaded file; why there is none is said in the service's words. */
const heard = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error) => {
    if (!(error instanceof StudioApiError) || !error.detail) throw error;
    const { message = `The service couldn’t listen to it (${error.status}).` } = error.detail;
    throw new Error(String(message));
  });

/** Has the service write down what is said in an uploaded file. */
export const transcribe = async (audio: UploadedFile) =>
  (await heard(ask(transcribeSpeech, { body: { audio } }))).results;

/** Has the service answer a question about an uploaded film or sound. */
export const analyzeMedia = async (media: UploadedFile, prompt: string): Promise<unknown> =>
  (await heard(ask(askAboutMedia, { body: { media, prompt } }))).analysis;
