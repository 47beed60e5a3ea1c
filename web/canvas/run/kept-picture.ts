import { type EditorWorld, type HitRegion, pictureChanges, rootOf } from "@document/world/core";
import type { Bounds } from "@document/world/geometry";
import { backdropReadings, boundDrawings } from "@picture/paint";
import { type KnownPart, layersSeenIn, renderPart } from "@picture/render/draw";
import { joinParts, partAround, ROOM, stripsBeside } from "./canvas-parts";
import { extentsOf } from "./layer-extents";

/** Once nothing has changed for so long, a picture that was drawn in parts is drawn as a whole. */
const MENDED_LASTS_MS = 100;
/** After this time it is tried again whether layers can be drawn by themselves. */
const RETRY_MS = 1000;
/** Room for layers that need more of it while they play, or the ground would have to be drawn anew in each frame. */
const GROWING_ROOM = 64;
/** The camera's numbers carry the rounding of many small moves. */
const PLACE_TOLERANCE = 1e-3;

interface Playing {
  layers: readonly number[];
  part: Bounds;
  /** How many of the others in it the ground holds. Those that play may have none below them where they are out of sight. */
  below: number;
  /** Whether they show what lies around them, as frosted glass does. */
  readsAround: boolean;
}

interface Drawn {
  regions: readonly HitRegion[];
  /** Where the view stands, in device pixels. */
  x: number;
  y: number;
  changes: number;
  /** Whether all in it can be moved with the view. */
  isPlain: boolean;
  /** Where the layers are in it that changed last; null when nobody can say. */
  extents: ReadonlyMap<number, Bounds> | null;
  /** Layers that play: as copying them would be in vain, the copy is out of date there. */
  playing: Playing | null;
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
  /** What lies below the layers that play, in their part of the canvas. */
  let ground: OffscreenCanvas | null = null;
  let drawn: Drawn | null = null;
  let boundBefore = 0;
  /** Where the view stood when the layers were drawn last, and whether it had stood there the time before. */
  let place = { x: 0, y: 0 };
  let isResting = false;
  let retryAt = 0;
  const isPlaying = (layer: number) => world.components.Playback.playing[layer] === 1;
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

  /** Whether these play and nothing else is in view: then all is drawn as quickly as a part. */
  function showsOnly(layers: readonly number[]): boolean {
    const { width, height } = world.canvas!;
    if (layers.length === 0 || !layers.every(isPlaying)) return false;
    const all = { minX: 0, minY: 0, maxX: width, maxY: height };
    return layersSeenIn(world, all, layers).length === 0;
  }

  /** Draws parts of the picture anew and answers with the regions of the whole. */
  function drawParts(parts: readonly Bounds[], known?: KnownPart): HitRegion[] | null {
    const before = world.hitRegions;
    let regions: HitRegion[] | null = null;
    for (const part of parts) {
      // Each leaves those of the whole frame.
      world.hitRegions = [];
      renderPart(world, part, known);
      regions = world.hitRegions;
    }
    world.hitRegions = before;
    return regions;
  }

  /** Draws what comes into view when the picture is moved. False when something there has to be drawn with all around it. */
  function mendEdges(picture: Drawn, x: number, y: number): boolean {
    const { width, height } = world.canvas!;
    const bound = boundDrawings();
    const regions = drawParts(stripsBeside(width, height, x, y)) ?? picture.regions;
    if (boundDrawings() !== bound || pictureChanges() !== picture.changes || !copyCanvas()) return false;
    Object.assign(picture, { regions, x: picture.x + x, y: picture.y + y, extents: null });
    return true;
  }

  /** Draws the part of the canvas with these layers alone, to draw others upon it again and again. */
  function drawGround(part: Bounds, layers: ReadonlySet<number>): void {
    drawParts([part], { isLeftOut: (layer) => !layers.has(layer) });
    // Another one each time would wait for the browser to clean up, and may be as large as the canvas.
    ground ??= new OffscreenCanvas(1, 1);
    Object.assign(ground, { width: part.maxX - part.minX, height: part.maxY - part.minY });
    ground.getContext("2d", { alpha: false })?.drawImage(world.canvas!, -part.minX, -part.minY);
  }

