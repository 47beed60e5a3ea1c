/*
 * Describes an overlay of path marks, handles and labels that has no shader text and takes no
 * image. One record of defaults is the base of the presets, while measuring a layer adds an origin
 * and a fit factor, by which the pixel sizes are then scaled. Defaults, size list, controls,
 * layout rows and presets refer to each other by the same string keys, so a renamed key has to
 * change in each of them.
 */
import type { EffectDefinition, EffectLayoutRow, EffectParams, LayerMeasures } from "../registry/definition";
import { choice, color, number, presetsOver, toggle } from "../registry/params";

/**
 * Shared by vertices and handle caps; hasVertices and hasCaps look for "none" by that exact text.
 */
const MARKS = ["none", "square", "circle", "diamond"] as const;

/**
 * The Editor preset is an empty change and so equals this record. The other presets state just
 * what differs, which means that a new default here also reaches those that don't set the key.
 */
const EDITOR = {
  sourceOpacity: 0,
  aEnable: false,
  aCompletion: 100,
  aStagger: 2,
  aOrder: "none",
  eEnable: false,
  ePoints: 100,
  eAmount: 20,
  eLength: 0.8,
  ePause: 0.25,
  eStyle: "tension",
  eEase: "snap",
  eCurve: 2,
  eMove: "both",
  eOrder: "together",
  eSeed: 1,
  vStyle: "square",
  vSize: 16,
  vColor: "#ffffff",
  vOpacity: 100,
  vStrokeColor: "#008cff",
  vStrokeWidth: 0,
  hEnable: true,
  hWidth: 2,
  hLength: 100,
  hColor: "#ffffff",
  hOpacity: 100,
  cStyle: "circle",
  cSize: 16,
  cColor: "#ffffff",
  cStrokeColor: "#008cff",
  cStrokeWidth: 0,
  pEnable: true,
  pColor: "#ffffff",
  pOpacity: 100,
  pWidth: 2,
  pAnimate: false,
  lEnable: true,
  lColor: "#ffffff",
  lSize: 28,
  originX: 0,
  originY: 0,
  fit: 1,
};

/**
 * Text values widen to plain string here, so the compiler doesn't notice a style or order that is
 * missing from its list of choices.
 */
export type PathVisualizerParams = typeof EDITOR;

/** What the overlay is drawn with wherever nothing else is stored. */
export const PATH_VISUALIZER_DEFAULTS: Readonly<PathVisualizerParams> = EDITOR;

/**
 * Lengths in pixels, which shrink with the layer. A new pixel size has to be added here or it
 * keeps its full value on small layers; hLength stays out because it is a percentage.
 */
const SIZES = ["vSize", "vStrokeWidth", "hWidth", "cSize", "cStrokeWidth", "pWidth", "lSize", "eAmount"];

/** How much smaller than usual the marks are for a small layer, or for a text. */
export function pathVisualizerFit(minSide: number, fontSize?: number): number {
  // A positive font size takes precedence over the box: size 96 gives 6, whereas a shorter side of
  // 120 gives 10. With neither, 16 stands for full size.
  const size = fontSize && fontSize > 0 ? fontSize / 16 : minSide > 0 ? minSide / 12 : 16;
  // Limits the result to 0.25 through 1, so marks shrink but never grow. A side of 120 gives 10 /
  // 16 = 0.625, and sides from 192 up give 1.
  return Math.min(16, Math.max(4, size)) / 16;
}

/** Scales all sizes by the parameter `fit`, to half steps that still show. */
export function scalePathVisualizerSizes(params: EffectParams): EffectParams {
  // A fit that is absent, zero, negative or not a number counts as 1, so sizes can't collapse or
  // turn negative.
  const fit = typeof params.fit === "number" && params.fit > 0 ? params.fit : 1;
  // Hands back the same object, not a copy, and leaves its sizes unrounded. Callers must not
  // change the result as if it were their own.
  if (fit === 1) return params;
  const scaled = { ...params };
  for (const key of SIZES) {
    const size = params[key];
    // Parameters may lack a key or hold another kind of value; these stay as they are, where
    // multiplying would give NaN.
    if (typeof size !== "number") continue;
    // Labels become whole pixels and stay at 4 or more, the lower end of their control. At fit
    // 0.375, lSize 28 gives 10.5 and rounds to 11, while vSize 16 gives 6. Other sizes go to the
    // nearest half, so a stroke of 0.5 becomes 0.
    scaled[key] = key === "lSize" ? Math.max(4, Math.round(size * fit)) : Math.round(size * fit * 2) / 2;
  }
  // Has to run after the loop, since it corrects rounded widths: a line of 2 at fit 0.25 comes out
  // as 0.5 and is raised to 1. Strokes of marks are left out and may vanish.
  for (const key of ["hWidth", "pWidth"]) {
    const width = scaled[key];
    if (typeof width === "number" && width < 1) scaled[key] = 1;
  }
  return scaled;
}

