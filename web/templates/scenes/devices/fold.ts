import { clamp01, smoothStep } from "@ground/basics";
import {
  LinearFilter,
  LinearMipmapLinearFilter,
  type Texture,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import { copyPass, runPass } from "./passes";

/** A picture in all sizes, by which it is blurred: those of films come in one. */
class FoldScreenPass {
  private readonly pass = copyPass();
  private target: WebGLRenderTarget | null = null;

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {}

  run(renderer: WebGLRenderer, source: Texture): Texture {
    this.target ??= new WebGLRenderTarget(this.width, this.height, {
      generateMipmaps: true,
      minFilter: LinearMipmapLinearFilter,
      magFilter: LinearFilter,
      depthBuffer: false,
      anisotropy: 4,
    });
    this.pass.uniforms.source.value = source;
    runPass(renderer, this.pass, this.target);
    return this.target.texture;
  }

  release(): void {
    this.target?.dispose();
    this.pass.dispose();
  }
}

/** The screens of a phone that folds, in pixels; while it moves they are blurred from smaller copies. */
const FOLD_INNER_PASS_SIZE = { width: 2853, height: 2007 };
const FOLD_COVER_PASS_SIZE = { width: 1398, height: 2034 };
const FOLD_PASS_SCALE = 0.6;
const passFor = ({ width, height }: { width: number; height: number }) =>
  new FoldScreenPass(Math.round(width * FOLD_PASS_SCALE), Math.round(height * FOLD_PASS_SCALE));
export const createFoldPasses = () => ({
  inner: passFor(FOLD_INNER_PASS_SIZE),
  cover: passFor(FOLD_COVER_PASS_SIZE),
});

/** What unfolding does to the picture of a screen: it blurs and darkens from one edge on. */
export interface FoldWipe {
  amount: number;
  /** Where the blur begins and where it is full, as shares of the screen's width from its left edge. */
  reach: readonly [from: number, to: number];
  bright: number;
  /** How far the picture has slid to the left, as a share of its width. */
  shift: number;
}

/** The inner screen of a phone that is open by a share. */
export function innerFoldWipe(open: number): FoldWipe {
  const brightness = open <= 1 / 3 ? 0.15 + 0.3 * open : 0.25 + 0.75 * 1.5 * (open - 1 / 3);
  return {
    amount: clamp01(1.2 - 1.2 * open),
    reach: [0.55, 0],
    bright: smoothStep(0.1, 1, brightness),
    shift: 0,
  };
}

/**
 * The outer screen: what it repeats of the inner one goes out over the last quarter of the opening; a picture of its
 * own comes to rest there.
 */
export function coverFoldWipe(open: number, hasOwnPicture: boolean): FoldWipe {
  const left = 1 - smoothStep(0.75, 1, open);
  const amount = clamp01(1.2 * open) * (hasOwnPicture ? left : 1);
  return { amount, reach: [0, 0.9], bright: hasOwnPicture ? 1 : left, shift: 0.23 * amount };
}
