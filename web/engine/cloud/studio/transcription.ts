import { askBackend, serviceTrouble } from "../service";
import { createStudioApiError, fetchStudioApi, startResumableUpload } from "./generation";

/** Rejects, with the reason, where the service doesn't say that it can do something. */
async function requireService(can: "transcribes" | "analyses", refusal: string): Promise<void> {
  const { data, error } = await askBackend<{ transcribes?: boolean; analyses?: boolean }>("/status");
  if (data?.[can]) return;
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

/** Brings a file to where the service listens, and answers its name there; null when that fails. */
export async function uploadSpeech(speech: File): Promise<unknown> {
  const id = speech.name.replace(/\.\w+$/, "");
  const { uploadUrl, fileRef } = await startResumableUpload({ id, contentType: speech.type });
  const stored = await fetch(uploadUrl, { method: "PUT", body: speech, credentials: "omit" }).catch(
    () => null,
  );
  return stored?.ok && fileRef ? fileRef : null;
}

/** Has the service do something with an uploaded file, and answers what it says. */
async function askListener(path: string, question: object): Promise<Record<string, unknown>> {
  const { status, body } = await fetchStudioApi(path, { method: "POST", body: JSON.stringify(question) });
  if (status === 200) return body;
  const { message } = body;
  throw new Error(typeof message === "string" ? message : `The service couldn’t listen to it (${status}).`);
}

/** Has the service write down what is said in an uploaded file. The answer is to be checked. */
export const transcribe = async (audio: unknown): Promise<unknown> =>
  (await askListener("/v1/transcriptions", { audio })).results;

/** Has the service answer a question about an uploaded film or sound. */
export const analyzeMedia = async (media: unknown, prompt: string): Promise<unknown> =>
  (await askListener("/v1/analyses", { media, prompt })).analysis;