/**
 * The fit depends on the size after scaling, the origin doesn't. A box of 300 by 60 at scale 2
 * counts as 120 and gives 0.625. A missing font size passes through as undefined, so the box
 * decides.
 */
const measure = ({ x, y, width, height, scale, fontSize }: LayerMeasures): EffectParams => ({
  originX: x,
  originY: y,
  fit: pathVisualizerFit(Math.min(width, height) * scale, fontSize && fontSize * scale),
});

/**
 * Null takes the place of a uniform's name, as there is no shader to receive the value.
 */
const percent = (key: string, label: string) => number(key, label, [0, 100], null, { step: 1, unit: "%" });
/**
 * The step of half a pixel matches the rounding in scalePathVisualizerSizes.
 */
const pixels = (key: string, label: string, most: number) =>
  number(key, label, [0, most], null, { step: 0.5, unit: "px", isLength: true });
/**
 * Keys are split at single spaces, so "vColor vOpacity" puts a colour and its opacity into one
 * row. Without a condition, the property is left out instead of being set to undefined.
 */
const row = (label: string, keys: string, when?: EffectLayoutRow["when"]): EffectLayoutRow => ({
  label,
  keys: keys.split(" "),
  ...(when && { when }),
});
const hasVertices = ({ vStyle }: EffectParams) => vStyle !== "none";
const hasCaps = ({ cStyle }: EffectParams) => cStyle !== "none";

/**
 * The hidden origin and fit have no layout row because measure supplies them. presetKeeps names
 * each edit setting, those that begin with e, so a new one belongs there too. Conditions on rows
 * follow other values: Curve needs the ease "in" or "out", and Pause any order but "together".
 */
