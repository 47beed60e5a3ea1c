import type { TemplateParams } from "@engine/world/templates";
import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  formatDegreesExact,
  formatPercent,
  formatSeconds,
  type ManifestParam,
  options,
  ratioOptionsParam,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { readStack3d, type STACK3D_DEFAULTS } from "./family";
import { STACK3D_PRESETS } from "./presets";

const lockedSliders = ["visible", "pause"];

const whileSpread = <C extends ManifestParam>(control: C): C => ({
  ...control,
  when: ({ spread }: TemplateParams) => typeof spread === "number" && spread !== 0,
});

const STACK3D_MANIFEST: ControlsOf<typeof STACK3D_DEFAULTS, "cutAt" | "stagger"> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("style", "Style", [
        ["front", "Front"],
        ["fall", "Fall"],
        ["cut", "Cut"],
        ["fade", "Fade"],
      ]),
      options("direction", "Direction", [
        ["forward", "Out"],
        ["reverse", "In"],
      ]),
      {
        ...options("exitSide", "Side", [
          ["down", "Down"],
          ["up", "Up"],
        ]),
        // Cards that are cut off or fade away travel nowhere.
        when: ({ style }) => style === "front" || style === "fall",
      },
      slider("count", "Count", 2, 24, 1),
      slider("visible", "Visible", 1, 24, 1),
      slider("planeSize", "Plane size", 20, 500, 1, formatPercent),
      ratioOptionsParam,
      customRatioPairParam,
      slider("cornerRadius", "Corners", 0, 100, 1, formatPercent),
      slider("contrast", "Contrast", 0, 100, 1, formatPercent),
      slider("roll", "Roll", 0, 20, 0.5, formatDegreesExact),
      slider("fade", "Fade", 0, 100, 1, formatPercent),
    ],
  },
  {
    title: "Distribution",
    tab: "animation",
    controls: [
      options("anchor", "Anchor", [
        ["front", "Front"],
        ["free", "Center"],
      ]),
      slider("gap", "Gap", 10, 200, 1, formatPercent),
      slider("stepX", "Step X", -60, 60, 1, formatPercent),
      slider("stepY", "Step Y", -60, 60, 1, formatPercent),
      slider("spread", "Spread", -180, 180, 1, formatDegreesExact),
      whileSpread(
        options("spreadMode", "Spread mode", [
          ["flat", "Flat"],
          ["radial", "Radial"],
        ]),
      ),
      whileSpread(slider("spreadDir", "Spread direction", -180, 180, 1, formatDegreesExact)),
      whileSpread(slider("spreadAmp", "Spread amplitude", 0, 300, 1, formatPercent)),
    ],
  },
  {
    title: "Camera",
    tab: "animation",
    controls: [
      slider("rotationX", "Tilt X", -180, 180, 1, formatDegreesExact),
      slider("rotationY", "Tilt Y", -180, 180, 1, formatDegreesExact),
      slider("rotationZ", "Tilt Z", -180, 180, 1, formatDegreesExact),
      slider("distance", "Distance", 10, 1000, 1),
      slider("perspective", "Perspective", 0, 2000, 1),
      slider("offsetX", "Offset X", -100, 100, 1, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 1, formatPercent),
    ],
  },
  {
    title: "Motion",
    tab: "animation",
    controls: [
      shownWhile("style", "cut", slider("cutAt", "Cut at", 5, 95, 1, formatPercent, 72)),
      shownWhile("style", "front", slider("frontTilt", "Front angle", -360, 360, 1, formatDegreesExact)),
      options("entry", "Entry", [
        ["movefade", "Fade"],
        ["move", "Move"],
        ["pop", "Pop"],
      ]),
      slider("entryOffset", "Travel", -100, 100, 1, formatPercent),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 0.5, 45, 0.5, formatSeconds),
      slider("pause", "Pause", 0, 3, 0.01, formatSeconds),
      slider("stagger", "Stagger", 0, 0.5, 0.01, formatSeconds, 0),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  positions: (params) => readStack3d(params).count,
  controls: STACK3D_MANIFEST,
  presets: STACK3D_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).poseStack3dCards),
  lockedSliders,
};
