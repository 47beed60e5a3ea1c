import { nanoid } from "nanoid";

/** The project that exists only while its page is open: it is never registered or written. */
export const SCRATCH_PROJECT_ID = "scratch";

const PROJECT_ID = /^[A-Za-z0-9_-]{21}$/;

export const isProjectId = (value: unknown): value is string =>
  typeof value === "string" && PROJECT_ID.test(value);

export const newProjectId = (): string => nanoid(21);
