/*
 * Gives upload failures one shape, with a code, a message, the stage and whether a retry makes
 * sense. Failures known by name are built from a table by uploadFailure and can be thrown. Answers
 * from the service go through uploadIssueFromResponse, which prefers what the answer says and
 * fills the gaps from the HTTP status.
 */
import { isRecord } from "@contracts/values";

export type UploadStage = "validation" | "preparing" | "transfer" | "finalizing" | "processing";

/** Why a file has not arrived. */
export interface UploadIssue {
  /**
   * Either the service's own code, a key of ISSUES, or one made from the status such as
   * "upload_http_503".
   */
  code: string;
  /** For the person. */
  message: string;
  /** The service's word for the request that failed. */
  requestId?: string;
  /**
   * Decides whether an entry in error counts as actionable, and so whether it is offered and
   * picked for another attempt.
   */
  retryable: boolean;
  stage: UploadStage;
  /** Absent when there was no answer. */
  status?: number;
}

/**
 * Carries the whole issue through a throw, so that a catch can read more than the message.
 */
export class UploadIssueError extends Error {
  override name = "UploadIssueError";
  constructor(readonly issue: UploadIssue) {
    super(issue.message);
  }
}

const STALLED = "No upload progress was received for 75 seconds. Check the connection and retry this file.";
const UNCONFIRMED = "The file was sent, but server confirmation was lost. Retry safely.";
const INCOMPLETE = "The server returned an incomplete upload response. Retry this file.";

/**
 * The keys are the codes uploadFailure accepts, and "as const" keeps them and the stages as
 * literal types.
 */
const ISSUES = {
  upload_intent_invalid_response: ["preparing", INCOMPLETE],
  upload_intent_timed_out: ["preparing", "The server took too long to prepare this file. Retry it."],
  upload_intent_connection_failed: [
    "preparing",
    "The connection stopped while preparing this file. Retry it.",
  ],
  upload_cancelled: ["transfer", "This upload was canceled."],
  upload_stalled: ["transfer", STALLED],
  upload_finalization_timed_out: [
    "finalizing",
    "The file was sent, but the server took too long to confirm it. Retry safely.",
  ],
  upload_confirmation_failed: ["finalizing", UNCONFIRMED],
  upload_connection_failed: ["transfer", "The connection stopped before this file finished. Retry it."],
} as const;

/**
 * Fields in more are spread last and win over the table, including retryable, which is otherwise
 * true.
 */
export function uploadFailure(code: keyof typeof ISSUES, more: Partial<UploadIssue> = {}): UploadIssueError {
  const [stage, message] = ISSUES[code];
  return new UploadIssueError({ code, message, retryable: true, stage, ...more });
}

/**
 * 429 has to be asked first, since it would otherwise get the general text for statuses below 500,
 * as 404 and 0 do.
 */
function defaultMessage(status: number): string {
  if (status === 429) return "Uploads are moving too quickly. Wait a moment, then retry this file.";
  return status >= 500
    ? "The upload service could not finish this file. Retry it."
    : "This file could not be uploaded.";
}

/** What an answer says for people to read. Some errors are named by a code alone, such as "not_found". */
export const toldMessage = ({ message, error }: Record<string, unknown>): string | undefined =>
  [message, error].find((text): text is string => typeof text === "string" && !/^[a-z\d_]*$/.test(text));

/** Reads an answer that says no; status 0 is none at all. */
export function uploadIssueFromResponse(payload: unknown, status: number, stage: UploadStage): UploadIssue {
  const told = isRecord(payload) ? payload : {};
  // Null counts as absent but false doesn't, so an explicit "retryable: false" is kept.
  const has = (name: string) => told[name] !== undefined && told[name] !== null;
  // Without a word from the answer, 503 can be retried and 400 can't. A quota in the answer turns
  // the 503 into a refusal too, unless retryable is given.
  const isPassing = [0, 408, 425, 429].includes(status) || status >= 500;
  return {
    code: has("code") ? String(told.code) : status ? `upload_http_${status}` : "upload_connection_failed",
    message: toldMessage(told) ?? defaultMessage(status),
    ...(has("requestId") && { requestId: String(told.requestId) }),
    retryable: has("retryable") ? !!told.retryable : !has("quota") && isPassing,
    stage: has("stage") ? (told.stage as UploadStage) : stage,
    ...(status !== 0 && { status }),
  };
}
