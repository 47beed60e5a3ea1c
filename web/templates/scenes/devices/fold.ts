import {
  LinearFilter,
  LinearMipmapLinearFilter,
  type Texture,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import { copyPass, runPass } from "./passes";

/** A picture in all sizes, by which it is blurred: those of films come in one. */
export function createBlurSource(width: number, height: number) {
  const pass = copyPass();
  let target: WebGLRenderTarget | null = null;
  return {
    take(renderer: WebGLRenderer, source: Texture): Texture {
      target ??= new WebGLRenderTarget(width, height, {
        generateMipmaps: true,
        minFilter: LinearMipmapLinearFilter,
        magFilter: LinearFilter,
        depthBuffer: false,
        anisotropy: 4,
      });
      pass.uniforms.source.value = source;
      runPass(renderer, pass, target);
      return target.texture;
    },
    release() {
      target?.dispose();
      pass.dispose();
    },
  };
}

const clamp01 = (value: number) => Math.min(1, Math.max(0, value));
const smooth = (from: number, to: number, value: number) => {
  const share = clamp01((value - from) / (to - from));
  return share * share * (3 - 2 * share);
};

/** How the inner screen of a phone looks that is open by a share: how blurred, and how bright. */
export function innerFold(open: number): { amount: number; bright: number } {
  const brightness = open <= 1 / 3 ? 0.15 + 0.3 * open : 0.25 + 0.75 * 1.5 * (open - 1 / 3);
  return { amount: clamp01(1.2 - 1.2 * open), bright: smooth(0.1, 1, brightness) };
}

/** How bright the outer screen is: it goes out over the last quarter of the opening. */
export const coverFold = (open: number): number => 1 - smooth(0.75, 1, open);
