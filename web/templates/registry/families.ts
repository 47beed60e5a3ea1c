/*
 * Gathers the families into one map, by which an id leads to its family and a walk over the values
 * gives them in listed order. The imported objects carry what is known at once, such as defaults,
 * slugs and loop length; controls and presets arrive when somebody calls a family's `load`. Being
 * imported isn't enough: a family can be found here once it also stands in the list.
 */
import { bento01 } from "../families/bento01/family";
import { bento03 } from "../families/bento03/family";
import { cardflip01 } from "../families/cardflip01/family";
import { carousel3d01 } from "../families/carousel3d01/family";
import { carousel01 } from "../families/carousel01/family";
import { drop01 } from "../families/drop01/family";
import { dynamic01 } from "../families/dynamic01/family";
import { field01 } from "../families/field01/family";
import { flicker01 } from "../families/flicker01/family";
import { flip01 } from "../families/flip01/family";
import { frames01 } from "../families/frames01/family";
import { globe01 } from "../families/globe01/family";
import { grid01 } from "../families/grid01/family";
import { grid07 } from "../families/grid07/family";
import { magazine01 } from "../families/magazine01/family";
import { magazine03 } from "../families/magazine03/family";
import { marquee01 } from "../families/marquee01/family";
import { mockup01 } from "../families/mockup01/family";
import { mosaic01 } from "../families/mosaic01/family";
import { orbit01 } from "../families/orbit01/family";
import { parallax01 } from "../families/parallax01/family";
import { pile01 } from "../families/pile01/family";
import { proximity01 } from "../families/proximity01/family";
import { screenrec01 } from "../families/recording/family";
import { ring3d01 } from "../families/ring3d01/family";
import { runway01 } from "../families/runway01/family";
import { scaleup01 } from "../families/scaleup01/family";
import { scrapbook01 } from "../families/scrapbook01/family";
import { spin01 } from "../families/spin01/family";
import { spiral01 } from "../families/spiral01/family";
import { stack3d01 } from "../families/stack3d01/family";
import { stack01 } from "../families/stack01/family";
import { stories01 } from "../families/stories01/family";
import { tour01 } from "../families/tour01/family";
import { wheel01 } from "../families/wheel01/family";
import { wipe01 } from "../families/wipe01/family";
import type { TemplateFamily } from "./family";

/**
 * The order matters, since a `Map` is walked in the order in which its keys were first set. Ids
 * must differ: with two alike, the later family would replace the earlier one and take over its
 * position, without an error. The tests that go through `FAMILIES` take up a new entry by
 * themselves.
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
