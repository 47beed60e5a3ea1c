import { mayReachService } from "@service/session";
import { toast } from "@ui/kit";
import { createEffect, createMemo, onCleanup } from "solid-js";
import { type GenerationService, isRetryableGenerationError, ProductionApiError } from "./client";
import type { CreationHistory } from "./history";
import type { GenerationJob } from "./record";
import type { Submission } from "./submission";

const OFFLINE_MS = 10_000;
const LONGEST_MS = 30_000;
const POLL_MS = 3000;
const HIDDEN_POLL_MS = 12_000;
const POLLED_AT_ONCE = 6;
const REPLAY_MS = 2000;
const REPLAYED_AT_ONCE = 3;
const MOST_FAILURES = 5;

/** Each failure in a row makes the next pause longer. */
const pauseAfter = (baseMs: number, failures: number): number =>
  Math.min(LONGEST_MS, baseMs * (Math.min(failures, MOST_FAILURES) + 1));

/**
 * Runs `turn` at once and then again and again until the component or effect around it ends. It answers whether
 * something passing went wrong, or null when there is no more to do.
 */
function repeat(baseMs: () => number, turn: () => Promise<boolean | null>): void {
  let failures = 0;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout>;
  const go = async () => {
    if (!mayReachService()) {
      timer = setTimeout(go, OFFLINE_MS);
      return;
    }
    const hasFailed = await turn();
    if (isOver || hasFailed === null) return;
    failures = hasFailed ? Math.min(MOST_FAILURES, failures + 1) : 0;
    timer = setTimeout(go, pauseAfter(baseMs(), failures));
  };
  void go();
  onCleanup(() => {
    isOver = true;
    clearTimeout(timer);
  });
}

/** Follows what the service is making, and sends again what it may never have got. */
export function trackGenerations(
  service: GenerationService,
  history: CreationHistory,
  submission: Submission,
  track: (event: string, properties: Record<string, unknown>) => void,
): void {
  /** The loops start anew only when there is other work, not with each change of a job. */
  const waitingFor = createMemo(() =>
    history
      .jobs()
      .flatMap(({ status, generationId }) => (status === "pending" && generationId ? [generationId] : []))
      .join(),
  );

  /** Answers whether something passing went wrong. */
  async function pollOne({ id, mode, model }: GenerationJob, generationId: string, signal: AbortSignal) {
    const isPending = (job: GenerationJob) => job.status === "pending" && job.generationId === generationId;
    const facts = { mode, model, surface: "production" };
    try {
      const answer = await service.poll(generationId, signal);
      if (answer.status === "pending") return false;
      const patch = answer.status === "completed" ? { ...answer, error: undefined } : answer;
      const { isChanged } = await history.updateJob(id, isPending, patch);
      // Another tab has told of it.
      if (!isChanged) return false;
      track(`generation_${answer.status}`, facts);
      if (answer.status === "completed") {
        toast.success(`${mode === "image" ? "Image" : "Video"} generation is ready`);
      }
      return false;
    } catch (error) {
      if (signal.aborted) return false;
      const { status, message } = error as ProductionApiError;
      const isRefused = error instanceof ProductionApiError && (status === 404 || status === 400);
      if (!isRefused) return true;
      await history.updateJob(
        id,
        isPending,
        status === 404
          ? { status: "unavailable", error: "This creation is no longer available." }
          : { status: "failed", error: message },
      );
      return false;
    }
  }

  let turn = 0;
  createEffect(() => {
    if (!waitingFor()) return;
    const closing = new AbortController();
    onCleanup(() => closing.abort());
    repeat(
      () => (document.visibilityState === "visible" ? POLL_MS : HIDDEN_POLL_MS),
      async () => {
        const pending = history.jobs().filter((job) => job.status === "pending" && job.generationId);
        const next = Array.from(
          { length: Math.min(POLLED_AT_ONCE, pending.length) },
          (_, index) => pending[(turn + index) % pending.length]!,
        );
        turn += next.length;
        const failed = await Promise.all(next.map((job) => pollOne(job, job.generationId!, closing.signal)));
        return failed.some(Boolean);
      },
    );
  });

  const isReplayable = (job: GenerationJob) =>
    job.status === "submitting" &&
    !!job.clientRequestId &&
    !!job.replayInput &&
    !submission.inFlight.has(job.id);

  /** Answers whether something passing went wrong. */
  async function replay({ id, clientRequestId, replayInput }: GenerationJob): Promise<boolean> {
    submission.inFlight.add(id);
    try {
      const { generationId } = await service.start(replayInput!, clientRequestId!);
      await submission.accept(id, generationId);
      return false;
    } catch (error) {
      const { status, message } = error as ProductionApiError;
      // It may be running already: whoever has to sign in again finds out then.
      if (isRetryableGenerationError(error) || status === 401) return true;
      await history.updateJob(id, (job) => job.status === "submitting", {
        status: status === 404 ? "unavailable" : "failed",
        error: message,
        replayInput: undefined,
      });
      return false;
    } finally {
      submission.inFlight.delete(id);
    }
  }

  const unconfirmed = createMemo(() =>
    history
      .jobs()
      .flatMap((job) => (job.status === "submitting" && job.replayInput ? [job.id] : []))
      .join(),
  );
  createEffect(() => {
    // What a submission has just sent belongs to it until it ends.
    if (!unconfirmed() || !history.serverReady() || submission.submitting()) return;
    repeat(
      () => REPLAY_MS,
      async () => {
        const next = history.jobs().filter(isReplayable).slice(0, REPLAYED_AT_ONCE);
        if (next.length === 0) return null;
        return (await Promise.all(next.map(replay))).some(Boolean);
      },
    );
  });
}
