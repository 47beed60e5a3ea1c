/*
 * Fills a shape with an effect rendered through the shared WebGL renderer. Drawing resolves the
 * source picture, the size and the settings into a look, renders when that look has changed, and
 * copies the result to a canvas of its own, from which it paints. Until the renderer is ready,
 * drawing returns false and leaves the context untouched; asking for readiness also starts the
 * preparation.
 */
import type { DrawContext, ShaderFillHost } from "@picture/paint";
import { effectTimeSeconds, type StoredParams } from "../registry/codec";
import type { EffectImage } from "../registry/cpu-renderer";
import type { EffectDefinition } from "../registry/definition";
import { prepareEffectImage } from "../webgl/image-preparation";
import { getEffectRenderer } from "../webgl/renderer";
import { isLiveSource, type PictureSource, quantizeDeviceScale, renderSizeFor } from "../webgl/sizes";
import { EffectTextureSlot } from "../webgl/texture-slot";
import { readStoredParams } from "./params-memo";

export interface ShaderHost extends ShaderFillHost {
  /** What the fill's `Shader` named when the host was made. */
  readonly code: string;
  /** Fulfils once the host can draw; null when nothing is under way. */
  whenReady(): Promise<unknown> | null;
  dispose(): void;
}

/** All that a drawn picture depends on. */
type Look = readonly unknown[];

/**
 * Parts are compared by identity, so an equal but newly made object counts as a change. Both looks
 * must list their parts in the same order.
 */
const isSame = (a: Look | null, b: Look) => a?.every((part, at) => part === b[at]) ?? false;

/** Fills a shape with a paint of the registry. */
export class EffectShaderPainter implements ShaderHost {
  private readonly slot = new EffectTextureSlot();
  private look: Look | null = null;
  /** The picture of that look. */
  private readonly kept = new OffscreenCanvas(1, 1).getContext("2d")!;

  constructor(
    readonly code: string,
    private readonly definition: EffectDefinition,
  ) {}

  whenReady(): Promise<unknown> | null {
    return this.ready ? null : (getEffectRenderer()?.prepare(this.definition) ?? null);
  }

  get ready(): boolean {
    const renderer = getEffectRenderer();
    if (!renderer || renderer.isBroken(this.definition)) return false;
    if (renderer.isReady(this.definition)) return true;
    void renderer.prepare(this.definition);
    return false;
  }

  draw(
    ctx: DrawContext,
    width: number,
    height: number,
    source: PictureSource | null,
    _sourceWidth: number,
    _sourceHeight: number,
    [x, y, w, h]: readonly number[],
    seconds: number,
    stored: StoredParams,
  ): boolean {
    const { definition, slot } = this;
    const renderer = getEffectRenderer();
    if (!renderer?.isReady(definition)) return false;
    let picture = definition.image === null ? null : source;
    if (picture && definition.image && definition.image !== "raw") {
      const { bitmap } = prepareEffectImage(definition.image, picture);
      // Without a prepared bitmap the source itself is painted into its box, and that counts as
      // drawn.
      if (!bitmap) {
        ctx.drawImage(picture as CanvasImageSource, x, y, w, h);
        return true;
      }
      picture = bitmap;
    }

    const { a, b } = ctx.getTransform();
    // The length of the transformed x axis, so rotation doesn't alter the scale: a = 0 and b = 2
    // give 2.
    const deviceScale = quantizeDeviceScale(Math.hypot(a, b));
    const size = renderSizeFor(width, height, deviceScale);
    const { params, uniforms } = readStoredParams(definition, stored);
    const timeSeconds = effectTimeSeconds(params, seconds);
    // For an effect that doesn't read the time it is held at 0 in the look, or each frame of
    // playback would force a new rendering.
    const time = renderer.readsTime(definition) ? timeSeconds : 0;
    const look = [uniforms, size.w, size.h, time, picture];
    // A live source can change its content while staying the same object, which the comparison
    // can't notice.
    if (!isSame(this.look, look) || isLiveSource(picture)) {
      const image = picture && { slot, source: picture };
      const drawn = renderer.render({
        def: definition,
        uniforms,
        timeSeconds,
        width,
        height,
        deviceScale,
        image,
      });
      // The look stays as it was, so it still describes the kept picture.
      if (!drawn) return false;
      this.keep(drawn);
      this.look = look;
    }
    ctx.drawImage(this.kept.canvas, 0, 0, width, height);
    return true;
  }

  private keep({ canvas, sx, sy, sw, sh }: EffectImage): void {
    const { kept } = this;
    if (kept.canvas.width !== sw || kept.canvas.height !== sh) {
      kept.canvas.width = sw;
      kept.canvas.height = sh;
    }
    // Replaces the old pixels, transparent ones included; with the default mode the last picture
    // would show through. Resizing a canvas resets this setting, so it is set after that.
    kept.globalCompositeOperation = "copy";
    kept.drawImage(canvas, sx, sy, sw, sh, 0, 0, sw, sh);
  }

  dispose(): void {
    this.slot.dispose();
    // The kept picture is emptied below, so its look must not match any later drawing.
    this.look = null;
    this.kept.canvas.width = this.kept.canvas.height = 0;
  }
}
