import { renderSceneThumbnailJpeg } from "@editor/canvas/scene-thumbnail";
import { boundsOfEntities, type Rect } from "@engine/canvas/camera";
import { runFrameSystem } from "@engine/render/loop";
import { type EditorWorld, hasComponent, layersInOrder } from "@engine/world/core";

const WIDTH = 464;
const HEIGHT = 260;
/** The part of the picture that films fill which have another shape than it; cards cut a little off its sides. */
const FILM = { width: 360, height: 212 };
/** How much longer one side of a film may be, for the film to fill the whole picture. */
const CUT = 1.2;
/** Films that stand far apart would each be a dot: below this share of its full size, one of them must do. */
const SMALLEST_SHARE = 0.3;

/** Values of 255 by which a surface of one colour may differ. */
const ONE_COLOUR = 8;

interface Look {
  rect: Rect;
  /** Pixels of the picture for one of the canvas's units. */
  scale: number;
  /** The only scene in it. */
  scene: number | null;
}

function lookAt(world: EditorWorld, entities: readonly number[]): Look | null {
  const rect = boundsOfEntities(world, entities);
  if (!rect) return null;
  const inside = Math.min(FILM.width / rect.width, FILM.height / rect.height);
  const [first] = entities;
  const isFilm = entities.length === 1 && hasComponent(world, first!, world.components.Scene);
  const [across, down] = [WIDTH / rect.width, HEIGHT / rect.height];
  const fills = isFilm && Math.max(across, down) / Math.min(across, down) < CUT;
  return { rect, scale: fills ? Math.max(across, down) : inside, scene: isFilm ? first! : null };
}

/** What of the canvas is the film: all its scenes, or what was drawn without any. */
function findFilm(world: EditorWorld): Look | null {
  const { Hidden, Scene } = world.components;
  const layers = layersInOrder(world, null).filter((eid) => !hasComponent(world, eid, Hidden));
  const scenes = layers.filter((eid) => hasComponent(world, eid, Scene));
  const whole = lookAt(world, scenes.length > 0 ? scenes : layers);
  const { scene: open } = world.selection;
  const one = lookAt(world, scenes.includes(open as number) ? [open as number] : scenes.slice(-1));
  return whole && one && whole.scale < one.scale * SMALLEST_SHARE ? one : whole;
}

function drawFrame(world: EditorWorld) {
  runFrameSystem(world, "transform");
  runFrameSystem(world, "render");
}

/** Whether the middle of a picture, so large, is all of one colour: a film often begins and ends with nothing. */
function isEmpty(picture: OffscreenCanvas, width: number, height: number): boolean {
  const [columns, rows] = [16, 9];
  const context = new OffscreenCanvas(columns, rows).getContext("2d");
  if (!context) return false;
  const [left, top] = [(WIDTH - width) / 2, (HEIGHT - height) / 2];
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, left, top, width, height, 0, 0, columns, rows);
  const { data } = context.getImageData(0, 0, columns, rows);
  return data.every((value, at) => Math.abs(value - data[at % 4]!) < ONE_COLOUR);
}

/** Lets `look` see the canvas in another view. It shows the person's own again before this returns. */
function withCamera(world: EditorWorld, camera: EditorWorld["camera"], look: () => void) {
  const own = world.camera;
  // Input must go on meeting the regions of the last whole frame.
  const regions = [...world.hitRegions];
  world.camera = camera;
  try {
    drawFrame(world);
    look();
  } finally {
    world.camera = own;
    drawFrame(world);
    runFrameSystem(world, "hud");
    world.hitRegions = regions;
  }
}

/** The film as it is at the playhead, without marks of the selection, wherever the person looks just now. */
async function captureCanvas(world: EditorWorld): Promise<Blob | null> {
  const { canvas: source, resolution } = world;
  if (!source?.width || !source.height) return null;
  const scale = Math.min(source.width / WIDTH, source.height / HEIGHT);
  runFrameSystem(world, "transform");
  const film = findFilm(world);
  let { camera } = world;
  if (film) {
    const { x, y, width, height } = film.rect;
    const zoom = (film.scale * scale) / resolution;
    const e = source.width / resolution / 2 - (x + width / 2) * zoom;
    const f = source.height / resolution / 2 - (y + height / 2) * zoom;
    camera = { a: zoom, b: 0, c: 0, d: zoom, e, f };
  }
  const picture = new OffscreenCanvas(WIDTH, HEIGHT);
  withCamera(world, camera, () => {
    const context = picture.getContext("2d");
    if (!context) return;
    context.imageSmoothingQuality = "high";
    const [width, height] = [WIDTH * scale, HEIGHT * scale];
    const [left, top] = [(source.width - width) / 2, (source.height - height) / 2];
    context.drawImage(source, left, top, width, height, 0, 0, WIDTH, HEIGHT);
  });

  if (film?.scene != null) {
    const { rect, scene } = film;
    const inPicture = (size: number, most: number) => Math.min(most, size * film.scale);
    if (isEmpty(picture, inPicture(rect.width, WIDTH), inPicture(rect.height, HEIGHT))) {
      const middleFrame = Math.floor((world.components.Computed.end[scene] ?? 0) / 2);
      return renderSceneThumbnailJpeg(world, scene, middleFrame);
    }
  }
  return picture.convertToBlob({ type: "image/jpeg", quality: 0.8 });
}

/** The picture of a project: the scene that its person chose for that, else the film on the canvas. */
export async function captureProjectThumbnail(
  world: EditorWorld,
  chosenScene: string | undefined,
): Promise<Blob | null> {
  const { Deleted } = world.components;
  const scene = chosenScene && [...world.durableIds].find(([, durableId]) => durableId === chosenScene)?.[0];
  const isThere = typeof scene === "number" && !hasComponent(world, scene, Deleted);
  return (isThere && (await renderSceneThumbnailJpeg(world, scene))) || captureCanvas(world);
}
