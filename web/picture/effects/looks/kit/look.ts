import type { CpuEffectContext } from "../../registry/cpu-renderer";
import type { EffectDefinition, EffectParam, EffectParams } from "../../registry/definition";
import type { EffectGroup } from "../../registry/groups";
import { number, presetsOver } from "../../registry/params";
import {
  type AnalysisGrid,
  analyseLayer,
  type FieldSampler,
  type LayerBox,
  layerGeometry,
  sampleField,
} from "./field";
import { SIGNAL_DEFAULTS, SIGNAL_PARAMS, type SignalParams } from "./signal";

/** What the looks have in common. */
export const look = (group: EffectGroup) => ({ group, image: "raw", premultiplied: true }) as const;

/** What a look draws with. Places count from the layer's corner, in pixels. */
export interface LookStage<P>
  extends LayerBox,
    Pick<CpuEffectContext, "scale" | "seconds" | "animated" | "state"> {
  ctx: OffscreenCanvasRenderingContext2D;
  params: P & { temporal: number };
  grid: AnalysisGrid;
  field: FieldSampler;
}

interface DrawnLook<P> extends Pick<EffectDefinition, "key" | "label" | "description" | "readsTime"> {
  group?: EffectGroup;
  params: readonly EffectParam[];
  /** What the presets are made from. */
  base: P;
  presets: Readonly<Record<string, Partial<P & SignalParams>>>;
  /** How closely the layer is read: pixels on its long side. */
  detail?: (params: P) => number;
  /** The layer itself stays below what is drawn. */
  over?: boolean;
  draw: (stage: LookStage<P>) => void;
}

const DETAIL = 640;
const SMOOTHING = 0.45;

/** A look that reads the layer and draws something new in its place. */
export function drawnLook<P extends EffectParams & { paper?: boolean; bg?: string }>({
  group = "Redraw",
  params,
  base,
  presets,
  detail = () => DETAIL,
  over,
  draw,
  ...rest
}: DrawnLook<P>): EffectDefinition {
  return {
    ...rest,
    ...look(group),
    fragment: "",
    params: [
      ...params,
      number("temporal", "Smoothing", [0, 0.95]),
      ...SIGNAL_PARAMS.map((param) => ({ ...param, uniform: null })),
    ],
    presets: presetsOver<EffectParams>(
      { ...base, temporal: SMOOTHING, ...SIGNAL_DEFAULTS },
      presets as Readonly<Record<string, EffectParams>>,
    ),
    cpu(context, target) {
      const ctx = target.getContext("2d") as OffscreenCanvasRenderingContext2D;
      const values = context.params as unknown as P & SignalParams & { temporal: number };
      const box = layerGeometry(context, target);
      const grid = analyseLayer(context, box, detail(values), values, values.temporal);
      const { scale, seconds, animated, state } = context;
      if (values.paper && values.bg) {
        ctx.fillStyle = values.bg;
        ctx.fillRect(0, 0, target.width, target.height);
      }
      ctx.save();
      ctx.translate(box.left, box.top);
      if (over) {
        ctx.beginPath();
        ctx.rect(0, 0, box.width, box.height);
        ctx.clip();
      }
      const field = sampleField(grid, box);
      draw({ ...box, scale, seconds, animated, state, ctx, params: values, grid, field });
      ctx.restore();
      return { canvas: target, sx: 0, sy: 0, sw: target.width, sh: target.height, over, isBoxed: true };
    },
  };
}
