/** Whoever opens a project for the person waits here until that project's engine has booted. */

const DEFAULT_TIMEOUT_MS = 30_000;

let readyProject: string | null = null;
const waiters = new Map<string, Set<() => void>>();

export function markProjectReady(projectId: string): void {
  readyProject = projectId;
  const waiting = waiters.get(projectId);
  waiters.delete(projectId);
  for (const release of waiting ?? []) release();
}

/** Called when the provider of a project goes away. */
export function clearProjectReady(projectId: string): void {
  if (readyProject === projectId) readyProject = null;
}

/** Always fulfils: after the time-out callers find no engine for the project and say so themselves. */
export function waitForProjectReady(projectId: string, timeoutMs = DEFAULT_TIMEOUT_MS): Promise<void> {
  if (readyProject === projectId) return Promise.resolve();
  return new Promise((resolve) => {
    const waiting = waiters.get(projectId) ?? new Set();
    waiters.set(projectId, waiting);
    const release = () => {
      clearTimeout(timer);
      resolve();
    };
    const timer = setTimeout(() => {
      waiting.delete(release);
      if (waiting.size === 0 && waiters.get(projectId) === waiting) waiters.delete(projectId);
      console.warn(`[engine] timed out waiting for project ${projectId} to become ready`);
      resolve();
    }, timeoutMs);
    waiting.add(release);
  });
}
