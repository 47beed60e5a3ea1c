import { nanoid } from "nanoid";

/** The project that exists only while its page is open: it is never registered or written. */
export const SCRATCH_PROJECT_ID = "scratch";

const PROJECT_ID = /^[A-Za-z0-9_-]{21}$/;

export const isProjectId = (value: unknown): value is string =>
  typeof value === "string" && PROJECT_ID.test(value);

const MADE_KEY = "velk.madeProjects";
/** Enough for pages that are open without anything in them yet; all others are listed. */
const MADE_KEPT = 100;

function readMade(): string[] {
  try {
    const made: unknown = JSON.parse(localStorage.getItem(MADE_KEY) ?? "[]");
    return Array.isArray(made) ? made : [];
  } catch {
    return [];
  }
}

/** Whether this device has made the id: another one that isn't listed here belongs to somebody else. */
export const isOwnNewProject = (id: string): boolean => readMade().includes(id);

export function newProjectId(): string {
  const id = nanoid(21);
  try {
    localStorage.setItem(MADE_KEY, JSON.stringify([...readMade(), id].slice(-MADE_KEPT)));
  } catch {
    // Where nothing can be stored, no project can.
  }
  return id;
}
