import { clamp } from "@ground/basics";
import {
  type BufferGeometry,
  ExtrudeGeometry,
  Group,
  type Material,
  Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
  Shape,
  ShapeGeometry,
  Vector3,
} from "three";
import { mergeVertices } from "three/addons/utils/BufferGeometryUtils.js";
import type { MockupParams } from "../../families/mockup01/params";
import type { DeviceRig } from "../rigs/rigs";
import { adoptScreenMesh, applyStudioMaterials, type DeviceBody, releaseScreen } from "./body";
import { spreadPicture } from "./screen";
import type { StudioUniforms } from "./shading";

const roundedRectShape = (width: number, height: number, radius: number): Shape => {
  const [x, y] = [width / 2, height / 2];
  return new Shape()
    .moveTo(-x + radius, -y)
    .lineTo(x - radius, -y)
    .quadraticCurveTo(x, -y, x, -y + radius)
    .lineTo(x, y - radius)
    .quadraticCurveTo(x, y, x - radius, y)
    .lineTo(-x + radius, y)
    .quadraticCurveTo(-x, y, -x, y - radius)
    .lineTo(-x, -y + radius)
    .quadraticCurveTo(-x, -y, -x + radius, -y);
};

const bevelOf = (thickness: number) => Math.min(0.004, 0.35 * thickness);

function createRoundedBodyGeometry(width: number, radius: number, depth: number): BufferGeometry {
  const bevel = bevelOf(depth);
  const extruded = new ExtrudeGeometry(roundedRectShape(width, 1, radius), {
    depth,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelSegments: 8,
    curveSegments: 64,
  });
  extruded.deleteAttribute("normal");
  const body = mergeVertices(extruded, 0.00001);
  extruded.dispose();
  body.computeVertexNormals();
  return body.translate(0, 0, -depth / 2);
}

/** What lies before what, in cards' heights. */
const GAP = 0.0015;
const BEZEL = 0.03;
/** Width by height that a card can take. */
const [NARROWEST, WIDEST] = [0.4, 2.6];

/** By how many pixels a card that fills the frame reaches over its edges, and from how near on. */
const OVERHANG = 3;
const NEAR_EDGE = 0.008;
const MAX_GROWTH = 1.02;

const numberOf = (value: unknown, fallback: number) => (typeof value === "number" ? value : fallback);

/** Both in heights of the card. */
const cornerFrac = (rig: DeviceRig, { cardCorner }: MockupParams) =>
  clamp(numberOf(cardCorner, rig.screenCornerFrac * 100) / 100, 0, 0.12);
const cardThicknessFrac = ({ cardThickness }: MockupParams) =>
  clamp(numberOf(cardThickness, 3.5) / 100, 0.004, 0.1);

