/*
 * Turns a flat list of jobs into groups of tiles, narrows them by a filter, and words titles,
 * settings and waiting times for them. groupJobs gathers jobs under a key made of their settings
 * and reuses records of its previous result; filterGroups then cuts the tiles of those groups
 * without regrouping. The reuse goes by object identity: a job that has changed must arrive as a
 * new object, or its old tiles are shown again. modelDurationEstimates goes over the jobs on its
 * own, and formatEta puts its seconds into words.
 */
import { searchForm } from "@ground/basics";
import { findGenerationModel } from "@service/studio";
import type { IconName } from "@ui/icons";
import { modelDisplayName } from "../drafts";
import { type GenerationJob, type GenerationOutput, isFinishedJob, newestFirst } from "../jobs/record";
import { favouriteKey } from "../records";

/** One tile. */
export type GalleryItem = { key: string; job: GenerationJob } & (
  | { kind: "output"; output: GenerationOutput }
  | { kind: "failed" }
  | { kind: "pending"; slot: number }
);

/** Creations made with the same settings. */
export interface GenerationGroup {
  key: string;
  /** The newest first. */
  jobs: readonly GenerationJob[];
  latest: GenerationJob;
  tiles: readonly GalleryItem[];
}

export const jobTool = ({ model }: GenerationJob) => findGenerationModel(model)?.tool;

/**
 * Jobs with equal keys form one group. A tool's job or one without saved settings gets a key of
 * its own. References count by number and a style reference by presence, so jobs with different
 * pictures can share a group.
 */
function creationGroupKey(job: GenerationJob): string {
  if (job.requestAvailable === false || jobTool(job)) return `job:${job.id}`;
  const { mode, model, aspectRatio, resolution, duration, generateAudio, referenceCount } = job;
  const settings = [aspectRatio, resolution ?? null, duration ?? null, generateAudio ?? null, referenceCount];
  return JSON.stringify([mode, model, job.prompt.trim(), ...settings, job.styleReference ? 1 : 0]);
}

/**
 * The tiles follow the job's status: one for each output in order of index, one for a failure, and
 * otherwise placeholders, such as four for a picture job with count 4 and one for a film. Failed
 * and pending tiles carry their state in the key, which keeps them apart from outputs.
 */
function itemsOf(job: GenerationJob): GalleryItem[] {
  if (job.status === "completed") {
    const outputs = job.outputs.toSorted((a, b) => a.index - b.index);
    return outputs.map((output) => ({ key: `${job.id}:${output.index}`, kind: "output", job, output }));
  }
  if (isFinishedJob(job)) return [{ key: `${job.id}:failed`, kind: "failed", job }];
  const count = job.mode === "image" ? job.count : 1;
  return Array.from({ length: count }, (_, slot) => ({
    ...{ key: `${job.id}:pending:${slot}`, kind: "pending" as const, job, slot },
  }));
}

const isSameList = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((one, index) => one === b[index]);

/** Groups by settings. What hasn't changed stays the same record, so that its tiles stay on the page. */
export function groupJobs(
  jobs: readonly GenerationJob[],
  previous: readonly GenerationGroup[] = [],
): GenerationGroup[] {
  const before = new Map(previous.map((group) => [group.key, group]));
  const byKey = new Map<string, GenerationJob[]>();
  for (const job of jobs) {
    const key = creationGroupKey(job);
    const members = byKey.get(key);
    if (members) members.push(job);
    else byKey.set(key, [job]);
  }
  const groups = [...byKey].map(([key, members]): GenerationGroup => {
    // Sorts the array built above, not the caller's list.
    members.sort(newestFirst);
    const old = before.get(key);
    if (old && isSameList(old.jobs, members)) return old;
    // Old tiles, filed by job object. A job that was replaced isn't found here and gets new tiles,
    // while its neighbours in the group keep theirs.
    const known = new Map<GenerationJob, GalleryItem[]>();
    for (const tile of old?.tiles ?? []) {
      const tiles = known.get(tile.job);
      if (tiles) tiles.push(tile);
      else known.set(tile.job, [tile]);
    }
    const tiles = members.flatMap((job) => known.get(job) ?? itemsOf(job));
    return { key, jobs: members, latest: members[0]!, tiles };
  });
  return groups.sort((a, b) => newestFirst(a.latest, b.latest));
}

/** A prompt on one line; without one, the model's name. */
export const promptLine = ({ prompt, model }: GenerationJob): string =>
  prompt.replace(/\s+/g, " ").trim() || modelDisplayName(model);

const isDrawn = (job: GenerationJob) => job.madeBy === "velk" && !jobTool(job);

/** Who has made a job, or is asked to; of a tool what it does. */
export function jobTitle(job: GenerationJob): string {
  if (isDrawn(job)) return "Drawn by Velk";
  // A tool goes by its own name even if madeBy is set; other jobs go by madeBy and, without it, by
  // their model.
  return modelDisplayName((!jobTool(job) && job.madeBy) || job.model);
}

export const jobIcon = (job: GenerationJob): IconName =>
  ((!isDrawn(job) && findGenerationModel(job.model)?.icon) || "ai-generate") as IconName;

export type Timeframe = "all" | "7" | "30" | "90" | "custom";

export interface GalleryFilter {
  type: "all" | "image" | "video";
  timeframe: Timeframe;
  /** Calendar days as date fields give them; empty for no bound. */
  from: string;
  to: string;
  search: string;
  /** Only these, or all. */
  favourites: ReadonlySet<string> | null;
}

const DAY_MS = 86_400_000;

