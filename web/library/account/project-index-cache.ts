import type { ProjectMediaIndex } from "@document/store";
import { limitSignal } from "@ground/basics";
import { keepAnswers } from "../answers";

/** A project of the account as it was saved at some time. */
export interface SavedProject {
  id: string;
  version: number;
  updated_at: string;
}

const DEFAULT_LIMIT = 48;
const DEFAULT_TIMEOUT_MS = 30_000;

/** Keeps what the latest projects hold, so that they can be looked through without being opened. */
export function createProjectIndexCache({
  fetch,
  limit = DEFAULT_LIMIT,
  timeoutMs = DEFAULT_TIMEOUT_MS,
}: {
  fetch: (project: SavedProject, signal: AbortSignal) => Promise<ProjectMediaIndex>;
  limit?: number;
  timeoutMs?: number;
}) {
  let ending = new AbortController();
  const known = keepAnswers<SavedProject, ProjectMediaIndex>({
    keyOf: ({ id, version }) => `${id}@${version}`,
    async load(project) {
      const { signal } = ending;
      const media = await fetch(project, limitSignal(signal, timeoutMs));
      signal.throwIfAborted();
      return media;
    },
    most: limit,
  });
  return {
    peek: (project: SavedProject) => known.ready(project)?.value ?? null,
    put: known.put,
    /** Whoever opens the project is told what went wrong. */
    prefetch: (project: SavedProject): Promise<unknown> => known.get(project).catch(() => {}),
    /** `signal` ends only this caller's wait. */
    async load(project: SavedProject, signal?: AbortSignal): Promise<ProjectMediaIndex> {
      signal?.throwIfAborted();
      const loading = known.get(project);
      if (!signal) return loading;
      return new Promise((resolve, reject) => {
        const stop = () => reject(signal.reason);
        signal.addEventListener("abort", stop, { once: true });
        loading.then(resolve, reject).finally(() => signal.removeEventListener("abort", stop));
      });
    },
    clear(): void {
      ending.abort(new DOMException("The library cache was cleared.", "AbortError"));
      ending = new AbortController();
      known.clear();
    },
  };
}
