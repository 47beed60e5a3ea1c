import { getSyncState } from "@document/store/projects";

const KEY = "velk:import:unfinished";

/** Keeps in mind which project is being built, in case the page ends before it is whole. */
export function noteUnfinished(projectId: string | null): void {
  if (projectId) localStorage.setItem(KEY, projectId);
  else localStorage.removeItem(KEY);
}

/** The project that a page has left half built on this device; null when there is none. */
export async function findUnfinished(): Promise<string | null> {
  const id = localStorage.getItem(KEY);
  // One that reached the account may be open by now.
  return id && !(await getSyncState(id))?.syncedVersion ? id : null;
}
