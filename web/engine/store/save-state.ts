import { createSignal } from "solid-js";
import type { StorageError } from "./storage-error";

const [problems, setProblems] = createSignal<ReadonlyMap<string, StorageError>>(new Map());

/** Why the newest changes of a project aren't on disk yet; null once they are. Reactive. */
export const saveProblemOf = (projectId: string): StorageError | null => problems().get(projectId) ?? null;

export function reportSaveProblem(projectId: string, problem: Error): void {
  setProblems((known) => new Map(known).set(projectId, problem as StorageError));
}

export function reportSaved(projectId: string): void {
  if (!problems().has(projectId)) return;
  setProblems((known) => {
    const rest = new Map(known);
    rest.delete(projectId);
    return rest;
  });
}
