/*
 * Gathers the families of templates into one map, from which a family can be looked up by its id.
 * Each module imported here gives a family object; LISTED puts these in order, and FAMILIES is
 * built from it once, when the module loads. An import alone does not make a family available: it
 * also has to stand in LISTED.
 */
import type { TemplateFamily } from "../registry/family";
import { bento01 } from "./bento01/family";
import { bento03 } from "./bento03/family";
import { cardflip01 } from "./cardflip01/family";
import { carousel3d01 } from "./carousel3d01/family";
import { carousel01 } from "./carousel01/family";
import { drop01 } from "./drop01/family";
import { dynamic01 } from "./dynamic01/family";
import { field01 } from "./field01/family";
import { flicker01 } from "./flicker01/family";
import { flip01 } from "./flip01/family";
import { frames01 } from "./frames01/family";
import { globe01 } from "./globe01/family";
import { grid01 } from "./grid01/family";
import { grid07 } from "./grid07/family";
import { magazine01 } from "./magazine01/family";
import { magazine03 } from "./magazine03/family";
import { marquee01 } from "./marquee01/family";
import { mockup01 } from "./mockup01/family";
import { mosaic01 } from "./mosaic01/family";
import { orbit01 } from "./orbit01/family";
import { parallax01 } from "./parallax01/family";
import { pile01 } from "./pile01/family";
import { proximity01 } from "./proximity01/family";
import { screenrec01 } from "./recording/family";
import { ring3d01 } from "./ring3d01/family";
import { runway01 } from "./runway01/family";
import { scaleup01 } from "./scaleup01/family";
import { scrapbook01 } from "./scrapbook01/family";
import { spin01 } from "./spin01/family";
import { spiral01 } from "./spiral01/family";
import { stack3d01 } from "./stack3d01/family";
import { stack01 } from "./stack01/family";
import { stories01 } from "./stories01/family";
import { tour01 } from "./tour01/family";
import { wheel01 } from "./wheel01/family";
import { wipe01 } from "./wipe01/family";

/**
 * The order here is the order of the map, as a Map keeps the order of insertion; the order of the
 * imports has no effect. So grid07 comes near the end, although it is imported right after grid01.
 * Ids must differ: of two families with the same id, the later one would replace the earlier but
 * take its place in the order.
 */
const LISTED: readonly TemplateFamily[] = [
  carousel01,
  orbit01,
  field01,
  spiral01,
  carousel3d01,
  cardflip01,
  tour01,
  magazine03,
  flicker01,
  wheel01,
  grid01,
  runway01,
  pile01,
  scrapbook01,
  stack3d01,
  frames01,
  wipe01,
  marquee01,
  magazine01,
  stories01,
  proximity01,
  drop01,
  flip01,
  stack01,
  globe01,
  ring3d01,
  scaleup01,
  spin01,
  mosaic01,
  parallax01,
  dynamic01,
  bento03,
  bento01,
  grid07,
  screenrec01,
  mockup01,
];

/** All families of templates, in the order in which they are listed. */
export const FAMILIES: ReadonlyMap<string, TemplateFamily> = new Map(
  LISTED.map((family) => [family.id, family]),
);
