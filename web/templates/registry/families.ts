import { carousel01 } from "../families/carousel01/family";
import { flicker01 } from "../families/flicker01/family";
import { stack01 } from "../families/stack01/family";
import { wheel01 } from "../families/wheel01/family";
import type { TemplateFamily } from "./family";

/** All families of templates, in the order in which they are listed. */
export const FAMILIES: ReadonlyMap<string, TemplateFamily> = new Map(
  [carousel01, flicker01, wheel01, stack01].map((family) => [family.id, family]),
);
