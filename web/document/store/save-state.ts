import { createSignal } from "solid-js";
import type { StorageError } from "./storage-error";

/** The parts of a project that reach the disk by themselves. */
type StoredPart = "layers" | "view" | "database";

const [problems, setProblems] = createSignal<ReadonlyMap<string, StorageError>>(new Map());

/** Why a project can't be read, or why its newest changes aren't on disk yet; null otherwise. Reactive. */
export function storageProblemOf(projectId: string): StorageError | null {
  for (const [key, problem] of problems()) if (key.startsWith(`${projectId}/`)) return problem;
  return null;
}

/** Why changes made in this page, to whichever project, aren't on disk yet; null when they are. Reactive. */
export function unsavedProblem(): StorageError | null {
  for (const [key, error] of problems()) {
    // A project that can't be opened has no changes, and a deleted one needs none.
    if (!key.endsWith("/database") && error.problem !== "deleted") return error;
  }
  return null;
}

/** Tells what is wrong with a part of a project; null once it is well again. */
export function reportStorageProblem(
  projectId: string,
  part: StoredPart,
  problem: StorageError | null,
): void {
  const key = `${projectId}/${part}`;
  if (!problem && !problems().has(key)) return;
  setProblems((known) => {
    const next = new Map(known);
    if (problem) next.set(key, problem);
    else next.delete(key);
    return next;
  });
}
