/**
 * Keeps a list of deleted projects in local storage, so that it outlasts the page. Each change
 * reads the whole list and writes it back, and a list that can't be read counts as empty.
 */
const STORAGE_KEY = "velk.pendingProjectDeletions";

/** A project that is deleted here and not yet in the cloud, by the account that owns it there. */
export interface PendingDeletion {
  id: string;
  userId: string;
}

export function listPendingDeletions(): PendingDeletion[] {
  try {
    const list = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "[]");
    return Array.isArray(list) ? list.filter((one) => typeof one?.id === "string") : [];
  } catch {
    return [];
  }
}

export const isProjectDeletePending = (id: string): boolean =>
  listPendingDeletions().some((one) => one.id === id);

function write(list: PendingDeletion[]) {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(list));
  } catch (error) {
    // When storage is full or blocked this only warns, so the caller carries on.
    console.warn("[velk/cloud] a deletion that waits for the cloud could not be remembered", error);
  }
}

export function markDeletionPending(deletion: PendingDeletion): void {
  // Marking a project again replaces its entry, so its id stands here once.
  write([...listPendingDeletions().filter(({ id }) => id !== deletion.id), deletion]);
}

export const clearPendingDeletion = (id: string): void =>
  write(listPendingDeletions().filter((one) => one.id !== id));
