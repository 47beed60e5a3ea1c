import { deviceByKey } from "@templates/scenes/rigs/rigs";
import type { Comparison } from "./comparison";

const FRAMES = 6;
const SIZE = { width: 540, height: 675 };

/** Frames of a film in which a phone shows another picture each time; with `turn`, it turns by so many degrees. */
async function film(turn: number): Promise<number> {
  const { createDeviceSceneView } = await import("@templates/scenes/devices/view");
  const { FAMILIES } = await import("@templates/families/index");
  const { defaults } = FAMILIES.get("mockup01")!;
  const view = createDeviceSceneView(deviceByKey("iphone18pro")!, () => {});
  await view.whenReady();
  const context = new OffscreenCanvas(SIZE.width, SIZE.height).getContext("2d", {
    willReadFrequently: true,
  })!;
  const screen = new OffscreenCanvas(390, 844).getContext("2d")!;
  const slots = [{ width: 390, height: 844 }];
  const draw = (frame: number) => {
    screen.fillStyle = `hsl(${frame * 40} 80% 60%)`;
    screen.fillRect(0, 0, 390, 844);
    const params = { ...defaults, device: "iphone18pro", posZ: 0.5, duration: 6, tiltY: 20 + turn * frame };
    const picture = screen.canvas.transferToImageBitmap();
    view.draw(context, { ...SIZE, params, slots, time: frame / 30 }, [picture], 1, {
      kind: "film",
      frameRate: 30,
    });
  };
  draw(0);
  const from = performance.now();
  for (let frame = 1; frame <= FRAMES; frame++) draw(frame);
  const taken = performance.now() - from;
  view.release();
  return taken;
}

/** A film on a phone that stands must not cost a new phone for each of its frames. */
export default {
  peerName: "the same phone, turning",
  atMost: 0.7,
  where: "page",
  rounds: 3,
  ours: () => film(0),
  peer: () => film(0.5),
} satisfies Comparison;
