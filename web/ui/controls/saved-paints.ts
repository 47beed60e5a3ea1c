/*
 * Guards two kept lists, one of colour strings and one of gradients, against unreadable, repeated
 * and surplus entries. Colours are brought to one spelling before they are compared or stored, and
 * gradients are compared by their content without the id. The same tests serve for what is added
 * here and as the lists' own `isEntry`.
 */
import { colorIntToHex, parseCssColor } from "@document/world/colour";
import { createPreferenceList } from "@ground/settings";
import { nanoid } from "nanoid";
import * as z from "zod/mini";

const GRADIENT = z.object({
  id: z.string().check(z.minLength(1)),
  type: z.enum(["linear", "radial", "angular"]),
  rotation: z.number(),
  stops: z
    .array(
      z.object({
        offset: z.number(),
        color: z.string().check(z.refine((color) => normalizeSavedColor(color) !== null)),
        opacity: z.number(),
      }),
    )
    .check(z.minLength(2)),
});
export type SavedGradient = z.infer<typeof GRADIENT>;

/** Of each kind. */
const MOST = 200;

/** "#RRGGBB" in upper case, or null for text that is no colour. */
export function normalizeSavedColor(value: unknown): string | null {
  if (typeof value !== "string") return null;
  // Text that can't be read as it stands gets a second try with a hash in front, so "ff8800" will
  // do for "#ff8800".
  const color = parseCssColor(value.trim()) ?? parseCssColor(`#${value.trim()}`);
  return color === null ? null : colorIntToHex(color);
}

const isSavedGradient = (value: unknown): value is SavedGradient => GRADIENT.safeParse(value).success;

/**
 * Arrays fix the order of the fields, so two gradients match however their objects were built. The
 * order of the stops still counts.
 */
const gradientKey = ({ type, rotation, stops }: Omit<SavedGradient, "id">) =>
  JSON.stringify([type, rotation, stops.map((stop) => [stop.offset, stop.color, stop.opacity])]);

const colors = createPreferenceList("savedColors", {
  // Null is ruled out first, as it normalises to null and would equal itself. "#ff8800" is refused
  // here, "#FF8800" passes.
  isEntry: (value): value is string => value !== null && value === normalizeSavedColor(value),
  most: MOST,
});
const gradients = createPreferenceList("savedGradients", {
  isEntry: isSavedGradient,
  most: MOST,
});

/** The colours and gradients that a person keeps for every project, newest first. */
export const savedPaintsStore = {
  colors: colors.value,
  gradients: gradients.value,
  /** Answers whether the colour was added; one that is there already was not. */
  addColor(text: string): boolean {
    const value = normalizeSavedColor(text);
    // A full list refuses a new colour rather than dropping an old one.
    if (!value || colors.value().includes(value) || colors.value().length >= MOST) return false;
    colors.put(value);
    return true;
  },
  removeColor: colors.remove,
  addGradient(gradient: Omit<SavedGradient, "id">): boolean {
    // The id comes before the check, as the schema demands one.
    const value = { ...gradient, id: nanoid() };
    const known = new Set(gradients.value().map(gradientKey));
    if (!isSavedGradient(value) || known.has(gradientKey(value)) || known.size >= MOST) return false;
    gradients.put(value);
    return true;
  },
  removeGradient: gradients.remove,
};
