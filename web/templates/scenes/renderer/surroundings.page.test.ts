/*
 * Draws the same scene with the engine's own look-ups of surroundings and then with the shortened
 * ones, and compares the pixels. The order matters: shortenLookUps changes the shader texts of the
 * whole module, and nothing here puts them back.
 */
import {
  Color,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  SphereGeometry,
  WebGLRenderer,
} from "three";
import { expect, test } from "vitest";
import { shortenLookUps } from "./surroundings";

const SIDE = 64;

/** Balls from polished to matt, in a room with a lamp of another colour on each side. */
function drawBalls(): Uint8Array {
  // A new renderer for each drawing has no compiled shaders yet, so the second one picks up the
  // changed texts.
  const renderer = new WebGLRenderer({ canvas: new OffscreenCanvas(SIDE, SIDE) });
  const room = new Scene();
  room.background = new Color("#202428");
  const colours = ["#ff0000", "#00ff00", "#0000ff", "#ffff00", "#00ffff", "#ff00ff"];
  for (const [index, colour] of colours.entries()) {
    const lamp = new Mesh(new PlaneGeometry(2, 1), new MeshBasicMaterial({ color: colour, side: 2 }));
    // Indices 0 to 2 sit at +2 on x, y and z, 3 to 5 at -2: index 4 lands at y = -2.
    lamp.position.setComponent(index % 3, index < 3 ? 2 : -2);
    lamp.lookAt(0, 0, 0);
    room.add(lamp);
  }
  const scene = new Scene();
  scene.environment = new PMREMGenerator(renderer).fromScene(room).texture;
  // By themselves these values reach each branch of roughnessToMip: 0 and 0.1 the logarithm, 0.25
  // and 0.35 the steepest line, 0.6 the middle one, 0.9 and 1 the flattest.
  for (const [index, roughness] of [0, 0.1, 0.25, 0.35, 0.6, 0.9, 1].entries()) {
    const look = new MeshPhysicalMaterial({ roughness, metalness: index % 2, clearcoat: 0.5 });
    const ball = new Mesh(new SphereGeometry(0.5), look);
    ball.position.set((index % 3) - 1, Math.floor(index / 3) - 1, 0);
    scene.add(ball);
  }
  const camera = new PerspectiveCamera(40, 1);
  camera.position.set(0.5, 1, 4.5);
  camera.lookAt(0, 0, 0);
  renderer.render(scene, camera);
  const pixels = new Uint8Array(4 * SIDE * SIDE);
  const gl = renderer.getContext();
  gl.readPixels(0, 0, SIDE, SIDE, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  renderer.dispose();
  return pixels;
}

test("surroundings look the same when they are looked up in fewer steps", () => {
  const before = drawBalls();
  shortenLookUps();
  const after = drawBalls();
  // An empty or plain picture would pass the comparison below without proving anything.
  expect(new Set(before).size).toBeGreaterThan(100);
  expect(Math.max(...before.map((value, at) => Math.abs(value - after[at]!)))).toBeLessThanOrEqual(1);
});
