/*
 * Damages a few records of a stored sample project at random and checks that the others survive
 * opening, drawing, editing, saving and exporting. The setup stores the sample, opens and saves it
 * once, and keeps the resulting rows as a master. Each seed clones that master, changes one to
 * three records, writes everything to the database and opens a new world from it. All seeds share
 * one project, so each must fill it anew before it opens it.
 */
import { loadEngineParts } from "@canvas/run";
import { runFrameSystem } from "@document/loop";
import {
  createEditorWorld,
  type EditorWorld,
  noneOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { seededRandom } from "@ground/basics";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import {
  closeProjectDatabase,
  deleteProject,
  exportProjectDocument,
  newProjectId,
  openProjectDatabase,
  restoreWorld,
  saveProjectNow,
} from ".";

const DAMAGES = 25;

/**
 * A row's place in this list gives its number, counted from 1, and `ChildOf` names the parent by
 * that number: `ChildOf: 13` means the path, the thirteenth entry. A row put in the middle would
 * shift the later ones and give them wrong parents.
 */
const SAMPLE: Record<string, unknown>[] = [
  { Geometry: 0, Scene: {}, ClipsContent: true, Name: "Scene", Size: { width: 640, height: 360 } },
  {
    ChildOf: 1,
    Geometry: 0,
    Name: "Box",
    Position: { x: 20, y: 30 },
    Size: { width: 100, height: 80 },
    CornerRadius: 8,
    Rotation: 15,
    Appearance: { opacity: 0.8, blendMode: 1 },
    Delay: 5,
    Trim: { start: 0, end: 90 },
    ItemIndex: 1,
  },
  { ChildOf: 2, Paint: 0, Color: 0xff8800 },
  {
    ChildOf: 2,
    Paint: 0,
    Color: 0x112233,
    Stroke: {},
    StrokeStyle: { width: 3, join: 0, cap: 0, miterLimit: 4, dash: [4, 2] },
  },
  { ChildOf: 2, KeyframeTrack: { property: "position.x" } },
  { ChildOf: 5, Keyframe: { time: 0, value: 20, easing: "linear" } },
  { ChildOf: 5, Keyframe: { time: 30, value: 200, easing: "cubic-bezier(0.4, 0, 0.2, 1)" } },
  {
    ChildOf: 1,
    Geometry: 1,
    Name: "Title",
    Chars: "Hello\nworld",
    Position: { x: 100, y: 100 },
    TextStyle: { fontFamily: "Inter", fontSize: 40, letterSpacing: 0.1, letterSpacingUnit: 1, textAlign: 1 },
    ItemIndex: 2,
  },
  { ChildOf: 8, Paint: 0, Color: 0 },
  { ChildOf: 8, TextRange: { start: 0, end: 3 }, TextStyle: { fontWeight: "700", letterSpacingUnit: 1 } },
  {
    ChildOf: 8,
    Animation: { type: 0, duration: 15, phase: 0 },
  },
  { ChildOf: 1, Group: {}, Name: "Group", ItemIndex: 3 },
  {
    ChildOf: 12,
    Geometry: 3,
    Name: "Path",
    Size: { width: 50, height: 50 },
    VectorPath: { paths: [{ d: "M0 0 L50 0 L25 50 Z", rule: "nonzero" }], w: 50, h: 50 },
  },
  { ChildOf: 13, Paint: 3, Name: "Gradient" },
  { ChildOf: 14, ColorStop: { offset: 0, opacity: 1 }, Color: 0xff },
  { ChildOf: 14, ColorStop: { offset: 1, opacity: 0.5 }, Color: 0xff00 },
  { ChildOf: 13, Effect: { type: 7 }, Blur: 4 },
  { ChildOf: 12, Geometry: 2, Name: "Ellipse", Size: { width: 30, height: 40 }, ItemIndex: 1 },
  { ChildOf: 18, Paint: 1, AssetId: "asset", ScaleMode: 1, ImageCrop: [0, 0, 1, 1] },
  { ChildOf: 18, Shadow: {}, Color: 0, Offset: { x: 2, y: 2 }, Blur: 6 },
];

type Fields = Record<string, unknown>;

/** Damages one record somewhere, as a fault on disk, a faulty version or a foreign hand would. */
function damage(rows: Fields[], random: () => number): Fields {
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
  const row = pick(rows);
  // The loop goes one level deeper with a chance of 0.6 each time, so that whole fields are hit as
  // well as single values inside them, such as `end` in `Trim`. An empty object like `Scene` has
  // nothing inside and is hit itself.
  let holder = row;
  let field = pick(Object.keys(row));
  while (typeof holder[field] === "object" && holder[field] !== null && random() < 0.6) {
    const inner = holder[field] as Fields;
    const names = Object.keys(inner);
    if (names.length === 0) break;
    holder = inner;
    field = pick(names);
  }
  // The test finds rows again by their `id`, so a row's own key is spared and the damage aims at
  // `__proto__` instead.
  if (holder === row && (field === "id" || field === "source")) field = "__proto__";
  // The first half of this text is one of the possible values: `"Scene"` has 7 characters with its
  // quotes, so 3 remain, the quote and `Sc`.
  const text = JSON.stringify(holder[field]) ?? "";
  const other = pick(rows);
  const value = pick<unknown>([
    text.slice(0, Math.floor(text.length / 2)),
    null,
    Number.NaN,
    Number.POSITIVE_INFINITY,
    -1,
    1e300,
    "",
    "__proto__",
    "constructor",
    [],
    {},
    [[[]]],
    true,
    other.eid,
    other.velkEntityId,
    structuredClone(holder[field]),
    { ["__proto__"]: { polluted: true }, length: 1e9 },
    "x".repeat(10_000),
  ]);
  // One draw chooses the kind: below 0.15 the field goes, below 0.25 the row gets a drawn parent,
  // perhaps itself, below 0.32 it takes the durable id of a drawn row, and from there on the value
  // is replaced. Replacing defines the property, because assigning to `__proto__` would change the
  // prototype and leave no field to store.
  const way = random();
  if (way < 0.15) delete holder[field];
  else if (way < 0.25) row.ChildOf = pick([row.eid, other.eid, 4000, -1, 1e9, "__proto__", null]);
  else if (way < 0.32) row.velkEntityId = other.velkEntityId;
  else Object.defineProperty(holder, field, { value, enumerable: true, configurable: true, writable: true });
  // The whole record counts as damaged, however deep inside it the change lies.
  return row;
}

/** Of rows with equal durable ids one gets another id, whichever was damaged. */
const contentOf = ({ velkEntityId: _, ...row }: EntityRow) => JSON.stringify(row);

const projectId = newProjectId();
const openWorld = () => createEditorWorld(projectId, { currentTime: 0 } as AudioContext);
let entities: EntityRow[];
let others: Record<"assets" | "folders" | "fonts" | "world", Fields[]>;

beforeAll(async () => {
  await loadEngineParts();
  const database = await openProjectDatabase(projectId);
  for (const [at, fields] of SAMPLE.entries()) {
    await database.put("entities", { id: String(at + 1), eid: at + 1, ...fields });
  }
  const createdAt = new Date(0).toISOString();
  // Kept in memory only, until `store` writes them for each seed. The ellipse's fill names this
  // picture, and the picture names its folder, so damage here can also break links between stores.
  others = {
    assets: [
      {
        id: "asset",
        name: "picture.png",
        mimeType: "image/png",
        type: "IMAGE",
        hash: "hash",
        createdAt,
        folderId: "inner",
        size: 10,
        width: 4,
        height: 4,
      },
    ],
    folders: [
      { id: "outer", name: "Outer", parentId: null, createdAt },
      { id: "inner", name: "Inner", parentId: "outer", createdAt },
    ],
    fonts: [{ source: "url(inter.woff2)", family: "Inter", weight: "400", style: 0 }],
    world: [
      { id: "world", camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0xffffff, activeScene: 1 },
    ],
  };
  // Opening it once gives every row its full form.
  const world = openWorld();
  await restoreWorld(world);
  for (const eid of queryEntities(world, [noneOf(world.components.Deleted)])) {
    world.store.queue.scheduleWrite(world, eid);
  }
  await saveProjectNow(world);
  // Read back after the save, because good rows are later compared with what another save has
  // written.
  entities = await database.getAll("entities");
});
afterAll(() => deleteProject(projectId));

async function store(rows: EntityRow[], rest: typeof others) {
  // Puts the records directly, with no world in between, and replaces what the seed before left in
  // these five stores.
  const database = await openProjectDatabase(projectId);
  for (const [name, records] of Object.entries({ entities: rows, ...rest })) {
    const transaction = database.transaction(name as "entities", "readwrite");
    await transaction.store.clear();
    for (const record of records) await transaction.store.put(record as EntityRow);
    await transaction.done;
  }
}

function drawFrames(world: EditorWorld) {
  // Nothing looks at the picture: the frames only have to run without an error that reaches the
  // test.
  const canvas = document.createElement("canvas");
  canvas.width = 320;
  canvas.height = 200;
  world.canvas = canvas;
  world.ctx = canvas.getContext("2d", { willReadFrequently: true });
  for (const now of [16, 32, 500]) {
    Object.assign(world.timestamp, { now, delta: 16 });
    for (const system of ["playback", "motion", "velkTextMeasure", "transform", "render", "hud"] as const) {
      runFrameSystem(world, system);
    }
  }
}

test.each(Array.from({ length: DAMAGES }, (_, seed) => seed + 1))(
  "damage %i costs only itself",
  async (seed) => {
    const told = vi.spyOn(console, "error").mockImplementation(() => {});
    // The same seed draws the same damages, so a failing number can be repeated. Each choice takes
    // the next number of one sequence: a change to the sample or to the list of values gives the
    // seeds other damages.
    const random = seededRandom(seed * 7919);
    // `damage` changes records in place, and without copies it would spoil the master for the
    // seeds that follow.
    const rows = structuredClone(entities);
    const rest = structuredClone(others);
    const damaged = new Set<Fields>();
    // Gives 1 to 3 rounds: a draw of 0.7 makes 1 + 2 = 3. The same record can be hit twice, and
    // the set then holds it once.
    for (let count = 1 + Math.floor(random() * 3); count > 0; count--) {
      damaged.add(damage(random() < 0.8 ? rows : Object.values(rest).flat(), random));
    }
    await store(rows, rest);
    await closeProjectDatabase(projectId);

    const world = openWorld();
    await restoreWorld(world);
    drawFrames(world);
    const layers = queryEntities(world, [world.components.Geometry, noneOf(world.components.Deleted)]);
    const good = rows.filter((row) => !damaged.has(row));
    // Good layers must be there under their old numbers. Damaged ones may be there or not, so the
    // list may hold more than these.
    expect(layers).toEqual(
      expect.arrayContaining(good.filter((row) => "Geometry" in row).map(({ eid }) => eid)),
    );

    // A person goes on working; what was good stays as it was.
    const edited = layers.at(-1)!;
    world.history.transaction("Edit", () => setComponent(world, edited, world.components.Name, "edited"));
    await saveProjectNow(world);
    const stored = new Map(
      (await (await openProjectDatabase(projectId)).getAll("entities")).map((row) => [row.id, row]),
    );
    // A good row must be unchanged even when its parent was damaged, such as a keyframe under a
    // broken track.
    for (const row of rows) {
      if (damaged.has(row) || row.eid === edited) continue;
      expect(contentOf(stored.get(row.id)!)).toBe(contentOf(row));
    }
    expect(stored.get(String(edited))?.Name).toBe("edited");
    // Damaged rows stay stored too: opening and saving may neither drop a row nor add one.
    expect(stored.size).toBe(rows.length);
    await exportProjectDocument({ projectId, assets: [...world.assets.values()], remotes: new Map() });
    // A stored `__proto__` field that was merged carelessly into an object could reach the
    // prototype that all plain objects share, and would show on this empty one.
    expect(({} as { polluted?: boolean }).polluted).toBeUndefined();
    told.mockRestore();
  },
);
