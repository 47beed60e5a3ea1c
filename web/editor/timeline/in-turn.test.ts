import { type Random, seededRandom } from "@ground/basics";
import "@canvas/run/parts";
import {
  addAdjustmentLayer,
  addNewLayer,
  addTransition,
  copySelection,
  duplicateSelection,
  groupSelection,
  pasteEntities,
  splitAtPlayhead,
  ungroupSelection,
  unwrapSequence,
  updateEndAnchors,
  useSelectionAsMask,
} from "@document/clips";
import { getCommand, performCommand } from "@document/commands";
import { fillWithAsset, resetFillTo } from "@document/paints";
import type { AssetRecord } from "@document/sources";
import { addTextAnimation, findTextPreset } from "@document/text-animator";
import { refreshLocalTimes } from "@document/time";
import { lastsToEnd } from "@document/world/animation";
import {
  ancestorsOf,
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  selectEntitiesOnly,
  setComponent,
  stackingOrderOf,
  TransitionType,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { serializeEntityRow } from "@document/world/rows";
import { expect, test } from "vitest";
import type { TimelineGesture, TimelineSurface } from "./canvas/surface";
import { resetInPoint, setClipSpeed, setEdge, setSequenceFrameRate, toggleTrim } from "./clip-times";
import { moveClips } from "./clips/move-clips";
import { trimClip } from "./clips/trim-clip";
import { reparentSelectedLayers } from "./panel/drop-layers";

/**
 * Clips of a sequence play one after another, whatever is done to them, to what is in them and to what is around them; and
 * each undo brings back exactly what was there.
 */

/** How many steps each seed tries. */
const STEPS = Number(process.env.STEPS) || 60;

const whole = (random: Random, low: number, high: number) => low + Math.floor(random() * (high - low + 1));
const pick = <T>(random: Random, list: readonly T[]): T | undefined =>
  list[Math.floor(random() * list.length)];

const FILMS = [40, 100, 260].map(
  (frames) =>
    ({ id: `film${frames}`, name: `${frames}.mp4`, type: "VIDEO", duration: frames / 30 }) as AssetRecord,
);
const PICTURES = {
  id: "pictures",
  name: "frames",
  type: "SEQUENCE",
  duration: 4,
  frameRate: 24,
} as AssetRecord;

function addLayer(world: EditorWorld, parent: number, random: Random, length?: number): number {
  const { Delay, Geometry, Paint, Trim } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SOLID);
  appendChild(world, fill, layer);
  resizeEntity(world, layer, { width: 100, height: 50 });
  const ends = stackingOrderOf(world, parent).map((clip) => world.components.Computed.end[clip]);
  if (length !== undefined) setComponent(world, layer, Trim, { start: 0, end: length });
  else fillWithAsset(world, layer, fill, pick(random, [...FILMS, PICTURES])!);
  if (hasComponent(world, parent, world.components.Sequential))
    setComponent(world, layer, Delay, Math.max(0, ...ends) - world.components.Computed.delay[parent]);
  appendChild(world, layer, parent);
  return layer;
}

function buildStage(random: Random): EditorWorld {
  const world = createTestWorld();
  for (const asset of [...FILMS, PICTURES]) world.assets.set(asset.id, { ...asset });
  const { Geometry, Group, Scene, Sequential } = world.components;
  const addScene = (parent: number | null) => {
    const scene = createEntity(world);
    setComponent(world, scene, Geometry, GeometryKind.RECT);
    attachComponent(world, scene, Scene);
    resizeEntity(world, scene, { width: 900, height: 700 });
    if (parent !== null) appendChild(world, scene, parent);
    return scene;
  };
  const addGroup = (parent: number, isSequence: boolean) => {
    const group = createEntity(world);
    attachComponent(world, group, Group);
    if (isSequence) attachComponent(world, group, Sequential);
    appendChild(world, group, parent);
    return group;
  };
  const scene = addScene(null);
  setComponent(world, scene, world.components.Playback, {});
  world.selection.scene = scene;
  const track = addGroup(scene, true);
  for (let clip = 0; clip < 3; clip++) addLayer(world, track, random, whole(random, 20, 90));
  const holders = [addGroup(track, false), addScene(track), addGroup(track, true)];
  for (const holder of holders) {
    setComponent(world, holder, world.components.Delay, 0);
    addLayer(world, holder, random, whole(random, 20, 60));
    if (random() < 0.5) addLayer(world, holder, random);
  }
  addLayer(world, track, random);
  addLayer(world, scene, random, 200);
  addTextAnimation(world, pick(random, stackingOrderOf(world, track))!, findTextPreset("fade")!, "out", 10);
  world.history.clear();
  return world;
}

