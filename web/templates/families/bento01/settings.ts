/*
 * Declares the controls and defaults of a bento that turns one layout into the next, and reads
 * stored parameters against them. The defaults come from two presets, and normalizeBentoParams
 * falls back on them where no layout is stored. Conditional controls take the same path:
 * hasSeveral reads the normalized bento, so they follow the layouts that are really used.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT } from "../../draw/easing";
import {
  control,
  curve,
  during,
  either,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { pixels, seconds } from "../../registry/units";
import { buildBentoFromPresets } from "./edits";
import { type BentoParams, normalizeBentoParams, USUAL_TRANSITION } from "./state";

/**
 * Blocks and layouts must fit together, since readLayouts keeps only places whose id is among the
 * blocks.
 */
const { blocks, layouts, count } = buildBentoFromPresets(["default-1", "4x4-09"]);

/**
 * Must not run while this module still loads: readBento and BENTO are set further down.
 */
const hasSeveral = (params: TemplateParams): boolean => readBento(params).layouts.length > 1;

export const BENTO = settings(
  {
    Bento: {
      layout: control({ kind: "bentolayouts", key: "layouts", label: "Layout" }),
      blocks: withoutControl({ is: blocks }),
      layouts: withoutControl({ is: layouts }),
      count: withoutControl({ is: count }),
    },
    Spacing: {
      gap: slider("Gap", { from: 0, to: 120, is: 12, as: pixels }),
      margin: slider("Margin", { from: 0, to: 240, is: 40, as: pixels }),
      cornerRadius: slider("Corners", { from: 0, to: 200, is: 24, as: pixels }),
      fadeBg: withoutControl({ is: "#000000" }),
    },
    Time: {
      ...during(hasSeveral, {
        wave: control({ kind: "bentowave", key: "waves", label: "Transition" }),
        duration: slider("Duration", { from: 0.1, to: 10, by: 0.05, is: 0.9, as: seconds }),
      }),
      delay: either(
        slider("Pause", { from: 0, to: 10, by: 0.1, is: 2, as: seconds, when: hasSeveral }),
        slider("Length", { from: 0.5, to: 60, by: 0.1, is: 2, as: seconds, unless: hasSeveral }),
      ),
      ...during(hasSeveral, {
        stagger: slider("Stagger", { from: 0, to: 0.5, by: 0.01, is: 0.06, as: seconds }),
        videoLoop: toggle("Loop videos", { is: false }),
      }),
      waves: withoutControl({ is: [] }),
      transition: withoutControl({ is: USUAL_TRANSITION.transition }),
      pushAxis: withoutControl({ is: USUAL_TRANSITION.pushAxis }),
      zigzagSplit: withoutControl({ is: USUAL_TRANSITION.zigzagSplit }),
    },
    Easing: during(hasSeveral, { bezier: curve("Feel", EASE_IN_OUT) }),
  },
  { Bento: { tab: "composition" }, Spacing: { tab: "composition" } },
);

/**
 * The result is remembered per params object, so a change made inside that same object goes
 * unseen. Pass a new object instead.
 */
export const readBento = (params: TemplateParams): BentoParams => normalizeBentoParams(params, BENTO);
