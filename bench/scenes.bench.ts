/*
 * Times sixty frames of one globe template drawn in two ways: through the template painter, and as
 * textured planes placed directly in three. Both sides start from `prepare`, which gives each its
 * own pictures and target canvas, and both end as a `Scene` whose `draw` fills that canvas for a
 * frame number. `timeOf` runs the frames and makes each finish before the next. The opened scenes
 * are kept as promises in module variables, so setup happens before the clock starts and later
 * rounds reuse it.
 */
import { preferMemoryForCanvases } from "@ground/page";
import type { Comparison } from "./comparison";

const [WIDTH, HEIGHT, SIDE] = [1080, 1350, 500];
const FRAMES = 60;

// As the application has it for all canvases, those of libraries too.
if (typeof document !== "undefined") preferMemoryForCanvases();

interface Scene {
  canvas: OffscreenCanvasRenderingContext2D;
  draw(frame: number): void;
}

const createContext = (width: number, height: number) => new OffscreenCanvas(width, height).getContext("2d")!;

async function prepare() {
  const { FAMILIES } = await import("@templates/families/index");
  const family = FAMILIES.get("globe01")!;
  const pictures = await Promise.all(
    Array.from({ length: 8 }, (_, index) => {
      const picture = createContext(SIDE, SIDE);
      picture.fillStyle = `hsl(${45 * index} 60% 50%)`;
      picture.fillRect(0, 0, SIDE, SIDE);
      return createImageBitmap(picture.canvas);
    }),
  );
  return { family, pictures, canvas: createContext(WIDTH, HEIGHT) };
}

async function openOurs(): Promise<Scene> {
  const { family, pictures, canvas } = await prepare();
  const { drawTemplateFrame, openFamily } = await import("@templates/programs/painter");
  const contents = await family.load();
  const painter = openFamily(contents, { mode: "offline", repaint() {} });
  const opened = { family: contents, painter };
  // Awaited here so that this work falls outside the measured time. A painter may come without a
  // `prepare`.
  await painter.prepare?.(family.defaults, 0);
  return {
    canvas,
    draw(frame) {
      drawTemplateFrame(canvas, opened, pictures, family.defaults, frame / 30, WIDTH, HEIGHT);
    },
  };
}

async function openTheirs(): Promise<Scene> {
  const { family, pictures, canvas } = await prepare();
  const three = await import("three");
  const { takeCardMaterial } = await import("@templates/scenes/cards/material");
  const { arrangeGlobe } = await import("@templates/families/globe01/arrange");
  const renderer = new three.WebGLRenderer({ antialias: true, alpha: true });
  renderer.setSize(WIDTH, HEIGHT, false);
  const scene = new three.Scene();
  const camera = new three.PerspectiveCamera();
  // All placements are worked out before the timing, so the measured loop only copies them into
  // the meshes.
  const frames = Array.from({ length: FRAMES }, (_, frame) =>
    arrangeGlobe(
      { params: family.defaults, slots: pictures, time: frame / 30, width: WIDTH, height: HEIGHT },
      camera,
    ),
  );
  const plane = new three.PlaneGeometry();
  const textures = pictures.map((picture) => {
    const texture = new three.Texture(picture);
    texture.flipY = false;
    // Without this flag three would never upload the picture to the graphics card.
    texture.needsUpdate = true;
    return texture;
  });
  // Frame 0 fixes the number of meshes and the picture on each. Later frames change only the
  // transforms, so they must list their cards in the same order and have no more of them.
  const meshes = frames[0].map(({ slot }) => {
    const mesh = new three.Mesh(plane, takeCardMaterial());
    mesh.material.uniforms.front.value = mesh.material.uniforms.back.value = textures[slot];
    scene.add(mesh);
    return mesh;
  });
  return {
    canvas,
    draw(frame) {
      for (const [index, { position, turn, width, height }] of frames[frame].entries()) {
        meshes[index].position.copy(position);
        meshes[index].quaternion.copy(turn);
        // The plane measures 1 by 1, so its scale is the size of the card.
        meshes[index].scale.set(width, height, 1);
      }
      renderer.render(scene, camera);
      // The copy must follow the rendering in the same task: the WebGL buffer isn't preserved and
      // may be empty once the browser has composited it.
      canvas.drawImage(renderer.domElement, 0, 0);
    },
  };
}

async function timeOf({ canvas, draw }: Scene) {
  const from = performance.now();
  for (let frame = 0; frame < FRAMES; frame++) {
    canvas.clearRect(0, 0, WIDTH, HEIGHT);
    draw(frame);
    // Drawing is done when somebody looks.
    canvas.getImageData(0, 0, 1, 1);
  }
  return performance.now() - from;
}

let ours: Promise<Scene> | undefined;
let theirs: Promise<Scene> | undefined;

/** Sixty frames of a globe of forty cards. */
export default {
  peerName: "the same planes, shader and copy written directly in three",
  atMost: 1.1,
  where: "page",
  rounds: 3,
  ours: async () => timeOf(await (ours ??= openOurs())),
  peer: async () => timeOf(await (theirs ??= openTheirs())),
} satisfies Comparison;
