import type { TemplateParams } from "@document/world/templates";
import { customRatioOf, RATIOS } from "../draw/params";
import type { FillKeys } from "./fills";

/** What the panel of a template shows: controls in sections, in this order. */
export interface ControlSection {
  title: string;
  tab: "animation" | "composition";
  controls: readonly ManifestParam[];
  /** A sentence above them. */
  note?: string;
  /** For what is rarely set: it starts closed. */
  collapsible?: boolean;
}

/** All controls of a family, in the order in which they show. */
export type TemplateManifest = readonly ControlSection[];

interface ControlBase {
  key: string;
  label: string;
  /** Shown only while this holds; a hidden control keeps its value. */
  when?: (params: TemplateParams) => boolean;
}

export interface SliderControl extends ControlBase {
  kind: "slider";
  min: number;
  max: number;
  step: number;
  format?: (value: number) => string;
  /** What it shows while the parameter is missing; else its least value. */
  fallback?: number | ((params: TemplateParams) => number);
  /** All that a new value sets, where it is more than the parameter itself. */
  write?: (value: number, params: TemplateParams) => TemplateParams;
  /** Decides whether it can have keyframes, where the rule for all sliders says otherwise. */
  keyframe?: boolean;
  /** The unit in which people set it, where that isn't the stored one. */
  ui?: ShownUnit;
  /** Values that can be set at a press. */
  chips?: readonly { label: string; value: number }[];
}

/** Another scale for the same value: a slider shows and takes this one. */
export interface ShownUnit {
  min: number;
  max: number;
  step: number;
  format(shown: number): string;
  toUi(value: number): number;
  fromUi(shown: number): number;
}

/** The number that a slider shows: the stored one, else what stands in for it. */
export function sliderValue({ key, min, fallback }: SliderControl, params: TemplateParams): number {
  const standIn = typeof fallback === "function" ? fallback(params) : fallback;
  return ([params[key], standIn].find((value) => Number.isFinite(value)) as number | undefined) ?? min;
}

export interface ControlOption {
  value: string;
  label: string;
  icon?: string;
  /** Turns the icon. */
  iconClass?: string;
  /** A colour that stands for the choice in a list. */
  swatch?: string;
  /** The address of a picture that stands for the choice. */
  image?: string;
}

export interface OptionsControl extends ControlBase {
  kind: "options";
  /** Values that it takes besides those that it offers now. */
  alsoTakes?: readonly string[];
  options: (params: TemplateParams) => readonly ControlOption[];
  display?: "select" | "segmented";
  /** The choice shown, where it is more than the parameter itself. */
  read?: (params: TemplateParams) => string;
  /** All that a choice sets, where it is more than the parameter itself. */
  write?: (value: string, params: TemplateParams) => TemplateParams;
}

export interface ToggleControl extends ControlBase {
  kind: "toggle";
  /** Whether it shows as on, where that is more than the parameter being true. */
  read?: (params: TemplateParams) => boolean;
}

/** Holds a text such as "#e9e7e3"; while there is none, `fallback` or the family's default shows. */
export interface ColorControl extends ControlBase {
  kind: "color";
  fallback?: string;
  /** Where its opacity is kept, 0 to 100; 100 while there is none. */
  opacityKey?: string;
}

/** The path of a camera over a 7 by 7 grid: a list of stops, as `Waypoint` describes them. */
export interface WaypointsControl extends ControlBase {
  kind: "waypoints";
}

export interface CurveControl extends ControlBase {
  kind: "curve";
}

/** Two numbers side by side. */
export interface PairControl extends Omit<ControlBase, "key"> {
  kind: "pair";
  keyX: string;
  keyY: string;
  prefixX: string;
  prefixY: string;
  min: number;
  max: number;
  step: number;
  fallbackX: number;
  fallbackY: number;
  /** What the two amount to. */
  readout?: (params: TemplateParams) => string;
}

/** A colour, a gradient or a picture. */
export interface FillControl extends Omit<ControlBase, "key">, FillKeys {
  kind: "fill";
  /** Only pictures can be chosen. */
  imageOnly?: boolean;
  /** Other frames can be chosen as pictures. */
  frames?: boolean;
  /** Where it is kept whether the part shows at all. */
  showKey?: string;
  /** What the part is called where it can be pressed on the canvas. */
  part?: string;
}

/** The layouts of a bento, their blocks and grids. */
export interface BentoLayoutsControl extends ControlBase {
  kind: "bentolayouts";
}

/** How the layouts of a bento turn into each other. */
export interface BentoWaveControl extends ControlBase {
  kind: "bentowave";
}

/** Words that stand in the template; `placeholder` shows while there are none. */
export interface TextControl extends ControlBase {
  kind: "text";
  placeholder: string;
  isLong?: boolean;
}

