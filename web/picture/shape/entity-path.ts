import { hashText } from "@document/keyframes/scramble";
import {
  durableIdOf,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  type VectorPathValue,
} from "@document/world/core";
import {
  type Bounds,
  isPathFreeOfSelfIntersections,
  type PathGeometry,
  readStoredPath,
  type SegmentSubpath,
  vectorPathGeometry,
  vectorPathToSegments,
} from "@document/world/geometry";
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
export interface ParsedEntityPath {
  stroke: SegmentSubpath[];
  fill: PathFill[];
  /** Whether any subpath is open. */
  open: boolean;
  /** Whether the outline never crosses itself; found out on the first call. */
  simple(): boolean;
}

const parsedPaths = new WeakMap<PathGeometry, { value: VectorPathValue; parsed: ParsedEntityPath }>();
const editedPaths = new WeakMap<
  VectorPathValue,
  { key: string; source: ParsedEntityPath; edited: ParsedEntityPath }
>();

function groupFills(value: VectorPathValue, stroke: SegmentSubpath[]): PathFill[] {
  const { counts } = readStoredPath(value);
  let next = 0;
  const groups = value.paths.map(({ rule }, i): PathFill => {
    const subpaths = stroke.slice(next, next + counts[i]);
    next += counts[i];
    return { subpaths, rule };
  });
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

  const seconds = (Computed.localTime[eid] ?? 0) / Math.max(1, world.frameRate || 30);
  const key = `${seconds}|${JSON.stringify(settings)}`;
  const known = editedPaths.get(value);
  if (known?.key === key && known.source === parsed) return known.edited;

  const smoothness = findSmoothVertices(parsed.stroke);
  const offsets = computeVertexEditOffsets(smoothness.length, settings, seconds, smoothness);
  if (!offsets.size) return parsed;
  const stroke = applyVertexEditOffsets(parsed.stroke, offsets);
  const edited = { ...parsed, stroke, fill: groupFills(value, stroke) };
  editedPaths.set(value, { key, source: parsed, edited });
  return edited;
}

/** How large the layer's own units appear in the document: its scale without that of the view. */
function layerScale(world: EditorWorld, eid: number): number {
  const { WorldTransform } = world.components;
  const { camera, resolution } = world;
  const output = Math.hypot(camera.a, camera.b) * (resolution || 1);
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
  const value = params[name];
  return choices.find((choice) => choice === value);
}

