import { isDraftPlaybackActive } from "@engine/render/loop";
import type { FamilyPainter, OpenPainter } from "../../draw/painter";
import { contextPixelScale } from "../../draw/shadow";
import type { ArrangeCards } from "./space";

/** Pixels of a picture on the canvas to one of the frame: at most so many, and fewer while it plays. */
const MAX_SCALE = 2;
const MAX_PLAYING_SCALE = 1;

async function loadScene(load: () => Promise<ArrangeCards>) {
  const [{ createCardView }, { waitForRenderer }, arrange] = await Promise.all([
    import("./view"),
    import("../renderer"),
    load(),
  ]);
  return { waitForRenderer, open: () => createCardView(arrange) };
}
type CardScene = Awaited<ReturnType<typeof loadScene>>;

/** Draws a family whose cards stand in space. Everything in 3D is loaded when the first such scene shows. */
export function cardsInSpace(load: () => Promise<ArrangeCards>): OpenPainter {
  let scene: CardScene | null = null;
  let loading: Promise<unknown> | null = null;
  const start = () =>
    (loading ??= loadScene(load)
      .then((loaded) => void (scene = loaded))
      .finally(() => (loading = null)));

  return ({ mode, repaint }): FamilyPainter => {
    let view: ReturnType<CardScene["open"]> | null = null;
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
        return view.draw(context, frame, pictures, Math.min(contextPixelScale(context), most));
      },
      release() {
        view?.release();
        view = null;
      },
    };
  };
}
