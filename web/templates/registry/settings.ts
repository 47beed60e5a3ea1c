import { isFiniteNumber } from "@contracts/values";
import type { TemplateParams } from "@document/world/templates";
import type { BezierEasing } from "../draw/easing";
import { isBezierEasing } from "../draw/params";
import type { Waypoint } from "../draw/waypoints";
import {
  type ColorControl,
  type ControlOption,
  type ControlSection,
  cameraPath as cameraPathControl,
  customRatioPairParam,
  type FillControl,
  type ManifestParam,
  type OptionsControl,
  ratioOptionsParam,
  type SliderControl,
  type TemplateManifest,
  type TextControl,
  type ToggleControl,
} from "./controls";
import type { FillKeys } from "./fills";

/** What is stored of these settings: anything, as it may come from anybody. */
export type Stored<Name extends string> = { readonly [Key in Name]?: unknown };

/** The values that other settings have to have, or a rule that asks them. */
type Condition<Name extends string> =
  { readonly [Key in Name]: string | number | boolean } | ((stored: Stored<Name>) => boolean);

interface Common<Value, Name extends string> {
  /** What it is in a new template. */
  is?: Value;
  /** What counts where a template says nothing of it, as new ones do. */
  missing?: Value;
  /** It shows only while this holds; hidden it keeps its value. */
  when?: Condition<Name>;
  /** It shows only while this doesn't hold. */
  unless?: Condition<Name>;
}

type Counts = Readonly<Record<string, unknown>>;

interface Shown {
  /** `counts` is what each setting of the family is where nothing is stored. */
  controls(name: string, counts: Counts): readonly ManifestParam[];
}

interface AnySetting extends Shown {
  /** What counts where nothing is stored. */
  readonly value: unknown;
  /** Whether new templates bring it along. */
  readonly isStored: boolean;
  fits(stored: unknown): boolean;
}

/** One setting of a family: what it is at first, what it can be, and its controls. */
interface Setting<Value, Name extends string = never> extends AnySetting {
  readonly value: Value;
  /** The other settings that its conditions ask; only the compiler reads it. */
  readonly asks?: Name;
}

function holds<Name extends string>(condition: Condition<Name>, counts: Counts) {
  if (typeof condition === "function") return condition as (params: TemplateParams) => boolean;
  const wanted = Object.entries(condition);
  return (params: TemplateParams) => wanted.every(([key, value]) => (params[key] ?? counts[key]) === value);
}

function whenOf<Name extends string>(
  { when, unless }: Pick<Common<unknown, Name>, "when" | "unless">,
  counts: Counts,
) {
  const [shows, hides] = [when && holds(when, counts), unless && holds(unless, counts)];
  if (!hides) return shows;
  return (params: TemplateParams) => (shows?.(params) ?? true) && !hides(params);
}

function setting<Value, Name extends string>(
  { is, missing, when, unless }: Common<Value, Name>,
  none: Value,
  fits: (stored: unknown) => boolean,
  control: (key: string, value: Value) => ManifestParam,
): Setting<Value, Name> {
  const value = is ?? missing ?? none;
  return {
    value,
    isStored: is !== undefined,
    fits,
    controls: (key, counts) => [{ ...control(key, value), when: whenOf({ when, unless }, counts) }],
  };
}

export interface SliderOptions<Name extends string>
  extends Common<number, Name>,
    Partial<Pick<SliderControl, "write" | "keyframe" | "ui" | "chips">> {
  from: number;
  to: number;
  /** The size of a step: 1 without it. */
  by?: number;
  as?: SliderControl["format"];
  /** What counts while it is missing, where that depends on others. */
  fallback?: (params: TemplateParams, name: string) => number;
}

export const slider = <Name extends string = never>(
  label: string,
  { from: min, to: max, by: step = 1, as: format, ...options }: SliderOptions<Name>,
): Setting<number, Name> => {
  const { is, missing, when, unless, fallback, ...more } = options;
  return setting(options, min, isFiniteNumber, (key, value) => ({
    kind: "slider",
    key,
    label,
    min,
    max,
    step,
    format,
    fallback: fallback ? (params) => fallback(params, key) : value,
    ...more,
  }));
};

interface ChoiceOptions<Name extends string>
  extends Common<string, Name>,
    Partial<Pick<OptionsControl, "display" | "read" | "write" | "alsoTakes">> {}

const isText = (value: unknown) => typeof value === "string";

/** Choices that show as a switch, with the usual one first. */
export const ON_OFF = { on: "On", off: "Off" };
export const OFF_ON = { off: "Off", on: "On" };

