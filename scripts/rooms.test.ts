/*
 * Hands small invented projects, as source texts by path, to the four checks and compares the
 * sentences that come back. No such files exist on disk, but their paths lie in real rooms and
 * their aliases go through the project's own table, so a change to either can change what is
 * expected here.
 */
import { expect, test } from "vitest";
import { findCircles, findEntangled, findUnlisted, findWrongImports } from "./rooms.mjs";

// All four forms lead to web/editor/timeline; the relative one climbs from web/document/world by
// two folders. The first item of each row only fills the title.
test.each([
  ["static", 'import { Panel } from "@editor/timeline";'],
  ["relative", 'import { Panel } from "../../editor/timeline";'],
  ["lazy", 'const panel = () => import("@editor/timeline");'],
  ["passed on", 'export { Panel } from "@editor/timeline";'],
])("a %s import from the engine into the editor is named with both files", (_kind, text) => {
  expect(findWrongImports("web/document/world/core.ts", text)).toEqual([
    "web/document/world/core.ts imports web/editor/timeline, but web/document may not use web/editor.",
  ]);
});

test("imports downwards, within a room and of packages are fine", () => {
  // Each name passes for another reason: web/picture stands below the editor, ./panel stays in its
  // room, and solid-js has no alias and counts as a package.
  const text = 'import "@picture/render"; import "./panel"; import { createSignal } from "solid-js";';
  expect(findWrongImports("web/editor/inspector/root.tsx", text)).toEqual([]);
});

test("a circle between folders is named with every file in it; types and lazy imports close none", () => {
  // one loads two, two loads b/index.ts by its folder's name, and that loads one again.
  const circle = {
    "web/document/a/one.ts": 'import { two } from "./two";',
    "web/document/a/two.ts": 'export * from "../b";',
    "web/document/b/index.ts": 'import { one } from "@document/a/one";',
  };
  // The sentence starts at two.ts, the first file of the circle that loads one from another
  // folder, and ends where it began.
  expect(findCircles(circle)).toEqual([
    "web/document/a/two.ts loads web/document/b/index.ts loads web/document/a/one.ts loads web/document/a/two.ts: " +
      "files of different folders load each other in a circle.",
  ]);
  // Each text replaces the import that closed the circle, so one, two and b remain a plain chain.
  for (const harmless of [
    'import type { One } from "@document/a/one";',
    'const one = () => import("@document/a/one");',
  ]) {
    expect(findCircles({ ...circle, "web/document/b/index.ts": harmless })).toEqual([]);
  }
});

test("more than three files of one folder that load each other are named, a few are fine", () => {
  // Each file imports the next, and the remainder leads the last back to the first: of three
  // files, the one at 2 imports the one at (2 + 1) % 3 = 0.
  const chain = (...files: string[]) =>
    Object.fromEntries(
      files.map((file, at) => [
        `web/document/a/${file}.ts`,
        `import { next } from "./${files[(at + 1) % files.length]}";`,
      ]),
    );
  expect(findCircles(chain("one", "two", "three"))).toEqual([]);
  // Two short circles that share a file hold as many together as a long one.
  const joined = { ...chain("one", "two", "three"), ...chain("three", "four") };
  // The second chain replaced the text of three.ts, which now imports only four; this adds its way
  // back to one, so that all four reach each other.
  joined["web/document/a/three.ts"] += 'import { one } from "./one";';
  expect(findCircles(joined)).toEqual([
    expect.stringMatching(/^web\/document\/a\/one.ts, .*: more than 3 files load each other in a circle\.$/),
  ]);
});

test("a file that no program reaches is named, whoever of its own folder imports it", () => {
  // main reaches index lazily, index reaches kind by a type and glow by an export, and glow
  // reaches work by its worker's URL. Nothing imports testing.ts, which its name excuses, and
  // program.txt leads to no source.
  const listed = {
    "web/app/main.tsx": 'const editor = () => import("@picture/effects");',
    "web/picture/effects/index.ts": 'import type { Kind } from "./kind"; export { glow } from "./glow";',
    "web/picture/effects/kind.ts": "export type Kind = 1;",
    "web/picture/effects/glow.ts": 'new Worker(new URL("./work.ts", import.meta.url));',
    "web/picture/effects/work.ts": 'import text from "./program.txt?raw";',
    "web/picture/effects/testing.ts": "",
  };
  // The programs are passed in because each one's text is looked up in the sources, where the
  // usual ones are missing.
  expect(findUnlisted(listed, ["web/app/main.tsx"])).toEqual([]);
  const forgotten = {
    "web/templates/families/fan/family.ts": 'const draw = () => import("./draw");',
    "web/templates/families/fan/draw.ts": 'import { fan } from "./family";',
  };
  const sentence = (file: string) =>
    `${file} is part of no program. Is its line in a table missing? README.md names them.`;
  expect(findUnlisted({ ...listed, ...forgotten }, ["web/app/main.tsx"])).toEqual(
    Object.keys(forgotten).map(sentence),
  );
});

test("two folders of a room that import each other need a reason, which goes when they no longer do", () => {
  // Here a type import counts, unlike in circles. theme.ts lies at the room's top, in no folder,
  // so its import makes no pair.
  const both = {
    "web/ui/icons/mark.ts": 'import type { Size } from "../kit/size";',
    "web/ui/kit/size.ts": 'import { mark } from "@ui/icons/mark";',
    "web/ui/theme.ts": 'import "./kit/size";',
  };
  expect(findEntangled(both, {})).toEqual([
    "web/ui/icons/mark.ts imports web/ui/kit/size.ts, and web/ui/kit/size.ts imports web/ui/icons/mark.ts: " +
      "these folders need each other.",
  ]);
  // The key must name the folders in alphabetical order, as the check joins them, or the reason
  // wouldn't be found.
  const reasons = { "web/ui/icons and web/ui/kit": "marks have sizes" };
  expect(findEntangled(both, reasons)).toEqual([]);
  expect(findEntangled({ ...both, "web/ui/kit/size.ts": "" }, reasons)).toEqual([
    "web/ui/icons and web/ui/kit no longer need each other: take their line out of scripts/rooms.mjs.",
  ]);
});
