/*
 * Times forty frames of a pan over a plane of pictures, once through the space controller and its
 * painter and once as plain `drawImage` calls. `open` makes the pictures, feeds them in through a
 * stub client and paints until no listed tile lacks its image. Both measurements share the result
 * in `side`. `ours` puts the camera back when it is done, because `peer` derives its tiles from
 * where the camera stands.
 */
import type { MediaItem, OrvelClient } from "@orvel/client";
import { createSpaceController } from "@orvel/space/controller";
import { createSpacePainter, type SpacePainter } from "@orvel/space/painter";
import { visitWrappedTiles } from "@orvel/space/wrapped-grid";
import type { Comparison } from "./comparison";
import { seededRandom, settle } from "./shapes";

const SIZE = { width: 1440, height: 900 };
/** As far away as it takes for about 400 tiles. */
const SCALE = 0.37;
const PICTURES = 480;
/**
 * A step is in screen pixels, so it is divided by `SCALE` wherever it moves something on the
 * plane.
 */
const [FRAMES, STEP] = [40, 3];

async function makePictures(): Promise<MediaItem[]> {
  const random = seededRandom(9);
  const canvas = new OffscreenCanvas(160, 160);
  const context = canvas.getContext("2d")!;
  const pictures: MediaItem[] = [];
  for (let id = 0; id < PICTURES; id++) {
    // Setting the height also clears the canvas and resets its context, so each picture starts
    // empty. Heights run from 100 to 240.
    canvas.height = Math.round(100 + random() * 140);
    for (let line = 0; line < 12; line++) {
      context.fillStyle = `hsl(${random() * 360} 60% 50%)`;
      context.fillRect(random() * 100, random() * canvas.height, 80, 60);
    }
    const src = URL.createObjectURL(await canvas.convertToBlob());
    const { width, height } = canvas;
    pictures.push({ id: String(id), src, width, height, dominantColor: "#888888" } as MediaItem);
  }
  return pictures;
}

const makeContext = () => {
  const canvas = Object.assign(document.createElement("canvas"), SIZE);
  return canvas.getContext("2d", { alpha: false })!;
};

/** All that comes into view on the way, from its left upper corner. */
function listTiles({ space, painter }: Pick<Side, "space" | "painter">) {
  const { x, y } = space.camera.view();
  // The camera's position is the center of the view. Half a screen is 720 / 0.37, about 1946 units
  // of the plane, to each side.
  const [left, top] = [x - SIZE.width / 2 / SCALE, y - SIZE.height / 2 / SCALE];
  // The bottom reaches 120 screen pixels further than one view, about 324 units, to cover the
  // whole pan.
  const rect = {
    left,
    top,
    right: left + SIZE.width / SCALE,
    bottom: top + (SIZE.height + FRAMES * STEP) / SCALE,
  };
  const tiles: { image: ImageBitmap; x: number; y: number; w: number; h: number }[] = [];
  visitWrappedTiles(space.layout(), rect, (tile, x, y) => {
    // Until a picture has loaded there may be no image, despite the cast. `open` relies on that to
    // know when to stop.
    const image = painter.images.best(tile, 160, performance.now())?.image as ImageBitmap;
    tiles.push({ image, x: x - left, y: y - top, w: tile.w, h: tile.h });
  });
  return tiles;
}

interface Side {
  space: ReturnType<typeof createSpaceController>;
  painter: SpacePainter;
  context: CanvasRenderingContext2D;
}
let side: Promise<Side> | undefined;
async function open(): Promise<Side> {
  const items = await makePictures();
  // One page of the feed holds all pictures and says that no more follow.
  const client = {
    feed: async () => ({ items, seed: 0.5, hasMore: false, nextCursor: null }),
    related: async () => [],
  } as unknown as OrvelClient;
  const space = createSpaceController(client, () => "somebody", { isStill: () => false });
  const context = makeContext();
  const painter = createSpacePainter({ context, space, theme: () => "dark" });
  const paint = async () => {
    painter.drawSpaceFrame(performance.now(), SIZE);
    await new Promise((done) => setTimeout(done, 20));
  };
  // The layout stays empty until the feed has arrived; the pause in `paint` gives it time to.
  while (space.layout().segments.length === 0) await paint();
  space.camera.applyView({ ...space.camera.view(), scale: SCALE });
  const view = space.camera.view();
  // There and back, until all pictures have come.
  for (let frame = 0; listTiles({ space, painter }).some(({ image }) => !image); frame++) {
    // Even frames paint the start of the pan and odd ones a view 120 screen pixels further down,
    // so both ends get painted.
    space.camera.applyView({ ...view, y: view.y + ((frame % 2) * FRAMES * STEP) / SCALE });
    await paint();
  }
  space.camera.applyView(view);
  return { space, painter, context };
}

/** Somebody moves the plane, with about 400 pictures on the screen. */
export default {
  peerName: "the same pictures drawn on a bare canvas",
  atMost: 1.3,
  where: "page",
  async ours() {
    side ??= open();
    const { space, painter, context } = await side;
    const view = space.camera.view();
    const from = performance.now();
    for (let frame = 0; frame < FRAMES; frame++) {
      space.camera.applyView({ ...view, y: view.y + (frame * STEP) / SCALE });
      painter.drawSpaceFrame(performance.now(), SIZE);
      settle(context.canvas);
    }
    const took = performance.now() - from;
    // The next round and the peer must begin from the same view.
    space.camera.applyView(view);
    return took;
  },
  async peer() {
    side ??= open();
    // The tiles are listed before the clock starts, so only the drawing is measured.
    const tiles = listTiles(await side);
    const context = makeContext();
    const from = performance.now();
    for (let frame = 0; frame < FRAMES; frame++) {
      const top = (frame * STEP) / SCALE;
      // Tiles can now be drawn in plane units counted from the first view's corner. In frame 10
      // `top` is about 81 units, which shifts the picture up by 30 pixels.
      context.setTransform(SCALE, 0, 0, SCALE, 0, -top * SCALE);
      context.fillStyle = "#171717";
      context.fillRect(0, top, SIZE.width / SCALE, SIZE.height / SCALE);
      for (const { image, x, y, w, h } of tiles) {
        // The list covers the whole pan, so tiles outside the current view are skipped. One at y 0
        // with height 200 drops out from frame 25, where `top` is about 203.
        if (y + h >= top && y <= top + SIZE.height / SCALE) context.drawImage(image, x, y, w, h);
      }
      settle(context.canvas);
    }
    return performance.now() - from;
  },
} satisfies Comparison;
