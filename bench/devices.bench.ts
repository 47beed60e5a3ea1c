/*
 * Compares our view of a phone with the same scene drawn step by step through three, while a
 * camera swings around it. Each side is opened once into a `Scene`, a canvas with a `draw` for one
 * step, and kept in `opened`. `timeOf` then draws all steps of one side and reads a pixel back, so
 * that the time includes the finished pictures. Size, device and path of the camera have to stay
 * the same on both sides.
 */
import { preferMemoryForCanvases } from "@ground/page";
import type { Comparison } from "./comparison";

const [WIDTH, HEIGHT] = [270, 360];
const STEPS = 30;
const DEVICE = "iphone18pro";

// Runs on loading the module in a page, before any canvas here is made. Node has no `document` and
// skips it.
if (typeof document !== "undefined") preferMemoryForCanvases();

interface Scene {
  canvas: OffscreenCanvasRenderingContext2D;
  draw(step: number): void;
}

const createContext = () => new OffscreenCanvas(WIDTH, HEIGHT).getContext("2d")!;
/**
 * The orbit goes in degrees from -30 at step 0 to 28 at step 29. `openTheirs` repeats this formula
 * in radians.
 */
const paramsAt = (step: number) => ({ device: DEVICE, tiltX: 0, tiltY: 0, camOrbit: step * 2 - 30 });

async function picture(): Promise<ImageBitmap> {
  const context = new OffscreenCanvas(600, 1300).getContext("2d")!;
  context.fillStyle = "#3478f6";
  context.fillRect(0, 0, 600, 1300);
  return createImageBitmap(context.canvas);
}

async function openOurs(): Promise<Scene> {
  const { createDeviceSceneView } = await import("@templates/scenes/devices/view");
  const { deviceByKey } = await import("@templates/scenes/rigs/rigs");
  const view = createDeviceSceneView(deviceByKey(DEVICE)!, () => {});
  // Without this wait the first pictures could be timed before the model is there.
  await view.whenReady();
  const shown = await picture();
  const canvas = createContext();
  return {
    canvas,
    draw(step) {
      const frame = { params: paramsAt(step), slots: [shown], time: 0, width: WIDTH, height: HEIGHT };
      view.draw(canvas, frame, [shown], 1, { kind: "live", isPlaying: true });
    },
  };
}

/** The same parts, materials, buffers and passes, driven by hand. */
async function openTheirs(): Promise<Scene> {
  const three = await import("three");
  const { renderInto } = await import("@templates/scenes/renderer");
  const { adoptPayload } = await import("@templates/scenes/devices/body");
  const { beginStudioFrame } = await import("@templates/scenes/devices/buffers");
  const { finishStudioFrame } = await import("@templates/scenes/devices/finish");
  const { accumulateStudioSample } = await import("@templates/scenes/devices/samples");
  const { bodyEnvironmentFor } = await import("@templates/scenes/devices/light");
  const { acquireModelPayload } = await import("@templates/scenes/devices/models");
  const { createStudioUniforms } = await import("@templates/scenes/devices/shading");
  const { deviceByKey } = await import("@templates/scenes/rigs/rigs");
  const rig = deviceByKey(DEVICE)!;
  const body = adoptPayload(rig, await acquireModelPayload(rig.model!).done, null, createStudioUniforms());
  body.applyFinish("burgundy", "#2e0f14", 0);
  const texture = new three.Texture(await picture());
  texture.flipY = false;
  // three uploads a texture only after this flag has been set.
  texture.needsUpdate = true;
  const screen = body.screen!.material.uniforms;
  screen.map.value = texture;
  screen.mask.value = texture;
  const scene = new three.Scene().add(body.root);
  const camera = new three.PerspectiveCamera(30, WIDTH / HEIGHT, 0.2, 100);
  const canvas = createContext();
  return {
    canvas,
    draw(step) {
      // Step 0 is -30 degrees and puts the camera at x -2.5, z 4.33; step 15 is 0 degrees,
      // straight in front at distance 5.
      const orbit = ((step * 2 - 30) * Math.PI) / 180;
      camera.position.set(5 * Math.sin(orbit), 0, 5 * Math.cos(orbit));
      // `lookAt` sets the camera's rotation, which `body.light` reads below, so it has to come
      // first.
      camera.lookAt(0, 0, 0);
      renderInto(canvas, { width: WIDTH, height: HEIGHT }, 1, (renderer) => {
        body.light(bodyEnvironmentFor(renderer, false), camera.rotation);
        // The order counts: begin the frame, add its one sample, then finish it onto the
        // renderer's output.
        beginStudioFrame(renderer, { width: WIDTH, height: HEIGHT }, body);
        accumulateStudioSample(renderer, scene, camera, 1, "direct");
        finishStudioFrame(renderer, {
          exposure: 1,
          backdrop: null,
          temperature: 6500,
          displayScale: 1,
          isHalved: false,
        });
      });
    },
  };
}

const opened: Partial<Record<"ours" | "theirs", Promise<Scene>>> = {};

async function timeOf(side: "ours" | "theirs"): Promise<number> {
  // Has to be read before the next line, which fills the entry.
  const isFirst = !opened[side];
  // `draw` is taken off its object here, so neither scene's `draw` may use `this`.
  const { canvas, draw } = await (opened[side] ??= side === "ours" ? openOurs() : openTheirs());
  const drawAll = () => {
    for (let step = 0; step < STEPS; step++) {
      canvas.clearRect(0, 0, WIDTH, HEIGHT);
      draw(step);
    }
    // Drawing is done when somebody looks.
    canvas.getImageData(0, 0, 1, 1);
  };
  // The first picture builds all programs.
  if (isFirst) drawAll();
  const from = performance.now();
  drawAll();
  return performance.now() - from;
}

/** A camera that travels around a phone. */
export default {
  peerName: "the same parts, buffers and passes, driven by hand in three",
  atMost: 1.1,
  where: "page",
  rounds: 3,
  ours: () => timeOf("ours"),
  peer: () => timeOf("theirs"),
} satisfies Comparison;
