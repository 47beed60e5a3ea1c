/*
 * Holds the values that the line patterns read, the controls that set them, and ready-made
 * combinations. The type of the values comes from the defaults, so a key added there reaches the
 * drawing code through the stage, while its control has to be added separately. Conditions on the
 * controls depend on the chosen pattern and on other values, and have to be kept in step with what
 * the drawing code reads.
 */
import type { EffectParam, EffectParams } from "../../registry/definition";
import { choice, color, number, shownWhile, toggle, whileIs } from "../../registry/params";

/**
 * Spacing, step, line width, amplitude and wavelength are multiplied by the unit of the stage;
 * `lWave` and `lTile` count in spacings.
 */
export const LINES_DEFAULTS = {
  lPattern: "Flow field",
  lSpacing: 9,
  lStep: 3,
  lWidth: 1.2,
  lWidthMod: true,
  lCut: 0.04,
  lColor: "Ink",
  lAmp: 48,
  lOcclude: true,
  lLevels: 14,
  lMajor: 5,
  lField: "Along contours",
  lNoiseMix: 0.3,
  lNoiseScale: 1.5,
  lNoiseSpeed: 0.4,
  lLen: 140,
  lAngle: 30,
  lWave: 0,
  lMod: "Thickness",
  lMaxW: 0.9,
  lFreq: 6,
  lTruchet: "Arcs",
  lTruchetBy: "Random",
  lTile: 2.4,
  lSeed: 4,
  fg: "#ece7da",
  fg2: "#7f8cff",
  bg: "#0e0e10",
  paper: false,
};

/**
 * The defaults are not `as const`, so choices have the type string and the compiler does not catch
 * a misspelt one.
 */
export type LinesParams = typeof LINES_DEFAULTS;

/**
 * These strings are the keys of the pattern table in index.ts and must match it exactly, case
 * included.
 */
const LINE_PATTERNS = ["Flow field", "Contours", "Ridgelines", "Engraving", "Spiral", "Truchet tiles"];
/**
 * The pen tests for the first two and otherwise takes the colour from the picture. Contours do
 * without the pen's choice and use the ramp for all but Ink.
 */
const LINE_COLOR_MODES = ["Ink", "Ramp to accent", "Source colour"];
const LINE_MODULATIONS = ["Thickness", "Squiggle"];
/**
 * The first turns the slope of the picture by a quarter, the second follows it as it is, and the
 * third never reads it.
 */
const FLOW_DIRECTIONS = ["Along contours", "Across contours", "Pure noise"];
const TRUCHET_TILES = ["Arcs", "Maze"];
const TRUCHET_ORIENTATIONS = ["Random", "Signal"];

/**
 * The result serves as a whole options argument or is spread beside a `step`.
 */
const only = (...patterns: string[]) => whileIs("lPattern", ...patterns);
const isFlow = ({ lPattern }: EffectParams) => lPattern === "Flow field";
const isTruchet = ({ lPattern }: EffectParams) => lPattern === "Truchet tiles";

