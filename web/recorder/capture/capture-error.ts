export type CaptureCode = "unsupported" | "denied" | "failed" | "audio" | "storage";

/** Why nothing can be recorded, in a sentence for the person. "denied" is their own answer and needs none. */
export class CaptureError extends Error {
  override name = "CaptureError";
  constructor(
    readonly code: CaptureCode,
    message: string,
  ) {
    super(message);
  }
}

export const messageOf = (error: unknown, otherwise: string): string =>
  error instanceof Error && error.message ? error.message : otherwise;

/** The person, or whoever asked on their behalf, said no. */
export const isRefusal = (error: unknown): boolean =>
  ["NotAllowedError", "AbortError"].includes((error as Error | null)?.name ?? "");

export const stopTracks = (stream: MediaStream | null | undefined): void => {
  for (const track of stream?.getTracks() ?? []) track.stop();
};
