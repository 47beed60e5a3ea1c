import { PaintKind } from "@document/world/core";
import {
  buildGpuUniforms,
  chooseEffectEngine,
  defaultEffectParams,
  type EffectDefinition,
  type EffectParams,
  type EffectPreset,
  EffectTextureSlot,
  effectTimeSeconds,
  type GpuUniforms,
  getEffectRenderer,
  prepareEffectImage,
  presetEffectParams,
  withSizingDefaults,
} from "@picture/effects";
import { ensureVideoDecoder, getImageDecoder } from "@picture/media/shown";
import { onCleanup } from "solid-js";
import type { EffectSubject } from "../catalogue";
import { createCpuPreview } from "./cpu-preview";
import {
  createPreviewLoop,
  drawCovering,
  fitToScreen,
  type Picture,
  type Preview,
  showsAlready,
} from "./loop";
import { schematicOf } from "./schematics";
import { captureSubjectOnce } from "./subject";

interface ShaderPreviewState extends Preview {
  definition: EffectDefinition;
  mode: "effect" | "fill";
  params: EffectParams;
  uniforms: GpuUniforms;
  subject: EffectSubject;
  slot: EffectTextureSlot;
  drawOnCpu: ReturnType<typeof createCpuPreview>;
}

/** When the first preview was drawn: all of the page run on one clock. */
let epoch: number | undefined;

const usePreview = createPreviewLoop<ShaderPreviewState>((preview, now) => {
  epoch ??= now;
  const place = fitToScreen(preview.canvas);
  if (place) drawPreview(preview, place.ctx, place.ratio, now, (now - epoch) / 1000);
});

function drawPreview(
  preview: ShaderPreviewState,
  ctx: CanvasRenderingContext2D,
  ratio: number,
  now: number,
  seconds: number,
): void {
  const { canvas, definition, mode, params, subject, uniforms } = preview;
  const { clientWidth: width, clientHeight: height } = canvas;
  const schematic = schematicOf(definition);
  if (schematic) {
    ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
    ctx.clearRect(0, 0, width, height);
    schematic(ctx, params, width, height, seconds);
    ctx.setTransform(1, 0, 0, 1, 0, 0);
    return;
  }
  const time = effectTimeSeconds(params, seconds);
  if (mode === "effect" && chooseEffectEngine(definition, params) === "cpu") {
    preview.drawOnCpu(ctx, ratio, now, time);
    return;
  }
  const renderer = getEffectRenderer();
  if (!renderer || !definition.fragment) return;
  if (!renderer.isReady(definition)) {
    void renderer.prepare(definition);
    return;
  }
  let image: { slot: EffectTextureSlot; source: Picture } | null = null;
  if (definition.image !== null || definition.isImageUniform) {
    const taken = mode === "effect" ? captureSubjectOnce(subject) : null;
    const moves = definition.readsTime?.(params) ?? renderer.readsTime(definition);
    if (mode === "effect" && !moves && showsAlready(preview, taken?.takenAt)) return;
    let source: Picture | null = mode === "effect" ? (taken?.canvas ?? null) : mediaOf(preview);
    if (source && definition.image && definition.image !== "raw") {
      const prepared = prepareEffectImage(definition.image, source).bitmap;
      if (!prepared) {
        ctx.clearRect(0, 0, canvas.width, canvas.height);
        drawCovering(ctx, source);
        return;
      }
      source = prepared;
    }
    image = source && { slot: preview.slot, source };
  }
  const result = renderer.render({
    def: definition,
    uniforms: mode === "effect" ? withSizingDefaults(uniforms) : uniforms,
    timeSeconds: time,
    width,
    height,
    deviceScale: ratio,
    image,
  });
  ctx.clearRect(0, 0, canvas.width, canvas.height);
  if (!result) return;
  const { sx, sy, sw, sh } = result;
  ctx.drawImage(result.canvas, sx, sy, sw, sh, 0, 0, canvas.width, canvas.height);
}

/** The picture or film frame that the layer is filled with. */
function mediaOf({ canvas, subject: { world, eid } }: ShaderPreviewState): Picture | null {
  const { Cache, Paint } = world.components;
  for (const fill of Cache.fills[eid] ?? []) {
    if (Paint[fill] === PaintKind.IMAGE) {
      return getImageDecoder(world, fill)?.decoder.getBitmap(canvas.clientWidth, canvas.clientHeight) ?? null;
    }
    if (Paint[fill] === PaintKind.VIDEO) return ensureVideoDecoder(world, fill)?.toBitmap() ?? null;
  }
  return null;
}

/** An effect on a layer, or a shader paint as it fills one. */
export function ShaderPreview(props: {
  definition: EffectDefinition;
  /** The first one unless given. */
  preset?: EffectPreset;
  mode: "effect" | "fill";
  subject: EffectSubject;
  class?: string;
}) {
  let canvas!: HTMLCanvasElement;
  const slot = new EffectTextureSlot();
  onCleanup(() => slot.dispose());
  usePreview(() => {
    const { definition, mode, preset, subject } = props;
    const params = preset ? presetEffectParams(definition, preset) : defaultEffectParams(definition);
    const uniforms = buildGpuUniforms(definition, params);
    const drawOnCpu = createCpuPreview(definition, params, subject);
    return { canvas, isVisible: false, definition, mode, params, uniforms, subject, slot, drawOnCpu };
  });
  return <canvas ref={canvas} class={props.class} />;
}
