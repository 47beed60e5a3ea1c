import { askBackend, serviceTrouble } from "../service";
import { createStudioApiError, fetchStudioApi, startResumableUpload } from "./generation";

/** Rejects where the service can't listen to speech. Ask before anything is rendered or encoded for it. */
export async function requireTranscription(): Promise<void> {
  const { data, error } = await askBackend<{ transcribes?: boolean }>("/status");
  if (data?.transcribes) return;
  if (error && serviceTrouble() === "offline") {
    const message =
      "Nobody can listen just now: the service can’t be reached. Check your connection and try again.";
    throw createStudioApiError(message, "UNAVAILABLE", 503);
  }
  throw createStudioApiError(
    "Velk can’t turn speech into text yet. Add subtitles as an SRT or VTT file instead.",
    "NOT_IMPLEMENTED",
    501,
  );
}

/** Brings a sound file to where the service listens, and answers its name there; null when that fails. */
export async function uploadSpeech(speech: File): Promise<unknown> {
  const id = speech.name.replace(/\.\w+$/, "");
  const { uploadUrl, fileRef } = await startResumableUpload({ id, contentType: speech.type });
  const stored = await fetch(uploadUrl, { method: "PUT", body: speech, credentials: "omit" }).catch(
    () => null,
  );
  return stored?.ok && fileRef ? fileRef : null;
}

/** Has the service write down what is said in an uploaded file. The answer is to be checked. */
export async function transcribe(audio: unknown): Promise<unknown> {
  const request = { method: "POST", body: JSON.stringify({ audio }) };
  const { status, body } = await fetchStudioApi("/v1/transcriptions", request);
  if (status === 200) return body.results;
  const { message } = body;
  throw new Error(typeof message === "string" ? message : `The service couldn’t listen to it (${status}).`);
}
