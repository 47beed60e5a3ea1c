import { renderPart } from "@engine/render/draw";
import { boundDrawings } from "@engine/render/paint";
import { type EditorWorld, type HitRegion, pictureChanges } from "@engine/world/core";
import type { Bounds } from "@engine/world/geometry";

/** Once the view has rested for so long, a picture that was moved with it is drawn anew. */
const MOVED_LASTS_MS = 100;
/** The camera's numbers carry the rounding of many small moves. */
const PLACE_TOLERANCE = 1e-3;
/** Slanted edges that are drawn in narrower strips get steps. */
const NARROWEST_STRIP = 32;

interface Drawn {
  regions: readonly HitRegion[];
  /** Where the view stands, in device pixels. */
  x: number;
  y: number;
  changes: number;
  isMovable: boolean;
  /** When it was moved with the view; null for one that was drawn where it is. */
  movedAt: number | null;
}

/** The part of a length that has to be drawn when all on it moves by so much. */
function uncovered(length: number, by: number): [from: number, to: number] {
  const across = Math.min(length, Math.max(NARROWEST_STRIP, Math.abs(by)));
  if (by === 0) return [0, 0];
  return by > 0 ? [0, across] : [length - across, length];
}

/** What has to be drawn of a canvas on which the picture was moved. */
function stripsBeside(width: number, height: number, x: number, y: number): Bounds[] {
  const [left, right] = uncovered(width, x);
  const [top, bottom] = uncovered(height, y);
  const upright = { minX: left, minY: 0, maxX: right, maxY: height };
  const level = { minX: x > 0 ? right : 0, minY: top, maxX: x < 0 ? left : width, maxY: bottom };
  return [upright, level].filter(({ minX, minY, maxX, maxY }) => maxX > minX && maxY > minY);
}

/**
 * The picture as it was before the heads-up display was drawn over it. While only that changes, as it does under
 * a moving pointer, the layers need not be drawn again; while only the view moves, those that come into it are.
 */
export function createKeptPicture(world: EditorWorld) {
  let copy: OffscreenCanvas | null = null;
  let drawn: Drawn | null = null;
  let boundBefore = 0;
  /** Where the view stood when the layers were drawn last, and whether it had stood there the time before. */
  let place = { x: 0, y: 0 };
  let isResting = false;
  const changesSoFar = () => pictureChanges() + world.ownChanges.count;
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

  /** False when something came into view that has to be drawn with all around it. */
  function move(picture: Drawn, x: number, y: number): boolean {
    const { width, height } = world.canvas!;
    const before = world.hitRegions;
    const bound = boundDrawings();
    put(x, y);
    for (const strip of stripsBeside(width, height, x, y)) {
      // Each leaves those of the whole frame.
      world.hitRegions = [];
      renderPart(world, strip);
    }
    const regions = world.hitRegions;
    const holds = boundDrawings() === bound && changesSoFar() === picture.changes && copyCanvas();
    world.hitRegions = holds ? [...before, ...regions] : before;
    // The browser smooths edges a little differently at each place, so all is drawn once the view rests.
    const movedAt = world.timestamp.now;
    if (holds) Object.assign(picture, { regions, movedAt, x: picture.x + x, y: picture.y + y });
    return holds;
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
    /** Copies what was drawn, with the regions that it left; while the view moves, only what can move along. */
    keep(): void {
      const { canvas } = world;
      const isMovable = boundDrawings() === boundBefore;
      if (!canvas?.width || !canvas.height || !(isMovable || isResting) || !copyCanvas()) return;
      drawn = {
        ...place,
        regions: [...world.hitRegions],
        changes: changesSoFar(),
        isMovable,
        movedAt: null,
      };
    },
    /** Puts the picture on the canvas where the view is now; false when the layers have to be drawn. */
    show(): boolean {
      const { ctx, timestamp } = world;
      if (!drawn || !ctx) return false;
      const to = viewPlace();
      const [wayX, wayY] = [to.x - drawn.x, to.y - drawn.y];
      const [x, y] = [Math.round(wayX), Math.round(wayY)];
      if (Math.max(Math.abs(wayX - x), Math.abs(wayY - y)) > PLACE_TOLERANCE) return false;
      if (x || y) {
        const isNear = Math.abs(x) < ctx.canvas.width && Math.abs(y) < ctx.canvas.height;
        return isNear && drawn.isMovable && changesSoFar() === drawn.changes && move(drawn, x, y);
      }
      if (drawn.movedAt !== null && timestamp.now - drawn.movedAt >= MOVED_LASTS_MS) return false;
      put(0, 0);
      world.hitRegions.push(...drawn.regions);
      return true;
    },
  };
}
