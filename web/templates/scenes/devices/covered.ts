import {
  type Camera,
  DoubleSide,
  FrontSide,
  type Material,
  type Mesh,
  type Scene,
  ShaderMaterial,
  UnsignedByteType,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import type { PictureSize } from "../../draw/cards";
import { isMesh } from "./models";

const VERTEX = /* glsl */ `
#include <common>
#include <skinning_pars_vertex>
void main() {
  #include <begin_vertex>
  #include <skinbase_vertex>
  #include <skinning_vertex>
  #include <project_vertex>
}
`;

/** Parts are told apart by two channels. */
const FRAGMENT = /* glsl */ `
uniform float part;
void main() { gl_FragColor = vec4( mod( part, 256.0 ) / 255.0, floor( part / 256.0 ) / 255.0, 0.0, 1.0 ); }
`;

const createMaterial = (side: typeof FrontSide | typeof DoubleSide) =>
  new ShaderMaterial({
    name: "Part",
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    uniforms: { part: { value: 0 } },
    side,
    toneMapped: false,
  });

/** Draws without some parts, but with what belongs to them. */
export function withoutParts(parts: readonly Mesh[], draw: () => void): void {
  const masks = parts.map(({ layers }) => layers.mask);
  for (const { layers } of parts) layers.mask = 0;
  draw();
  for (const [index, { layers }] of parts.entries()) layers.mask = masks[index]!;
}

/**
 * Finds the parts of a scene that others cover wholly. A processor that imitates a graphics card works out the light of
 * all that is drawn, seen or not: the pages within a book take longer than its cover.
 */
export function createCoveredParts() {
  const target = new WebGLRenderTarget(1, 1, { type: UnsignedByteType });
  const materials = [createMaterial(FrontSide), createMaterial(DoubleSide)];
  let pixels = new Uint8Array(0);

  return {
    find(renderer: WebGLRenderer, scene: Scene, camera: Camera, { width, height }: PictureSize): Mesh[] {
      const drawn: Mesh[] = [];
      scene.traverseVisible((object) => {
        if (isMesh(object) && object.layers.test(camera.layers)) drawn.push(object);
      });
      // What lies behind glass is seen, and so is glass.
      const parts = drawn.filter(({ material }) => !(material as Material).transparent);
      if (parts.length < 2) return [];
      if (target.width !== width || target.height !== height) target.setSize(width, height);
      const hooks = parts.map((part) => part.onBeforeRender);
      for (const [index, part] of parts.entries()) {
        part.onBeforeRender = (_renderer, _scene, _camera, _geometry, material) => {
          (material as ShaderMaterial).uniforms.part!.value = index + 1;
          (material as ShaderMaterial).uniformsNeedUpdate = true;
        };
      }
      const { autoClear } = renderer;
      renderer.autoClear = false;
      renderer.setRenderTarget(target);
      renderer.clear();
      for (const material of materials) {
        const isOther = (part: Mesh) => (part.material as Material).side !== material.side;
        const hidden = drawn.filter((one) => !parts.includes(one) || isOther(one));
        scene.overrideMaterial = material;
        withoutParts(hidden, () => renderer.render(scene, camera));
      }
      scene.overrideMaterial = null;
      renderer.autoClear = autoClear;
      for (const [index, part] of parts.entries()) part.onBeforeRender = hooks[index]!;

      if (pixels.length < 4 * width * height) pixels = new Uint8Array(4 * width * height);
      renderer.readRenderTargetPixels(target, 0, 0, width, height, pixels);
      const isSeen = new Uint8Array(parts.length + 1);
      for (let at = 0; at < 4 * width * height; at += 4) isSeen[pixels[at]! + 256 * pixels[at + 1]!] = 1;
      return parts.filter((_, index) => !isSeen[index + 1]);
    },
    dispose() {
      target.dispose();
      for (const material of materials) material.dispose();
    },
  };
}
