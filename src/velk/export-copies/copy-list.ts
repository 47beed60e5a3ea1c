/** A small copy of an exported film that is still to be made for the account. */
export interface ExportCopyJob {
  /** Of the film's record in the account. */
  noteId: number;
  userId: string;
  path: string;
  size: number;
  mtimeMs: number;
  /** When it was added. */
  at: number;
  /** How often it was handed out, but for those times when an export came in between. */
  tries: number;
  /** Not to be handed out before. */
  after?: number;
}

export const OUTCOMES = ["done", "retry", "busy"] as const;
export type ExportCopyOutcome = (typeof OUTCOMES)[number];

const MINUTE_MS = 60_000;
/** The account takes no copy for a film older than a day. */
const COPY_KEEP_MS = 23 * 60 * MINUTE_MS;
const COPY_MAX_JOBS = 200;
const COPY_MAX_TRIES = 4;
const COPY_LEASE_MS = 10 * MINUTE_MS;
const COPY_RETRY_MS = 2 * MINUTE_MS;

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";
export const isWholeId = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) > 0;

/** Checks what a file says that anybody may have changed. */
function isJob(value: unknown): value is ExportCopyJob {
  if (!value || typeof value !== "object") return false;
  const { noteId, userId, path, size, mtimeMs, at, tries, after } = value as Partial<ExportCopyJob>;
  return (
    isWholeId(noteId) &&
    isText(userId) &&
    isText(path) &&
    Number.isFinite(size) &&
    Number(size) > 0 &&
    Number.isFinite(mtimeMs) &&
    Number.isFinite(at) &&
    Number.isSafeInteger(tries) &&
    Number(tries) >= 0 &&
    (after === undefined || Number.isFinite(after))
  );
}

/** The copies that are still to be made, in order. One at a time is lent to a tab that makes it. */
export class ExportCopyList {
  private jobs: ExportCopyJob[];
  private lease: { noteId: number; owner: number; until: number } | null = null;

  constructor(saved: unknown, now = Date.now()) {
    this.jobs = Array.isArray(saved) ? saved.filter(isJob) : [];
    this.prune(now);
  }

  get size(): number {
    return this.jobs.length;
  }

  add(job: Omit<ExportCopyJob, "at" | "tries" | "after">, now = Date.now()): void {
    // A file that a newer export has taken can't be copied as the older one.
    this.jobs = this.jobs.filter(({ noteId, path }) => noteId !== job.noteId && path !== job.path);
    if (!this.lent()) this.lease = null;
    const { noteId, userId, path, size, mtimeMs } = job;
    this.jobs.push({ noteId, userId, path, size, mtimeMs, at: now, tries: 0 });
    this.prune(now);
  }

  next(owner: number, userId: string, now = Date.now()): ExportCopyJob | null {
    if (this.lease && this.lease.until <= now) this.lease = null;
    this.prune(now);
    if (this.lease) return null;
    const job = this.jobs.find((one) => one.userId === userId && (one.after ?? 0) <= now);
    if (!job) return null;
    job.tries++;
    this.lease = { noteId: job.noteId, owner, until: now + COPY_LEASE_MS };
    return { ...job };
  }

  finish(noteId: number, owner: number, outcome: ExportCopyOutcome, now = Date.now()): void {
    if (this.lease?.noteId !== noteId || this.lease.owner !== owner) return;
    const job = this.lent();
    this.lease = null;
    if (!job) return;
    if (outcome === "done") this.jobs = this.jobs.filter((one) => one !== job);
    else if (outcome === "busy") job.tries = Math.max(0, job.tries - 1);
    else job.after = now + COPY_RETRY_MS;
    this.prune(now);
  }

  /** The tab has gone; its try counts. */
  release(owner: number): void {
    if (this.lease?.owner === owner) this.lease = null;
  }

  /** The film that a tab may read just now to copy it. */
  leasedPath(owner: number, now = Date.now()): string | null {
    return this.lease?.owner === owner && this.lease.until > now ? (this.lent()?.path ?? null) : null;
  }

  toJSON(): readonly ExportCopyJob[] {
    return this.jobs;
  }

  prune(now = Date.now()): void {
    const lent = this.lent();
    this.jobs = this.jobs
      .filter((job) => job === lent || (now - job.at <= COPY_KEEP_MS && job.tries < COPY_MAX_TRIES))
      .sort((a, b) => a.at - b.at || a.noteId - b.noteId)
      .slice(-COPY_MAX_JOBS);
  }

  private lent(): ExportCopyJob | undefined {
    return this.lease ? this.jobs.find(({ noteId }) => noteId === this.lease?.noteId) : undefined;
  }
}
