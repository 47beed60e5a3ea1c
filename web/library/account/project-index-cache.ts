import type { ProjectMediaListing } from "@engine/store";

/** A project of the account as it was saved at some time. */
export interface SavedProject {
  id: string;
  version: number;
  updated_at: string;
}

interface Load {
  version: number;
  media: Promise<ProjectMediaListing>;
}

const DEFAULT_LIMIT = 48;
const DEFAULT_TIMEOUT_MS = 30_000;

/** Keeps what the latest projects hold, so that they can be looked through without being opened. */
export function createProjectIndexCache({
  fetch,
  limit = DEFAULT_LIMIT,
  timeoutMs = DEFAULT_TIMEOUT_MS,
}: {
  fetch: (project: SavedProject, signal: AbortSignal) => Promise<ProjectMediaListing>;
  limit?: number;
  timeoutMs?: number;
}) {
  /** The latest last. */
  const known = new Map<string, { version: number; media: ProjectMediaListing }>();
  const loads = new Map<string, Load>();
  let ending = new AbortController();

  function put({ id, version }: SavedProject, media: ProjectMediaListing): void {
    known.delete(id);
    known.set(id, { version, media });
    const [oldest] = known.keys();
    if (known.size > limit && oldest !== undefined) known.delete(oldest);
  }

  function peek(project: SavedProject): ProjectMediaListing | null {
    const entry = known.get(project.id);
    if (entry?.version !== project.version) return null;
    put(project, entry.media);
    return entry.media;
  }

  /** Everybody who asks for the same version waits for the same load. */
  function share(project: SavedProject): Promise<ProjectMediaListing> {
    const running = loads.get(project.id);
    if (running?.version === project.version) return running.media;
    const { signal } = ending;
    const load: Load = {
      version: project.version,
      media: fetch(project, AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)]))
        .then((media) => {
          signal.throwIfAborted();
          put(project, media);
          return media;
        })
        .finally(() => {
          if (loads.get(project.id) === load) loads.delete(project.id);
        }),
    };
    loads.set(project.id, load);
    return load.media;
  }

  const prefetch = async (project: SavedProject): Promise<void> => {
    // Whoever opens the project is told what went wrong.
    if (!peek(project)) await share(project).catch(() => {});
  };

  return {
    peek,
    put,
    prefetch,
    /** `signal` ends only this caller's wait. */
    async load(project: SavedProject, signal?: AbortSignal): Promise<ProjectMediaListing> {
      signal?.throwIfAborted();
      const entry = peek(project);
      if (entry) return entry;
      const loading = share(project);
      if (!signal) return loading;
      return new Promise((resolve, reject) => {
        const stop = () => reject(signal.reason);
        signal.addEventListener("abort", stop, { once: true });
        loading.then(resolve, reject).finally(() => signal.removeEventListener("abort", stop));
      });
    },
    /** Loads several, a few at a time, in their order. */
    async warm(projects: readonly SavedProject[], concurrency = 2): Promise<void> {
      const waiting = [...projects];
      const { signal } = ending;
      const work = async () => {
        for (let next = waiting.shift(); next && !signal.aborted; next = waiting.shift())
          await prefetch(next);
      };
      await Promise.all(Array.from({ length: concurrency }, work));
    },
    clear(): void {
      ending.abort(new DOMException("The library cache was cleared.", "AbortError"));
      ending = new AbortController();
      known.clear();
      loads.clear();
    },
  };
}
