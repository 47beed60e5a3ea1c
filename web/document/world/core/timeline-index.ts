import { createSignal } from "solid-js";
import { templates } from "../templates/services";
import { PaintKind } from "./codes";
import { entityExists, hasComponent, isLayer, isZoomClipKey, queryEntities } from "./entities";
import { ChildOf, noneOf } from "./store";
import type { EditorWorld } from "./world";

export interface TimelineRow {
  eid: number;
  kind: "geometry" | "sub-item" | "keyframe-track";
  expanded: boolean;
  expandable: boolean;
  children: TimelineRow[];
  /** Keyframe tracks shown on this row instead of below it. */
  velkMergedTracks?: TimelineRow[];
  /** All zoom clips that share this one row. */
  velkZoomClips?: number[];
}

export interface TimelineIndex {
  /** The frame whose timeline is shown. */
  root: number | null;
  layers: TimelineRow[];
}

const EMPTY: TimelineIndex = { root: null, layers: [] };

/**
 * The rows of the timeline. Asking for a rebuild is cheap, as many changes ask one after another: the rows
 * are made when somebody reads them, and readers are told once the current task is over.
 */
export function createTimelineIndex(worldOf: () => EditorWorld) {
  const [version, setVersion] = createSignal(0);
  let index = EMPTY;
  let stale = true;
  let announced = false;
  return {
    read(): TimelineIndex {
      version();
      const world = worldOf();
      if (stale || index.root !== world.selection.scene) {
        stale = false;
        index = buildTimelineIndex(world);
      }
      return index;
    },
    rebuild(): void {
      stale = true;
      if (announced) return;
      announced = true;
      // Cheaper than `queueMicrotask`, which leaves the script and comes back for each call.
      void Promise.resolve().then(() => {
        announced = false;
        setVersion((count) => count + 1);
      });
    },
  };
}

function buildTimelineIndex(world: EditorWorld): TimelineIndex {
  const root = world.selection.scene;
  if (root === null || !entityExists(world, root)) return root === null ? EMPTY : { root, layers: [] };
  const layers = mergeTracks(world, foldSurface(world, root, rowsOf(world, root)));
  return { root, layers: collapseZoomClipRows(world, layers) };
}

const trackRow = (eid: number): TimelineRow => ({
  eid,
  kind: "keyframe-track",
  expanded: false,
  expandable: false,
  children: [],
});

/** The rows inside a container, the topmost first: tracks, sub-items, layers, masks. */
function rowsOf(world: EditorWorld, container: number): TimelineRow[] {
  const children = world.entities.children[container];
  if (!children?.length) return [];
  const { Deleted, Keyframe, KeyframeTrack, IsMask, Sequential, ItemIndex } = world.components;
  const isSequence = hasComponent(world, container, Sequential);
  const tracks: number[] = [];
  const masks: number[] = [];
  const layers: number[] = [];
  const others: number[] = [];
  for (const child of children) {
    if (hasComponent(world, child, Deleted) || hasComponent(world, child, Keyframe)) continue;
    if (hasComponent(world, child, KeyframeTrack)) tracks.push(child);
    else if (isSequence && !isLayer(world, child)) continue;
    else if (hasComponent(world, child, IsMask)) masks.push(child);
    else if (isLayer(world, child)) layers.push(child);
    else others.push(child);
  }
  const topFirst = (list: number[]) =>
    list.sort((a, b) => (ItemIndex[b] ?? 0) - (ItemIndex[a] ?? 0) || b - a);
  return [
    ...topFirst(tracks).map(trackRow),
    ...topFirst(others)
      .map((eid) => rowOf(world, eid, "sub-item"))
      .filter((row) => row.expandable),
    ...topFirst(layers).map((eid) => rowOf(world, eid, "geometry")),
    ...topFirst(masks).map((eid) => rowOf(world, eid, "geometry")),
  ];
}

function rowOf(world: EditorWorld, eid: number, kind: "geometry" | "sub-item"): TimelineRow {
  const children = rowsOf(world, eid);
  return {
    eid,
    kind,
    expanded: children.length > 0 && hasComponent(world, eid, world.components.Expanded),
    expandable: children.length > 0,
    children,
  };
}

/** What belongs to a frame that draws through one of its layers is shown inside that layer. */
function foldSurface(world: EditorWorld, root: number, rows: TimelineRow[]): TimelineRow[] {
  const surface = templates.getTemplateDrawingSurface(world, root);
  const at = rows.findIndex((row) => row.kind === "geometry" && row.eid === surface);
  const own = rows.filter((row) => row.kind !== "geometry");
  if (at < 0 || !own.length) return rows;
  const folded: TimelineRow = {
    ...rows[at],
    expanded: true,
    expandable: true,
    children: [...own, ...rows[at].children],
  };
  return rows.filter((row) => row.kind === "geometry").map((row) => (row.eid === surface ? folded : row));
}

/** Fills and text animators carry their keyframes on their own row. */
function mergeTracks(world: EditorWorld, rows: TimelineRow[]): TimelineRow[] {
  const { Paint, TextAnimator } = world.components;
  const isAnimator = (row: TimelineRow) =>
    row.kind === "sub-item" && hasComponent(world, row.eid, TextAnimator);
  const animators = rows.filter(isAnimator);
  if (animators.length > 1) {
    // Those that end with their clip come after the others.
    const anchored = new Set(animators.filter((row) => hasEndAnchor(world, row)));
    const ordered = [...animators.filter((row) => !anchored.has(row)), ...anchored];
    rows = rows.map((row) => (isAnimator(row) ? ordered.shift()! : row));
  }
  return rows.map((row) => {
    if (!row.children.length) return row;
    const carriesTracks =
      row.kind === "sub-item" &&
      (hasComponent(world, row.eid, TextAnimator) ||
        (hasComponent(world, row.eid, Paint) && Paint[row.eid] !== PaintKind.SHADER));
    const tracks = carriesTracks ? row.children.filter((child) => child.kind === "keyframe-track") : [];
    if (!tracks.length) return { ...row, children: mergeTracks(world, row.children) };
    return { ...row, expanded: false, expandable: false, children: [], velkMergedTracks: tracks };
  });
}

function hasEndAnchor(world: EditorWorld, row: TimelineRow): boolean {
  const { Deleted, EndAnchor, Keyframe } = world.components;
  return row.children.some(
    (child) =>
      child.kind === "keyframe-track" &&
      queryEntities(world, [Keyframe, EndAnchor, noneOf(Deleted), ChildOf(child.eid)]).length > 0,
  );
}

/** All zoom clips of a level share the row of the first. */
function collapseZoomClipRows(world: EditorWorld, rows: TimelineRow[]): TimelineRow[] {
  const { AdjustmentLayer, Key } = world.components;
  const isZoom = (row: TimelineRow) =>
    row.kind === "geometry" && hasComponent(world, row.eid, AdjustmentLayer) && isZoomClipKey(Key[row.eid]);
  const zooms = rows.filter(isZoom);
  return rows
    .filter((row) => !isZoom(row) || row === zooms[0])
    .map((row) => {
      if (row === zooms[0]) {
        const velkZoomClips = zooms.map((zoom) => zoom.eid);
        return { ...row, expanded: false, expandable: false, children: [], velkZoomClips };
      }
      if (!row.children.length) return row;
      return { ...row, children: collapseZoomClipRows(world, row.children) };
    });
}
