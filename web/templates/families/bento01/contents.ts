import type { TemplateParams } from "@document/world/templates";
import {
  type ControlsOf,
  curve,
  formatPixels,
  formatSeconds,
  type ManifestParam,
  slider,
  toggle,
} from "../../registry/controls";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { openBento } from "./draw";
import { buildBentoFromPresets } from "./edits";
import { type BENTO01_DEFAULTS, bento01, readBento } from "./family";
import { bentoSlotTime } from "./timing";

const hasSeveral = (params: TemplateParams) => readBento(params).layouts.length > 1;
const whileSeveral = <C extends ManifestParam>(control: C): C => ({ ...control, when: hasSeveral });

const BENTO01_MANIFEST: ControlsOf<typeof BENTO01_DEFAULTS> = [
  {
    title: "Bento",
    tab: "composition",
    controls: [{ kind: "bentolayouts", key: "layouts", label: "Layout" }],
  },
  {
    title: "Spacing",
    tab: "composition",
    controls: [
      slider("gap", "Gap", 0, 120, 1, formatPixels),
      slider("margin", "Margin", 0, 240, 1, formatPixels),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      whileSeveral({ kind: "bentowave", key: "waves", label: "Transition" }),
      whileSeveral(slider("duration", "Duration", 0.1, 10, 0.05, formatSeconds)),
      whileSeveral(slider("delay", "Pause", 0, 10, 0.1, formatSeconds)),
      {
        ...slider("delay", "Length", 0.5, 60, 0.1, formatSeconds),
        when: (params: TemplateParams) => !hasSeveral(params),
      },
      whileSeveral(slider("stagger", "Stagger", 0, 0.5, 0.01, formatSeconds)),
      whileSeveral(toggle("videoLoop", "Loop videos")),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [whileSeveral(curve("bezier", "Feel"))] },
];

const bentoPreset = presetsOf(bento01);

const BENTO01_PRESETS = [
  bentoPreset("bento-01", 0, { ...buildBentoFromPresets(["default-1", "4x4-09"]), transition: "fade" }),
  bentoPreset("bento-02", 0, {
    ...buildBentoFromPresets(["6x6-hero-rail", "6x6-magazine"]),
    transition: "push",
    pushAxis: "left",
  }),
  bentoPreset("bento-03", 0, { ...buildBentoFromPresets(["4x4-windmill", "4x4-11"]), transition: "morph" }),
];

const blockCount = (params: TemplateParams): number => readBento(params).blocks.length;

const slotTime = (params: TemplateParams, slot: number, time: number): number =>
  bentoSlotTime(readBento(params), slot, time);

export const contents: FamilyContents = {
  positions: blockCount,
  controls: BENTO01_MANIFEST,
  presets: BENTO01_PRESETS,
  open: openBento,
  placeholders: blockCount,
  slotTime,
};
