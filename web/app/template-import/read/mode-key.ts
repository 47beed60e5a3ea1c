/*
 * Takes a stored mode key apart and finds out which family of today it belongs to. `parseModeKey`
 * strips the suffixes, and `resolveModeKey` looks at the base that is left: blank and mockup keys
 * are recognised by their text, others through a map built once from `MODES`. What fits nowhere
 * comes back as "unmapped" with a reason, not as an error.
 */
import type { ModeConfidence, ModeKey, ResolvedModeKey } from "./record";
import { asJson, isText } from "./values";

const DOCUMENTED = "It is listed among the modes of this family.";
const DERIVED = "It has the settings of this family, and no other comes near it.";

/** The families of today with the modes that became them, and with those of which that is derived. */
const MODES: readonly (readonly [family: string, documented: string, derived?: string])[] = [
  ["carousel01", "carousel01", "carousel02"],
  ["orbit01", "orbit01 orbit02 orbit03 orbit04 orbit05 orbit06 orbit07"],
  ["field01", "field01"],
  ["spiral01", "spiral01"],
  ["globe01", "globe01"],
  ["ring3d01", "ring3d01"],
  ["cardflip01", "cardflip01"],
  ["marquee01", "wipGrid04"],
  ["grid07", "wipGrid07"],
  ["bento03", "wipBento03"],
  ["tour01", "wip3d01 wip3d02"],
  ["carousel3d01", "wip3d06"],
  ["magazine03", "magazine03"],
  ["magazine01", "magazine01 magazine08 magazine09"],
  ["proximity01", "proximity01", "proximity02 proximity03 proximity04 proximity05 proximity06"],
  ["flicker01", "flicker01"],
  ["wheel01", "wheel01"],
  ["grid01", "grid01"],
  ["frames01", "frames01"],
  ["wipe01", "wipe01"],
  ["stories01", "stories01"],
  ["drop01", "drop01"],
  ["flip01", "flip01"],
  ["stack01", "stack01"],
  ["scaleup01", "scaleup01"],
  ["spin01", "spin01"],
  ["mosaic01", "mosaic01"],
  ["parallax01", "parallax01"],
  ["dynamic01", "dynamic01"],
];

interface ModeBase {
  family: string;
  confidence: ModeConfidence;
  note: string;
}

const basesOf = (family: string, bases: string, confidence: ModeConfidence, note: string) =>
  bases.split(" ").map((base): [string, ModeBase] => [base, { family, confidence, note }]);

/**
 * Turned round from `MODES` so that a mode finds its family. A base must stand in one place only,
 * since a later entry in a Map replaces an earlier one.
 */
export const V1_MODE_BASES: ReadonlyMap<string, ModeBase> = new Map(
  MODES.flatMap(([family, documented, derived]) => [
    ...basesOf(family, documented, "documented", DOCUMENTED),
    ...(derived ? basesOf(family, derived, "derived", DERIVED) : []),
  ]),
);

const MOCKUP_PREFIX = "mockup_";

/** "orbit01_webgl_77e2a5ac" taken apart; null for what names no mode. */
export function parseModeKey(value: unknown): ModeKey | null {
  const raw = isText(value) ? value.trim() : "";
  if (!raw) return null;
  // The lazy first group leaves a final "_" and eight lowercase hex digits to the variant. Without
  // such an ending the whole text is `rest` and the variant null. The `s` flag lets the dot match
  // line breaks too, so the pattern fits any text and the `!` holds.
  const [, rest, variant = null] = /^(.*?)(?:_([\da-f]{8}))?$/s.exec(raw)!;
  const webgl = rest.endsWith("_webgl");
  return { raw, base: webgl ? rest.slice(0, -"_webgl".length) : rest, webgl, variant };
}

export function resolveModeKey(value: unknown): ResolvedModeKey {
  const key = parseModeKey(value);
  // Text is kept untrimmed, so that the row's own value can be shown; anything else is written as
  // JSON.
  if (!key) return { kind: "unmapped", reason: "unparseable", raw: isText(value) ? value : asJson(value) };
  const { raw, base } = key;
  if (base === "blank") return { kind: "blank", key };
  if (base.startsWith(MOCKUP_PREFIX)) {
    return { kind: "mockup", family: "mockup01", device: base.slice(MOCKUP_PREFIX.length), key };
  }
  const known = V1_MODE_BASES.get(base);
  return known ? { kind: "family", ...known, key } : { kind: "unmapped", reason: "unknown-base", raw, base };
}