const layersOf = (world: EditorWorld, fits: (eid: number) => boolean = () => true): number[] =>
  entitySubtree(world, world.selection.scene!).filter(
    (eid) => eid !== world.selection.scene && isLayer(world, eid) && isLive(world, eid) && fits(eid),
  );

function selectSome(world: EditorWorld, random: Random, fits?: (eid: number) => boolean): number[] {
  const first = pick(random, layersOf(world, fits));
  const siblings = first === undefined ? [] : stackingOrderOf(world, parentOf(world, first));
  const chosen = siblings.filter((eid) => eid === first || random() < 0.3);
  selectEntitiesOnly(world, chosen);
  return chosen;
}

function drag(gesture: TimelineGesture | null, frames: number): void {
  const surface = {
    draggedFrames: () => frames,
    pointer: { toggle: true },
    snapFrame: null,
  } as unknown as TimelineSurface;
  gesture?.move(surface);
  gesture?.end(surface);
}

const containers = (world: EditorWorld) => {
  const { Group, Scene } = world.components;
  return layersOf(world, (eid) => hasComponent(world, eid, Group) || hasComponent(world, eid, Scene));
};

const onOne =
  (work: (world: EditorWorld, layer: number, random: Random) => void) =>
  (world: EditorWorld, random: Random): void => {
    const layer = pick(random, layersOf(world));
    if (layer === undefined) return;
    selectEntitiesOnly(world, [layer]);
    work(world, layer, random);
  };
const onSome =
  (work: (world: EditorWorld, random: Random) => void) =>
  (world: EditorWorld, random: Random): void => {
    if (selectSome(world, random).length) work(world, random);
  };

