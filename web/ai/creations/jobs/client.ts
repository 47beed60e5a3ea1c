/*
 * Talks to the generation service for one account: it starts, polls, lists and removes generations
 * and uploads reference pictures. Questions go through one request helper, which adds the owner
 * and turns refusals into a ProductionApiError with a sentence for the person. On the way back,
 * readOutputs reduces two forms of output to one list, and normalizeServerJob passes history
 * entries through the parser for stored jobs. An upload takes two steps, asking for a target and
 * then sending the file there, with checks before each.
 */
import type { AnswerTo, Question } from "@contracts/endpoint";
import { GENERATION_RATIOS } from "@contracts/generation";
import {
  type ListedGeneration,
  listGenerations,
  readGeneration,
  removeGeneration,
  startGeneration,
} from "@contracts/generations";
import { beginReference } from "@contracts/uploads";
import { serviceOrigin } from "@service/session";
import {
  ask,
  findGenerationModel,
  StudioApiError,
  type StudioEndpoint,
  studioFileUrl,
  withinPatience,
} from "@service/studio";
import { straightenJpegOrientation } from "./orientation";
import { type GenerationJob, type GenerationOutput, parseStoredJob, readKnownSettings } from "./record";

const GENERATION_ID = /^[\da-f-]{36}$/i;
/** What models take as pictures to go by. */
export const REFERENCE_TYPES = ["image/png", "image/jpeg", "image/webp"];
const MAX_REFERENCE_BYTES = 64 * 2 ** 20;
const MAX_OUTPUTS = 8;
const PAGE_SIZE = 24;

/** Why the service didn't do something, in words for the person. */
export class ProductionApiError extends Error {
  override name = "ProductionApiError";
  constructor(
    message: string,
    readonly status: number,
    readonly code?: string,
  ) {
    super(message);
  }
}

const BY_CODE: Readonly<Record<string, string>> = {
  unknown_model: "This model isn’t available. Choose another one.",
  images_unsupported: "This model takes no reference images.",
  frames_unsupported: "This model takes no such frame.",
  too_many_pending: "Too many generations are waiting. Let some of them finish first.",
  quota_exceeded: "Your storage is full. Free up space and try again.",
  orientation_unsupported: "This photo couldn’t be turned upright. Save it as a PNG and add it again.",
};

function failureSentence(status: number, code?: string): string {
  // A known code wins over the status: quota_exceeded sent with a 413 speaks of full storage, not
  // of a file that is too large. An unknown code falls through to the status.
  const known = code && BY_CODE[code];
  if (known) return known;
  if (status === 401) return "Your session ended. Sign in again.";
  if (status === 404) return "This creation is no longer available.";
  if (status === 413) return "This file is too large.";
  if (status === 429) return "Too many requests at once. Try again in a moment.";
  if (status >= 500) return "Velk’s service has trouble just now. Try again in a moment.";
  return "The service couldn’t do this. Check the settings and try again.";
}

/** What the service has refused, in words for the person. What never came to an answer stays as it is. */
function explain(error: unknown): unknown {
  if (!(error instanceof StudioApiError)) return error;
  const { kind, status, detail } = error;
  // Without a status there was no answer to explain. A missing session becomes a 401, which isn't
  // retried; everything else keeps its type and so counts as retryable.
  if (!status) {
    const isSignedOut = kind === "unauthenticated";
    return isSignedOut ? new ProductionApiError("Sign in to generate.", 401, "unauthorized") : error;
  }
  const code = typeof detail?.error === "string" ? detail.error : undefined;
  return new ProductionApiError(failureSentence(status, code), status, code);
}

/** Whether the same request may be sent again: nobody can say that it was refused. */
export function isRetryableGenerationError(error: unknown): boolean {
  if (!(error instanceof ProductionApiError)) return true;
  const { status } = error;
  // Timeouts, rate limits and server trouble may pass with time; 501 says that the service doesn't
  // offer this at all, so asking again is no use.
  return status < 400 || status === 408 || status === 429 || (status >= 500 && status !== 501);
}

