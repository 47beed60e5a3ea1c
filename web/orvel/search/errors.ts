/*
 * Turns whatever a search threw into a sentence for the person, with the time-out tested first.
 */
import { TimeoutError } from "../changes/latest";
import { SearchRequestError } from "../client";

const TEXTS: Record<number, string> = {
  401: "Your session has expired. Sign in again to keep searching.",
  403: "Search is unavailable right now.",
  404: "Search is unavailable right now.",
  429: "Too many requests. Wait a little and try again.",
};

/** Why a search has failed, in one sentence. */
export function searchErrorText(error: unknown): string {
  if (error instanceof TimeoutError) return "Search timed out. Try again.";
  // False for other errors and undefined for an unlisted status such as 500; both fall through to
  // the general text.
  const told = error instanceof SearchRequestError && TEXTS[error.status];
  return told || "Could not load the results. Try again.";
}