const COMMANDS: Record<string, (world: EditorWorld, random: Random) => void> = {
  move: onOne((world, layer, random) => drag(moveClips(world, layer), whole(random, -120, 120))),
  trim: onOne((world, layer, random) =>
    drag(trimClip(world, layer, pick(random, ["start", "end"] as const)!, false), whole(random, -90, 90)),
  ),
  length: onOne((world, layer, random) => {
    const { end, start } = world.components.Computed;
    const edge = pick(random, ["start", "end"] as const)!;
    setEdge(world, layer, edge, whole(random, start[layer] - 20, end[layer] + 80), "Length");
  }),
  speed: onOne((world, layer, random) => setClipSpeed(world, layer, pick(random, [0.5, 0.7, 1, 2])!)),
  "reset in point": onOne((world, layer) => void resetInPoint(world, layer)),
  "toggle trim": (world, random) => {
    const holder = pick(random, containers(world));
    if (holder !== undefined) toggleTrim(world, holder, !hasComponent(world, holder, world.components.Trim));
  },
  "frame rate": onOne((world, layer, random) => setSequenceFrameRate(world, layer, whole(random, 4, 60))),
  fill: onOne((world, layer, random) => {
    const fill = world.components.Cache.fills[layer]?.[0];
    if (fill === undefined) return;
    if (random() < 0.2) resetFillTo(world, fill, "solid");
    else fillWithAsset(world, layer, fill, world.assets.get(pick(random, [...FILMS, PICTURES])!.id)!);
  }),
  group: onSome((world) => void groupSelection(world)),
  "group as sequence": onSome((world) => void groupSelection(world, true)),
  "create scene": onSome((world) => void performCommand(world, getCommand("create-scene"))),
  "use as mask": onSome((world) => void useSelectionAsMask(world)),
  ungroup: (world, random) => {
    const { Group } = world.components;
    if (!selectSome(world, random, (eid) => hasComponent(world, eid, Group)).length) return;
    if (random() < 0.2) unwrapSequence(world);
    else ungroupSelection(world);
  },
  add(world, random) {
    const { Computed, localTime } = { ...world.components, ...world.components.Computed };
    const now = localTime[world.selection.scene!]!;
    const holder =
      pick(
        random,
        containers(world).filter((eid) => Computed.start[eid]! <= now && now < Computed.end[eid]!),
      ) ?? world.selection.scene!;
    world.history.transaction("Draw", () => {
      const layer = createEntity(world);
      setComponent(world, layer, world.components.Geometry, GeometryKind.RECT);
      addNewLayer(world, layer, holder);
    });
  },
  delete: onSome((world) => void performCommand(world, getCommand("delete"))),
  copy: onSome((world) => void copySelection(world)),
  cut: onSome((world) => void performCommand(world, getCommand("cut"))),
  paste(world, random) {
    const holder = pick(random, containers(world));
    selectEntitiesOnly(world, holder === undefined || random() < 0.5 ? [] : [holder]);
    pasteEntities(world);
  },
  duplicate: onSome((world, random) => duplicateSelection(world, { offset: random() < 0.7 })),
  split: onSome(splitAtPlayhead),
  transition: onOne((world, layer) => addTransition(world, layer, TransitionType.DISSOLVE)),
  adjust: onSome((world) => void addAdjustmentLayer(world)),
  drop(world, random) {
    const layer = pick(random, layersOf(world));
    if (!selectSome(world, random).length || layer === undefined) return;
    if (hasComponent(world, layer, world.components.Selected)) return;
    const isHolder = containers(world).includes(layer);
    const position = pick(
      random,
      isHolder ? (["above", "inside", "below"] as const) : (["above", "below"] as const),
    )!;
    reparentSelectedLayers(world, { row: layer, layer, position });
  },
};

const rowsOf = (world: EditorWorld) =>
  queryEntities(world, [world.components.Computed, noneOf(world.components.Deleted)])
    // Which rows of the layer list are open is no step.
    .map((eid) => ({ ...serializeEntityRow(world, eid), Expanded: undefined }))
    .sort((a, b) => a.eid - b.eid);

/** These may cut off or replace what lies beside the clip that they change. */
const OVERWRITING = new Set([
  "move",
  "trim",
  "length",
  "speed",
  "toggle trim",
  "frame rate",
  "delete",
  "cut",
  "ungroup",
  "split",
]);

const lengthsOf = (world: EditorWorld) =>
  new Map(
    layersOf(
      world,
      (eid) => !stackingOrderOf(world, eid).length && !hasComponent(world, eid, world.components.Scene),
    ).map((eid) => [eid, world.components.Computed.duration[eid]!]),
  );

const isChosen = (world: EditorWorld, eid: number) =>
  [eid, ...ancestorsOf(world, eid)].some((at) => hasComponent(world, at, world.components.Selected));

function lossesSince(world: EditorWorld, lengths: ReadonlyMap<number, number>): string[] {
  const { duration } = world.components.Computed;
  return [...lengths].flatMap(([eid, length]) => {
    if (!isLive(world, eid)) return `${eid} is gone`;
    // What somebody puts into a clip is cut to that.
    if (isChosen(world, eid)) return [];
    return duration[eid]! < length && !lastsToEnd(world, eid)
      ? `${eid} lasts ${duration[eid]} instead of ${length}`
      : [];
  });
}