/** The finished files of an answer; older services name them by their kind alone. */
function readOutputs({ outputs = [], output = {} }: Partial<AnswerTo<typeof readGeneration>>) {
  const { images = [], video, audio } = output;
  // The older form counts only when outputs is empty, so a file named in both isn't listed twice.
  const named = outputs.length > 0 ? outputs : [...images, video, audio];
  // Filters before it numbers: if the first of three has a relative address, the other two get the
  // indexes 0 and 1 unless they bring their own. No more than eight are kept.
  return named
    .flatMap((one) => (one && /^https?:\/\//i.test(one.url) ? one : []))
    .slice(0, MAX_OUTPUTS)
    .map((one, index): GenerationOutput => ({ ...one, index: one.index ?? index }));
}

/** Who has made something, where the service says so. */
const readMaker = (told: string | null | undefined): { madeBy?: string } =>
  told === undefined ? {} : { madeBy: told ?? "velk" };

/** A generation of the account's history as a job; null for what is none. */
function normalizeServerJob(item: ListedGeneration): GenerationJob | null {
  const { id, model, mode, status, createdAt, completedAt, clientRequestId, references } = item;
  const request: Partial<ListedGeneration["request"]> = item.request ?? {};
  const outputs = readOutputs(item);
  // A ratio that isn't in the list becomes undefined and falls back to 16:9 for video and 1:1 for
  // the rest.
  const ratio = GENERATION_RATIOS.find((one) => one === request.aspectRatio);
  // The id is the clientRequestId where the service tells it, else the service's own id with a
  // prefix. The count stays between 1 and 8: 12 becomes 8, and an entry with neither request nor
  // outputs gets 1.
  const job = {
    id: clientRequestId ?? `server:${id}`,
    clientRequestId,
    generationId: id,
    mode,
    model,
    prompt: request.prompt ?? "",
    aspectRatio: ratio ?? (mode === "video" ? "16:9" : "1:1"),
    count: Math.min(MAX_OUTPUTS, Math.max(1, request.count ?? outputs.length)),
    referenceCount: request.referenceCount ?? 0,
    ...readKnownSettings(request),
    ...(request.styleReferenceCount === 1 && { styleReference: true }),
    ...(request.hasStartFrame && { frameDriven: true }),
    references,
    ...(status === "completed" && readMaker(item.madeBy)),
    status,
    outputs,
    requestAvailable: !!item.request,
    ...(status === "failed" && { error: item.error || "Generation failed." }),
    createdAt,
    updatedAt: completedAt || createdAt,
    ...(completedAt && { completedAt }),
  };
  // Gives null where the parser rejects the entry, which history then leaves out.
  return parseStoredJob(job, false);
}

export type PollAnswer =
  | { status: "pending" }
  | { status: "failed"; error: string }
  | { status: "completed"; outputs: GenerationOutput[]; madeBy?: string; completedAt?: string };

/** What somebody wants made. */
export type NewGeneration = Omit<Question<typeof startGeneration>["body"], "clientRequestId">;

/** The generation service, as the person whose page this is. */
export function createGenerationService(ownerId: string) {
  // The one place that calls ask, so the ownerId always goes along and each failure passes through
  // explain.
  const request = <E extends StudioEndpoint>(endpoint: E, question: Question<E>, signal?: AbortSignal) =>
    ask(endpoint, { ...question, ownerId, signal }).catch((error) => {
      throw explain(error);
    });

  return {
    /** Starts a generation, or finds the one that this request has started before. */
    async start(input: NewGeneration, clientRequestId: string): Promise<{ generationId: string }> {
      const { count, aspectRatio, ...rest } = input;
      // A start frame decides the shape unless the model is known to keep the aspect ratio. For a
      // model that isn't found, the ratio is left out as well.
      const isShapedByFrame = input.startFrame && !findGenerationModel(input.model)?.framesKeepAspect;
      const body = {
        ...rest,
        clientRequestId,
        ...(input.mode === "image" && { count }),
        ...(!isShapedByFrame && { aspectRatio }),
      };
      return { generationId: (await request(startGeneration, { body })).generation_id };
    },

    async poll(generationId: string, signal?: AbortSignal): Promise<PollAnswer> {
      // Checked first, because the ID becomes part of the path.
      if (!GENERATION_ID.test(generationId)) {
        throw new ProductionApiError("This generation ID is invalid.", 400, "invalid_generation");
      }
      const answer = await request(readGeneration, { path: { id: generationId } }, withinPatience(signal));
      const { status, error, completed_at: completedAt } = answer;
      if (status === "pending") return { status };
      if (status === "failed") {
        return { status, error: error?.slice(0, 500) || "Generation failed. Nothing was charged." };
      }
      // Thrown with a 502, which isRetryableGenerationError accepts, instead of being told as a
      // failed generation.
      if (status !== "completed") {
        throw new ProductionApiError("The generation returned an unknown status.", 502, "invalid_status");
      }
      const outputs = readOutputs(answer);
      // A completed generation with nothing usable is answered as failed, so a completed answer
      // always has at least one output.
      if (outputs.length === 0) {
        return { status: "failed", error: "Generation finished without a supported media output." };
      }
      return { status, outputs, ...readMaker(answer.made_by), ...(completedAt && { completedAt }) };
    },

    remove: (generationId: string): Promise<void> =>
      request(removeGeneration, { path: { id: generationId } }),

    /** One page of what the account has made, the newest first; null where the service keeps no history. */
    async history(cursor: string | null, signal?: AbortSignal) {
      const query = { mode: "all" as const, limit: PAGE_SIZE, ...(cursor && { cursor }) };
      // Only 404 and 501 mean that there is no history. Other failures are thrown, so that trouble
      // isn't taken for a service without one.
      const page = await request(listGenerations, { query }, withinPatience(signal)).catch((error) => {
        if (error instanceof ProductionApiError && [404, 501].includes(error.status)) return null;
        throw error;
      });
      // Entries that don't parse are dropped, so a page can hold fewer than the service sent;
      // nextCursor is passed on unchanged.
      return page && { ...page, items: page.items.flatMap((item) => normalizeServerJob(item) ?? []) };
    },

    /** Puts a picture where the service reads it, upright, and answers its address. */
    async upload(given: File, signal?: AbortSignal): Promise<string> {
      // Used before and after straightening, since the file that comes back can have another size.
      // Empty files are refused as well.
      const check = ({ size }: File) => {
        if (size > 0 && size <= MAX_REFERENCE_BYTES) return;
        throw new ProductionApiError("References must be smaller than 64 MB.", 413, "too_large");
      };
      if (!REFERENCE_TYPES.includes(given.type)) {
        throw new ProductionApiError("Use a PNG, JPEG or WebP reference.", 400, "invalid_file_type");
      }
      check(given);
      const upright = await straightenJpegOrientation(given);
      if (!upright.ok) {
        const code = "orientation_unsupported";
        throw new ProductionApiError(failureSentence(422, code), 422, code);
      }
      const { file } = upright;
      check(file);
      const body = { id: crypto.randomUUID(), contentType: file.type };
      const { uploadUrl, fileRef } = await request(beginReference, { body }, signal);
      const { object } = fileRef;
      const target = URL.canParse(uploadUrl) ? new URL(uploadUrl) : null;
      const own = new URL(serviceOrigin());
      // While developing, pages reach the service through a port of their own.
      const isOwn =
        target?.origin === own.origin || (import.meta.env.DEV && target?.hostname === own.hostname);
      // The target comes from an answer, so the file goes out only if isOwn holds, the path is
      // exactly the upload path, and the object lies under uploads/ with no two dots in a row.
      const isSafe =
        target &&
        isOwn &&
        target.pathname === "/v1/uploads/put" &&
        object.startsWith("uploads/") &&
        !object.includes("..");
      if (!isSafe) {
        const code = "invalid_upload_target";
        throw new ProductionApiError("The reference upload target was invalid.", 502, code);
      }
      // A redirect fails rather than carrying the file to an address that the checks above haven't
      // seen, and no cookies are sent.
      const sent = await fetch(uploadUrl, {
        method: "PUT",
        headers: { "Content-Type": file.type },
        body: file,
        signal,
        credentials: "omit",
        redirect: "error",
        cache: "no-store",
      });
      // This fetch doesn't go through request, so a refusal is put into words here.
      if (!sent.ok) throw new ProductionApiError(failureSentence(sent.status), sent.status, "upload_failed");
      return studioFileUrl(object);
    },
  };
}

export type GenerationService = ReturnType<typeof createGenerationService>;
