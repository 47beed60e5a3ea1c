import type { TemplateParams } from "@document/world/templates";
import { customRatioOf, RATIOS } from "../draw/params";
import type { FillKeys } from "./fills";

export {
  formatDegrees,
  formatDegreesExact,
  formatDegreesTenths,
  formatFixed2,
  formatFractionAsPercent,
  formatFrames,
  formatMultiplier,
  formatPercent,
  formatPercentRounded,
  formatPercentTenths,
  formatPixels,
  formatPixelsTenths,
  formatSeconds,
} from "@ground/basics";

/** What the panel of a template shows: controls in sections, in this order. */
export interface ControlSection<Key extends string = string> {
  title: string;
  tab: "animation" | "composition";
  controls: readonly ManifestParam<Key>[];
  /** A sentence above them. */
  note?: string;
  /** For what is rarely set: it starts closed. */
  collapsible?: boolean;
}

/** All controls of a family, in the order in which they show. */
export type TemplateManifest<Key extends string = string> = readonly ControlSection<Key>[];

/** Many families know these settings, which their templates lack at first. */
type CommonKey = "ratio" | "ratioW" | "ratioH" | "shadow" | "videoLoop";

/** The controls of a family by its defaults, and by `More` that it has none for. Another name is an error of the compiler. */
export type ControlsOf<Defaults, More extends string = never> = TemplateManifest<
  (keyof Defaults & string) | CommonKey | More
>;

/** Settings that may have any value, or be missing. */
type Settings<Key extends string> = { readonly [Name in Key]?: unknown };

interface ControlBase<Key extends string = string> {
  key: Key;
  label: string;
  /** Shown only while this holds; a hidden control keeps its value. */
  when?: (params: Settings<Key>) => boolean;
}

