import { renderSceneThumbnailJpeg } from "@editor/canvas/scene-thumbnail";
import { runFrameSystem } from "@engine/render/loop";
import { type EditorWorld, hasComponent } from "@engine/world/core";

const WIDTH = 464;
const HEIGHT = 260;

/**
 * The film as the canvas shows it, without marks of the selection, cut to the shape of a project card. Reads the
 * canvas before it returns.
 */
function captureCanvas(world: EditorWorld): Promise<Blob | null> {
  const { canvas: source } = world;
  if (!source?.width || !source.height) return Promise.resolve(null);
  // Input must go on meeting the regions of the last whole frame.
  const regions = [...world.hitRegions];
  runFrameSystem(world, "render");
  const picture = new OffscreenCanvas(WIDTH, HEIGHT);
  const scale = Math.min(source.width / WIDTH, source.height / HEIGHT);
  const [width, height] = [WIDTH * scale, HEIGHT * scale];
  const left = (source.width - width) / 2;
  const top = (source.height - height) / 2;
  const context = picture.getContext("2d");
  context?.drawImage(source, left, top, width, height, 0, 0, WIDTH, HEIGHT);
  runFrameSystem(world, "hud");
  world.hitRegions = regions;
  return picture.convertToBlob({ type: "image/jpeg", quality: 0.8 });
}

/** The picture of a project: the scene that its person chose for that, else what the canvas shows. */
export async function captureProjectThumbnail(
  world: EditorWorld,
  chosenScene: string | undefined,
): Promise<Blob | null> {
  const { Deleted } = world.components;
  const scene = chosenScene && [...world.durableIds].find(([, durableId]) => durableId === chosenScene)?.[0];
  const isThere = typeof scene === "number" && !hasComponent(world, scene, Deleted);
  return (isThere && (await renderSceneThumbnailJpeg(world, scene))) || captureCanvas(world);
}
