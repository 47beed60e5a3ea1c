import { type EditorWorld, entitySubtree } from "@document/world/core";
import { type Affine, multiplyAffine } from "@document/world/geometry";

/**
 * Draws a layer as if the canvas lay elsewhere: until the returned function is called, the places of all that is in
 * the layer, and the camera, are moved by `by`. These are derived values, no edits.
 */
export function moveSubtree(world: EditorWorld, layer: number, by: Affine): () => void {
  const { WorldTransform: m } = world.components;
  const members = entitySubtree(world, layer).filter((eid) => m.a[eid] !== undefined);
  const before = new Float64Array(members.length * 6);
  for (const [at, eid] of members.entries()) {
    before.set([m.a[eid], m.b[eid], m.c[eid], m.d[eid], m.e[eid], m.f[eid]], at * 6);
    const { a, b, c, d, e, f } = multiplyAffine(by, {
      a: m.a[eid],
      b: m.b[eid],
      c: m.c[eid],
      d: m.d[eid],
      e: m.e[eid],
      f: m.f[eid],
    });
    [m.a[eid], m.b[eid], m.c[eid], m.d[eid], m.e[eid], m.f[eid]] = [a, b, c, d, e, f];
  }
  const { camera, resolution } = world;
  const scaled = multiplyAffine(by, {
    a: camera.a * resolution,
    b: camera.b * resolution,
    c: camera.c * resolution,
    d: camera.d * resolution,
    e: camera.e * resolution,
    f: camera.f * resolution,
  });
  world.camera = {
    a: scaled.a / resolution,
    b: scaled.b / resolution,
    c: scaled.c / resolution,
    d: scaled.d / resolution,
    e: scaled.e / resolution,
    f: scaled.f / resolution,
  };
  return () => {
    world.camera = camera;
    for (const [at, eid] of members.entries()) {
      const [a, b, c, d, e, f] = before.subarray(at * 6);
      [m.a[eid], m.b[eid], m.c[eid], m.d[eid], m.e[eid], m.f[eid]] = [a, b, c, d, e, f];
    }
  };
}
