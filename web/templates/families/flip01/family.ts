import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { EASE_IN_OUT_STEEP } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  curve,
  directions,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";
import { followInTurn } from "../../slots/places";

export const FLIP = settings({
  Scene: {
    direction: directions(
      "Direction",
      { up: "Up", down: "Down", left: "Left", right: "Right" },
      { is: "up" },
    ),
    count: slider("Count", { from: 2, to: 20, is: 6 }),
    visible: slider("Visible", { from: 2, to: 6, is: 3 }),
    planeSize: slider("Plane size", { from: 50, to: 1200, by: 10, is: 440, as: pixels }),
    ...cardRatio(),
    gap: slider("Gap", { from: 0, to: 80, is: 24, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 120, is: 24, as: pixels }),
    shadow: cardShadow(percent),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    speed: slider("Speed", { from: 0.3, to: 6, by: 0.1, is: 2, as: seconds }),
    videoLoop: toggle("Loop videos"),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STEEP),
  },
});

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readFlip = (params: TemplateParams) => {
  const read = FLIP.read(params);
  const count = clamp(Math.round(read.count) || FLIP.standard.count, 2, MAX_COUNT);
  return {
    ...read,
    count,
    /** Seconds from one card to the next. */
    speed: Math.max(0.1, read.speed),
    /** So many places has the row. One card is always out of view: it may leave and come in at once. */
    places: Math.min(clampRound(read.visible, 2, 6), count - 1),
  };
};

function flipLoopSeconds(params: TemplateParams): number {
  const { count, speed } = readFlip(params);
  return count * speed;
}

export const flip01: TemplateFamily = {
  id: "flip01",
  label: "Flip",
  motion:
    "A row of cards that moves on by one: the first folds away over its edge while another one unfolds at the end.",
  isSeamless: false,
  defaults: FLIP.defaults,
  slugs: numberedSlugs("flip", 6),
  loopSec: flipLoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
