/*
 * Times how long 200 tilted, bordered rectangles take to redraw through the stage's shader effect,
 * against the same rectangles as textured meshes in three.js. Each side builds its scene on its
 * first call and keeps the promise at module level, so later rounds reuse it. A call then advances
 * its side's frame counter six times, turning and drawing the planes and following each draw with
 * settle or a one-pixel read, and returns the elapsed milliseconds.
 */
import { addShape, createStage } from "@canvas/run/stage.testing";
import { preferMemoryForCanvases } from "@ground/page";
import { addShaderEffect, findLayerEffect, writeEffectParams } from "@picture/effects";
import type { Comparison } from "./comparison";
import { SCREEN, seededRandom, settle } from "./shapes";

const COUNT = 200;
const ROUNDS = 10;
const FRAMES_PER_ROUND = 6;
const SIZE = { width: 300, height: 200 };

// As the application has it for all canvases, those of libraries too.
if (typeof document !== "undefined") preferMemoryForCanvases();

/** The same planes for both sides, each turned a little further in every frame. */
function listPlanes() {
  // The fixed seed gives both sides equal lists, although each calls this for itself. The order of
  // the random() calls is part of that: a field put in between changes the planes.
  const random = seededRandom(11);
  return Array.from({ length: COUNT }, () => ({
    x: random() * (SCREEN.width - SIZE.width),
    y: random() * (SCREEN.height - SIZE.height),
    rotateX: random() * 80 - 40,
    rotateY: random() * 80 - 40,
    color: Math.floor(random() * 0x1000000),
  }));
}

async function layOut() {
  const stage = await createStage(SCREEN.width, SCREEN.height, {});
  const definition = findLayerEffect("transform-3d")!;
  const { params } = definition.presets[0];
  const layers = listPlanes().map(({ x, y, color, rotateX, rotateY }) => {
    const layer = addShape(stage.world, { ...SIZE, x, y, fill: color, stroke: { color: 0, width: 4 } });
    return { effect: addShaderEffect(stage.world, layer, definition), rotateX, rotateY };
  });
  // Adds one degree per frame to the plane's own angle: one that starts at 35 stands at 94 in
  // frame 59 and shows its back.
  const turn = (frame: number) => {
    for (const { effect, rotateX, rotateY } of layers) {
      const turned = { ...params, refSize: SIZE.width, rotateX, rotateY: rotateY + frame };
      writeEffectParams(stage.world, effect, definition, turned, null, false);
    }
  };
  turn(0);
  return { ...stage, turn };
}

async function buildScene() {
  const { CanvasTexture, DoubleSide, Group, Mesh, MeshBasicMaterial, PerspectiveCamera, PlaneGeometry } =
    await import("three");
  const { Scene, SRGBColorSpace, WebGLRenderer } = await import("three");
  const renderer = new WebGLRenderer({ antialias: true, alpha: true });
  renderer.setSize(SCREEN.width, SCREEN.height, false);
  const distance = 750;
  // The vertical angle, in degrees, at which one unit at this distance covers one pixel: half the
  // height over 750 is the tangent of half the angle.
  const camera = new PerspectiveCamera(
    (2 * Math.atan(SCREEN.height / 2 / distance) * 180) / Math.PI,
    SCREEN.width / SCREEN.height,
    1,
    5000,
  );
  camera.position.z = distance;
  const scene = new Scene();
  const planes = new Group();
  scene.add(planes);
  const drawn = listPlanes().map((plane, at) => {
    const context = new OffscreenCanvas(SIZE.width, SIZE.height).getContext("2d")!;
    const texture = new CanvasTexture(context.canvas);
    texture.colorSpace = SRGBColorSpace;
    const material = new MeshBasicMaterial({
      map: texture,
      side: DoubleSide,
      transparent: true,
      depthTest: false,
    });
    const mesh = new Mesh(new PlaneGeometry(SIZE.width, SIZE.height), material);
    // With no depth test, the order of the list decides which plane covers which.
    mesh.renderOrder = at;
    // From a top left corner with y downwards to a centre with y upwards: a plane at 0, 0 has its
    // centre 150 right of and 100 below the screen's corner.
    const [x, y] = [plane.x + SIZE.width / 2, plane.y + SIZE.height / 2];
    mesh.position.set(x - SCREEN.width / 2, SCREEN.height / 2 - y, 0);
    planes.add(mesh);
    return { ...plane, context, texture, mesh };
  });
  const draw = (frame: number) => {
    for (const { context, texture, mesh, color, rotateX, rotateY } of drawn) {
      context.clearRect(0, 0, SIZE.width, SIZE.height);
      context.fillStyle = `#${color.toString(16).padStart(6, "0")}`;
      context.fillRect(0, 0, SIZE.width, SIZE.height);
      context.lineWidth = 4;
      context.strokeRect(2, 2, SIZE.width - 4, SIZE.height - 4);
      texture.needsUpdate = true;
      mesh.rotation.set((rotateX * Math.PI) / 180, ((rotateY + frame) * Math.PI) / 180, 0);
    }
    renderer.render(scene, camera);
  };
  const pixel = new Uint8Array(4);
  const gl = renderer.getContext();
  // Reading a pixel back makes the page wait until the graphics card has drawn, so that its work
  // counts in the time.
  const finish = () => gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
  return { draw, finish };
}

let ours: ReturnType<typeof layOut> | undefined;
let theirs: ReturnType<typeof buildScene> | undefined;

let [ourFrame, theirFrame] = [0, 0];

/** Two hundred tilted layers, drawn anew and turned in each of sixty frames; an imitated graphics card is slow. */
export default {
  peerName: "three",
  atMost: 1.5,
  where: "page",
  rounds: ROUNDS,
  async ours() {
    // The clock starts after this, so building the scene isn't counted.
    const { canvas, draw, turn } = await (ours ??= layOut());
    const from = performance.now();
    for (let i = 0; i < FRAMES_PER_ROUND; i++) {
      turn(ourFrame++);
      draw();
      settle(canvas);
    }
    return performance.now() - from;
  },
  async peer() {
    const { draw, finish } = await (theirs ??= buildScene());
    const from = performance.now();
    for (let i = 0; i < FRAMES_PER_ROUND; i++) {
      draw(theirFrame++);
      finish();
    }
    return performance.now() - from;
  },
} satisfies Comparison;
