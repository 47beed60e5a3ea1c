/*
 * Turns a draft with its attachments into a stored job, and that job into a request to the
 * service. A plan is checked first, then a job is made of it and written to the history;
 * references still on the device are uploaded, and the request leaves only after an attempt to
 * store what is needed to repeat it. The job moves from preparing to submitting to pending, and
 * each update names the status it expects, so a late answer can't overwrite newer state. The sets
 * of running preparations and requests are shared with the cleanup and with the loop that repeats
 * unconfirmed requests.
 */
import { nearestRatio } from "@contracts/generation";
import { findGenerationModel, MAX_VARIANTS, takesReferenceImages, takesSound } from "@service/studio";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";
import {
  type Attachments,
  attachmentsFor,
  type GenerationDraft,
  type GenerationReference,
  imageLimit,
  isExclusive,
  MAX_SLOTS,
  sizeOf,
} from "../drafts";
import { type GenerationService, isRetryableGenerationError } from "./client";
import type { CreationHistory } from "./history";
import { preparationLock } from "./interrupted";
import { type GenerationJob, isFinishedJob, type JobReferences } from "./record";
import { createUsedAttachments } from "./used-attachments";

/**
 * Counts every unfinished job: preparing, submitting and pending ones together.
 */
const MAX_ACTIVE = 100;
/**
 * Must stay below INTERRUPTED_AFTER_MS, 15 minutes, or a reader could give up a job whose uploads
 * still run.
 */
const PREPARATION_MS = 10 * 60_000;
const NOTHING_QUEUED = "History recovery is unavailable. Nothing was queued or charged.";
/**
 * Stands in the job's error field, which also tells progress while the job isn't finished.
 */
const CONFIRMING = "Confirming submission…";

/** A refusal before anything was made: what to do about it. */
class Refused extends Error {
  /**
   * The message becomes the title of the toast, the advice its description.
   */
  constructor(
    message: string,
    readonly advice?: string,
  ) {
    super(message);
  }
}

/** The settings and references that a model takes of all that is given. Throws what the person should change. */
function planGeneration(draft: GenerationDraft, given: Attachments) {
  const model = findGenerationModel(draft.model);
  if (!model || model.retired || model.mode !== draft.mode) throw new Refused("Choose an available model");
  // A model without a prompt drops what was typed, so it reaches neither the job nor the request.
  const prompt = model.prompt === "none" ? "" : draft.prompt.trim();
  if (model.prompt === "required" && !prompt) throw new Refused("Write a prompt before generating");
  const isSingle = model.references === "single";
  const { start, end, style, images = [] } = attachmentsFor(model, given);
  // A single-image tool takes the first picture straight from what was given, not from the
  // selection made for the model.
  const pictures = isSingle ? (given.images ?? []).slice(0, 1) : images.slice(0, MAX_SLOTS);
  if (isSingle && pictures.length === 0) throw new Refused("Add the image this tool should work on");
  const most = imageLimit(model, false);
  if (pictures.length > most) {
    // With a limit of 3 and 5 pictures, the advice is "Remove 2."
    throw new Refused(`This model takes up to ${most} references`, `Remove ${pictures.length - most}.`);
  }
  if (start && pictures.length > 0 && isExclusive(model)) {
    throw new Refused("Use start/end frames or reference images, not both");
  }
  const usedStyle = takesReferenceImages(model) ? style : undefined;
  // The style needs a slot of its own: with ten slots, nine pictures and a style pass, ten and a
  // style don't.
  if (usedStyle && pictures.length >= MAX_SLOTS) {
    throw new Refused("Remove one reference", "A style reference takes one of the ten image slots.");
  }
  const needsSize = model.tool && model.tool !== "rembg";
  if (needsSize && !sizeOf(pictures[0]!)) throw new Refused("Couldn’t measure this image", "Add it again.");
  // Choices that the model doesn't offer are left out or replaced, since a draft can keep them
  // from another model. A count of 0 becomes 1 for an image model, and tools and films make one
  // whatever the draft says.
  const settings = {
    mode: draft.mode,
    model: model.id,
    prompt,
    aspectRatio: draft.aspectRatio,
    count: model.mode === "image" && !model.tool ? Math.min(MAX_VARIANTS, Math.max(1, draft.count)) : 1,
    ...(draft.resolution && model.resolutions.includes(draft.resolution) && { resolution: draft.resolution }),
    ...(model.mode === "video" && draft.duration && { duration: draft.duration }),
    ...(takesSound(model) && { generateAudio: draft.generateAudio }),
    ...(model.upscaleFactors && { upscaleFactor: draft.upscaleFactor ?? 2 }),
    ...(model.upscalers && { upscaler: draft.upscaler ?? model.upscalers[0] }),
    ...(model.lightDirections && { lightDirection: draft.lightDirection ?? "none" }),
  };
  // An end frame without a start frame is dropped.
  return { settings, used: { images: pictures, start, end: start && end, style: usedStyle } };
}