export const LINES_PARAMS: readonly EffectParam[] = [
  choice("lPattern", "Pattern", LINE_PATTERNS),
  number("lSpacing", "Spacing", [2, 40], null, { step: 0.5 }),
  number("lStep", "Step", [0.75, 10], null, { step: 0.25, when: (params) => !isTruchet(params) }),
  number("lWidth", "Line px", [0.2, 6], null, { step: 0.05 }),
  toggle("lWidthMod", "Signal width", null, only("Flow field", "Contours", "Ridgelines", "Truchet tiles")),
  number("lCut", "Cutoff", [0, 1]),
  choice("lColor", "Color", LINE_COLOR_MODES),
  number("lAmp", "Amplitude", [0, 200], null, only("Ridgelines")),
  toggle("lOcclude", "Occlude", null, only("Ridgelines")),
  number("lLevels", "Levels", [2, 40], null, only("Contours")),
  number("lMajor", "Bold every", [0, 10], null, { step: 1, ...only("Contours") }),
  ...shownWhile(isFlow, [
    choice("lField", "Direction", FLOW_DIRECTIONS),
    number("lNoiseMix", "Noise mix", [0, 1], null, { when: ({ lField }) => lField !== "Pure noise" }),
    number("lNoiseScale", "Noise size", [0.2, 8], null, { step: 0.1 }),
    number("lNoiseSpeed", "Drift", [0, 3], null, { step: 0.05 }),
    number("lLen", "Length", [10, 600], null, { step: 5 }),
  ]),
  number("lAngle", "Angle", [0, 180], null, only("Engraving")),
  number("lWave", "Wave", [0, 3], null, { step: 0.05, ...only("Engraving") }),
  choice("lMod", "Modulation", LINE_MODULATIONS, only("Engraving", "Spiral")),
  number("lMaxW", "Max width", [0.1, 1.4], null, only("Engraving", "Spiral", "Truchet tiles")),
  ...shownWhile(
    ({ lMod }) => lMod === "Squiggle",
    [number("lFreq", "Wavelength", [1.5, 30], null, { step: 0.5, ...only("Engraving", "Spiral") })],
  ),
  ...shownWhile(isTruchet, [
    choice("lTruchet", "Tiles", TRUCHET_TILES),
    choice("lTruchetBy", "Orientation", TRUCHET_ORIENTATIONS),
    number("lTile", "Tile size", [1, 8], null, { step: 0.1 }),
  ]),
  number("lSeed", "Seed", [1, 99], null, only("Flow field", "Truchet tiles")),
  color("fg", "Ink"),
  color("fg2", "Accent", null, {
    // Contours use the ramp for Source colour too, so the accent counts there even without Ramp to
    // accent.
    when: ({ lColor, lPattern }) => lColor === "Ramp to accent" || lPattern === "Contours",
  }),
  toggle("paper", "Paper on"),
  color("bg", "Paper", null, {
    // Ridgelines that hide each other are filled with this colour, even while the paper is off.
    when: ({ paper, lPattern, lOcclude }) =>
      paper === true || (lPattern === "Ridgelines" && lOcclude === true),
  }),
];

/**
 * A preset names only some of the values; `blur` and `contrast` are not among LINES_DEFAULTS. A
 * squiggle needs a step well below its wavelength: 5 against 1.2 gives about four places per wave,
 * where the default step of 3 would give fewer than two and lose the swing.
 */
export const LINES_PRESETS = {
  "Flow field": {
    lPattern: "Flow field",
    lField: "Along contours",
    lNoiseMix: 0.35,
    lSpacing: 8,
    lColor: "Source colour",
  },
  "Noise flow": {
    lPattern: "Flow field",
    lField: "Pure noise",
    lSpacing: 7,
    lNoiseScale: 2.2,
    lLen: 220,
    lColor: "Ramp to accent",
  },
  "Gradient hair": {
    lPattern: "Flow field",
    lField: "Across contours",
    lNoiseMix: 0.15,
    lSpacing: 5,
    lWidth: 0.7,
    lLen: 60,
  },
  Topography: { lPattern: "Contours", lLevels: 16, lMajor: 4, lStep: 3, blur: 3, lColor: "Ramp to accent" },
  Isobars: {
    lPattern: "Contours",
    lLevels: 30,
    lMajor: 0,
    lStep: 2.5,
    blur: 5,
    lWidth: 0.8,
    lWidthMod: false,
  },
  Ridgelines: { lPattern: "Ridgelines", lSpacing: 11, lAmp: 60, contrast: 0.2, paper: true },
  Engraving: { lPattern: "Engraving", lAngle: 30, lSpacing: 8, lWave: 0.8, lMaxW: 0.95 },
  "Wave engraving": { lPattern: "Engraving", lAngle: 0, lSpacing: 7, lWave: 2.4, lMaxW: 1 },
  Squiggle: {
    lPattern: "Engraving",
    lMod: "Squiggle",
    lAngle: 0,
    lSpacing: 10,
    lFreq: 5,
    lMaxW: 1.1,
    lStep: 1.2,
  },
  Spiral: { lPattern: "Spiral", lSpacing: 8, lMaxW: 0.95, lStep: 2 },
  "Spiral squiggle": { lPattern: "Spiral", lMod: "Squiggle", lSpacing: 9, lFreq: 4, lMaxW: 1.1, lStep: 1 },
  Truchet: { lPattern: "Truchet tiles", lSpacing: 10, lTile: 2.4 },
  Maze: { lPattern: "Truchet tiles", lTruchet: "Maze", lSpacing: 7, lTile: 2, lWidthMod: true },
};