/** One of several texts, each with its name in the panel; a function offers them by the other settings. */
export const choice = <Name extends string = never>(
  label: string,
  choices: Readonly<Record<string, string>> | OptionsControl["options"],
  options: ChoiceOptions<Name>,
): Setting<string, Name> => {
  const { is, missing, when, unless, ...more } = options;
  const list = Object.entries(choices).map(([value, name]): ControlOption => ({ value, label: name }));
  return setting(options, "", isText, (key, value) => ({
    kind: "options",
    key,
    label,
    options: typeof choices === "function" ? choices : () => list,
    read: (params) => String(params[key] ?? value),
    ...more,
  }));
};

const ARROW_TURNS: Record<string, string | undefined> = {
  up: "-rotate-90",
  down: "rotate-90",
  left: "rotate-180",
};

/** A choice of directions, each with its arrow. */
export const directions = <Name extends string = never>(
  label: string,
  choices: Readonly<Record<string, string>>,
  options: ChoiceOptions<Name>,
): Setting<string, Name> => {
  const list = Object.entries(choices).map(
    ([value, name]): ControlOption => ({
      value,
      label: name,
      icon: "arrow-right",
      iconClass: ARROW_TURNS[value],
    }),
  );
  return choice(label, () => list, options);
};

const isSwitch = (value: unknown) => typeof value === "boolean";

/** True or false. Off where nothing else is said. */
export const toggle = <Name extends string = never>(
  label: string,
  { read, ...options }: Common<boolean, Name> & Pick<ToggleControl, "read"> = {},
): Setting<boolean, Name> =>
  setting(options, false, isSwitch, (key, isOn) => ({
    kind: "toggle",
    key,
    label,
    read: read ?? ((params) => (isOn ? params[key] !== false : params[key] === true)),
  }));

/** "#e9e7e3", for example. */
export const color = <Name extends string = never>(
  label: string,
  { opacityKey, ...options }: Common<string, Name> & Pick<ColorControl, "opacityKey">,
): Setting<string, Name> =>
  setting(options, "#000000", isText, (key, fallback) => ({
    kind: "color",
    key,
    label,
    fallback,
    opacityKey,
  }));

/** Words that stand in the template; `placeholder` shows while there are none. */
export const text = <Name extends string = never>(
  label: string,
  placeholder: string,
  { isLong, ...options }: Common<string, Name> & Pick<TextControl, "isLong"> = {},
): Setting<string, Name> =>
  setting(options, placeholder, isText, (key) => ({ kind: "text", key, label, placeholder, isLong }));

/** How a motion runs. */
export const curve = (label: string, is: Readonly<BezierEasing>): Setting<Readonly<BezierEasing>> =>
  setting({ is }, is, isBezierEasing, (key) => ({ kind: "curve", key, label }));

/** The stops of a camera over a wall of cards. */
export const cameraPath = (is: readonly Waypoint[]): Setting<readonly Waypoint[]> =>
  setting({ is }, is, Array.isArray, () => cameraPathControl);

/** A setting that nobody sees in the panel. */
export const withoutControl = <Value>({
  is,
  missing,
}: { is: Value; missing?: undefined } | { is?: undefined; missing: Value }): Setting<Value> => {
  const value = (is ?? missing) as Value;
  return {
    value,
    isStored: is !== undefined,
    fits: (stored) => typeof stored === typeof value,
    controls: () => [],
  };
};

/** The shape of all cards, where they don't keep that of their pictures. */
export const cardRatio = ({ is, label = "Ratio" }: { is?: string; label?: string } = {}) => ({
  ratio: setting<string, never>({ is }, "auto", isText, () => ({ ...ratioOptionsParam, label })),
  ownRatio: control(customRatioPairParam),
});

export const cardShadow = (as: SliderControl["format"]): Setting<number> =>
  slider("Shadow", { from: 0, to: 100, missing: 0, as });

interface AnyControl extends Shown {
  readonly isControl: true;
}

/** A control that is no setting by itself: it sets several at once, or one that has a control already. */
export interface Control<Name extends string = never> extends AnyControl {
  /** Only the compiler reads it. */
  readonly asks?: Name;
}

/** A control as panels know it, for what no other function here makes. */
export const control = (known: ManifestParam): Control => ({
  isControl: true,
  controls: () => [known],
});

type FillOptions = Partial<Pick<FillControl, "imageOnly" | "frames" | "showKey" | "part">>;

/** A colour, a gradient or a picture, which `readFill` reads by the same keys. */
export const fill = (label: string, keys: FillKeys, options?: FillOptions): Control =>
  control({ kind: "fill", label, ...keys, ...options });