  /**
   * Draws layers that changed, where they were and where they are now, upon the picture that stands on the canvas. False
   * when others have to be drawn with them.
   */
  function redraw(picture: Drawn, layers: readonly number[]): boolean {
    const { width, height } = world.canvas!;
    const left = layers.flatMap((layer) => picture.extents?.get(layer) ?? []);
    const now = left.length === layers.length ? extentsOf(world, layers) : null;
    if (!now) return false;
    // Layers that rest may go along with these.
    picture.extents = now;
    const { playing } = picture;
    const arePlaying = layers.every(isPlaying);
    const partWith = (room: number) => {
      const around = partAround(width, height, [...left, ...now.values()], room);
      // Where they were the copy is out of date, even when they have left the canvas.
      return playing && around ? joinParts(playing.part, around) : (playing?.part ?? around);
    };
    // Beside a scene there is often another one, which would have to be drawn with it.
    let part = partWith(arePlaying ? 0 : ROOM);
    if (playing && arePlaying && part !== playing.part) part = partWith(GROWING_ROOM);
    if (!part) return true;
    const seen = layersSeenIn(world, part);
    if (seen.some(({ layer, isBound }) => isBound && !layers.includes(layer))) {
      retryAt = world.timestamp.now + RETRY_MS;
      return false;
    }
    const order = seen.map(({ layer }) => layer);
    const shown = new Set([...order, ...layers.map((layer) => rootOf(world, layer))]);
    const lowest = order.findIndex((layer) => layers.includes(layer));
    const below = new Set(arePlaying ? order.slice(0, Math.max(0, lowest)) : []);
    const hasGround = playing?.part === part && playing.below === below.size;
    if (below.size > 0 && !hasGround) drawGround(part, below);
    const readings = backdropReadings();
    picture.regions = drawParts([part], {
      isLeftOut: (layer) => below.has(layer) || !shown.has(layer),
      drawBelow() {
        if (below.size > 0) world.ctx!.drawImage(ground!, part.minX, part.minY);
      },
    })!;
    const readsAround = backdropReadings() > readings;
    picture.playing = arePlaying ? { layers, part, below: below.size, readsAround } : null;
    return pictureChanges() === picture.changes && (arePlaying || copyCanvas());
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
    /** Copies what was drawn, with the regions that it left, when that saves drawing while these layers go on changing. */
    keep(changing: readonly number[]): void {
      const { canvas, timestamp } = world;
      const isPlain = boundDrawings() === boundBefore;
      if (!isPlain && !isResting) return;
      if (changing.length > 0 && timestamp.now < retryAt) return;
      if (!canvas?.width || !canvas.height || showsOnly(changing) || !copyCanvas()) return;
      const extents = extentsOf(world, changing);
      const regions = [...world.hitRegions];
      // Texts get their sharp pictures only once the view stands still.
      const mendedAt = isResting ? null : timestamp.now;
      const changes = pictureChanges();
      drawn = { ...place, regions, changes, isPlain, extents, playing: null, mendedAt };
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
      const layers = [...new Set([...changed, ...(drawn.playing?.layers ?? [])])];
      const hasMoved = x !== 0 || y !== 0;
      if (hasMoved || layers.length > 0) {
        const { width, height } = ctx.canvas;
        const isNear = Math.abs(x) < width && Math.abs(y) < height;
        if (hasMoved && (layers.length > 0 || !isNear || !drawn.isPlain)) return false;
        if (pictureChanges() !== drawn.changes) return false;
        put(x, y);
        if (!(hasMoved ? mendEdges(drawn, x, y) : redraw(drawn, layers))) return false;
        drawn.mendedAt = timestamp.now;
      } else {
        if (drawn.mendedAt !== null && timestamp.now - drawn.mendedAt >= MENDED_LASTS_MS) return false;
        put(0, 0);
      }
      world.hitRegions.push(...drawn.regions);
      return true;
    },
    /**
     * Draws the layers that play, and nothing else, on a canvas that still shows all as it is. Answers with the part of it
     * where that was; null when more has to be drawn.
     */
    play(layers: readonly number[]): Bounds | null {
      const playing = drawn?.playing;
      if (!drawn || !playing || pictureChanges() !== drawn.changes) return null;
      const { x, y } = viewPlace();
      if (x !== drawn.x || y !== drawn.y || layers.some((layer) => !playing.layers.includes(layer)))
        return null;
      // By now the display lies around them.
      if (playing.readsAround) put(0, 0);
      if (!redraw(drawn, playing.layers)) return null;
      drawn.mendedAt = world.timestamp.now;
      world.hitRegions.push(...drawn.regions);
      const { width, height } = world.canvas!;
      return playing.readsAround ? { minX: 0, minY: 0, maxX: width, maxY: height } : drawn.playing!.part;
    },
  };
}