export const pathVisualizer: EffectDefinition = {
  key: "path-visualizer",
  label: "Path visualizer",
  group: "Path",
  description: "Draws the path's vertices, handles and coordinates — a blueprint of your curves",
  fragment: "",
  image: null,
  overlay: true,
  measure,
  // Moves the origin along with the layer without measuring again: 40, 10 moved by 5, -10 becomes
  // 45, 0. Fit is left out, since a move doesn't change the size. Both origins must be present, as
  // Number turns undefined into NaN.
  followOrigin: ({ originX, originY }, by) => ({
    originX: Number(originX) + by.x,
    originY: Number(originY) + by.y,
  }),
  fit: scalePathVisualizerSizes,
  presetKeeps: [
    "eEnable",
    "eStyle",
    "ePoints",
    "eAmount",
    "eLength",
    "ePause",
    "eEase",
    "eCurve",
    "eMove",
    "eOrder",
    "eSeed",
  ],
  params: [
    percent("sourceOpacity", "Source opacity"),
    toggle("aEnable", "Animation"),
    percent("aCompletion", "Completion"),
    number("aStagger", "Stagger", [0, 30], null, { step: 0.5, unit: "f" }),
    choice("aOrder", "Order", ["none", "reverse", "random"]),
    toggle("eEnable", "Edits"),
    number("ePoints", "Edited points", [1, 100], null, { step: 1, unit: "%" }),
    pixels("eAmount", "Edit amount", 80),
    number("eLength", "Edit length", [0.1, 3], null, { step: 0.05, unit: "s" }),
    number("ePause", "Edit pause", [0, 3], null, { step: 0.05, unit: "s" }),
    choice("eStyle", "Edit style", ["tension", "free"]),
    choice("eEase", "Edit ease", ["snap", "smooth", "in", "out", "linear"]),
    number("eCurve", "Edit curve", [1, 5], null, { step: 0.05 }),
    choice("eMove", "Edit move", ["both", "points", "handles"]),
    choice("eOrder", "Edit order", ["together", "random", "forward", "reverse"]),
    number("eSeed", "Edit seed", [1, 99], null, { step: 1 }),
    choice("vStyle", "Vertex shape", MARKS),
    pixels("vSize", "Vertex size", 64),
    color("vColor", "Vertex color"),
    percent("vOpacity", "Vertex opacity"),
    color("vStrokeColor", "Vertex stroke color"),
    pixels("vStrokeWidth", "Vertex stroke width", 20),
    toggle("hEnable", "Handles"),
    pixels("hWidth", "Handle width", 20),
    number("hLength", "Handle length", [0, 200], null, { step: 1, unit: "%" }),
    color("hColor", "Handle color"),
    percent("hOpacity", "Handle opacity"),
    choice("cStyle", "Cap shape", MARKS),
    pixels("cSize", "Cap size", 64),
    color("cColor", "Cap color"),
    color("cStrokeColor", "Cap stroke color"),
    pixels("cStrokeWidth", "Cap stroke width", 20),
    toggle("pEnable", "Path"),
    color("pColor", "Path color"),
    percent("pOpacity", "Path opacity"),
    pixels("pWidth", "Path width", 20),
    toggle("pAnimate", "Draw on"),
    toggle("lEnable", "Labels"),
    color("lColor", "Label color"),
    number("lSize", "Label size", [4, 120], null, { step: 1, unit: "px", isLength: true }),
    number("originX", "Origin X", [-100000, 100000], null, { hidden: true }),
    number("originY", "Origin Y", [-100000, 100000], null, { hidden: true }),
    number("fit", "Fit", [0, 1], null, { hidden: true }),
  ],
  layout: [
    { rows: [row("Source", "sourceOpacity")] },
    {
      title: "Animation",
      toggle: { key: "aEnable", kind: "switch" },
      rows: [row("Completion", "aCompletion"), row("Stagger", "aStagger"), row("Order", "aOrder")],
    },
    {
      title: "Edits",
      toggle: { key: "eEnable", kind: "switch" },
      rows: [
        row("Style", "eStyle"),
        row("Points", "ePoints"),
        row("Amount", "eAmount"),
        row("Length", "eLength"),
        row("Pause", "ePause", ({ eOrder }) => eOrder !== "together"),
        row("Ease", "eEase"),
        row("Curve", "eCurve", ({ eEase }) => eEase === "in" || eEase === "out"),
        row("Move", "eMove"),
        row("Order", "eOrder"),
        row("Seed", "eSeed"),
      ],
    },
    {
      title: "Vertices",
      rows: [
        row("Shape", "vStyle"),
        row("Size", "vSize", hasVertices),
        row("Fill", "vColor vOpacity", hasVertices),
        row("Stroke", "vStrokeColor", hasVertices),
        row("Weight", "vStrokeWidth", hasVertices),
      ],
    },
    {
      title: "Handles",
      toggle: { key: "hEnable", kind: "eye" },
      rows: [
        row("Width", "hWidth"),
        row("Length", "hLength"),
        row("Color", "hColor hOpacity"),
        row("Caps", "cStyle"),
        row("Cap size", "cSize", hasCaps),
        row("Cap fill", "cColor", hasCaps),
        row("Cap stroke", "cStrokeColor", hasCaps),
        row("Cap weight", "cStrokeWidth", hasCaps),
      ],
    },
    {
      title: "Path",
      toggle: { key: "pEnable", kind: "eye" },
      rows: [
        row("Color", "pColor pOpacity"),
        row("Width", "pWidth"),
        row("Draw on", "pAnimate", ({ aEnable }) => aEnable === true),
      ],
    },
    {
      title: "Labels",
      toggle: { key: "lEnable", kind: "eye" },
      rows: [row("Color", "lColor"), row("Size", "lSize")],
    },
  ],
  presets: presetsOver<PathVisualizerParams>(EDITOR, {
    Editor: {},
    Specimen: { vSize: 8, hEnable: false, lEnable: false, pWidth: 1, sourceOpacity: 0 },
    "Accent points": {
      vSize: 8,
      vColor: "#d8ff3e",
      hEnable: false,
      lEnable: false,
      pEnable: false,
      sourceOpacity: 100,
    },
    Outline: {
      vStyle: "none",
      hEnable: false,
      lEnable: false,
      pWidth: 1,
      pColor: "#9a9a9a",
      sourceOpacity: 0,
    },
    Blueprint: {
      vStyle: "diamond",
      vSize: 10,
      vColor: "#ffffff",
      vStrokeWidth: 2,
      vStrokeColor: "#2f6bff",
      hWidth: 1.5,
      hColor: "#8fb2ff",
      cStyle: "circle",
      cSize: 8,
      cColor: "#8fb2ff",
      pColor: "#8fb2ff",
      pWidth: 1.5,
      lEnable: false,
      sourceOpacity: 20,
    },
    Reveal: {
      vStyle: "diamond",
      vSize: 12,
      cSize: 10,
      lEnable: false,
      sourceOpacity: 20,
      aEnable: true,
      aCompletion: 100,
      aStagger: 2,
      aOrder: "none",
      pAnimate: true,
    },
  }),
};
