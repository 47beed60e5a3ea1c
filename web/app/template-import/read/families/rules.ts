import type { TemplateParams } from "@document/world/templates";
import type { ImportFamilyKind, ImportWarning } from "../record";
import type { Stored } from "../values";

/** One conversion under way: its steps read the settings and fill the parameters. */
export interface Conversion {
  readonly rules: FamilyRules;
  readonly settings: Stored;
  /** The settings of the animation among them. */
  bag: Stored;
  /** Complete from the start. */
  readonly params: Record<string, unknown>;
  readonly warnings: ImportWarning[];
}

export type Step = (conversion: Conversion) => void;

/** How the settings of one family are read. */
export interface FamilyRules {
  kind: ImportFamilyKind;
  /** What people who look through problems know it by. */
  name: string;
  /** The parameters to begin with, where they aren't just the family's defaults. */
  begin?(settings: Stored, warnings: ImportWarning[]): { params: TemplateParams; mergeBase?: string };
  numbers: readonly string[];
  /** Each with the values that the first generation offered, which can be fewer than are offered now. */
  options?: Readonly<Record<string, readonly string[]>>;
  /** Parameters that steps of its own read. */
  special?: readonly string[];
  /** Parameters that never had an effect and that nobody needs to hear of. */
  inert?: readonly string[];
  /** The same, but worth a note. */
  leftovers?: Readonly<Record<string, string>>;
  /** Parameters that did show in the first generation and can't here. */
  lost?: Readonly<Record<string, string>>;
  /** What is said of any other parameter. */
  unknown: string;
  /** What is said of the value that stays in place of a number, instead of the value itself. */
  kept?: string;
  curve?: string | ((params: TemplateParams) => string);
  /** In this order, which is also that of the problems. */
  steps: readonly Step[];
}

export const keys = (names: string): string[] => names.split(" ");
export const notes = (names: string | readonly string[], note: string): Record<string, string> =>
  Object.fromEntries((typeof names === "string" ? keys(names) : names).map((name) => [name, note]));

export const TURNS = ["forward", "reverse"];
export const SIDES = ["up", "down", "left", "right"];
export const OFF_ON = ["off", "on"];
export const ON_OFF = ["on", "off"];

/** Copying a carousel into another template left these behind. */
export const CAROUSEL_KEYS = ["tiltStyle", "scaleCenter", "scaleFocus"];

export const unknown = {
  notInert: (name: string) =>
    `not a ${name} param in 2.0 and not one of the proven-inert keys — worth a look`,
  notKnown: (name: string) => `not a ${name} param in 2.0 and not a known stray — worth a look`,
  noStrays: (name: string) =>
    `not a ${name} param in 2.0 — the live masters carry no strays at all, so this is worth a look`,
};
