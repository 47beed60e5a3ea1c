import type { PictureSource } from "./sizes";

/** The copy of a painter's picture on the graphics card. */
export class EffectTextureSlot {
  texture: WebGLTexture | null = null;
  /** The context that the texture belongs to. */
  gl: WebGL2RenderingContext | null = null;
  lastSource: PictureSource | null = null;
  width = 1;
  height = 1;

  dispose(): void {
    this.gl?.deleteTexture(this.texture);
    this.texture = null;
    this.lastSource = null;
  }
}