/** Between which moments the timeframe lets a creation lie. */
function boundsOf({ timeframe, from, to }: GalleryFilter, now: number): [from: number, to: number] {
  if (timeframe === "all") return [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
  // Counts back from now in whole spans of 24 hours, not calendar days.
  if (timeframe !== "custom") return [now - Number(timeframe) * DAY_MS, Number.POSITIVE_INFINITY];
  const start = from ? Date.parse(`${from}T00:00:00Z`) : Number.NEGATIVE_INFINITY;
  // The day is added because the end is exclusive: from and to both 2024-03-01 run from that
  // midnight UTC up to the next.
  const end = to ? Date.parse(`${to}T00:00:00Z`) + DAY_MS : Number.POSITIVE_INFINITY;
  // One unreadable date drops both bounds.
  return Number.isNaN(start) || Number.isNaN(end)
    ? [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
    : [start, end];
}

export function filterGroups(
  groups: readonly GenerationGroup[],
  filter: GalleryFilter,
  now = Date.now(),
): GenerationGroup[] {
  const [from, to] = boundsOf(filter, now);
  const query = searchForm(filter.search.trim());
  // With favourites set, a pending or failed tile is left out, as it has no output to be marked.
  const isShown = (item: GalleryItem): boolean => {
    const created = Date.parse(item.job.createdAt);
    if (created < from || created >= to) return false;
    if (query && !searchForm(`${promptLine(item.job)}\n${jobTitle(item.job)}`).includes(query)) return false;
    return (
      !filter.favourites ||
      (item.kind === "output" && filter.favourites.has(favouriteKey(item.job, item.output)))
    );
  };
  return groups.flatMap((group) => {
    // Mode is part of the group key, so the newest job answers for all.
    if (filter.type !== "all" && group.latest.mode !== filter.type) return [];
    const tiles = group.tiles.filter(isShown);
    // An untouched group is passed on as the same object, so its card can stay on the page.
    if (tiles.length === group.tiles.length) return [group];
    const shown = new Set(tiles.map(({ job }) => job));
    const jobs = group.jobs.filter((job) => shown.has(job));
    // The key stays, while latest moves to the newest job with a tile left; a group without one is
    // dropped.
    return jobs[0] ? [{ ...group, jobs, latest: jobs[0], tiles }] : [];
  });
}

const SAMPLES = 20;
const FEWEST_SAMPLES = 3;

function generationSeconds({ status, createdAt, completedAt }: GenerationJob): number | null {
  if (status !== "completed" || !completedAt) return null;
  const seconds = (Date.parse(completedAt) - Date.parse(createdAt)) / 1000;
  // An unreadable date gives NaN, which fails the comparisons and ends as null too.
  return seconds >= 2 && seconds <= 1800 ? seconds : null;
}

/**
 * Needs a sorted list that isn't empty. Four values give a middle of 1.5, so the second and third
 * are averaged; three give 1, and the same value is taken twice.
 */
const medianOf = (sorted: readonly number[]): number => {
  const middle = (sorted.length - 1) / 2;
  return (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2;
};

/** How many seconds each model usually takes, where enough is known. */
export function modelDurationEstimates(jobs: readonly GenerationJob[]): ReadonlyMap<string, number> {
  const samples = new Map<string, number[]>();
  // Goes from the newest job back, so that the samples of each model, 20 at most, are its latest.
  for (const job of jobs.toSorted(newestFirst)) {
    const seconds = generationSeconds(job);
    const known = samples.get(job.model) ?? [];
    if (seconds === null || known.length >= SAMPLES) continue;
    samples.set(job.model, [...known, seconds]);
  }
  const enough = [...samples].filter(([, seconds]) => seconds.length >= FEWEST_SAMPLES);
  return new Map(enough.map(([model, seconds]) => [model, medianOf(seconds.toSorted((a, b) => a - b))]));
}

/**
 * Gives steps of five seconds from 5 up to 55, and whole minutes after that: 12 becomes ~10s and
 * 90 becomes ~2 min.
 */
export function formatEta(seconds: number): string {
  const rounded = Math.max(5, Math.round(seconds / 5) * 5);
  return seconds < 60 && rounded < 60 ? `~${rounded}s` : `~${Math.max(1, Math.round(seconds / 60))} min`;
}

/** One line on the settings of a job. */
export function jobSettingsSummary(job: GenerationJob): string | null {
  if (job.requestAvailable === false) return "Settings not saved";
  switch (jobTool(job)) {
    case "upscale": {
      const upscaler = UPSCALER_NAMES[job.upscaler ?? "precision"];
      return job.upscaleFactor ? `${job.upscaleFactor}× | ${upscaler}` : null;
    }
    case "relight": {
      const { lightDirection = "none" } = job;
      return lightDirection === "none"
        ? "Relight | Prompt-lit"
        : `Relight | ${LIGHT_NAMES[lightDirection]} light`;
    }
    case "expand":
      return `Expand | ${job.aspectRatio}`;
    case "rembg":
      return null;
  }
  if (job.frameDriven) return job.frameAspect ? `From start frame | ${job.frameAspect}` : "From start frame";
  return job.aspectRatio;
}

/**
 * Declared after jobSettingsSummary, which works as long as that isn't called while this module is
 * still loading.
 */
export const UPSCALER_NAMES = { precision: "Precision", creative: "Creative" } as const;
export const LIGHT_NAMES = {
  none: "From the prompt",
  left: "Left",
  right: "Right",
  top: "Top",
  bottom: "Bottom",
} as const;
