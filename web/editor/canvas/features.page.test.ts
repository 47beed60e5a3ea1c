/*
 * Checks the editor as a whole by what its modules register when they load: slots, commands and
 * menu rows. The imports without names matter, because the tests read shared registries that such
 * modules fill. The tests gather the offenders and compare them with an empty or a written-down
 * list, so a failure prints the names themselves.
 */
import { emptySlots } from "@ground/basics";
import "@canvas/run";
import { allCommands, commandsOnKeys, makingTools } from "@document/commands";
import { normalizeKeys } from "@document/commands/keys";
import { expect, test } from "vitest";
import "../inspector";
import "../timeline";
import "./features";
import "./menu/edit-menu";

/**
 * The menus are read as source text and not rendered, so rows that a condition would hide count
 * too.
 */
const MENUS = import.meta.glob<string>(["./menu/*.tsx", "../timeline/**/*-menu.tsx"], {
  query: "?raw",
  import: "default",
  eager: true,
});

/** What nobody fills yet, by what it waits for. A "*" stands for all members. */
const WAITING: Record<string, string[]> = {
  "the page around the editor": [
    "engine.restoreWorld",
    "engine.timeOpenStep",
    "document.recordUserAction",
    "export problems.report",
    "export events.track",
  ],
};

test("every place that the editor leaves open is filled, or waits for something known", () => {
  const waiting = Object.values(WAITING).flat();
  const empty = emptySlots();
  // The last dot and what follows it become ".*", so "engine.restoreWorld" would also be known
  // through an entry "engine.*".
  const isKnown = (slot: string) =>
    waiting.includes(slot) || waiting.includes(slot.replace(/\.[^.]+$/, ".*"));
  expect(empty.filter((slot) => !isKnown(slot))).toEqual([]);
  // Whoever fills a place takes its line out of the list.
  const isEmpty = (entry: string) =>
    empty.some((slot) => slot === entry || slot.replace(/\.[^.]+$/, ".*") === entry);
  expect(waiting.filter((entry) => !isEmpty(entry))).toEqual([]);
});

test("what stands in the menus of layers, clips and scenes is a command", () => {
  const known = new Set(allCommands().map(({ name }) => name));
  const rows = Object.values(MENUS).flatMap((text) => {
    // Finds a list if it starts its line, has a name in capitals, no type annotation and no "]"
    // inside. Joining the matches repeats each name, which the set below evens out.
    const lists = [...text.matchAll(/^const [A-Z_]+ = \[([^\]]+)\]/gm)].join();
    return [...text.matchAll(/<CommandItem name=("[^"]+")/g), ...lists.matchAll(/("[^"]+")/g)];
  });
  const names = new Set(rows.map(([, name]) => JSON.parse(name!) as string));
  // Without this, patterns that match nothing would let the next check pass on an empty set.
  expect(names.size).toBeGreaterThan(30);
  const unknown = [...names].filter((name) => !known.has(name));
  expect(unknown.map((name) => `${name} stands in a menu, but is no command`)).toEqual([]);

  // Tools have buttons of their own.
  const unreachable = allCommands().filter(
    ({ name, keys }) => !keys?.length && !names.has(name) && !makingTools.includes(name),
  );
  expect(unreachable.map(({ name }) => `${name} has neither keys nor a row in a menu`)).toEqual([]);
});

/** Commands on the same keys, in the order in which they are asked whether they have anything to do. */
const TAKE_TURNS = [
  "copy-ease, copy-page-text, copy-keyframes, copy",
  "cut-keyframes, cut",
  "paste-ease, paste",
  "copy-page-text, copy-png",
  "copy-page-text, copy-properties",
  "nudge-block, nudge-keyframes, nudge, move-playhead",
  "nudge-block, nudge-keyframes, nudge",
  "delete-block, delete-vertex, delete",
  "bold, split",
  "italic, import",
  "add-clip-path, sequence",
  "edit-text, finish-path, finish-path-edit, edit-path, select-children",
  "finish-path, finish-path-edit, cancel-clip-path, leave-focus, deselect",
  "pause-all-scenes, tool-scale",
];

test("no command keeps its keys from another one for good, or without being listed here", () => {
  const pressed = new Set(allCommands().flatMap(({ keys }) => (keys ?? []).map(normalizeKeys)));
  const shared = [...pressed].map(commandsOnKeys).filter((commands) => commands.length > 1);
  // The last command on its keys has nobody to pass them on to, so just those before it need an
  // `enabled`.
  const keepers = shared.flatMap((commands) => commands.slice(0, -1).filter(({ enabled }) => !enabled));
  expect(keepers.map(({ name }) => `${name} never leaves its keys to the next command`)).toEqual([]);
  const turns = new Set(shared.map((commands) => commands.map(({ name }) => name).join(", ")));
  // The order within a line counts, the order of the lines does not.
  expect([...turns].sort()).toEqual(TAKE_TURNS.toSorted());
});
