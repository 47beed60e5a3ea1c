import { type GenerationJob, isFinishedJob, newestFirst } from "./record";

/** Which part of the account's history a page of it covers. */
export interface CoveredWindow {
  requestedAt: string;
  /** The oldest creation of the pages before. */
  before?: string;
  /** Whether there are no older ones. */
  complete: boolean;
}

/** Clocks of devices and service differ. What was deleted elsewhere a moment ago must still go soon. */
const MARGIN_MS = 5000;

/** Whether the account no longer has a job that this page of its history should hold. */
export function isPrunableJob(
  job: GenerationJob,
  serverPage: readonly GenerationJob[],
  { requestedAt, before, complete }: CoveredWindow,
): boolean {
  if (!isFinishedJob(job) || !job.generationId) return false;
  const created = Date.parse(job.createdAt);
  const newest = Math.min(Date.parse(requestedAt), before ? Date.parse(before) : Number.POSITIVE_INFINITY);
  if (!(created < newest - MARGIN_MS)) return false;
  const oldest = Math.min(...serverPage.map(({ createdAt }) => Date.parse(createdAt)));
  return complete || created > oldest + MARGIN_MS;
}

/** What this device and the account know of the same job. */
function joinJobs(local: GenerationJob, server: GenerationJob): GenerationJob {
  const { replayInput, error, ...known } = local;
  const clientRequestId = server.clientRequestId ?? local.clientRequestId;
  const common = { id: local.id, clientRequestId };
  const frameAspect = local.frameAspect && { frameAspect: local.frameAspect };
  if (local.status === "submitting" && replayInput && server.status === "pending") {
    return {
      ...server,
      ...common,
      status: "submitting",
      replayInput,
      ...(error && { error }),
      ...frameAspect,
    };
  }
  if (server.requestAvailable !== false) {
    const { styleReference: _, ...rest } = known;
    return { ...rest, ...server, id: local.id, clientRequestId };
  }
  const { status, outputs, generationId, createdAt, updatedAt, completedAt } = server;
  return {
    ...known,
    ...common,
    ...{ status, outputs, generationId, createdAt, updatedAt },
    ...(completedAt && { completedAt }),
    ...(server.error && { error: server.error }),
    requestAvailable: local.requestAvailable !== false,
  };
}

/** Both lists as one, the newest first. A window drops what has been deleted elsewhere. */
export function mergeJobLists(
  local: readonly GenerationJob[],
  server: readonly GenerationJob[],
  window?: CoveredWindow | null,
): GenerationJob[] {
  const byId = new Map(local.map((job) => [job.id, job]));
  const byGeneration = new Map(local.flatMap((job) => (job.generationId ? [[job.generationId, job]] : [])));
  const matched = new Set<GenerationJob>();
  const merged = server.map((job) => {
    const twin = byId.get(job.id) ?? byGeneration.get(job.generationId!);
    if (!twin) return job;
    matched.add(twin);
    return joinJobs(twin, job);
  });
  const others = local.filter((job) => !matched.has(job) && !(window && isPrunableJob(job, server, window)));
  return [...merged, ...others].sort(newestFirst);
}

const asText = (value: unknown) => JSON.stringify(value ?? null);

/** Whether two records say the same. */
function sameJob(a: GenerationJob, b: GenerationJob): boolean {
  if (a === b) return true;
  const keys = new Set([...Object.keys(a), ...Object.keys(b)]) as Set<keyof GenerationJob>;
  for (const key of keys) {
    const [one, other] = [a[key], b[key]];
    if (one === other || (!one && !other)) continue;
    if (typeof one !== "object" || asText(one) !== asText(other)) return false;
  }
  return true;
}

/** The new list with the old records wherever nothing changed, so that pages keep what shows them. */
export function reuseUnchangedJobs(
  old: readonly GenerationJob[],
  next: readonly GenerationJob[],
): readonly GenerationJob[] {
  const known = new Map(old.map((job) => [job.id, job]));
  const kept = next.map((job) => {
    const before = known.get(job.id);
    return before && sameJob(before, job) ? before : job;
  });
  return kept.length === old.length && kept.every((job, index) => job === old[index]) ? old : kept;
}
