/*
 * Tries uploads again when they break off, with one rule in `isRecoverable` for what may be
 * repeated. Errors first become an `UploadIssue`, since the loops decide by its code, status and
 * `retryable`. The loop for intents hands failed answers back and throws only errors, while the
 * loop for transfers knows only errors and tells its caller before each wait. The gate puts the
 * repeats of several files in a line.
 */
import { mayReachService } from "@service/session";
import { type UploadIssue, UploadIssueError, type UploadStage, uploadIssueFromResponse } from "./issue";
import {
  UPLOAD_TRANSFER_LIMITS,
  type UploadAnswer,
  type UploadIntentRequest,
  type UploadTransport,
} from "./transport";

const RETRY_MS = 1000;
const RETRY_JITTER_MS = 500;

/** What went wrong, for errors of every kind. */
export function uploadIssueFrom(error: unknown, stage: UploadStage): UploadIssue {
  if (error instanceof UploadIssueError) return error.issue;
  const message =
    error instanceof Error && error.message ? error.message : "This file could not be uploaded.";
  // Unknown errors count as retryable and carry no status, so `isRecoverable` lets them through.
  return { code: "upload_failed", message, retryable: true, stage };
}

/** Whether it may go by itself. */
const isRecoverable = ({ code, retryable, status }: UploadIssue): boolean =>
  retryable && code !== "upload_cancelled" && status !== 401;

/** Asks for a place for a file, again when the connection breaks. The service knows a file by its hash, so nothing is taken twice. */
export async function createIntentWithRecovery(
  transport: Pick<UploadTransport, "intent" | "wait" | "random">,
  request: UploadIntentRequest,
  canRecover: boolean,
  signal: AbortSignal,
): Promise<UploadAnswer> {
  const { intentMaxAttempts, intentTimeoutMs, intentRetryMinDelayMs, intentRetryJitterMs } =
    UPLOAD_TRANSFER_LIMITS;
  for (let attempt = 1; ; attempt++) {
    signal.throwIfAborted();
    const isLast = attempt === intentMaxAttempts;
    try {
      const answer = await transport.intent(request, intentTimeoutMs, signal);
      // An abort during the request throws here, and the catch below passes it on because the
      // signal is aborted.
      signal.throwIfAborted();
      // The last answer goes back even when it failed, so the caller has to look at `ok`.
      const isFinal = answer.ok || !canRecover || isLast;
      if (isFinal || !isRecoverable(uploadIssueFromResponse(answer.payload, answer.status, "preparing")))
        return answer;
    } catch (error) {
      const issue = uploadIssueFrom(error, "preparing");
      if (signal.aborted || !canRecover || !isRecoverable(issue)) throw error;
      if (isLast) {
        const message = "The upload connection could not be restored. Try again.";
        throw new UploadIssueError({ ...issue, message });
      }
    }
    // The wait doesn't get the signal: an abort meanwhile shows at the top of the next round.
    await transport.wait(Math.round(intentRetryMinDelayMs + transport.random() * intentRetryJitterMs));
  }
}

/** Sends a file, again when the connection breaks. */
export async function transferWithRetry<Answer>(
  operation: (attempt: number) => Promise<Answer>,
  {
    issueFromError,
    onRetry,
    wait,
    random,
  }: {
    issueFromError(error: unknown): UploadIssue;
    onRetry?(retry: { attemptNumber: number; delayMs: number; issue: UploadIssue }): void;
  } & Pick<UploadTransport, "wait" | "random">,
): Promise<Answer> {
  for (let attempt = 1; ; attempt++) {
    try {
      // Without `await` a rejection would leave the function and miss the catch.
      return await operation(attempt);
    } catch (error) {
      const issue = issueFromError(error);
      if (attempt === UPLOAD_TRANSFER_LIMITS.transferMaxAttempts || !isRecoverable(issue)) throw error;
      // Doubles with each failure: after the second, 1000 * 2 + 0.5 * 500 makes 2250 ms when
      // `random()` gives 0.5.
      const delayMs = Math.round(RETRY_MS * 2 ** (attempt - 1) + random() * RETRY_JITTER_MS);
      onRetry?.({ attemptNumber: attempt + 1, delayMs, issue });
      await wait(delayMs);
    }
  }
}

/** Lets files that broke off come one after the other, and only while there is a connection. */
export function createRetryGate(signal: AbortSignal) {
  let last: Promise<unknown> = Promise.resolve();
  const connected = () =>
    mayReachService()
      ? Promise.resolve()
      : new Promise<void>((resolve) => {
          // An abort lets the turn go on as well, so `work` has to check the signal itself, as
          // `send` in `sendFile` does.
          const done = () => {
            removeEventListener("online", done);
            signal.removeEventListener("abort", done);
            resolve();
          };
          addEventListener("online", done);
          signal.addEventListener("abort", done);
        });
  return <Answer>(work: () => Promise<Answer>): Promise<Answer> => {
    const turn = last.then(connected).then(work);
    // Only the line forgets a failure, so the next turn still comes; the caller gets it through
    // `turn`.
    last = turn.catch(() => {});
    return turn;
  };
}
export type RetryGate = ReturnType<typeof createRetryGate>;
