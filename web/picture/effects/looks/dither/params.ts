/*
 * Describes the settings of the dither effect: their defaults, ranges, the conditions under which
 * each is shown, and the presets. The conditions follow what the two engines read, so a control
 * appears where it has a say. Settings with a uniform name also feed the shader; others, such as
 * the diffusion strength, are read when drawing on the processor or when the palette is built.
 */
import type { EffectParam, EffectParams } from "../../registry/definition";
import { choice, color, number, presetsOver, shownWhile, toggle, whileIs } from "../../registry/params";
import { SIGNAL_DEFAULTS, SIGNAL_PARAMS, type SignalParams } from "../kit/signal";
import { DITHER_METHODS, isScreen, spreadsError } from "./methods";
import { DITHER_PALETTE_CHOICES, hasOwnInks, mapsByColor } from "./palettes";

/**
 * These values also define the type `DitherParams`, so a new setting needs its default here before
 * the drawing code can read it.
 */
const BASE = {
  algo: "Atkinson",
  pixel: 3,
  dScale: 7,
  dAngle: 45,
  strength: 1,
  serp: true,
  bias: 0,
  dStable: 0.08,
  noise: 0,
  animNoise: false,
  dPal: "1-bit",
  dLevels: 4,
  dMap: "Tone",
  dSpread: 0.5,
  bg: "#0e0e10",
  fg: "#ece7da",
  fg2: "#7f8cff",
  paper: true,
  underlay: 0,
};

export type DitherParams = typeof BASE;

/**
 * White and blue noise move without any added noise, because the frame shifts their thresholds.
 * Gradient noise does not use the frame, so it moves only through the added noise.
 */
const hasMovingNoise = ({ noise, algo }: EffectParams) =>
  Number(noise) > 0 || algo === "White noise" || algo === "Blue noise";

/**
 * The map under `algo` sends the index in `DITHER_METHODS`, the same number that the shader's
 * comparisons are built from. Reordering that list keeps both in step; numbers written by hand
 * would not.
 */
export const DITHER_PARAMS: readonly EffectParam[] = [
  choice("algo", "Method", DITHER_METHODS, {
    uniform: "u_algo",
    map: Object.fromEntries(DITHER_METHODS.map((method, index) => [method, index])),
  }),
  number("pixel", "Pixel", [1, 16], "u_pixel", { step: 1 }),
  ...shownWhile(
    ({ algo }) => isScreen(algo),
    [
      number("dScale", "Pattern", [2, 40], "u_scale2", { step: 0.5 }),
      number("dAngle", "Angle", [0, 180], "u_angle", {
        // Rings and spirals are measured by their distance from the middle of the layer, which a
        // turned pattern does not change.
        when: ({ algo }) => algo !== "Rings" && algo !== "Spiral",
      }),
    ],
  ),
  ...shownWhile(
    ({ algo }) => spreadsError(algo),
    [
      number("strength", "Diffusion", [0, 1.2]),
      toggle("serp", "Serpentine", null, { when: ({ algo }) => algo !== "Riemersma" }),
    ],
  ),
  number("bias", "Threshold", [-0.4, 0.4], "u_bias"),
  number("noise", "Noise", [0, 0.6], "u_noise"),
  toggle("animNoise", "Noise moves", "u_animNoise", { when: hasMovingNoise }),
  number("dStable", "Hold", [0, 0.3], null, { step: 0.005, when: ({ algo }) => spreadsError(algo) }),
  choice("dPal", "Palette", DITHER_PALETTE_CHOICES),
  number("dLevels", "Levels", [2, 8], null, { step: 1, ...whileIs("dPal", "Grey levels") }),
  choice("dMap", "Map", ["Tone", "Colour"], {
    // With own inks the signal decides, and RGB 8 goes by colour whatever is set here, so the
    // choice would change nothing.
    when: (params) => !hasOwnInks(params) && params.dPal !== "RGB 8",
  }),
  number("dSpread", "Spread", [0.05, 1.2], "u_spread", {
    // Spread is how far a threshold moves a colour: 0.5 shifts each channel by up to 0.25 either
    // way. Diffusion has no thresholds, and picking by tone takes its spread from the number of
    // inks.
    when: (params) => mapsByColor(params) && !spreadsError(params.algo),
  }),
  ...shownWhile(hasOwnInks, [
    color("fg", "Ink"),
    color("bg", "Paper"),
    color("fg2", "Accent", null, whileIs("dPal", "Three tone")),
    toggle("paper", "Paper on", "u_paper"),
    number("underlay", "Underlay", [0, 1], "u_underlay", whileIs("paper", false)),
  ]),
  ...SIGNAL_PARAMS,
];

/**
 * The base joins the effect's own defaults with those of the signal, so a preset may set values
 * such as `contrast` that `BASE` does not hold.
 */
export const DITHER_PRESETS = presetsOver<DitherParams & SignalParams>(
  { ...BASE, ...SIGNAL_DEFAULTS },
  {
    Atkinson: { algo: "Atkinson", pixel: 3 },
    "Floyd fine": { algo: "Floyd–Steinberg", pixel: 2 },
    "Blue noise": { algo: "Blue noise", pixel: 2 },
    Riemersma: { algo: "Riemersma", pixel: 2, strength: 0.9 },
    "Halftone 45°": { algo: "Dots", dScale: 7, dAngle: 45, pixel: 2 },
    Newsprint: { algo: "Clustered dot", pixel: 2, contrast: 0.25 },
    Crosshatch: { algo: "Hatch", dScale: 6, dAngle: 35, pixel: 2, contrast: 0.2 },
    "Hex screen": { algo: "Hex dots", dScale: 8, dAngle: 15, pixel: 2 },
    "Organic cells": { algo: "Cells", dScale: 9, pixel: 2 },
    "Op-art rings": { algo: "Rings", dScale: 6, pixel: 2, contrast: 0.2 },
    "Spiral screen": { algo: "Spiral", dScale: 5, pixel: 2 },
    "Ocean waves": { algo: "Wave", dScale: 7, dAngle: 20, pixel: 2, dPal: "Ocean", dMap: "Tone" },
    "Grey levels": { algo: "Bayer 8", dPal: "Grey levels", dLevels: 4, pixel: 3 },
    "Three tone": { algo: "Atkinson", dPal: "Three tone", pixel: 2 },
    "Game Boy": { algo: "Bayer 4", dPal: "Game Boy", dMap: "Tone", pixel: 4 },
    CGA: { algo: "Bayer 4", dPal: "CGA", dMap: "Colour", pixel: 3, dSpread: 0.6 },
    "PICO-8": { algo: "Bayer 8", dPal: "PICO-8", dMap: "Colour", pixel: 4, dSpread: 0.35 },
    Riso: { algo: "Floyd–Steinberg", dPal: "Riso", dMap: "Colour", pixel: 2, contrast: 0.15 },
    Thermal: { algo: "Blue noise", dPal: "Thermal", dMap: "Tone", pixel: 3 },
    "Sepia print": { algo: "Clustered dot", dPal: "Sepia", dMap: "Tone", pixel: 2 },
    "Mint hex": { algo: "Hex dots", dScale: 6, dPal: "Mint", dMap: "Tone", pixel: 2 },
  },
);
