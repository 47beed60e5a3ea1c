import {
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from "three";
import { expect, test } from "vitest";
import { createCoveredParts } from "./covered";

test("only parts of which nothing is seen are left out", () => {
  const renderer = new WebGLRenderer({ canvas: new OffscreenCanvas(64, 64) as never });
  const scene = new Scene();
  const camera = new PerspectiveCamera(40, 1, 0.1, 100);
  camera.position.z = 5;
  camera.updateMatrixWorld();
  const add = (name: string, size: number, z: number, options: object = {}) => {
    const part = new Mesh(new PlaneGeometry(size, size), new MeshBasicMaterial(options));
    part.name = name;
    part.position.z = z;
    scene.add(part);
    return part;
  };
  add("cover", 2, 0);
  add("page", 1, -0.1);
  add("larger page", 2.4, -0.2);
  add("glass", 3, 1, { transparent: true });
  // Seen from behind it is nothing, and covers nothing.
  add("turned away", 3, 0.5).rotation.y = Math.PI;
  add("seen from both sides", 0.2, 0.6, { side: DoubleSide }).rotation.y = Math.PI;
  const parts = createCoveredParts();
  const found = parts.find(renderer, scene, camera, { width: 64, height: 64 });
  expect(found.map(({ name }) => name)).toEqual(["page", "turned away"]);
  expect(scene.children.every((part) => part.layers.test(camera.layers))).toBe(true);
  parts.dispose();
  renderer.dispose();
});