/** Another control of a setting. */
export const again = <Of extends string, Name extends string>(
  name: Of,
  { controls }: Setting<unknown, Name>,
): Control<Of | Name> => ({
  isControl: true,
  controls: (_name, counts) => controls(name, counts),
});

/** One setting whose control differs by what others are. */
export const either = <Value, Name extends string>(
  first: Setting<Value, Name>,
  ...others: readonly Setting<Value, Name>[]
): Setting<Value, Name> => ({
  ...first,
  controls: (name, counts) => [first, ...others].flatMap((one) => one.controls(name, counts)),
});

type Asking<One, Name extends string> = Omit<One, "asks"> & {
  readonly asks?: Name | (One extends { asks?: infer Own } ? Own : never);
};

/** Shows settings only while a condition holds, and their own. */
export function during<Name extends string, S extends Section>(
  condition: Condition<Name>,
  section: S,
): { [Key in keyof S]: Asking<S[Key], Name> } {
  const within = Object.entries(section).map(([name, one]) => {
    const controls: Shown["controls"] = (key, counts) => {
      const isShown = holds(condition, counts);
      return one.controls(key, counts).map(({ when, ...rest }) => ({
        ...rest,
        when: (params: TemplateParams) => isShown(params) && (when?.(params) ?? true),
      }));
    };
    return [name, { ...one, controls }];
  });
  return Object.fromEntries(within);
}

type Section = Readonly<Record<string, AnySetting | AnyControl>>;
/** Settings by their names, in sections by their titles, in the order in which the panel shows them. */
type Sections = Readonly<Record<string, Section>>;

/** Names that are known one by one. */
type Named<Names> = unknown extends Names ? never : string extends Names ? never : Exclude<Names, undefined>;
type NameIn<S> = {
  [Title in keyof S]: {
    [Name in keyof S[Title]]: S[Title][Name] extends AnyControl ? never : Name;
  }[keyof S[Title]];
}[keyof S] &
  string;
type ValueIn<S, Name> = {
  [Title in keyof S]: Name extends keyof S[Title]
    ? S[Title][Name] extends { readonly value: infer Value }
      ? Value
      : never
    : never;
}[keyof S];
/** What each setting of these sections is. */
type ValuesOf<S> = { readonly [Name in NameIn<S>]: ValueIn<S, Name> };

/** What conditions ask and nobody has; a rule that takes all settings may ask any. */
type Missing<S> = {
  [Title in keyof S]: {
    [Name in keyof S[Title]]: S[Title][Name] extends { asks?: infer Asked }
      ? Exclude<Named<Asked>, NameIn<S>>
      : never;
  }[keyof S[Title]];
}[keyof S];

/** What follows from the settings of a family. */
export interface FamilySettings<Values> {
  /** What new templates have. */
  defaults: TemplateParams;
  controls: TemplateManifest;
  /** What counts where nothing is stored. */
  standard: Values;
  /** What counts: where something is missing or of another kind, what the setting is by itself. */
  read(params: TemplateParams): Values;
}

type Look = Partial<Omit<ControlSection, "controls">>;

interface Shared<Others> {
  tab?: ControlSection["tab"];
  /** Settings of the same family that conditions here may ask, too. */
  beside?: FamilySettings<Others>;
}

/**
 * All settings of a family. The compiler names one that a condition asks and nobody has. `looks` are by title; one that
 * names another title shows that.
 */
export function settings<S extends Sections, Others = Record<never, unknown>>(
  sections: S,
  looks?: Shared<Others> & { [Title in keyof S]?: Look },
): [Exclude<Missing<S>, keyof Others>] extends [never]
  ? FamilySettings<ValuesOf<S>>
  : { thereIsNo: Exclude<Missing<S>, keyof Others> };
export function settings(
  sections: Sections,
  { tab = "animation", beside, ...looks }: Shared<object> & Record<string, unknown> = {},
): FamilySettings<unknown> {
  const all = Object.values(sections).flatMap((section) =>
    Object.entries(section).flatMap(([name, one]) => ("isControl" in one ? [] : [[name, one] as const])),
  );
  const standard = Object.fromEntries(all.map(([name, { value }]) => [name, value]));
  const counts = { ...beside?.standard, ...standard };
  return {
    defaults: Object.fromEntries(
      all.flatMap(([name, { isStored, value }]) => (isStored ? [[name, value]] : [])),
    ),
    controls: Object.entries(sections).map(([title, section]) => ({
      title,
      tab,
      ...(looks[title] as Look | undefined),
      controls: Object.entries(section).flatMap(([name, one]) => one.controls(name, counts)),
    })),
    standard,
    read: (params) =>
      Object.fromEntries(
        all.map(([name, { value, fits }]) => [name, fits(params[name]) ? params[name] : value]),
      ),
  };
}
