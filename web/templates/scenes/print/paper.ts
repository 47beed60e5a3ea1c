/*
 * Keeps the three.js meshes of a print in step with its parameters. A changed shape key leads to
 * new slabs, which are matched by key with those held in a map. Where the mesher could write into
 * the old buffers, the geometry is just marked as changed; otherwise its meshes are replaced.
 * Slabs that are no longer built leave the scene.
 */
import { hasGraphicsCard } from "@ground/page";
import { BufferAttribute, BufferGeometry, DynamicDrawUsage, type Group, Mesh, Vector3 } from "three";
import { meshPaperSlab, type PaperBuffers, type PaperVertices } from "./mesh";
import type { PrintParams } from "./params";
import type { PrintFace, PrintProduct } from "./products";
import { buildPaperSlabs, type PaperSlab, printShapeKey, withFewTriangles } from "./slabs";

/** Geometry of which only the numbers change while a sheet bends. */
function geometryOf(vertices: PaperVertices): BufferGeometry {
  // The attributes hold the very arrays of the buffers, not copies, so what meshPaperSlab writes
  // later is already in the geometry and needs no more than refresh.
  const geometry = new BufferGeometry();
  const set = (name: string, values: Float32Array, size: number) =>
    geometry.setAttribute(name, new BufferAttribute(values, size).setUsage(DynamicDrawUsage));
  set("position", vertices.position, 3);
  set("normal", vertices.normal, 3);
  set("aUv", vertices.uv, 2);
  set("aPaper", vertices.paper, 3);
  set("aEdge", vertices.edge, 1);
  geometry.setIndex(new BufferAttribute(vertices.index, 1));
  return geometry;
}

/**
 * Three uploads changed arrays only when told to, and keeps old bounds until they are computed
 * anew; with stale ones a bent sheet could be culled while in view. The index is left out because
 * it doesn't change.
 */
function refresh(geometry: BufferGeometry): void {
  for (const attribute of Object.values(geometry.attributes)) attribute.needsUpdate = true;
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

export interface MeshedSlab {
  slab: PaperSlab;
  buffers: PaperBuffers;
  /** Top, bottom and edge. */
  meshes: Mesh<BufferGeometry>[];
}

/** The sheets and boards of a print, in the space that they bend in. */
export function createPaper(product: PrintProduct, space: Group) {
  const slabs = new Map<string, MeshedSlab>();
  let shape = "";

  function reshape(next: PrintParams): void {
    const key = printShapeKey(product, next);
    if (key === shape) return;
    shape = key;
    // Starts with every known key; those built again are struck out, and what remains is removed
    // at the end.
    const dropped = new Set(slabs.keys());
    for (const built of buildPaperSlabs(product, next)) {
      const slab = hasGraphicsCard() ? built : withFewTriangles(built, next);
      dropped.delete(slab.key);
      const known = slabs.get(slab.key);
      const buffers = meshPaperSlab(slab, known?.buffers ?? null);
      // The same object back means that the numbers were written in place.
      if (known?.buffers === buffers) {
        // Needed although the meshes stay: `faces` reads the size and surface from the slab.
        known.slab = slab;
        for (const { geometry } of known.meshes) refresh(geometry);
        continue;
      }
      // The triangles differ now, so the old meshes go before the map entry is overwritten.
      if (known) drop(known);
      // A slab without a rim yields two meshes instead of three.
      const parts = [buffers.top, buffers.bottom, buffers.rim].flatMap((part) => part ?? []);
      const meshes = parts.map((part) => new Mesh<BufferGeometry>(geometryOf(part)));
      space.add(...meshes);
      slabs.set(slab.key, { slab, buffers, meshes });
    }
    for (const name of dropped) {
      drop(slabs.get(name)!);
      slabs.delete(name);
    }
  }

  // Leaves the map alone; whoever calls it deletes or replaces the entry.
  function drop({ meshes }: MeshedSlab): void {
    for (const mesh of meshes) {
      mesh.removeFromParent();
      mesh.geometry.dispose();
    }
  }

  return {
    reshape,
    slabs: () => [...slabs.values()],
    /** Differs for each form that it takes. */
    get shape(): string {
      // A getter, since a plain property would keep the empty string from the start.
      return shape;
    },
    /** Where the faces lie in the scene, by their places among `slots`. */
    faces: (slots: readonly PrintFace[]) =>
      [...slabs.values()].flatMap(({ slab }) => {
        const { left, right, height, surface } = slab;
        const [top, bottom] = [height / 2, -height / 2];
        // Clockwise from the top left as one looks at the face. The bottom is therefore asked for
        // from right to left.
        const cornersOf = (from: number, to: number) =>
          [surface(from, top), surface(to, top), surface(to, bottom), surface(from, bottom)].map((point) =>
            space.localToWorld(new Vector3(...point)),
          );
        return [
          { slot: slab.top ? slots.indexOf(slab.top) : -1, corners: cornersOf(left, right) },
          { slot: slab.bottom ? slots.indexOf(slab.bottom) : -1, corners: cornersOf(right, left) },
        ].filter(({ slot }) => slot >= 0);
      }),
    release(): void {
      // The key and the map stay, so this must be the last call: reshape with the same parameters
      // would return at once and build nothing.
      for (const slab of slabs.values()) drop(slab);
    },
  };
}
