import { boundsOfEntities } from "@document/camera";
import { type ProjectRegistryEntry, THEME_GROUNDS } from "@document/store";
import {
  type EditorWorld,
  findLiving,
  hasComponent,
  queryEntities,
  stackingOrderOf,
} from "@document/world/core";
import { renderSceneThumbnailJpeg } from "@editor/canvas/scene-thumbnail";
import { type Box, pause } from "@ground/basics";
import { createLayerCanvas, createTurns } from "@ground/page";
import { bringShownMedia } from "@picture/media/shown";
import { drawView } from "@picture/render/draw";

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

/** So long a picture waits at most for photos outside the view and films in templates. */
const PATIENCE_MS = 3000;
const LOOK_AGAIN_MS = 100;

interface Look {
  rect: Box;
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

/** What of the canvas is the film: all scenes that hold something, or what was drawn without them. */
function findFilm(world: EditorWorld): Look | null {
  const { Hidden, Scene } = world.components;
  const layers = stackingOrderOf(world, null).filter((eid) => !hasComponent(world, eid, Hidden));
  const scenes = layers.filter(
    (eid) => hasComponent(world, eid, Scene) && stackingOrderOf(world, eid).length > 0,
  );
  const whole = lookAt(world, scenes.length > 0 ? scenes : layers);
  const { scene: open } = world.selection;
  const one = lookAt(world, scenes.includes(open as number) ? [open as number] : scenes.slice(-1));
  return whole && one && whole.scale < one.scale * SMALLEST_SHARE ? one : whole;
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

/** Draws so much finer than the picture is, for its small things to stay visible. */
const FINER = 2;
/** With more layers the picture is drawn in parts, between which the editor goes on. */
const MANY_LAYERS = 500;
const PARTS = { across: 6, down: 4 };
const MAX_STARTS = 3;

/** The canvas around the middle of a rectangle, at so many pixels a unit; null when the film won't stand still. */
async function drawAround(
  world: EditorWorld,
  { x, y, width, height }: Box,
  scale: number,
): Promise<OffscreenCanvas | null> {
  const { Computed, Geometry } = world.components;
  const whole = new OffscreenCanvas(WIDTH * FINER, HEIGHT * FINER);
  const context = whole.getContext("2d");
  if (!context) return null;
  const isLarge = queryEntities(world, [Geometry]).length > MANY_LAYERS;
  const { across, down } = isLarge ? PARTS : { across: 1, down: 1 };
  const part = createLayerCanvas(Math.ceil(whole.width / across), Math.ceil(whole.height / down));
  const partContext = part.getContext("2d");
  if (!partContext) return null;
  const zoom = scale * FINER;
  // A canvas that nobody coloured has the colour of the page on which the picture stands.
  const isColoured = !Object.values(THEME_GROUNDS).includes(world.background);
  const playhead = () => Computed.localTime[world.selection.scene ?? -1];
  const turn = createTurns();

  for (let start = 0; start < MAX_STARTS; start++) {
    const from = playhead();
    let at = 0;
    while (at < across * down && playhead() === from) {
      const left = (at % across) * part.width;
      const top = Math.floor(at / across) * part.height;
      const e = whole.width / 2 - (x + width / 2) * zoom - left;
      const f = whole.height / 2 - (y + height / 2) * zoom - top;
      drawView(world, partContext, { a: zoom, b: 0, c: 0, d: zoom, e, f }, 1, isColoured);
      context.clearRect(left, top, part.width, part.height);
      context.drawImage(part, left, top);
      at++;
      // A page that nobody sees any more may end at any moment.
      if (!document.hidden) await turn();
    }
    if (at === across * down) return whole;
  }
  return null;
}

/** Photos that lie elsewhere are left alone: there may be hundreds. */
function listLayersInPicture(world: EditorWorld, layers: readonly number[]): readonly number[] {
  const film = findFilm(world);
  if (!film) return layers;
  const { rect, scale } = film;
  /** Whether a box reaches into the picture, whose middle is that of the film, along one side. */
  const reaches = (
    from: number,
    length: number,
    filmFrom: number,
    filmLength: number,
    pictureLength: number,
  ) => Math.abs(from + length / 2 - filmFrom - filmLength / 2) < (length + pictureLength / scale) / 2;
  return layers.filter((eid) => {
    const box = boundsOfEntities(world, [eid]);
    return (
      box &&
      reaches(box.x, box.width, rect.x, rect.width, WIDTH) &&
      reaches(box.y, box.height, rect.y, rect.height, HEIGHT)
    );
  });
}

/** The film as it is at the playhead, without marks of the selection, wherever the person looks just now. */
async function captureCanvas(world: EditorWorld, isOpen: () => boolean): Promise<Blob | null> {
  const { canvas, camera } = world;
  if (!canvas?.width || !canvas.height) return null;
  const layers = stackingOrderOf(world, null);
  // Before its first frame, all things of a project that was only just opened are in one place.
  const { WorldBounds } = world.components;
  if (layers.length && layers.every((eid) => WorldBounds.minX[eid] === undefined)) return null;
  const inPicture = listLayersInPicture(world, layers);
  for (const until = performance.now() + PATIENCE_MS; !bringShownMedia(world, inPicture); ) {
    // Without its films and photos the picture would be worse than the one before it.
    if (document.hidden) return null;
    if (performance.now() > until) break;
    await pause(LOOK_AGAIN_MS);
  }
  const film = findFilm(world);
  const [width, height] = [canvas.width / world.resolution, canvas.height / world.resolution];
  const view = {
    x: -camera.e / camera.a,
    y: -camera.f / camera.d,
    width: width / camera.a,
    height: height / camera.d,
  };
  const shown = film ?? { rect: view, scale: Math.max(WIDTH / view.width, HEIGHT / view.height) };
  const drawn = await drawAround(world, shown.rect, shown.scale);
  const picture = new OffscreenCanvas(WIDTH, HEIGHT);
  const context = picture.getContext("2d");
  if (!drawn || !context) return null;
  context.imageSmoothingQuality = "high";
  context.drawImage(drawn, 0, 0, WIDTH, HEIGHT);

  if (film?.scene != null) {
    const { rect, scene } = film;
    const inPicture = (size: number, most: number) => Math.min(most, size * film.scale);
    if (isEmpty(picture, inPicture(rect.width, WIDTH), inPicture(rect.height, HEIGHT))) {
      const middleFrame = Math.floor((world.components.Computed.end[scene] ?? 0) / 2);
      const middle = isOpen() ? await renderSceneThumbnailJpeg(world, scene, middleFrame) : null;
      // Of a project that was left meanwhile it would show nothing.
      if (middle && isOpen()) return middle;
    }
  }
  return picture.convertToBlob({ type: "image/webp", quality: 0.8 });
}

/** The picture of a project: the scene that its person chose for that, else the film on the canvas. */
export async function captureProjectThumbnail(
  world: EditorWorld,
  chosen: Pick<ProjectRegistryEntry, "velkThumbnailScene" | "velkThumbnailFrame"> | null | undefined,
  isOpen: () => boolean = () => true,
): Promise<Blob | null> {
  const scene = findLiving(world)(chosen?.velkThumbnailScene);
  const picture =
    scene !== null && (await renderSceneThumbnailJpeg(world, scene, chosen?.velkThumbnailFrame));
  return picture || captureCanvas(world, isOpen);
}
