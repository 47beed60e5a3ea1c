import { isDraftPlaybackActive } from "@engine/render/loop";
import type { SlotPlacement, TemplateFrame } from "../draw/cards";
import type { SlotPicture } from "../draw/paint";
import type { FamilyPainter, OpenPainter } from "../draw/painter";
import { type Context2D, contextPixelScale } from "../draw/shadow";

/** One scene in space. It holds textures and the like until its release. */
export interface SceneView {
  draw(
    context: Context2D,
    frame: TemplateFrame,
    pictures: readonly (SlotPicture | null)[],
    /** Pixels of the picture to one of the frame. */
    scale: number,
    /** What stands in the middle of the scene and fills the frame. */
    middle: OffscreenCanvas | null,
  ): readonly SlotPlacement[];
  release(): void;
}

/** On the canvas pictures get at most so many pixels to one of the frame, and fewer while it plays. */
const MAX_SCALE = 2;
const MAX_PLAYING_SCALE = 1;

async function loadScene(load: () => Promise<() => SceneView>) {
  const [open, { waitForRenderer }] = await Promise.all([load(), import("./renderer")]);
  return { open, waitForRenderer };
}

/** Draws a family in 3D, with all that this needs loaded when the first such scene shows. */
export function drawnInSpace(load: () => Promise<() => SceneView>): OpenPainter {
  let scene: Awaited<ReturnType<typeof loadScene>> | null = null;
  let loading: Promise<unknown> | null = null;
  const start = () =>
    (loading ??= loadScene(load)
      .then((loaded) => void (scene = loaded))
      .finally(() => (loading = null)));

  return ({ mode, repaint, amongCards }): FamilyPainter => {
    let view: SceneView | null = null;
    let hasFailed = false;
    return {
      prepare() {
        if (mode === "realtime") return null;
        return scene ? scene.waitForRenderer() : start().then(() => scene?.waitForRenderer());
      },
      draw(context, frame, pictures) {
        if (!scene) {
          if (mode === "realtime" && !hasFailed) {
            start().then(repaint, (error: Error) => {
              hasFailed = true;
              console.error("[velk] 3D scenes can't be loaded", error);
            });
          }
          return [];
        }
        view ??= scene.open();
        const isPlaying = mode === "realtime" && isDraftPlaybackActive({ mode });
        const most = mode === "offline" ? Infinity : isPlaying ? MAX_PLAYING_SCALE : MAX_SCALE;
        const scale = Math.min(contextPixelScale(context), most);
        return view.draw(context, frame, pictures, scale, amongCards?.(scale) ?? null);
      },
      release() {
        view?.release();
        view = null;
      },
    };
  };
}
