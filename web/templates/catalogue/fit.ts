import { isFiniteNumber } from "@contracts/values";
import type { TemplateParams } from "@document/world/templates";
import type { FamilyContents, TemplateFamily, TemplatePreset } from "../registry/family";
import type { ArrivedPreset } from "./arrivals";

/** Far more than any setting needs; colours are numbers, too. */
const MOST_NUMBER = 1e8;
const MOST_ITEMS = 20_000;
const MOST_PIXELS = 16_384;

/** Whether a value is plain data of a size that can be drawn: JSON can hold numbers that are endless. */
function isPlain(value: unknown, room = { items: MOST_ITEMS }): boolean {
  if (room.items-- <= 0) return false;
  if (typeof value === "number") return Math.abs(value) <= MOST_NUMBER;
  if (typeof value !== "object" || value === null) return true;
  return Object.values(value).every((item) => isPlain(item, room));
}

const kindOf = (value: unknown) => (Array.isArray(value) ? "list" : value === null ? "null" : typeof value);

/** What the pictures of whoever made it have set, and its dock's place, which isn't one of its settings. */
const isOfItsMaker = (key: string) => key.startsWith("__velk");

/**
 * The parameters that a family can take, of those that somebody sent: of the kind that its own templates have, within
 * what its controls can set, and without pictures, which lie in another person's project. For the others its defaults
 * stand in.
 */
export function fitParams(
  family: TemplateFamily,
  { controls, presets, assets }: FamilyContents,
  params: TemplateParams,
): TemplateParams {
  const all = controls.flatMap((section) => section.controls);
  const pictures = new Set<string>(
    all.flatMap((control) =>
      control.kind === "fill" ? control.assetKey : control.kind === "picture" ? control.key : [],
    ),
  );
  const examplesOf = (key: string) =>
    [family.defaults, ...presets.map((preset) => preset.params)]
      .map((own) => own[key])
      .filter((example) => example !== undefined && example !== null);
  const fits = ([key, value]: [string, unknown]) => {
    if (value === undefined || isOfItsMaker(key) || pictures.has(key) || !isPlain(value)) return false;
    const examples = examplesOf(key);
    if (examples.length && !examples.some((example) => kindOf(example) === kindOf(value))) return false;
    const sliders = all.flatMap((control) =>
      control.kind === "slider" && control.key === key ? control : [],
    );
    if (!sliders.length) return true;
    // Some templates go beyond what a slider offers.
    const bounds = [...examples, ...sliders.flatMap((slider) => [slider.min, slider.max])].map(Number);
    return typeof value === "number" && value >= Math.min(...bounds) && value <= Math.max(...bounds);
  };
  const fitting = Object.fromEntries(Object.entries(params).filter(fits));
  const named = new Set<unknown>(assets?.(fitting));
  return {
    ...family.defaults,
    ...Object.fromEntries(Object.entries(fitting).filter(([, value]) => !named.has(value))),
  };
}

/** Under this name a preset says where its layer lies in its frame. */
export const DOCK_PLACE_KEY = "__velkDock";

/** Null for what makes no sense. */
function parseDockPlacement(place: unknown): Record<"x" | "y" | "width" | "height", number> | null {
  const { x, y, width, height } = (place ?? {}) as Record<string, unknown>;
  const isNear = (value: unknown): value is number => isFiniteNumber(value) && Math.abs(value) <= MOST_PIXELS;
  if (!isNear(x) || !isNear(y) || !isNear(width) || !isNear(height) || width < 1 || height < 1) return null;
  return { x, y, width, height };
}

/** A template that has arrived, as its family can show it. */
export function fitPreset(
  family: TemplateFamily,
  contents: FamilyContents,
  { slug, name, params, frame }: ArrivedPreset,
): TemplatePreset {
  const fitted = fitParams(family, contents, params);
  const stage = family.bringsFrame?.(fitted)
    ? contents.presets.find((preset) => preset.stage && preset.params.device === fitted.device)?.stage
    : undefined;
  return {
    slug,
    name,
    thumb: "",
    thumbDur: 0,
    params: fitted,
    ...(frame && { frame }),
    ...(stage && {
      stage: { ...stage, layer: parseDockPlacement(params[DOCK_PLACE_KEY]) ?? stage.layer },
    }),
  };
}
