/*
 * Keeps room on the canvas while media is being made, then turns the reserved layers into the
 * finished media. findPlace works out a Place, showPlace brings it into view, and
 * placePlaceholders builds its layers and hands back their ids as Placeholders. Those end in
 * fillPlaceholders, which paints them, lays pictures out anew and records one step, or in
 * removePlaceholders. Placing and filling both derive positions from rowAround and positionOf,
 * which is how a layer that has been moved in between is recognised.
 */
import { findFreeSpot } from "@canvas/tools";
import { zoomToFitRect } from "@document/camera";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  PaintKind,
  recordExchange,
  setComponent,
} from "@document/world/core";
import { type Point, resizeEntity } from "@document/world/geometry";
import type { Size } from "@ground/basics";

/** How much room is kept for what is being made, and where. */
export interface Place {
  count: number;
  size: Size | "sound";
  gap: number;
  centre: Point;
}

/** Layers that stand where something is being made. They are in no step of the history, and are stored once filled. */
export interface Placeholders {
  layers: readonly number[];
  centre: Point;
  gap: number;
}

const SOUND_SIZE = { width: 400, height: 100 };

/**
 * Turns a middle into the top left corner, in whole numbers: a width of 75 around x = 100 gives
 * 62.5, so 63. fillPlaceholders compares positions exactly and relies on this same rounding.
 */
const positionOf = (centre: Point, { width, height }: Size): Point => ({
  x: Math.round(centre.x - width / 2),
  y: Math.round(centre.y - height / 2),
});

/** The middles of boxes in a row around a point. */
function rowAround(centre: Point, sizes: readonly Size[], gap: number): Point[] {
  // The sum starts at minus one gap, since each box adds one and the last has none after it. Two
  // boxes 100 wide with a gap of 20 around x = 0 span 220: left starts at -110 and the middles are
  // -60 and 60.
  let left = centre.x - sizes.reduce((sum, { width }) => sum + width + gap, -gap) / 2;
  return sizes.map(({ width }) => {
    const x = left + width / 2;
    left += width + gap;
    return { x, y: centre.y };
  });
}

/** Finds room beside all that is there. */
export function findPlace(
  world: EditorWorld,
  { count, size, gap }: Pick<Place, "count" | "size" | "gap">,
): Place {
  const { width, height } = size === "sound" ? SOUND_SIZE : size;
  // With a gap of 0 the search is given 40 instead, while the place that is returned keeps its 0.
  const centre = findFreeSpot(world, count * (width + gap) - gap, height, gap || 40);
  return { count, size, gap, centre };
}

/** Brings a place into view. */
export function showPlace(world: EditorWorld, { count, size, gap, centre }: Place, covered: number): void {
  const box = size === "sound" ? SOUND_SIZE : size;
  const width = count * (box.width + gap) - gap;
  const corner = { x: centre.x - width / 2, y: centre.y - box.height / 2 };
  zoomToFitRect(world, { ...corner, width, height: box.height }, covered);
}

export function placePlaceholders(world: EditorWorld, { count, size, gap, centre }: Place): Placeholders {
  const { Audio, Generating, Geometry, KeepAspectRatio, Playback, Position } = world.components;
  const box = size === "sound" ? SOUND_SIZE : size;
  const layers: number[] = [];
  world.history.untrack(() => {
    for (const place of rowAround(centre, Array<Size>(count).fill(box), gap)) {
      const layer = createEntity(world);
      attachComponent(world, layer, Generating);
      setComponent(world, layer, Geometry, GeometryKind.RECT);
      setComponent(world, layer, Position, positionOf(place, box));
      resizeEntity(world, layer, { ...box });
      // Sound gets Playback here already; for pictures and videos the kind of asset decides later,
      // in fill.
      if (size === "sound") {
        attachComponent(world, layer, Audio);
        setComponent(world, layer, Playback, {});
      } else setComponent(world, layer, KeepAspectRatio, box);
      layers.push(layer);
    }
  });
  return { layers, centre, gap };
}

/** Takes away what nothing came for. */
export function removePlaceholders(world: EditorWorld, layers: readonly number[]): void {
  const { Deleted, Generating } = world.components;
  world.history.untrack(() => {
    for (const layer of layers) {
      if (!hasComponent(world, layer, Deleted)) attachComponent(world, layer, Deleted);
      detachComponent(world, layer, Generating);
    }
  });
}

