import { renderPart } from "@engine/render/draw";
import { boundDrawings } from "@engine/render/paint";
import { type EditorWorld, type HitRegion, pictureChanges } from "@engine/world/core";
import type { Bounds } from "@engine/world/geometry";
import { partAround, stripsBeside } from "./canvas-parts";
import { extentsOf } from "./layer-extents";

/** Once nothing has changed for so long, a picture that was drawn in parts is drawn as a whole. */
const MENDED_LASTS_MS = 100;
/** The camera's numbers carry the rounding of many small moves. */
const PLACE_TOLERANCE = 1e-3;

interface Drawn {
  regions: readonly HitRegion[];
  /** Where the view stands, in device pixels. */
  x: number;
  y: number;
  changes: number;
  /** Whether all in it can be drawn in parts, and moved with the view. */
  isPlain: boolean;
  /** Where the layers are in it that changed last; null when nobody can say. */
  extents: ReadonlyMap<number, Bounds> | null;
  /** When a part of it was drawn anew, or all of it under a moving view; null once it lasts. */
  mendedAt: number | null;
}

/**
 * The picture as it was before the heads-up display was drawn over it. While only that changes, as it does under
 * a moving pointer, the layers need not be drawn again. While only the view moves or a few layers change, only those parts
 * are drawn where that is seen. The browser smooths edges a little differently in each drawing, so the whole follows as
 * soon as all rests.
 */
export function createKeptPicture(world: EditorWorld) {
  let copy: OffscreenCanvas | null = null;
  let drawn: Drawn | null = null;
  let boundBefore = 0;
  /** Where the view stood when the layers were drawn last, and whether it had stood there the time before. */
  let place = { x: 0, y: 0 };
  let isResting = false;
  const viewPlace = () => ({ x: world.camera.e * world.resolution, y: world.camera.f * world.resolution });

  function copyCanvas(): boolean {
    const { width, height } = world.canvas!;
    if (copy?.width !== width || copy.height !== height) copy = new OffscreenCanvas(width, height);
    const context = copy.getContext("2d", { alpha: false });
    context?.drawImage(world.canvas!, 0, 0);
    return context !== null;
  }

  function put(x: number, y: number): void {
    const ctx = world.ctx!;
    ctx.save();
    ctx.resetTransform();
    ctx.drawImage(copy!, x, y);
    ctx.restore();
  }

  /** Moves the picture and draws parts of it anew. False when something in them has to be drawn with all around it. */
  function mend(picture: Drawn, x: number, y: number, parts: readonly Bounds[]): boolean {
    const before = world.hitRegions;
    const bound = boundDrawings();
    let { regions } = picture;
    put(x, y);
    for (const part of parts) {
      // Each leaves those of the whole frame.
      world.hitRegions = [];
      renderPart(world, part);
      regions = world.hitRegions;
    }
    const holds = boundDrawings() === bound && pictureChanges() === picture.changes && copyCanvas();
    world.hitRegions = holds ? [...before, ...regions] : before;
    const mendedAt = world.timestamp.now;
    if (holds) Object.assign(picture, { regions, mendedAt, x: picture.x + x, y: picture.y + y });
    return holds;
  }

  /** Draws layers that changed, where they were and where they are now. */
  function redraw(picture: Drawn, layers: readonly number[]): boolean {
    const { width, height } = world.canvas!;
    const left = layers.flatMap((layer) => picture.extents?.get(layer) ?? []);
    const now = left.length === layers.length ? extentsOf(world, layers) : null;
    if (!now) return false;
    const part = partAround(width, height, [...left, ...now.values()]);
    if (!mend(picture, 0, 0, part ? [part] : [])) return false;
    // Layers that rest may go along with these.
    picture.extents = now;
    return true;
  }

  return {
    /** For when the layers are about to be drawn. */
    forget(): void {
      drawn = null;
      boundBefore = boundDrawings();
      const { x, y } = viewPlace();
      isResting = x === place.x && y === place.y;
      place = { x, y };
    },
    /**
     * Copies what was drawn, with the regions that it left. While the view or these layers go on changing, it does so only
     * when that saves drawing.
     */
    keep(changing: readonly number[]): void {
      const { canvas } = world;
      const isPlain = boundDrawings() === boundBefore;
      if (!isPlain && (changing.length > 0 || !isResting)) return;
      if (!canvas?.width || !canvas.height || !copyCanvas()) return;
      const extents = isPlain ? extentsOf(world, changing) : null;
      const regions = [...world.hitRegions];
      // Texts get their sharp pictures only once the view stands still.
      const mendedAt = isResting ? null : world.timestamp.now;
      drawn = { ...place, regions, changes: pictureChanges(), isPlain, extents, mendedAt };
    },
    /**
     * Puts the picture on the canvas where the view is now, with these layers as they are now. False when all have to be
     * drawn.
     */
    show(changed: readonly number[]): boolean {
      const { ctx, timestamp } = world;
      if (!drawn || !ctx) return false;
      const to = viewPlace();
      const [wayX, wayY] = [to.x - drawn.x, to.y - drawn.y];
      const [x, y] = [Math.round(wayX), Math.round(wayY)];
      if (Math.max(Math.abs(wayX - x), Math.abs(wayY - y)) > PLACE_TOLERANCE) return false;
      if (x || y || changed.length) {
        const { width, height } = ctx.canvas;
        const isNear = Math.abs(x) < width && Math.abs(y) < height;
        if (!isNear || !drawn.isPlain || pictureChanges() !== drawn.changes) return false;
        if (changed.length) return !x && !y && redraw(drawn, changed);
        drawn.extents = null;
        return mend(drawn, x, y, stripsBeside(width, height, x, y));
      }
      if (drawn.mendedAt !== null && timestamp.now - drawn.mendedAt >= MENDED_LASTS_MS) return false;
      put(0, 0);
      world.hitRegions.push(...drawn.regions);
      return true;
    },
  };
}