/** A picture of the project, kept alone. */
export interface PictureControl extends ControlBase {
  kind: "picture";
  /** Draws a small picture of what shows where none is chosen. */
  drawStandard(context: CanvasRenderingContext2D, size: number, isDark: boolean): void;
  /** Whether it stands on dark ground, and looks otherwise there. */
  isDark?(params: TemplateParams): boolean;
  /** Where it is kept whether the part shows at all. */
  showKey: string;
  /** What the part is called on the canvas. */
  part: string;
}

export type ManifestParam =
  | BentoLayoutsControl
  | BentoWaveControl
  | FillControl
  | TextControl
  | PictureControl
  | SliderControl
  | OptionsControl
  | ToggleControl
  | ColorControl
  | CurveControl
  | PairControl
  | WaypointsControl;

/**
 * What settings lack that controls could set. By key, what shows while it is missing: whoever chose just that has
 * changed nothing.
 */
export function missingSettings(controls: TemplateManifest, params: TemplateParams): Map<string, unknown> {
  const shown = controls.flatMap((section) =>
    section.controls.flatMap((control): (readonly [string, unknown])[] => {
      if (control.kind === "pair") {
        const { keyX, keyY, fallbackX, fallbackY } = control;
        return [
          [keyX, fallbackX],
          [keyY, fallbackY],
        ];
      }
      if (control.kind === "slider") return [[control.key, sliderValue(control, params)]];
      if (control.kind === "toggle") return [[control.key, control.read?.(params) ?? false]];
      if (control.kind === "options") return [[control.key, control.read?.(params)]];
      return control.kind === "fill" ? [] : [[control.key, undefined]];
    }),
  );
  return new Map(shown.filter(([key]) => params[key] === undefined));
}

/** The path of a camera over a wall of cards. */
export const cameraPath: WaypointsControl = { kind: "waypoints", key: "waypoints", label: "Camera path" };

const ratio = (value: string) => ({ value, label: value });
const RATIO_CHOICES = [
  { value: "auto", label: "Auto" },
  ...["16:9", "4:3", "1:1", "4:5", "3:4", "9:16"].map(ratio),
  { value: "custom", label: "Custom" },
];

const ratioOf = (params: TemplateParams) => (typeof params.ratio === "string" ? params.ratio : "auto");

export const ratioOptionsParam: OptionsControl = {
  kind: "options",
  key: "ratio",
  label: "Ratio",
  display: "select",
  read: ratioOf,
  // A ratio that is no longer offered stays in the list for as long as it is chosen.
  options: (params) => {
    const current = ratioOf(params);
    const isOffered = RATIO_CHOICES.some(({ value }) => value === current);
    return isOffered || !Object.hasOwn(RATIOS, current) ? RATIO_CHOICES : [...RATIO_CHOICES, ratio(current)];
  },
};

export const customRatioPairParam: PairControl = {
  kind: "pair",
  keyX: "ratioW",
  keyY: "ratioH",
  label: "Custom",
  min: 1,
  max: 9999,
  step: 1,
  prefixX: "W",
  prefixY: "H",
  fallbackX: 4,
  fallbackY: 5,
  when: ({ ratio }: TemplateParams) => ratio === "custom",
  readout: (params) => {
    const [width, height] = customRatioOf(params);
    let [divisor, rest] = [width, height];
    while (rest) [divisor, rest] = [rest, divisor % rest];
    return `${width / divisor}:${height / divisor}`;
  },
};

const numberIn = (params: TemplateParams, key: string) =>
  Number.isFinite(params[key]) ? Number(params[key]) : 0;
/** Pins may have made a path longer than it gets by itself. */
const clampPathSeconds = (seconds: number, shown: number) =>
  Math.min(Math.max(60, shown), Math.max(1, seconds));

/** How long a camera's path would be without limits: on the way back, what they took from it is still there. */
const pathSecondsOf = (params: TemplateParams): number => {
  const [shown, whole] = [numberIn(params, "duration"), numberIn(params, "pathSeconds")];
  return clampPathSeconds(whole, shown) === shown ? whole : shown;
};
/** The settings of a path that becomes longer or shorter. */
export function changedPath(params: TemplateParams, change: (seconds: number) => number): TemplateParams {
  const whole = change(pathSecondsOf(params));
  const duration = clampPathSeconds(whole, numberIn(params, "duration"));
  return { duration, pathSeconds: duration === whole ? undefined : whole };
}

/** A longer rest of a camera at each of its stops makes the whole path longer, not the moves faster. */
export const restAtStops =
  (key: string, movesOf: (params: TemplateParams) => number): NonNullable<SliderControl["write"]> =>
  (rest, params) => {
    const added = movesOf(params) * (rest - numberIn(params, key));
    return { [key]: rest, ...changedPath(params, (seconds) => seconds + added) };
  };
