const lastWork = new Map<string, Promise<unknown>>();

/** Notes work that goes on when the page has already left the project. */
export function finishLater<T>(projectId: string, work: Promise<T>): Promise<T> {
  lastWork.set(projectId, Promise.allSettled([lastWork.get(projectId), work]));
  return work;
}

/** Settles when this page has nothing more to write into a project that it left. */
export async function whenLetGo(projectId: string): Promise<void> {
  await lastWork.get(projectId);
}
