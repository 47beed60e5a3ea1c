/*
 * Checks that drawn project names avoid the ones already taken, and that an unnamed project's name
 * holds until another project takes it.
 */
import { expect, test } from "vitest";
import { generateProjectName, getDefaultProjectName } from "./names";
import { newProjectId } from "./project-ids";

test("no two projects get the same name by default, however many a day brings", () => {
  const names = new Set<string>();
  // Seven adjectives times seven nouns give 49 names a day, so 60 draws run into the second round,
  // whose names end in 2.
  for (let i = 0; i < 60; i++) names.add(generateProjectName(names, new Date(2026, 2, 7)));
  expect(names.size).toBe(60);
  expect([...names][0]).toMatch(/^[A-Z][a-z]+ [A-Z][a-z]+ 7 Mar$/);
});

test("a project without a name keeps the one it was given, unless another project took it", () => {
  const id = newProjectId();
  const name = getDefaultProjectName(id);
  expect(getDefaultProjectName(id)).toBe(name);
  expect(getDefaultProjectName(newProjectId())).not.toBe(name);
  expect(getDefaultProjectName(id, new Set([name]))).not.toBe(name);
});
