import { isDraftPlaybackActive, velkPerfCount } from "@document/loop";
import { createLayerCanvas } from "@ground/page";
import type { SlotPlacement, TemplateFrame } from "../draw/cards";
import { loadUntilThere } from "../draw/missing";
import type { SlotPicture } from "../draw/paint";
import type { OpenPainter } from "../draw/painter";
import { isLightTheme, isPlaceholderImage } from "../draw/placeholders";
import { type Context2D, contextPixelScale } from "../draw/shadow";
import { isStill } from "../draw/slot-pictures";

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

/** Goes up in steps of a half octave: who zooms in is shown one picture for a while. */
const steppedScale = (scale: number) => 2 ** (Math.ceil(2 * Math.log2(scale) - 0.01) / 2);

async function loadScene(load: () => Promise<() => SceneView>) {
  const [open, renderer] = await Promise.all([load(), import("./renderer")]);
  return { open, ...renderer };
}

/** Draws a family in 3D, with all that this needs loaded when the first such scene shows. */
export function acquireSceneView(load: () => Promise<() => SceneView>): OpenPainter {
  let scene: Awaited<ReturnType<typeof loadScene>> | null = null;
  let loading: Promise<unknown> | null = null;
  const start = () =>
    (loading ??= loadScene(load)
      .then((loaded) => void (scene = loaded))
      .finally(() => (loading = null)));

  const open: OpenPainter = ({ mode, repaint, amongCards }) => {
    let view: SceneView | null = null;
    let isAsked = false;
    const render: SceneView["draw"] = (...frame) => {
      velkPerfCount("3d");
      return (view ??= scene!.open()).draw(...frame);
    };
    const draw = drawOnce(render, () => scene!.rendererLife());
    return {
      loadAhead() {
        // The canvas asks again, and then waits for a connection.
        if (!scene) start().catch(() => {});
      },
      prepare() {
        if (mode === "realtime") return null;
        return scene ? scene.waitForRenderer() : start().then(() => scene?.waitForRenderer());
      },
      draw(context, frame, pictures) {
        if (!scene) {
          if (mode === "realtime" && !isAsked) {
            isAsked = true;
            void loadUntilThere("The template", start).then(repaint);
          }
          return [];
        }
        const exact = contextPixelScale(context);
        if (mode === "offline") return render(context, frame, pictures, exact, amongCards?.(exact) ?? null);
        const most = isDraftPlaybackActive({ mode }) ? MAX_PLAYING_SCALE : MAX_SCALE;
        const scale = Math.min(steppedScale(exact), most);
        return draw(context, frame, pictures, scale, amongCards?.(scale) ?? null);
      },
      release() {
        draw.forget();
        view?.release();
        view = null;
      },
    };
  };
  return Object.assign(open, { isInSpace: () => true });
}

/**
 * Keeps the picture of a scene that is asked for the same again: while somebody moves or zooms the canvas, scenes that
 * rest cost no more than a picture.
 */
function drawOnce(render: SceneView["draw"], rendererLife: () => number) {
  let last: { signature: string; pictures: readonly (SlotPicture | null)[] } | null = null;
  let kept: { canvas: OffscreenCanvas; placements: readonly SlotPlacement[] } | null = null;
  const draw: SceneView["draw"] = (context, frame, pictures, scale, middle) => {
    const { params, time, width, height } = frame;
    const theme = isLightTheme();
    const signature = JSON.stringify([time, width, height, scale, theme, rendererLife(), params]);
    const isSame =
      !middle &&
      last?.signature === signature &&
      last.pictures.length === pictures.length &&
      pictures.every((picture, slot) => isUnchanged(last!.pictures[slot], picture));
    last = { signature, pictures };
    if (!isSame) {
      kept = null;
      return render(context, frame, pictures, scale, middle);
    }
    if (!kept) {
      const canvas = createLayerCanvas(Math.round(width * scale), Math.round(height * scale));
      const own = canvas.getContext("2d")!;
      own.scale(canvas.width / width, canvas.height / height);
      kept = { canvas, placements: render(own, frame, pictures, scale, middle) };
    }
    context.drawImage(kept.canvas, 0, 0, width, height);
    return kept.placements;
  };
  const forget = () => {
    last = kept = null;
  };
  return Object.assign(draw, { forget });
}

function isUnchanged(before: SlotPicture | null, now: SlotPicture | null): boolean {
  if (before && now && isPlaceholderImage(now)) {
    return isPlaceholderImage(before) && before.placeholder === now.placeholder;
  }
  return before === now && (!now || isPlaceholderImage(now) || isStill(now));
}
