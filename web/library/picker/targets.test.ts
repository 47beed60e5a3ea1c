/*
 * Runs two tables of cases: which single button the picker offers for a target, and how the
 * address's "library" parameter is read into a target and written back.
 */
import { expect, test } from "vitest";
import { formatLibraryRouteTarget, parseLibraryRouteTarget } from "./request";
import { type LibraryPickerTarget, libraryPickerActions } from "./targets";

const files = (action: "add" | "use", max = 3): LibraryPickerTarget => ({
  kind: "files",
  label: "references",
  max,
  media: "images",
  action,
});

// The numbers are the chosen files and those already in the project. With 3 and 1, two are left,
// hence "Add 2 to project"; with 2 and 1, one is left and the label drops its number. Four files
// against a `max` of 3 keep their count in the label, but the button is off.
test.each<[LibraryPickerTarget, number, number, string, boolean]>([
  [{ kind: "param-media", label: "logo" }, 1, 0, "Use as logo", true],
  [{ kind: "param-media", label: "logo" }, 2, 0, "Use as logo", false],
  [{ kind: "project-media" }, 3, 3, "All in this project", false],
  [{ kind: "project-media" }, 1, 1, "In this project", false],
  [{ kind: "project-media" }, 3, 1, "Add 2 to project", true],
  [{ kind: "project-media" }, 2, 1, "Add to project", true],
  [{ kind: "project-media" }, 0, 0, "Add to project", false],
  [files("use"), 0, 0, "Use as references", false],
  [files("use"), 2, 0, "Use 2 as references", true],
  [files("use"), 4, 0, "Use 4 as references", false],
  [files("add"), 1, 0, "Add 1 to references", true],
])(
  "%o offers for %i chosen files, %i of them in the project: %s",
  (target, chosen, present, label, enabled) => {
    expect(libraryPickerActions(target, chosen, present)).toMatchObject([{ label, enabled, primary: true }]);
  },
);

test.each([
  ["bin", { kind: "bin" }],
  ["reveal:r1", { kind: "reveal", rowId: "r1" }],
  ["reveal:", { kind: "all" }],
  ["anything", { kind: "all" }],
  [["bin", "all"], { kind: "bin" }],
  [undefined, null],
])("an address with %j opens the library at %o", (parameter, target) => {
  const parsed = parseLibraryRouteTarget(parameter);
  expect(parsed).toEqual(target);
  // Targets survive the way back, not texts: "anything" is read as `all`, written as "all" and
  // read as `all` again.
  if (parsed) expect(parseLibraryRouteTarget(formatLibraryRouteTarget(parsed))).toEqual(parsed);
});
