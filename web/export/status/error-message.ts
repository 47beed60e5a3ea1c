/*
 * Turns a failed export's error into words for a person: known causes first, the general message
 * for the rest.
 */
import { MissingFilesError } from "@canvas/offline";
import { userFacingErrorMessage } from "@ui/kit";

/**
 * The first match wins, so an ffmpeg failure that mentions ENOSPC is reported as a full disk.
 */
const CAUSES: [mark: RegExp, words: string][] = [
  [
    /QuotaExceeded|ENOSPC|EDQUOT|No space left on device/,
    "The disk is full. Free some space, then export again.",
  ],
  [/ENOENT.*velk-partial/, "That folder is gone. Choose another folder, then export again."],
  [
    /NotAllowed|NoModificationAllowed|EACCES|EPERM|EROFS/,
    "Velk may not write there. Choose another folder, then export again.",
  ],
  [/ffmpeg stopped answering/, "The ProRes encoder stopped answering. Export again."],
  [/ffmpeg (exited|failed)/, "The ProRes encoder ended too early. Export again, or choose another Codec."],
];

/** What a person hears of an export that failed. */
export function exportErrorMessage(error: unknown): string {
  if (error instanceof MissingFilesError) return error.message;
  // Null becomes an empty object here, and a thrown string has neither field; both end at the
  // general message.
  const { name, message } = (error ?? {}) as Partial<Error>;
  const cause = CAUSES.find(([mark]) => mark.test(`${name} ${message}`));
  return cause ? cause[1] : userFacingErrorMessage(error);
}