/** A device without a model: a screen in a metal frame, or nothing but the screen. It is as wide as its picture. */
export function buildCard(rig: DeviceRig, uniforms: StudioUniforms): DeviceBody {
  const root = new Group();
  const body = new Mesh<BufferGeometry, Material>(
    new PlaneGeometry(),
    new MeshStandardMaterial({ name: "Rims", metalness: 1 }),
  );
  const glass = new Mesh<BufferGeometry, Material>(
    new PlaneGeometry(),
    new MeshStandardMaterial({ name: "CardGlass" }),
  );
  const screen = adoptScreenMesh(new Mesh(new PlaneGeometry()));
  root.add(body, glass, screen.mesh);
  const looks = applyStudioMaterials(root, rig, uniforms);
  const pane = glass.material;
  const back = new MeshStandardMaterial({ roughness: 1, metalness: 0, envMapIntensity: 0.3 });
  let shaped = "";
  let scale = 1;
  let corner = 0;
  let isFlat = false;

  /** Without a frame the glass is the coloured back of the screen. */
  function applyCardMaterial(depth: number): void {
    const face = isFlat ? -0.0008 : depth / 2 + bevelOf(depth) + GAP;
    body.visible = !isFlat;
    glass.material = isFlat ? back : pane;
    glass.rotation.y = isFlat ? Math.PI : 0;
    glass.position.z = face;
    screen.mesh.position.z = isFlat ? 0 : face + GAP;
    screen.material.uniforms.isDark.value = isFlat ? 0 : 1;
  }

  return {
    root,
    space: root,
    screen,
    cover: null,
    applyFinish(finish, colour, keyLight) {
      looks.applyFinish(finish, colour, keyLight);
      back.color.set(colour);
    },
    light(surroundings, turn) {
      looks.light(surroundings, turn);
      back.envMap = surroundings;
      back.envMapRotation.copy(turn);
    },
    move() {},
    openness: () => 1,
    cardCornerFrac: () => corner,

    applyCardAspect(params, picture) {
      const aspect = clamp(picture ? picture.width / picture.height : rig.screenAspect, NARROWEST, WIDEST);
      const [rounded, depth] = [cornerFrac(rig, params), cardThicknessFrac(params)];
      isFlat = params.cardMaterial === "flat";
      const key = [aspect.toFixed(3), rounded, depth, isFlat].join();
      if (key === shaped) return;
      shaped = key;
      const bezel = isFlat ? 0 : BEZEL;
      const screenHeight = 1 - 2 * bezel;
      const screenWidth = aspect * screenHeight;
      const width = screenWidth + 2 * bezel;
      const radius = Math.min(rounded, 0.45 * Math.min(width, 1));
      for (const { geometry } of [body, glass, screen.mesh]) geometry.dispose();
      body.geometry = createRoundedBodyGeometry(width, radius, depth);
      glass.geometry = new ShapeGeometry(roundedRectShape(width, 1, radius), 64);
      screen.mesh.geometry = new PlaneGeometry(screenWidth, screenHeight);
      Object.assign(screen, spreadPicture(screen.mesh.geometry));
      corner = Math.max(0, radius - bezel) / screenWidth;

      applyCardMaterial(depth);
      scale = rig.fitHeight / Math.max(1, width);
    },

    /** A card that all but fills the frame reaches over its edges: else a line of the backdrop shows there. */
    applyCardBleed(frame, device, camera) {
      root.scale.setScalar(scale);
      if (!isFlat || Math.min(frame.width, frame.height) < 8) return;
      device.updateWorldMatrix(true, true);
      camera.updateMatrixWorld();
      const { width, height } = screen;
      const corners = [
        [-1, -1],
        [1, -1],
        [1, 1],
        [-1, 1],
      ].map(([x, y]) =>
        new Vector3((x * width) / 2, (y * height) / 2, 0)
          .applyMatrix4(screen.mesh.matrixWorld)
          .project(camera),
      );
      if (corners.some(({ z }) => Math.abs(z) > 1)) return;
      const xs = corners.map(({ x }) => ((x + 1) / 2) * frame.width);
      const ys = corners.map(({ y }) => ((y + 1) / 2) * frame.height);
      const [left, rightEdge, low, high] = [
        Math.min(...xs),
        Math.max(...xs),
        Math.min(...ys),
        Math.max(...ys),
      ];
      const isUpright =
        xs.every((x) => Math.min(x - left, rightEdge - x) <= 1) &&
        ys.every((y) => Math.min(y - low, high - y) <= 1);
      if (!isUpright) return;
      const over = Math.min(-left, rightEdge - frame.width, -low, high - frame.height);
      const tolerance = NEAR_EDGE * Math.min(frame.width, frame.height);
      if (over >= OVERHANG || over <= -tolerance) return;
      const [x, y] = [(left + rightEdge) / 2, (low + high) / 2];
      const needed = Math.max(
        1,
        (x + OVERHANG) / (x - left),
        (frame.width - x + OVERHANG) / (rightEdge - x),
        (y + OVERHANG) / (y - low),
        (frame.height - y + OVERHANG) / (high - y),
      );
      // It grows as it comes closer, so that nothing jumps while it moves.
      const share = Math.min(1, (over + tolerance) / (0.25 * tolerance));
      root.scale.multiplyScalar(1 + (Math.min(MAX_GROWTH, needed) - 1) * share * share * (3 - 2 * share));
    },

    release() {
      releaseScreen(screen);
      looks.release();
      for (const { geometry } of [body, glass]) geometry.dispose();
      back.dispose();
    },
  };
}