/** What is seen of each kind. */
const PAINTS: Partial<Record<AssetRecord["type"], PaintKind>> = {
  AUDIO: PaintKind.WAVEFORM,
  VIDEO: PaintKind.VIDEO,
};

function fill(world: EditorWorld, layer: number, asset: AssetRecord): void {
  const { AssetId, Generating, Name, Paint, Playback } = world.components;
  setComponent(world, layer, Name, asset.name);
  // A sound is referred to by the layer as well as by its paint; other kinds only by the paint.
  if (asset.type === "AUDIO") setComponent(world, layer, AssetId, asset.id);
  if (asset.type === "VIDEO") setComponent(world, layer, Playback, {});
  const paint = createEntity(world);
  setComponent(world, paint, Paint, PAINTS[asset.type] ?? PaintKind.IMAGE);
  setComponent(world, paint, AssetId, asset.id);
  appendChild(world, paint, layer);
  detachComponent(world, layer, Generating);
}

/** Lays finished pictures side by side in their own sizes. Those that the person has moved meanwhile stay there. */
export function layoutGeneratedRow(
  world: EditorWorld,
  items: readonly { layer: number; asset: AssetRecord; isMoved: boolean }[],
  centre: Point,
  gap: number,
): void {
  const sizes = items.map(({ asset: { width, height } }) => ({ width: width ?? 0, height: height ?? 0 }));
  // One missing or zero size leaves the whole row as it is, so files without dimensions keep the
  // placeholder's box.
  if (sizes.length === 0 || sizes.some(({ width, height }) => !(width > 0 && height > 0))) return;
  const { Computed, KeepAspectRatio, Position } = world.components;
  const places = rowAround(centre, sizes, gap);
  items.forEach(({ layer, isMoved }, at) => {
    const size = sizes[at]!;
    // Read before the resize below, so that a moved layer grows around its own middle: at x = 100
    // and 200 wide, becoming 300 wide, it goes to x = 50.
    const own = {
      x: (Position.x[layer] ?? 0) + (Computed.width[layer] ?? 0) / 2,
      y: (Position.y[layer] ?? 0) + (Computed.height[layer] ?? 0) / 2,
    };
    setComponent(world, layer, KeepAspectRatio, size);
    resizeEntity(world, layer, { ...size });
    setComponent(world, layer, Position, positionOf(isMoved ? own : places[at]!, size));
  });
}

/**
 * Puts what was made into its placeholders, as one step: undone, the layers are gone, and back again without another
 * request. A placeholder that the person has deleted stays deleted.
 */
export function fillPlaceholders(
  world: EditorWorld,
  label: string,
  { layers, centre, gap }: Placeholders,
  assets: readonly AssetRecord[],
): void {
  const { Computed, Deleted, Position } = world.components;
  const widths = layers.map((layer) => ({
    width: Computed.width[layer] ?? 0,
    height: Computed.height[layer] ?? 0,
  }));
  // Works out where the layers would stand if nobody had touched them. This has to come before
  // filling, which resizes and moves them.
  const places = rowAround(centre, widths, gap).map((place, at) => positionOf(place, widths[at]!));
  const items = assets.slice(0, layers.length).map((asset, at) => {
    const layer = layers[at]!;
    const { x, y } = places[at]!;
    return { layer, asset, isMoved: Position.x[layer] !== x || Position.y[layer] !== y };
  });
  world.history.untrack(() => {
    for (const { layer, asset } of items) fill(world, layer, asset);
    layoutGeneratedRow(world, items, centre, gap);
  });
  // With four placeholders and three assets, the fourth is taken away here; assets beyond the
  // number of layers were cut off above.
  removePlaceholders(world, layers.slice(items.length));
  // Deleted layers were filled too but are left out of the step, so redoing it can't bring them
  // back. If none remain, no step is recorded.
  const made = items.map(({ layer }) => layer).filter((layer) => !hasComponent(world, layer, Deleted));
  if (made.length === 0) return;
  const members = made.flatMap((layer) => entitySubtree(world, layer));
  // The subtrees take in the paints that fill appended, so undo and redo carry each layer together
  // with its media.
  world.history.arrive(() => recordExchange(world, label, { made: members }));
}
