import { setProjectThumbnail, setThumbnailScene } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";
import { notices } from "@ground/page";

interface Picture {
  width: number;
  height: number;
  quality: number;
}
const PROJECT_CARD: Picture = { width: 464, height: 260, quality: 0.8 };
const TEMPLATE_COVER: Picture = { width: 1280, height: 720, quality: 0.9 };
const LOOK_POSTER = { height: 150, quality: 0.7 };

/**
 * Draws one frame of a scene, `height` pixels high, whatever the canvas shows; null where it can't. Without a frame
 * it is that at the playhead.
 */
type SceneRenderer = (
  world: EditorWorld,
  scene: number,
  height: number,
  frame?: number,
) => Promise<Blob | null>;
export const sceneRenderer = createSlots<{ render: SceneRenderer | null }>("scene renderer", {
  render: null,
});
export const canRenderScenes = (): boolean => sceneRenderer.render !== null;

/** The middle of a picture, cut to another shape. */
async function coverCrop(source: Blob, { width, height, quality }: Picture): Promise<Blob | null> {
  const bitmap = await createImageBitmap(source);
  try {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d");
    if (!context) return null;
    const scale = Math.min(bitmap.width / width, bitmap.height / height);
    const [cutWidth, cutHeight] = [width * scale, height * scale];
    const [left, top] = [(bitmap.width - cutWidth) / 2, (bitmap.height - cutHeight) / 2];
    context.imageSmoothingQuality = "high";
    context.drawImage(bitmap, left, top, cutWidth, cutHeight, 0, 0, width, height);
    return await canvas.convertToBlob({ type: "image/jpeg", quality });
  } finally {
    bitmap.close();
  }
}

async function renderPicture(
  world: EditorWorld,
  scene: number,
  picture: Picture,
  frame?: number,
): Promise<Blob | null> {
  const { Computed } = world.components;
  const [width, height] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  if (!sceneRenderer.render || !(width > 0 && height > 0)) return null;
  // High enough that cutting never enlarges.
  const needed = Math.ceil(Math.max(picture.height, (picture.width * height) / width));
  // It may have become shorter since that frame was chosen.
  const last = Math.max(0, Math.ceil(Computed.duration[scene] ?? 0) - 1);
  const shown = frame === undefined ? undefined : Math.min(frame, last);
  const drawn = await sceneRenderer.render(world, scene, needed, shown);
  return drawn && coverCrop(drawn, picture);
}

/** A scene as its project's card shows it. */
export const renderSceneThumbnailJpeg = (
  world: EditorWorld,
  scene: number,
  frame?: number,
): Promise<Blob | null> => renderPicture(world, scene, PROJECT_CARD, frame);

export const renderTemplateCoverJpeg = (
  world: EditorWorld,
  scene: number,
  frame?: number,
): Promise<Blob | null> => renderPicture(world, scene, TEMPLATE_COVER, frame);

/** All of a recording, small enough to go wherever its look goes. */
export function renderLookPosterJpeg(world: EditorWorld, frame: number): Promise<Blob | null> {
  const { Computed } = world.components;
  const aspect = (Computed.width[frame] ?? 0) / (Computed.height[frame] || 1);
  return renderPicture(world, frame, { ...LOOK_POSTER, width: Math.round(LOOK_POSTER.height * aspect) });
}

/** Makes a scene the picture of its project, now and whenever it changes. */
export async function setSceneAsThumbnail(world: EditorWorld, scene: number): Promise<void> {
  const durableId = world.durableIds.get(scene);
  if (!durableId) {
    notices.error("Save this scene first", "Then set the thumbnail again.");
    return;
  }
  try {
    // The playhead stands elsewhere when the picture is drawn anew, mostly at the start, before anything came in.
    const frame = (await import("@export/stills")).velkStillFrameOf(world, scene);
    const picture = await renderSceneThumbnailJpeg(world, scene, frame);
    if (!picture) {
      notices.error("Couldn’t render this scene");
      return;
    }
    await setProjectThumbnail(world.projectId, picture);
    await setThumbnailScene(world.projectId, durableId, frame);
    notices.success("Thumbnail set", "It follows this scene from now on.");
  } catch (error) {
    notices.error("Couldn’t set the thumbnail", error instanceof Error ? error.message : String(error));
  }
}
