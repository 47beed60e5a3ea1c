/*
 * Turns a layer's stored vector path into subpaths to stroke and groups to fill, and draws path
 * overlays along its outline. Stored text is parsed first, an animated geometry takes its place if
 * there is one, and displaced vertices come last. Weak caches link these stages by object
 * identity, so values and geometries have to be replaced, not changed in place, or the old result
 * stays. Overlay settings are read from loosely typed parameters with fallbacks, and sizes are
 * divided by the layer's scale to stay the same in the document.
 */
import { type EditorWorld, GeometryKind, hasComponent, type VectorPathValue } from "@engine/world/core";
import {
  isPathFreeOfSelfIntersections,
  type PathGeometry,
  parseSvgPathData,
  type SegmentSubpath,
  vectorPathToSegments,
} from "@engine/world/geometry";
import { buildShapeOutline, vectorPathScale } from "./outline";
import {
  type PathEffectParams,
  type PathOverlayEffect,
  type PathOverlayOptions,
  pathEffects,
} from "./path-effects";
import {
  applyVertexEditOffsets,
  computeVertexEditOffsets,
  findSmoothVertices,
  type VertexEditSettings,
} from "./vertex-edits";

/** Subpaths that are filled together, under one rule. */
export interface PathFill {
  subpaths: SegmentSubpath[];
  rule?: "nonzero" | "evenodd";
}
/**
 * The groups in `fill` hold the very subpath objects listed in `stroke`, so a change to one shows
 * in both.
 */
export interface ParsedEntityPath {
  stroke: SegmentSubpath[];
  fill: PathFill[];
  /** Whether any subpath is open. */
  open: boolean;
  /** Whether the outline never crosses itself; found out on the first call. */
  simple(): boolean;
}

/** What a stored value holds, read once. */
interface StoredPath {
  geometry: PathGeometry;
  /**
   * How many subpaths each entry gave. The geometry is one flat list, and only these counts tell
   * where an entry, and with it its fill rule, ends.
   */
  counts: number[];
}
const storedPaths = new WeakMap<VectorPathValue, StoredPath>();
/**
 * The value is kept beside the result because fill rules and counts come from it: the same
 * geometry under another value must be grouped anew.
 */
const parsedPaths = new WeakMap<PathGeometry, { value: VectorPathValue; parsed: ParsedEntityPath }>();
/**
 * Holds one result per value, that of the latest time and settings.
 */
const editedPaths = new WeakMap<
  VectorPathValue,
  { key: string; source: ParsedEntityPath; edited: ParsedEntityPath }
>();

function readStoredPath(value: VectorPathValue): StoredPath {
  let stored = storedPaths.get(value);
  if (!stored) {
    const entries = value.paths.map(({ d }) => parseSvgPathData(d).geometry.subpaths);
    stored = { geometry: { subpaths: entries.flat() }, counts: entries.map((subpaths) => subpaths.length) };
    storedPaths.set(value, stored);
  }
  return stored;
}

/** The geometry of a stored path, all of its entries together. The same value gives the same record. */
export const vectorPathGeometry = (value: VectorPathValue): PathGeometry => readStoredPath(value).geometry;

function groupFills(value: VectorPathValue, stroke: SegmentSubpath[]): PathFill[] {
  const { counts } = readStoredPath(value);
  let next = 0;
  const groups = value.paths.map(({ rule }, i): PathFill => {
    const subpaths = stroke.slice(next, next + counts[i]);
    next += counts[i];
    return { subpaths, rule };
  });
  // An animated geometry may have more subpaths than were stored; the rest form a group under the
  // last entry's rule. With counts 2 and 1 and four subpaths, the groups hold 2, 1 and 1.
  if (next < stroke.length) groups.push({ subpaths: stroke.slice(next), rule: value.paths.at(-1)?.rule });
  return groups;
}

export function parseVectorPathComponent(value: VectorPathValue, geometry: PathGeometry): ParsedEntityPath {
  const known = parsedPaths.get(geometry);
  if (known?.value === value) return known.parsed;
  const stroke = vectorPathToSegments(geometry);
  let simple: boolean | undefined;
  const parsed: ParsedEntityPath = {
    stroke,
    fill: groupFills(value, stroke),
    open: stroke.some(({ closed }) => !closed),
    // A result of false is kept too, as only undefined leads to a new check.
    simple: () => (simple ??= isPathFreeOfSelfIntersections(stroke)),
  };
  parsedPaths.set(geometry, { value, parsed });
  return parsed;
}

/** The path of a layer at its current time, animated and with its vertices displaced. */
export function resolveEntityPath(world: EditorWorld, eid: number, value: VectorPathValue): ParsedEntityPath {
  const { Computed } = world.components;
  const animated = Computed.path[eid] as PathGeometry | null | undefined;
  const parsed = parseVectorPathComponent(value, animated ?? vectorPathGeometry(value));
  const settings = readVertexEditSettings(world, eid, value);
  if (!settings) return parsed;

  // Local time counts frames: frame 45 at 30 per second is 1.5 seconds.
  const seconds = (Computed.localTime[eid] ?? 0) / Math.max(1, world.frameRate || 30);
  const key = `${seconds}|${JSON.stringify(settings)}`;
  const known = editedPaths.get(value);
  // The source is compared as well, since an animated path can change while time and settings give
  // the same key.
  if (known?.key === key && known.source === parsed) return known.edited;

  const smoothness = findSmoothVertices(parsed.stroke);
  const offsets = computeVertexEditOffsets(smoothness.length, settings, seconds, smoothness);
  // With nothing displaced, callers get the shared record itself and no cache entry is made.
  if (!offsets.size) return parsed;
  const stroke = applyVertexEditOffsets(parsed.stroke, offsets);
  // Fills are grouped again because the old groups still hold the subpaths that were not moved.
  const edited = { ...parsed, stroke, fill: groupFills(value, stroke) };
  editedPaths.set(value, { key, source: parsed, edited });
  return edited;
}

