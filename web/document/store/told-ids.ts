import { type EditorWorld, keepIdsUpTo } from "@document/world/core";
import { SCRATCH_PROJECT_ID } from "./project-ids";

// An assistant speaks of a layer by the number that it was told, often days later: no other layer may get that number.

const STORAGE_KEY = "velk.toldIds";
const PROJECTS_KEPT = 200;

function readTold(): [projectId: string, upTo: number][] {
  try {
    const told: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "[]");
    return Array.isArray(told) ? told : [];
  } catch {
    return [];
  }
}

/** An assistant has heard of the project's entities. */
export function noteToldIds(world: EditorWorld): void {
  const { projectId, entities } = world;
  const { maxId } = entities.ids;
  if (entities.keptUpTo >= maxId) return;
  keepIdsUpTo(entities, maxId);
  if (projectId === SCRATCH_PROJECT_ID) return;
  const others = readTold().filter(([id]) => id !== projectId);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify([...others, [projectId, maxId]].slice(-PROJECTS_KEPT)));
  } catch {
    // Without room it holds until the page is closed.
  }
}

/** Once all that is stored has its number. */
export function recallToldIds({ projectId, entities }: EditorWorld): void {
  const told = readTold().find(([id]) => id === projectId)?.[1];
  if (typeof told === "number") keepIdsUpTo(entities, told);
}