function createJob({ settings, used }: ReturnType<typeof planGeneration>): GenerationJob {
  // The same id names the job on this device and the request at the service, so a repeated request
  // can be recognised.
  const id = crypto.randomUUID();
  const now = new Date().toISOString();
  const frame = used.start && sizeOf(used.start);
  const tool = findGenerationModel(settings.model)?.tool;
  // A picture of 1200 by 800 gives a shape of 1.5. The expand tool gets none.
  const subject = tool && tool !== "expand" && sizeOf(used.images[0]!);
  return {
    ...settings,
    id,
    clientRequestId: id,
    generationId: null,
    referenceCount: used.images.length + (used.start ? 1 : 0) + (used.end ? 1 : 0),
    ...(used.style && { styleReference: true }),
    ...(used.start && { frameDriven: true }),
    ...(frame && { frameAspect: nearestRatio(frame) }),
    ...(subject && { shape: subject.width / subject.height }),
    status: "preparing",
    outputs: [],
    requestAvailable: true,
    createdAt: now,
    updatedAt: now,
  };
}

/** Where the service reads the references; null while one of them isn't uploaded. */
function addressesOf({ images = [], start, end, style }: Attachments): JobReferences | null {
  // One missing address is enough for null. With no references at all the result is an empty
  // object, so such a job can be sent without preparation.
  if ([...images, start, end, style].some((one) => one && !one.url)) return null;
  return {
    ...(images.length > 0 && { images: images.map(({ url }) => url!) }),
    ...(start && { start: start.url! }),
    ...(end && { end: end.url! }),
    ...(style && { style: style.url! }),
  };
}

/** What a job becomes once it has all that the service needs: any page can send it from now on. */
function readyToSend(job: GenerationJob, references: JobReferences): Partial<GenerationJob> {
  const { mode, model, prompt, aspectRatio, resolution, count, duration, generateAudio } = job;
  const { upscaleFactor, upscaler, lightDirection } = job;
  const { images, start, end, style } = references;
  // The frames and the style get the names of the request here. Status and replay input belong in
  // one patch: parseStoredJob turns a submitting job without replay input into an unavailable one.
  return {
    status: "submitting",
    error: CONFIRMING,
    ...(Object.keys(references).length > 0 && { references }),
    replayInput: {
      ...{ mode, model, prompt, aspectRatio, resolution, count, duration, generateAudio },
      ...{ upscaleFactor, upscaler, lightDirection },
      ...{ images, startFrame: start, endFrame: end, styleImage: style },
    },
  };
}

type Track = (event: string, properties: Record<string, unknown>) => void;

