/*
 * Paints the plane one frame at a time and decides from what it painted which pictures to load.
 * Visible tiles are collected first, then drawn as shadows, pictures and, while a search is
 * pending, a scrim with the chosen tile above it. While drawing, tiles tell the image cache what
 * they use and want; only afterwards is the cache pruned, asked for tiles further out and pumped,
 * so that its choices rest on this frame. Another frame is due when drawSpaceFrame returns true or
 * the cache calls invalidate.
 */
import type { Size } from "@ground/basics";
import { createBlurhashCache } from "./blurhash-cache";
import { easeSpace, type SpaceView } from "./camera";
import { type SpaceController, WAVE_MS, WAVE_TILE_MS } from "./controller";
import {
  drawCoverImage,
  drawEmptySpace,
  drawTileShadowFrame,
  roundedRectPath,
  SHADOW_EDGE,
  SPACE_THEMES,
  type SpaceTheme,
  type TileBox,
  tileRadiusFor,
} from "./drawing";
import { createSpaceImageCache, FAST_MOTION_BAND, loadBandFor } from "./image-cache";
import type { LiveTile } from "./live-tiles";
import { createLoadPacer, observeMediaResourceTiming } from "./load-pacer";
import { createCameraMotionTracker } from "./motion-tracker";
import { visitWrappedTiles, type WorldRect, WRAPPED_GRID_METRICS, type WrappedTile } from "./wrapped-grid";

const MOST_LOADS = 96;
/**
 * The cache counts four bytes a pixel, so a picture of 640 by 640 takes about 1.6 MB and the
 * larger budget holds some 160 of them.
 */
const [DESKTOP_BUDGET, TOUCH_BUDGET] = [256 * 1024 * 1024, 96 * 1024 * 1024];
const MOST_PIXEL_RATIO = 2;
const [LEAST_PICTURE_PX, LEAST_SHADOW_PX, LEAST_SHADOW_SCALE] = [18, 38, 0.6];
/** In screen pixels a millisecond. */
const [FAST, RESTING] = [1.4, 0.05];
const [DIM_MS, PULSE_MS] = [220, 260];
const WAVE_RADIUS = 1100;
const MOST_AHEAD = 300;

interface ShownTile {
  tile: WrappedTile;
  box: TileBox;
  opacity: number;
}
interface Frame {
  time: number;
  view: SpaceView;
  size: Size;
  rect: WorldRect;
  /** The width in which pictures are wanted. */
  band: number;
  radius: number;
  isFast: boolean;
}

/**
 * Screen pixels become plane units by dividing by the scale: 1000 pixels at scale 0.5 show 2000
 * units, 1000 to either side of x.
 */
const rectAround = ({ scale, x, y }: SpaceView, width: number, height: number): WorldRect => ({
  left: x - width / 2 / scale,
  right: x + width / 2 / scale,
  top: y - height / 2 / scale,
  bottom: y + height / 2 / scale,
});

/** What is loaded around the window while the plane rests: half of it more to both sides, and all of it up and down. */
const prefetchWorldRect = (view: SpaceView, { width, height }: Size): WorldRect =>
  rectAround(view, 2 * width, 3 * height);