export function readVertexEditSettings(
  world: EditorWorld,
  eid: number,
  value: VectorPathValue,
): VertexEditSettings | null {
  const params = pathEffects.overlaysOf(world, eid).find((effect) => effect.params.eEnable)?.params;
  if (!params) return null;
  const { Computed } = world.components;
  const { sx, sy } = vectorPathScale(value, Computed.width[eid], Computed.height[eid]);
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

/** The rate at which the frames of a stagger are counted, whatever rate they are shown at. */
const STAGGER_FRAME_RATE = 30;

export function pathVisualizerContext(
  world: EditorWorld,
  eid: number,
  effect: number,
  params: PathEffectParams,
  completionAt: PathOverlayEffect["completionAt"],
): PathOverlayOptions {
  if (params.lEnable) void pathEffects.labelFontReady();
  const frame = world.components.Computed.localTime[eid] ?? 0;
  const stagger = (numberOf(params, "aStagger", 0) * (world.frameRate || 30)) / STAGGER_FRAME_RATE;
  const completion = (at: number) => (completionAt?.(at) ?? numberOf(params, "aCompletion", 100)) / 100;
  return {
    unit: 1 / layerScale(world, eid),
    progressOf: (rank) => completion(frame - rank * stagger),
    pathProgress: completion(frame),
    // The same after a reload, on other devices and in films.
    seed: hashText(durableIdOf(world, effect) ?? ""),
  };
}

/** What overlays are drawn around: the outline of a shape, or a text's letters. */
const overlayOutline = (world: EditorWorld, eid: number): SegmentSubpath[] | null =>
  buildShapeOutline(world, eid) ?? pathEffects.textOutline(world, eid);

/** A coordinate beside its vertex is this many times as wide as it is high at most. */
const LABEL_WIDTH = 7;
/** Pixels between a vertex and its coordinate. */
const LABEL_GAP = 9;

/** Within what an outline lies; its control points count as well. */
function outlineBounds(outline: readonly SegmentSubpath[]): Bounds {
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  const cover = (x: number, y: number) => {
    bounds.minX = Math.min(bounds.minX, x);
    bounds.minY = Math.min(bounds.minY, y);
    bounds.maxX = Math.max(bounds.maxX, x);
    bounds.maxY = Math.max(bounds.maxY, y);
  };
  for (const { x, y, segs } of outline) {
    cover(x, y);
    for (const seg of segs) {
      cover(seg.x, seg.y);
      if (seg.k !== "L") cover(seg.x1, seg.y1);
      if (seg.k === "C") cover(seg.x2, seg.y2);
    }
  }
  return bounds;
}

const strokeBounds = new WeakMap<readonly SegmentSubpath[], Bounds>();

/**
 * How far a path reaches beyond its layer's box, in the layer's units: one whose shape or size is animated leaves it, as the
 * box is the same for the whole film or has keyframes of its own.
 */
export function pathOverflow(world: EditorWorld, eid: number): number {
  const { Computed, Geometry, VectorPath } = world.components;
  if (Geometry[eid] !== GeometryKind.PATH || !hasComponent(world, eid, VectorPath)) return 0;
  const value = VectorPath[eid];
  const { stroke } = resolveEntityPath(world, eid, value);
  let bounds = strokeBounds.get(stroke);
  if (!bounds) strokeBounds.set(stroke, (bounds = outlineBounds(stroke)));
  const [width, height] = [Computed.width[eid] ?? 0, Computed.height[eid] ?? 0];
  const { sx, sy } = vectorPathScale(value, width, height);
  const { minX, minY, maxX, maxY } = bounds;
  const most = Math.max(-minX * sx, -minY * sy, maxX * sx - width, maxY * sy - height);
  // A box is rounded to whole pixels.
  return most > 1 ? most : 0;
}

/** Within what a layer's path overlays are drawn, in its own units; null without any. */
export function overlayBounds(world: EditorWorld, eid: number): Bounds | null {
  const effects = pathEffects.overlaysOf(world, eid);
  const outline = effects.length ? overlayOutline(world, eid) : null;
  if (!outline?.length) return null;
  const bounds = outlineBounds(outline);
  const side = Math.max(bounds.maxX - bounds.minX, bounds.maxY - bounds.minY);
  const unit = 1 / layerScale(world, eid);
  let room = 0;
  for (const { params } of effects) {
    const size = (name: string) => numberOf(params, name, 0);
    const marks = Math.max(size("vSize") + size("vStrokeWidth"), size("cSize") + size("cStrokeWidth"));
    const label = params.lEnable ? LABEL_GAP + LABEL_WIDTH * size("lSize") : 0;
    const longer = params.hEnable ? Math.max(0, size("hLength") / 100 - 1) : 0;
    const pixels = marks + label + size("pWidth") + size("hWidth");
    room = Math.max(room, side * longer + pixels * unit);
  }
  return {
    minX: bounds.minX - room,
    minY: bounds.minY - room,
    maxX: bounds.maxX + room,
    maxY: bounds.maxY + room,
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
  const outline = overlayOutline(world, eid);
  if (!outline?.length) return;
  const { Geometry, VectorPath, Computed } = world.components;
  for (const effect of effects) {
    const options = pathVisualizerContext(world, eid, effect.eid, effect.params, effect.completionAt);
    if (Geometry[eid] === GeometryKind.PATH && hasComponent(world, eid, VectorPath)) {
      const { sx, sy } = vectorPathScale(VectorPath[eid], Computed.width[eid], Computed.height[eid]);
      options.labelScale = { x: sx || 1, y: sy || 1 };
    }
    pathEffects.drawOverlay(context, outline, effect.params, options);
  }
}