/** Brings what a person wants made to the service, exactly once whatever breaks on the way. */
export function createSubmission(
  service: GenerationService,
  history: CreationHistory,
  track: Track,
  /** Puts the uploaded form of a reference wherever the page holds it. */
  onUploaded: (reference: GenerationReference) => void,
) {
  // Besides refusing a second submission, this holds back the replay loop in tracking until the
  // current one ends.
  const [submitting, setSubmitting] = createSignal(false);
  /** Requests that are on their way, which nobody else may send meanwhile. */
  const inFlight = new Set<string>();
  const usedAttachments = createUsedAttachments(history.jobs);
  // Holds only work that may still be stopped. A controller leaves the set before its request is
  // sent, so closing the page doesn't abort that one here.
  const preparing = new Set<AbortController>();
  onCleanup(() => {
    for (const controller of preparing) controller.abort();
  });

  async function ensureReferenceUrl(reference: GenerationReference, signal?: AbortSignal): Promise<string> {
    if (reference.url) return reference.url;
    if (!reference.file) throw new Error("Add this reference again.");
    const url = await service.upload(reference.file, signal);
    // The uploaded copy loses its file and shows the remote picture. Handing it to both holders
    // lets a later use find the address instead of uploading again.
    const { file: _, ...rest } = reference;
    const uploaded = { ...rest, url, previewUrl: url };
    usedAttachments.replace(uploaded);
    onUploaded(uploaded);
    return url;
  }

  async function uploadAll({ images = [], start, end, style }: Attachments, signal: AbortSignal) {
    const upload = async <T extends GenerationReference | undefined>(one: T): Promise<T> =>
      one && { ...one, url: await ensureReferenceUrl(one, signal) };
    // All uploads run at once, and the first failure rejects the whole. The results keep this
    // order, which the return below reads by position.
    const uploaded = await Promise.all([
      Promise.all(images.map(upload)),
      ...([upload(start), upload(end), upload(style)] as const),
    ]);
    return { images: uploaded[0], start: uploaded[1], end: uploaded[2], style: uploaded[3] };
  }

  /** Takes over a service's answer to a request that was sent, maybe more than once. */
  const accept = (id: string, generationId: string) =>
    history.updateJob(id, ({ status }) => status === "submitting", {
      status: "pending",
      generationId,
      replayInput: undefined,
      error: undefined,
    });

  /** From a job's first moment to the service's answer. */
  async function bringToService(job: GenerationJob, used: Attachments): Promise<boolean> {
    const controller = new AbortController();
    preparing.add(controller);
    // Tells the deadline's abort from the one on leaving the page, as both use the same
    // controller.
    let isTooLate = false;
    // From the moment this is true the request may have reached the service, so a lost answer no
    // longer counts as a failure.
    let isQueued = false;
    const limit = setTimeout(() => {
      isTooLate = true;
      controller.abort();
    }, PREPARATION_MS);
    // A job that has become pending or finished meanwhile must not be marked as failed.
    const isOurs = ({ status }: GenerationJob) => status === "preparing" || status === "submitting";
    // Keeps the replay loop from sending this job while it is handled here.
    inFlight.add(job.id);
    try {
      let isRoom = true;
      usedAttachments.set(job.id, used);
      // When everything is uploaded already, the job is stored as submitting straight away and
      // skips the preparation.
      const known = addressesOf(used);
      const first = known ? { ...job, ...readyToSend(job, known) } : job;
      // Written before the request leaves: whatever happens now, somebody can ask again with the same name.
      const isStored = await history.updateHistory((jobs) => {
        // Counted within the update, on the same list that the job is added to. With 99 unfinished
        // jobs it gets in, with 100 the list stays as it is.
        isRoom = jobs.filter((one) => !isFinishedJob(one)).length < MAX_ACTIVE;
        return isRoom ? [first, ...jobs] : jobs;
      });
      if (!isRoom) {
        throw new Refused(
          `${MAX_ACTIVE} generations are still active. Wait for one to finish before starting another.`,
        );
      }
      if (!isStored) {
        // Without a stored copy the account is the remaining way to find the job again; if that
        // isn't ready either, nothing is sent.
        if (!history.serverReady()) throw new Error(NOTHING_QUEUED);
        toast.info("This device can’t cache creations", {
          description: "Accepted creations still come back from your account.",
        });
      }
      track("generation_started", {
        mode: job.mode,
        model: job.model,
        surface: "production",
        reference_count: job.referenceCount,
        count: job.count,
        duration: job.duration,
        prompt_length: job.prompt.length,
      });
      let input = first.replayInput;
      isQueued = !!input;
      if (!input) {
        // Each reference has its address by now, so the result can't be null.
        const uploaded = addressesOf(await uploadAll(used, controller.signal))!;
        const ready = readyToSend(job, uploaded);
        input = ready.replayInput!;
        const queued = await history.updateJob(job.id, ({ status }) => status === "preparing", ready);
        if (!queued.isStored && !history.serverReady()) throw new Error(NOTHING_QUEUED);
        // The last point at which a timeout or a closed page stops the job. It comes after the
        // write, which may have taken a while, and before the request counts as queued.
        controller.signal.throwIfAborted();
        isQueued = true;
      }
      usedAttachments.forgetOld();
      preparing.delete(controller);
      // The deadline covers the preparation, not the wait for the service's answer.
      clearTimeout(limit);
      const { generationId } = await service.start(input, job.id);
      await accept(job.id, generationId);
      return true;
    } catch (error) {
      // When one upload fails, the others may still be running; this stops them.
      if (!isQueued) controller.abort();
      if (isQueued && isRetryableGenerationError(error)) {
        // The job stays submitting and keeps its replay input, so the loop in tracking can send it
        // again under the same name. That is why the caller gets true.
        await history.updateJob(job.id, ({ status }) => status === "submitting", {
          error: `${CONFIRMING} The response was lost, so Velk is checking the same request automatically.`,
        });
        toast.info("Checking on your request", {
          description: "The response didn’t arrive, so Velk is checking the same request.",
        });
        return true;
      }
      // The signal alone proves nothing, because the line above aborts it after any failure before
      // the queue. The error's name tells a real stop from, say, a failed upload.
      const isLeft = controller.signal.aborted && !isTooLate && (error as Error).name === "AbortError";
      const reason = isTooLate
        ? "Reference preparation timed out before anything was queued."
        : isLeft
          ? "Preparation stopped before the generation reached the queue."
          : (error as Error).message || "Generation failed to start.";
      // A refusal here means there was no room, so the history has no job to mark and only the
      // attachments are let go.
      if (error instanceof Refused) usedAttachments.delete(job.id);
      else {
        await history.updateJob(job.id, isOurs, {
          status: "failed",
          error: reason.slice(0, 500),
          replayInput: undefined,
        });
      }
      // Leaving the page is no failure to report, so there is neither a toast nor an event.
      if (isLeft) return false;
      toast.error(userFacingErrorMessage(reason));
      track("generation_failed", {
        ...{ mode: job.mode, model: job.model, surface: "production", stage: "submit" },
      });
      return false;
    } finally {
      clearTimeout(limit);
      preparing.delete(controller);
      // Also runs after a lost answer, and frees the job for the replay loop.
      inFlight.delete(job.id);
    }
  }

  return {
    submitting,
    inFlight,
    accept,
    ensureReferenceUrl,
    attachmentsOf: (job: GenerationJob) => usedAttachments.get(job.id),

    /** Answers whether the service has the request, or will get it by itself. */
    async submitGeneration(draft: GenerationDraft, given: Attachments): Promise<boolean> {
      if (submitting()) {
        toast.info("Wait for the current request to enter the queue");
        return false;
      }
      if (!history.serverReady()) {
        toast.error("Generating is paused", {
          description:
            "Production is in review mode until the secure server rollout is done. Nothing was queued or charged.",
        });
        return false;
      }
      let plan: ReturnType<typeof planGeneration>;
      try {
        // Planning comes before any job exists, so a refusal leaves nothing in the history.
        plan = planGeneration(draft, given);
      } catch (error) {
        const { message, advice } = error as Refused;
        toast.error(message, advice ? { description: advice } : {});
        return false;
      }
      setSubmitting(true);
      try {
        const job = createJob(plan);
        const bring = () => bringToService(job, plan.used);
        // The lock is held until the service has answered or the attempt has failed. Where the
        // browser has no locks, the work runs without one.
        return await (navigator.locks?.request(preparationLock(job), bring) ?? bring());
      } finally {
        setSubmitting(false);
      }
    },
  };
}

export type Submission = ReturnType<typeof createSubmission>;