/** Draws the plane on a canvas, and loads what it needs for that, until it is closed. */
export function createSpacePainter({
  context,
  space,
  theme,
}: {
  context: CanvasRenderingContext2D;
  space: SpaceController;
  theme: () => SpaceTheme;
}) {
  const { camera, isStill, isGone } = space;
  const pacer = createLoadPacer({ ceiling: MOST_LOADS });
  const stopObserving = observeMediaResourceTiming(pacer);
  const images = createSpaceImageCache({
    budget: navigator.maxTouchPoints > 1 ? TOUCH_BUDGET : DESKTOP_BUDGET,
    loaded: space.invalidate,
    pacing: pacer,
  });
  // What failed without a connection would be missing for as long as somebody stays.
  const onOnline = () => {
    // An entry that has used up its retries would otherwise stay failed; the new frame can then
    // want it again.
    images.forgetFailures();
    space.invalidate();
  };
  addEventListener("online", onOnline);
  const previews = createBlurhashCache();
  const tracker = createCameraMotionTracker();
  let live: LiveTile[] = [];

  /** How near the middle of the screen a point is: 0 there, 1 in its corners. */
  const distanceOf = ({ view, size }: Frame, x: number, y: number) =>
    (Math.hypot(x - view.x, y - view.y) * view.scale) / (Math.hypot(size.width, size.height) / 2);

  function drawTile({ tile, box }: ShownTile, frame: Frame): void {
    const { view, time, band, radius } = frame;
    const [width, height] = [box.w * view.scale, box.h * view.scale];
    if (radius > 0) {
      context.save();
      roundedRectPath(context, box, radius);
      context.clip();
    }
    const isLarge = Math.min(width, height) >= LEAST_PICTURE_PX;
    const isPictured = isLarge && !!tile.imageSource;
    const best = isPictured ? images.best(tile, band, time) : null;
    if (isPictured && !best?.isSharp) {
      // Below 1 the cache takes a tile for visible. One that reaches in from the edge can have its
      // middle 1.5 away, which gives 1.05 and is held at 0.99.
      const priority = 0.7 * distanceOf(frame, box.x + box.w / 2, box.y + box.h / 2);
      // In a rush the smallest width is enough for a tile that has nothing yet; one with too small
      // a picture asks for the full width.
      images.want(tile, frame.isFast && !best ? FAST_MOTION_BAND : band, Math.min(priority, 0.99), time);
    }
    const picture = best?.image ?? (isLarge ? previews.get(tile, time) : null);
    // Seen through pictures that aren't solid.
    context.fillStyle = tile.item.dominantColor;
    context.fillRect(box.x, box.y, box.w, box.h);
    if (picture) drawCoverImage(context, picture, box);
    if (radius > 0) context.restore();
  }

  /** A tile on its way in, which has grown and become solid by the wave's distance; null before. */
  function comeIn(tile: WrappedTile, box: TileBox, time: number): ShownTile | null {
    const wave = space.transition();
    if (wave?.phase !== "morph") return { tile, box, opacity: 1 };
    const distance = Math.hypot(box.x + box.w / 2 - wave.x, box.y + box.h / 2 - wave.y);
    // The picture that all others are similar to was there before.
    if (distance < 1) return { tile, box, opacity: 1 };
    // A tile 550 away starts after half of WAVE_MS; from 1100 on all start together.
    const delay = Math.min(1, distance / WAVE_RADIUS) * WAVE_MS;
    const opacity = easeSpace((time - wave.startedAt - delay) / WAVE_TILE_MS);
    if (opacity === 0) return null;
    // At opacity 0.5 the inset is 0.015: a box 200 wide is drawn 194 wide and 3 further right, so
    // it grows around its middle.
    const inset = 0.03 * (1 - opacity);
    const [w, h] = [box.w * (1 - 2 * inset), box.h * (1 - 2 * inset)];
    return { tile, box: { x: box.x + box.w * inset, y: box.y + box.h * inset, w, h }, opacity };
  }

  /** While similar pictures are on their way, all others step back. */
  function drawPending(seed: ShownTile | undefined, frame: Frame): void {
    const { time, rect, view, radius } = frame;
    const { startedAt } = space.transition()!;
    const dim = isStill() ? 1 : easeSpace((time - startedAt) / DIM_MS);
    const palette = SPACE_THEMES[theme()];
    context.globalAlpha = dim;
    context.fillStyle = palette.scrim;
    context.fillRect(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
    context.globalAlpha = 1;
    if (!seed) return;
    // Drawn a second time, since the scrim now covers the first.
    drawTile(seed, frame);
    const far = 5 / view.scale;
    const { x, y, w, h } = seed.box;
    // The ring swings between 0.1 and 1 of the dimming, or stands still at full strength.
    context.globalAlpha = dim * (isStill() ? 1 : 0.55 + 0.45 * Math.sin(time / PULSE_MS));
    context.lineWidth = 2 / view.scale;
    context.strokeStyle = palette.hoverOutline;
    roundedRectPath(context, { x: x - far, y: y - far, w: w + 2 * far, h: h + 2 * far }, radius + far);
    context.stroke();
    context.globalAlpha = 1;
  }

  /** Below all pictures, so that none lies in its neighbour's shadow. */
  function drawShadows(shown: readonly ShownTile[], { view }: Frame): void {
    if (view.scale < LEAST_SHADOW_SCALE) return;
    // They are stretched only along their edges, where nothing changes.
    context.imageSmoothingEnabled = false;
    for (const { box, opacity } of shown) {
      if (Math.min(box.w, box.h) * view.scale <= LEAST_SHADOW_PX) continue;
      context.globalAlpha = opacity;
      drawTileShadowFrame(context, box, view.scale, theme());
    }
    // Pictures are scaled next and need smoothing.
    context.imageSmoothingEnabled = true;
  }

  function drawTiles(frame: Frame): Set<string> {
    const drawn = new Set<string>();
    const shown: ShownTile[] = [];
    // A new array, so that one handed out by liveTiles isn't changed by later frames.
    live = [];
    visitWrappedTiles(space.layout(), frame.rect, (tile, x, y) => {
      if (isGone(tile.item.id)) return;
      // Noted before comeIn, so tiles the wave hasn't reached keep their pictures when the cache
      // is pruned.
      drawn.add(tile.item.id);
      if (tile.isLive) live.push({ tile, x: x + tile.w / 2, y: y + tile.h / 2 });
      const one = comeIn(tile, { x, y, w: tile.w, h: tile.h }, frame.time);
      if (one) shown.push(one);
    });
    drawShadows(shown, frame);
    for (const one of shown) {
      context.globalAlpha = one.opacity;
      drawTile(one, frame);
    }
    context.globalAlpha = 1;
    const search = space.transition();
    if (search?.phase === "pending") {
      // The search knows its tile by the place of its middle, which tells copies of the same
      // picture apart.
      const isSeed = ({ box }: ShownTile) =>
        Math.hypot(box.x + box.w / 2 - search.x, box.y + box.h / 2 - search.y) < 1;
      drawPending(shown.find(isSeed), frame);
    }
    return drawn;
  }

  /** Loads what somebody will see next: where the plane moves to, or around them once it rests. */
  function loadAhead(frame: Frame, drawn: ReadonlySet<string>): void {
    const { time, view, size, rect, band } = frame;
    const lead = tracker.lead(view, size);
    // A speed of 0.1 is too slow for a lead and too fast for rest, so nothing is loaded ahead; the
    // same holds while zooming.
    if ((!lead && tracker.speed() > RESTING) || !images.hasRoom()) return;
    // Only the side the plane moves to is widened: a lead of -400 in x moves left by 400 and
    // leaves right as it is.
    const ahead = lead
      ? {
          left: rect.left + Math.min(0, lead.x),
          right: rect.right + Math.max(0, lead.x),
          top: rect.top + Math.min(0, lead.y),
          bottom: rect.bottom + Math.max(0, lead.y),
        }
      : prefetchWorldRect(view, size);
    const tiles: { tile: WrappedTile; distance: number }[] = [];
    visitWrappedTiles(space.layout(), ahead, (tile, x, y) => {
      if (drawn.has(tile.item.id) || !tile.imageSource) return;
      tiles.push({ tile, distance: distanceOf(frame, x + tile.w / 2, y + tile.h / 2) });
    });
    tiles.sort((a, b) => a.distance - b.distance);
    for (const { tile, distance } of tiles.slice(0, MOST_AHEAD)) {
      const best = images.best(tile, band, time);
      // On the move any picture will do; at rest a sharper one is worth a load.
      if (best && (lead || best.isSharp)) continue;
      // From 1 on the cache takes a tile for one off the screen, so these give way to the visible
      // ones.
      images.want(tile, frame.isFast ? FAST_MOTION_BAND : band, 1 + distance, time);
    }
  }

  return {
    /** Draws a frame; true when the next one will look different. */
    drawSpaceFrame(time: number, size: Size): boolean {
      const pixelRatio = Math.min(devicePixelRatio || 1, MOST_PIXEL_RATIO);
      const { canvas } = context;
      const [width, height] = [Math.floor(size.width * pixelRatio), Math.floor(size.height * pixelRatio)];
      // Setting a canvas's size clears it and resets its context, even to the same value, so it
      // happens only on a change.
      if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
      space.advance(time);
      // Replaces what the last frame left; the steps below would otherwise add up.
      context.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0);
      context.fillStyle = SPACE_THEMES[theme()].background;
      context.fillRect(0, 0, size.width, size.height);
      if (space.layout().segments.length === 0) {
        drawEmptySpace(context, size, theme());
        return false;
      }
      const view = camera.view();
      const speed = tracker.sample(view, time);
      const { scale, x, y } = view;
      const frame: Frame = {
        time,
        view,
        size,
        // The shadows of tiles outside reach in.
        rect: rectAround(view, size.width + 2 * SHADOW_EDGE, size.height + 2 * SHADOW_EDGE),
        band: loadBandFor(WRAPPED_GRID_METRICS.cellWidth * scale * pixelRatio),
        radius: tileRadiusFor(scale),
        isFast: speed > FAST,
      };
      // Puts the view's x and y at the middle of the screen. With a width of 1000, scale 2 and x
      // 300, the plane's 350 lands at (350 - 300) * 2 + 500 = 600.
      context.translate(size.width / 2, size.height / 2);
      context.scale(scale, scale);
      context.translate(-x, -y);
      const drawn = drawTiles(frame);
      // Pruning comes before loadAhead, which asks whether there is room.
      images.prune(drawn, time);
      loadAhead(frame, drawn);
      // Comes last, to start what drawing and loadAhead have wanted, and stands outside the chain
      // below, where it could be skipped.
      const isCut = images.pump(time);
      return isCut || speed > RESTING || camera.isMoving() || !!space.transition() || previews.deferred(time);
    },
    /** What could move in the last frame. */
    liveTiles: () => live,
    images,
    close(): void {
      removeEventListener("online", onOnline);
      stopObserving();
      images.clear();
      previews.clear();
    },
  };
}
export type SpacePainter = ReturnType<typeof createSpacePainter>;