export interface SliderControl<Key extends string = string> extends ControlBase<Key> {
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

export interface OptionsControl<Key extends string = string> extends ControlBase<Key> {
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

export interface ToggleControl<Key extends string = string> extends ControlBase<Key> {
  kind: "toggle";
  /** Whether it shows as on, where that is more than the parameter being true. */
  read?: (params: TemplateParams) => boolean;
}

/** Holds a text such as "#e9e7e3"; while there is none, `fallback` or the family's default shows. */
export interface ColorControl<Key extends string = string> extends ControlBase<Key> {
  kind: "color";
  fallback?: string;
  /** Where its opacity is kept, 0 to 100; 100 while there is none. */
  opacityKey?: string;
}

/** The path of a camera over a 7 by 7 grid: a list of stops, as `Waypoint` describes them. */
export interface WaypointsControl<Key extends string = string> extends ControlBase<Key> {
  kind: "waypoints";
}

export interface CurveControl<Key extends string = string> extends ControlBase<Key> {
  kind: "curve";
}

/** Two numbers side by side. */
export interface PairControl<Key extends string = string> extends Omit<ControlBase<Key>, "key"> {
  kind: "pair";
  keyX: Key;
  keyY: Key;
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
export interface FillControl<Key extends string = string> extends Omit<ControlBase<Key>, "key">, FillKeys {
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
export interface BentoLayoutsControl<Key extends string = string> extends ControlBase<Key> {
  kind: "bentolayouts";
}

/** How the layouts of a bento turn into each other. */
export interface BentoWaveControl<Key extends string = string> extends ControlBase<Key> {
  kind: "bentowave";
}

/** Words that stand in the template; `placeholder` shows while there are none. */
export interface TextControl<Key extends string = string> extends ControlBase<Key> {
  kind: "text";
  placeholder: string;
  isLong?: boolean;
}

/** A picture of the project, kept alone. */
export interface PictureControl<Key extends string = string> extends ControlBase<Key> {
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

export type ManifestParam<Key extends string = string> =
  | BentoLayoutsControl<Key>
  | BentoWaveControl<Key>
  | FillControl<Key>
  | TextControl<Key>
  | PictureControl<Key>
  | SliderControl<Key>
  | OptionsControl<Key>
  | ToggleControl<Key>
  | ColorControl<Key>
  | CurveControl<Key>
  | PairControl<Key>
  | WaypointsControl<Key>;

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

export const slider = <Key extends string>(
  key: Key,
  label: string,
  min: number,
  max: number,
  step: number,
  format?: SliderControl["format"],
  fallback?: SliderControl["fallback"],
): SliderControl<Key> => ({ kind: "slider", key, label, min, max, step, format, fallback });

/** `absent` is the choice that shows while the parameter is missing. */
export const options = <Key extends string>(
  key: Key,
  label: string,
  choices: readonly (readonly [value: string, label: string])[],
  absent?: string,
): OptionsControl<Key> => {
  const list = choices.map(([value, text]) => ({ value, label: text }));
  const read = absent === undefined ? undefined : (params: TemplateParams) => String(params[key] ?? absent);
  return { kind: "options", key, label, options: () => list, read };
};

const ARROW_TURNS: Record<string, string | undefined> = {
  up: "-rotate-90",
  down: "rotate-90",
  left: "rotate-180",
};

/** A choice of directions, each with its arrow. */
export function directions<Key extends string>(
  ...args: Parameters<typeof options<Key>>
): OptionsControl<Key> {
  const control = options(...args);
  const list = control
    .options({})
    .map((option) => ({ ...option, icon: "arrow-right", iconClass: ARROW_TURNS[option.value] }));
  return { ...control, options: () => list };
}

export const toggle = <Key extends string>(key: Key, label: string): ToggleControl<Key> => ({
  kind: "toggle",
  key,
  label,
});
export const text = <Key extends string>(key: Key, label: string, placeholder: string): TextControl<Key> => ({
  kind: "text",
  key,
  label,
  placeholder,
});
/** On for as long as nobody switched it off. */
export const toggleOn = <Key extends string>(key: Key, label: string): ToggleControl<Key> => ({
  ...toggle(key, label),
  read: (params) => params[key] !== false,
});
export const color = <Key extends string>(key: Key, label: string): ColorControl<Key> => ({
  kind: "color",
  key,
  label,
});
export const cameraPath: WaypointsControl<"waypoints"> = {
  kind: "waypoints",
  key: "waypoints",
  label: "Camera path",
};
export const curve = <Key extends string>(key: Key, label: string): CurveControl<Key> => ({
  kind: "curve",
  key,
  label,
});

/** A control that shows by what another parameter is. */
type ShownBy<Key extends string, C> = Omit<C, "when"> & { when: (params: Settings<Key>) => boolean };

/** Shows a control only while another parameter has (or has not) a value. */
export const shownWhile = <Key extends string, C extends ManifestParam>(
  key: Key,
  value: string,
  control: C,
): ShownBy<Key, C> => ({ ...control, when: (params) => params[key] === value });
export const hiddenWhile = <Key extends string, C extends ManifestParam>(
  key: Key,
  value: string,
  control: C,
): ShownBy<Key, C> => ({ ...control, when: (params) => params[key] !== value });

const ratio = (value: string) => ({ value, label: value });
const RATIO_CHOICES = [
  { value: "auto", label: "Auto" },
  ...["16:9", "4:3", "1:1", "4:5", "3:4", "9:16"].map(ratio),
  { value: "custom", label: "Custom" },
];

const ratioOf = (params: TemplateParams) => (typeof params.ratio === "string" ? params.ratio : "auto");

export const ratioOptionsParam: OptionsControl<"ratio"> = {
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

export const customRatioPairParam: PairControl<"ratioW" | "ratioH"> = {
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

export const shadowSliderParam = (format: SliderControl["format"]): SliderControl<"shadow"> => ({
  ...slider("shadow", "Shadow", 0, 100, 1, format),
  fallback: 0,
});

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