function overlapsIn(world: EditorWorld): string[] {
  const { Computed, Deleted, Sequential } = world.components;
  return queryEntities(world, [Sequential, noneOf(Deleted)]).flatMap((sequence) => {
    const clips = stackingOrderOf(world, sequence)
      .filter((clip) => !lastsToEnd(world, clip) && Computed.duration[clip])
      .sort((a, b) => Computed.start[a] - Computed.start[b]);
    return clips.flatMap((clip, at) => {
      const next = clips[at + 1];
      if (next === undefined || Computed.end[clip] <= Computed.start[next]) return [];
      const [one, other] = [clip, next].map((eid) => `${eid} (${Computed.start[eid]}–${Computed.end[eid]})`);
      return `${one} lies over ${other}`;
    });
  });
}

test.each(Array.from({ length: Number(process.env.SEEDS) || 3 }, (_, at) => at + 1))(
  "clips of sequences never lie over each other (seed %i)",
  (seed) => {
    const random = seededRandom(seed * 7919);
    let world = buildStage(random);
    const faults: unknown[] = [];
    for (let step = 0; step < STEPS; step++) {
      if (step % 20 === 19 || layersOf(world).length < 4 || layersOf(world).length > 60)
        world = buildStage(random);
      const { scene } = world.selection;
      world.components.Computed.localTime[scene!] = whole(
        random,
        0,
        Math.min(400, world.components.Computed.end[scene!] ?? 0),
      );
      refreshLocalTimes(world);
      updateEndAnchors(world);
      world.history.clear();
      const name = pick(random, Object.keys(COMMANDS))!;
      const before = rowsOf(world);
      const steps = world.history.undoCount;
      const lengths = lengthsOf(world);
      COMMANDS[name]!(world, random);
      const found = overlapsIn(world);
      if (!OVERWRITING.has(name)) found.push(...lossesSince(world, lengths));
      updateEndAnchors(world);
      const made = world.history.undoCount - steps;
      if (made > 1) found.push(`${made} steps`);
      if (made === 1) {
        const after = rowsOf(world);
        world.history.undo();
        if (JSON.stringify(rowsOf(world)) !== JSON.stringify(before)) found.push("undo left something");
        world.history.redo();
        if (JSON.stringify(rowsOf(world)) !== JSON.stringify(after)) found.push("redo does something else");
      }
      if (found.length) {
        faults.push({ step, name, found });
        world = buildStage(random);
      }
      if (world.selection.scene !== scene || !isLive(world, scene!)) world = buildStage(random);
    }
    expect(faults).toEqual([]);
  },
  600_000,
);

test("an image sequence at a lower rate overwrites what follows the clip that somebody looks at, and nothing elsewhere", () => {
  const world = createTestWorld();
  const { AssetId, Computed, Delay, Geometry, Group, Paint, Sequential } = world.components;
  world.assets.set(PICTURES.id, { ...PICTURES });
  const spans: [number, number][] = [];
  world.history.untrack(() => {
    for (let row = 0; row < 2; row++) {
      const sequence = createEntity(world);
      for (const kind of [Group, Sequential]) attachComponent(world, sequence, kind);
      const [pictures, next] = [0, 120].map((delay) => {
        const clip = createEntity(world);
        setComponent(world, clip, Geometry, GeometryKind.RECT);
        setComponent(world, clip, Delay, delay);
        appendChild(world, clip, sequence);
        return clip;
      }) as [number, number];
      const fill = createEntity(world);
      setComponent(world, fill, Paint, PaintKind.SEQUENCE);
      setComponent(world, fill, AssetId, PICTURES.id);
      appendChild(world, fill, pictures);
      spans.push([pictures, next]);
    }
  });
  setSequenceFrameRate(world, spans[0]![0], 16);
  expect(spans.map((row) => row.map((clip) => [Computed.start[clip], Computed.end[clip]]))).toEqual([
    [
      [0, 180],
      [180, 270],
    ],
    [
      [0, 120],
      [120, 270],
    ],
  ]);
});
