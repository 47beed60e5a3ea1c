import { FAMILIES } from "@templates/registry/families";
import type { FamilyConverter, ImportFamilyKind } from "../record";

const defaultsOf =
  (family: string): FamilyConverter =>
  () => ({ family, params: structuredClone(FAMILIES.get(family)!.defaults), warnings: [] });

const KINDS: readonly (readonly [family: string, kind: ImportFamilyKind])[] = [
  ["carousel01", "carousel"],
  ["globe01", "globe"],
  ["orbit01", "orbit"],
  ["ring3d01", "ring3d"],
  ["flicker01", "flicker"],
  ["grid01", "grid"],
  ["marquee01", "marquee"],
  ["frames01", "frames"],
  ["wheel01", "wheel"],
  ["field01", "field"],
  ["wipe01", "wipe"],
  ["cardflip01", "cardflip"],
  ["stories01", "stories"],
  ["spiral01", "spiral"],
  ["proximity01", "proximity"],
  ["parallax01", "parallax"],
  ["drop01", "gravity"],
  ["stack01", "stack"],
  ["tour01", "tour"],
  ["carousel3d01", "carousel3d"],
  ["scaleup01", "scale"],
  ["flip01", "flip"],
  ["magazine01", "magazine"],
  ["spin01", "spin"],
  ["magazine03", "book"],
];

/** What turns a row's settings into the parameters of a family, by the family's id. */
export const V1_FAMILY_CONVERTERS: ReadonlyMap<
  string,
  { kind: ImportFamilyKind; convertFamilySettings: FamilyConverter }
> = new Map(KINDS.map(([family, kind]) => [family, { kind, convertFamilySettings: defaultsOf(family) }]));
