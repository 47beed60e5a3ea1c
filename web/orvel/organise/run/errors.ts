import { NAME_TAKEN } from "../../boards/record";
import { statusOf } from "../../client/errors";

/** Its message is for the person and their assistant. */
export class OrganiseError extends Error {
  override name = "OrganiseError";
}

export const STOPPED = "Stopped.";
const REASONS: Record<number, string> = {
  401: "Sign in through Velk to organize your boards.",
  403: "A board is no longer there, or no longer yours.",
  404: "A board is no longer there, or no longer yours.",
  409: "Your boards changed meanwhile, or there are too many.",
  429: "Too many changes at once. Wait a minute, then try again.",
};

/** Why a run ended, in a sentence. */
export function organiseFailureText(error: unknown, signal?: AbortSignal): string {
  if (signal?.aborted) return STOPPED;
  if (error instanceof OrganiseError) return error.message;
  if ((error as { nameTaken?: boolean } | null)?.nameTaken) return NAME_TAKEN;
  if (error instanceof TypeError) return "Orvel could not be reached.";
  return REASONS[statusOf(error)] ?? "Orvel did not answer as expected.";
}

/** The service has said no: nothing has changed. Any other failure leaves open what has come of a write. */
export function isRefusal(error: unknown): boolean {
  const status = statusOf(error);
  return status >= 400 && status < 500;
}
export const isMissing = (error: unknown): boolean => statusOf(error) === 404;
