const lastWork = new Map<string, Promise<void>>();

/** Notes work that goes on when the page has already left the project. */
export function finishLater<T>(projectId: string, work: Promise<T>): Promise<T> {
  const before = lastWork.get(projectId);
  lastWork.set(
    projectId,
    Promise.allSettled([before, work]).then(() => {}),
  );
  return work;
}

/** Settles when this page has nothing more to write into a project that it left. */
export async function whenLetGo(projectId: string): Promise<void> {
  await lastWork.get(projectId);
}

/** Held by the tab that has the project open. */
export const projectTabLock = (projectId: string): string => `velk-project-tab:${projectId}`;
