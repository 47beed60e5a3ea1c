import { GENERATION_RATIOS, LIGHT_DIRECTIONS, MAX_REFERENCES, UPSCALERS } from "@contracts/generation";
import * as z from "zod/mini";

const FINISHED = ["completed", "failed", "unavailable"] as const;
/** In their order. The first three are on their way. */
const STATUSES = ["preparing", "submitting", "pending", ...FINISHED] as const;

const MAX_OUTPUTS = 8;

const text = (longest: number) => z.string().check(z.maxLength(longest));
const name = (longest: number) => text(longest).check(z.minLength(1));
const whole = (least: number, most: number) => z.int().check(z.gte(least), z.lte(most));
const timestamp = text(40).check(z.refine((time) => !Number.isNaN(Date.parse(time))));
const webAddress = text(4096).check(z.regex(/^https?:\/\//i));
const flag = z.optional(z.boolean());

const settings = {
  mode: z.enum(["image", "video"]),
  model: name(100),
  prompt: text(10_000),
  aspectRatio: z.enum(GENERATION_RATIOS),
  resolution: z.optional(text(20)),
  count: whole(1, MAX_OUTPUTS),
  duration: z.optional(whole(1, 60)),
  generateAudio: flag,
  upscaleFactor: z.optional(z.union([z.literal(2), z.literal(4)])),
  upscaler: z.optional(z.enum(UPSCALERS)),
  lightDirection: z.optional(z.enum(LIGHT_DIRECTIONS)),
};

/** What a person has set, before anything is made of it. */
export const draftFields = z.object(settings);

const OPTIONAL = [
  "resolution",
  "duration",
  "generateAudio",
  "upscaleFactor",
  "upscaler",
  "lightDirection",
] as const;

/** What a request says beyond the model and the prompt, as far as this version knows it. */
export function readKnownSettings(
  request: Record<string, unknown>,
): Pick<GenerationJob, (typeof OPTIONAL)[number]> {
  const known = OPTIONAL.map((key) => [key, settings[key].safeParse(request[key]).data]);
  return Object.fromEntries(known.filter(([, value]) => value !== undefined));
}

const inputFields = z.object({
  ...settings,
  images: z.optional(z.array(webAddress).check(z.maxLength(MAX_REFERENCES))),
  styleImage: z.optional(webAddress),
  startFrame: z.optional(webAddress),
  endFrame: z.optional(webAddress),
});

const outputFields = z.object({
  url: webAddress,
  index: z.int(),
  /** Where the service says it: a tile keeps room for its picture. */
  width: z.optional(whole(1, 100_000)),
  height: z.optional(whole(1, 100_000)),
});
export type GenerationOutput = z.infer<typeof outputFields>;

const referenceFields = z.object({
  images: z.optional(z.array(webAddress).check(z.maxLength(MAX_REFERENCES))),
  style: z.optional(webAddress),
  start: z.optional(webAddress),
  end: z.optional(webAddress),
});
/** The addresses of what a generation was made from. */
export type JobReferences = z.infer<typeof referenceFields>;

const jobFields = z.object({
  ...settings,
  /** Its name on this device: the one that the request bears, or "server:" and the service's. */
  id: name(128),
  /** The same each time that the request is sent, so that nothing is made twice. */
  clientRequestId: z.nullish(name(64)),
  /** The service's name for it, once it has the request. */
  generationId: z.nullable(name(64)),
  /** With the frames of a film. */
  referenceCount: whole(0, MAX_REFERENCES),
  styleReference: flag,
  /** A start frame decides on the film's shape. */
  frameDriven: flag,
  frameAspect: z.optional(z.enum(GENERATION_RATIOS)),
  /** Width divided by height of what a tool will make, which keeps the picture's own shape. */
  shape: z.optional(z.number().check(z.gte(0.01), z.lte(100))),
  references: z.optional(z.unknown()),
  status: z.enum(STATUSES),
  /** The model that has made it, by its maker's name; "velk" for what Velk itself drew. */
  madeBy: z.optional(text(200)),
  outputs: z.array(outputFields).check(z.maxLength(MAX_OUTPUTS)),
  /** False where the service doesn't know any more what was asked for. */
  requestAvailable: flag,
  /** Sent again while nobody has confirmed it. */
  replayInput: z.optional(inputFields),
  /** Why it failed, or how far it is. */
  error: z.optional(text(500)),
  createdAt: timestamp,
  updatedAt: timestamp,
  completedAt: z.optional(timestamp),
});
export type GenerationJob = Omit<z.infer<typeof jobFields>, "references"> & { references?: JobReferences };

export const isFinishedJob = ({ status }: Pick<GenerationJob, "status">): boolean =>
  (FINISHED as readonly string[]).includes(status);

const readReferences = (value: unknown): JobReferences | undefined => {
  const { data } = referenceFields.safeParse(value);
  const { images, style, start, end } = data ?? {};
  return images?.length || style || start || end ? data : undefined;
};

export const INTERRUPTED = "Generation was interrupted before it reached the queue.";
const UNCONFIRMED = "This submission could not be confirmed on this device.";
/** Longer than any preparation may take, or one that still uploads would count as lost. */
export const INTERRUPTED_AFTER_MS = 15 * 60_000;

/** Whether a preparation can still be running somewhere. */
export function isStillPrepared({ updatedAt }: Pick<GenerationJob, "updatedAt">, now = Date.now()): boolean {
  const age = now - Date.parse(updatedAt);
  return age >= 0 && age < INTERRUPTED_AFTER_MS;
}

/** What has become of a job that this page may have lost track of. */
function settle(job: GenerationJob, enforcesDeadline: boolean): Partial<GenerationJob> {
  switch (job.status) {
    case "preparing":
      return !enforcesDeadline || isStillPrepared(job) ? {} : { status: "failed", error: INTERRUPTED };
    case "submitting":
      return job.replayInput && job.clientRequestId ? {} : { status: "unavailable", error: UNCONFIRMED };
    case "pending":
      return job.generationId ? {} : { status: "failed", error: INTERRUPTED };
    default:
      return {};
  }
}

/** A stored job, brought to a state in which somebody can go on with it; null for what is none. */
export function parseStoredJob(value: unknown, enforcesDeadline: boolean): GenerationJob | null {
  const { data } = jobFields.safeParse(value);
  if (!data) return null;
  const { references, replayInput, styleReference, frameDriven, ...fields } = data;
  const job: GenerationJob = { ...fields, ...(replayInput && { replayInput }) };
  const known = readReferences(references);
  const settled = { ...job, ...settle(job, enforcesDeadline) };
  if (settled.status !== "submitting") delete settled.replayInput;
  return {
    ...settled,
    ...(styleReference && { styleReference }),
    ...(frameDriven && { frameDriven }),
    ...(known && { references: known }),
  };
}

const VERSION = 1;
/** Browsers keep some five megabytes for all of a site's pages. */
const MAX_BYTES = 1_500_000;
/** The account has the others. */
const MAX_STORED = 300;

export const jobHistoryKey = (ownerId: string): string => `velk:production:jobs:v${VERSION}:${ownerId}`;

/** Newer first; of two from the same moment always the same one. */
export const newestFirst = (
  a: Pick<GenerationJob, "id" | "createdAt">,
  b: Pick<GenerationJob, "id" | "createdAt">,
): number => Date.parse(b.createdAt) - Date.parse(a.createdAt) || (a.id < b.id ? 1 : a.id > b.id ? -1 : 0);

/** The stored list; null for a text that is none. */
export function parseJobList(stored: string | null, enforcesDeadline: boolean): GenerationJob[] | null {
  if (stored === null) return [];
  try {
    const { version, jobs } = JSON.parse(stored) as { version?: unknown; jobs?: unknown };
    if (version !== VERSION || !Array.isArray(jobs)) return null;
    return jobs.flatMap((job) => parseStoredJob(job, enforcesDeadline) ?? []);
  } catch {
    return null;
  }
}

/** The list as a text of bounded size. What is on its way comes in first: nobody else may know of it. */
export function serializeJobList(jobs: readonly GenerationJob[], maxBytes = MAX_BYTES): string {
  const head = `{"version":${VERSION},"jobs":[`;
  const sorted = [...jobs].sort(newestFirst);
  const taken = new Map<GenerationJob, string>();
  const encoder = new TextEncoder();
  let room = maxBytes - head.length - 2;
  for (const isSettled of [false, true]) {
    for (const job of sorted) {
      if (isFinishedJob(job) !== isSettled || (isSettled && taken.size >= MAX_STORED)) continue;
      const json = JSON.stringify(job);
      const bytes = encoder.encode(json).length + (taken.size > 0 ? 1 : 0);
      if (bytes > room) continue;
      room -= bytes;
      taken.set(job, json);
    }
  }
  return `${head}${sorted.flatMap((job) => taken.get(job) ?? []).join(",")}]}`;
}
