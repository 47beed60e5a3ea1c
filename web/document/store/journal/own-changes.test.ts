/*
 * Checks which canvas colour is taken for the shared one while an own edit waits.
 */
import { expect, test } from "vitest";
import type { ProjectDocument } from "../document";
import { withoutOwnChanges } from "./own-changes";

test("a canvas colour that waits in an edit isn't what the others have", () => {
  const copy = (background: number) =>
    ({ entities: [], world: { background } }) as unknown as ProjectDocument;
  const known = (rows: Parameters<typeof withoutOwnChanges>[1]["rows"]) =>
    withoutOwnChanges(copy(2), { rows }, copy(1)).world?.background;
  // The `bg` op alone decides: the older copy's 1 holds, not the local 2.
  expect(known([{ id: "abcdef-1", ops: [{ k: "bg", v: 2 }] }])).toBe(1);
  expect(known([])).toBe(2);
});