/** How large the layer's own units appear in the document: its scale without that of the view. */
function layerScale(world: EditorWorld, eid: number): number {
  const { WorldTransform } = world.components;
  const { camera, resolution } = world;
  const output = Math.hypot(camera.a, camera.b) * (resolution || 1);
  // A world scale of 6 under a camera of 2 and a resolution of 1.5 gives 2. The fallback of 1
  // covers layers scaled to nothing and a camera scale of zero, as callers divide by the result.
  const scale = Math.hypot(WorldTransform.a[eid] ?? 1, WorldTransform.b[eid] ?? 0) / output;
  return scale > 1e-6 && Number.isFinite(scale) ? scale : 1;
}

const numberOf = (params: PathEffectParams, name: string, fallback: number) => {
  const value = params[name];
  return typeof value === "number" && Number.isFinite(value) ? value : fallback;
};

function choiceOf<T extends string>(
  params: PathEffectParams,
  name: string,
  choices: readonly T[],
): T | undefined {
  // Anything not listed gives undefined, and the caller names the default: "both" for `eMove` is
  // never matched here but is what remains.
  const value = params[name];
  return choices.find((choice) => choice === value);
}

export function readVertexEditSettings(
  world: EditorWorld,
  eid: number,
  value: VectorPathValue,
): VertexEditSettings | null {
  // The first overlay with editing enabled decides for the whole path; others are not merged in.
  const params = pathEffects.overlaysOf(world, eid).find((effect) => effect.params.eEnable)?.params;
  if (!params) return null;
  const { Computed } = world.components;
  const { sx, sy } = vectorPathScale(value, Computed.width[eid], Computed.height[eid]);
  // Vertices are moved in the path's own units, before it is stretched to the box. An amount of 20
  // with a layer scale of 2 and a path scale of 4 becomes 2.5, which is seen as 20 again.
  const pathScale = (Math.abs(sx) + Math.abs(sy)) / 2 || 1;
  return {
    points: numberOf(params, "ePoints", 100),
    amount: numberOf(params, "eAmount", 20) / layerScale(world, eid) / pathScale,
    length: Math.max(0, numberOf(params, "eLength", 0.8)),
    pause: Math.max(0, numberOf(params, "ePause", 0.25)),
    move: choiceOf(params, "eMove", ["points", "handles"]) ?? "both",
    order: choiceOf(params, "eOrder", ["random", "forward", "reverse"]) ?? "together",
    seed: numberOf(params, "eSeed", 1),
    ease: choiceOf(params, "eEase", ["snap", "smooth", "in", "out", "linear"]),
    style: choiceOf(params, "eStyle", ["free"]) ?? "tension",
    curve: numberOf(params, "eCurve", 2),
  };
}

const LABEL_FONT = "Roboto Mono";
/**
 * Shared by all worlds. Without it each drawing would ask for the font again while it loads; a
 * failed load clears it, so that a later drawing can try once more.
 */
let labelFontRequested = false;

export function pathVisualizerContext(
  world: EditorWorld,
  eid: number,
  effect: number,
  params: PathEffectParams,
  completionAt: PathOverlayEffect["completionAt"],
): PathOverlayOptions {
  if (params.lEnable && !labelFontRequested && !world.fonts.some(({ family }) => family === LABEL_FONT)) {
    labelFontRequested = true;
    pathEffects.loadLabelFont(world).catch(() => {
      labelFontRequested = false;
    });
  }
  const frame = world.components.Computed.localTime[eid] ?? 0;
  const stagger = numberOf(params, "aStagger", 0);
  // Percent to a fraction; an animated completion goes before the fixed parameter.
  const completion = (at: number) => (completionAt?.(at) ?? numberOf(params, "aCompletion", 100)) / 100;
  return {
    unit: 1 / layerScale(world, eid),
    // Higher ranks run later: at frame 40 with a stagger of 5, rank 3 has the completion of frame
    // 25.
    progressOf: (rank) => completion(frame - rank * stagger),
    pathProgress: completion(frame),
    seed: effect + 1,
  };
}

/** Draws the layer's path overlays, in its own coordinates. */
export function drawPathVisualizerOverlays(
  world: EditorWorld,
  eid: number,
  context: CanvasRenderingContext2D,
): void {
  const effects = pathEffects.overlaysOf(world, eid);
  if (!effects.length) return;
  const outline = buildShapeOutline(world, eid) ?? pathEffects.textOutline(world, eid);
  if (!outline?.length) return;
  const { Geometry, VectorPath, Computed } = world.components;
  for (const effect of effects) {
    const options = pathVisualizerContext(world, eid, effect.eid, effect.params, effect.completionAt);
    if (Geometry[eid] === GeometryKind.PATH && hasComponent(world, eid, VectorPath)) {
      const { sx, sy } = vectorPathScale(VectorPath[eid], Computed.width[eid], Computed.height[eid]);
      // A side without scale counts as 1, so that labels are never given a factor of zero.
      options.labelScale = { x: sx || 1, y: sy || 1 };
    }
    pathEffects.drawOverlay(context, outline, effect.params, options);
  }
}
