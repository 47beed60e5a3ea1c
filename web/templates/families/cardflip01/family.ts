/*
 * Declares the deck of flipping cards: its settings, and the entry by which the registry knows it.
 * The settings object is the one source for the defaults, for the controls shown in contents.ts
 * and for readDeck, which turns raw params into typed values. The loop length goes through
 * readDeck as well, so timing rests on the same values as the rest. Everything heavier stays
 * behind the dynamic import in load.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, directions, OFF_ON, settings, slider, withoutControl } from "../../registry/settings";
import { exactDegrees, hundredths, percent, pixels, seconds, times } from "../../registry/units";
import { stepLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

/**
 * The keys are the names under which values are found in params. contents.ts compares twoSided
 * with the literal "off" to count the places, so that key and value must change there too.
 */
export const DECK = settings({
  Scene: {
    direction: directions(
      "Direction",
      { up: "Up", down: "Down", left: "Left", right: "Right" },
      { is: "up" },
    ),
    flipAxis: choice("Flip axis", { vertical: "Vertical", horizontal: "Horizontal" }, { is: "vertical" }),
    turn: choice(
      "Turn",
      { normal: "Normal", reverse: "Reverse" },
      { missing: "normal", display: "segmented" },
    ),
    twoSided: choice("Two sided", OFF_ON, { is: "on", display: "segmented" }),
    solo: choice("Solo", OFF_ON, { is: "off", display: "segmented" }),
    count: slider("Count", { from: 2, to: 30, is: 12 }),
    planeSize: slider("Plane size", { from: 50, to: 2000, by: 5, is: 300, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 16, as: pixels }),
    distance: slider("Distance", { from: 200, to: 5000, by: 10, is: 1000, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    rotationX: slider("Rotation X", { from: -90, to: 90, missing: 0, as: exactDegrees }),
    rotationY: slider("Rotation Y", { from: -180, to: 180, missing: 0, as: exactDegrees }),
    rotationZ: slider("Rotation Z", { from: -90, to: 90, missing: 0, as: exactDegrees }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, missing: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, missing: 0, as: percent }),
    gap: slider("Gap", { from: 0.1, to: 0.5, by: 0.01, is: 0.24, as: hundredths }),
    maxScale: slider("Max scale", { from: 1, to: 2, by: 0.01, is: 1.15, as: times }),
    tilt: slider("Tilt", { from: -30, to: 30, by: 0.5, is: 0, as: exactDegrees }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 4, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 2, to: 30, by: 0.1, is: 8, as: seconds }),
    delay: slider("Delay", { from: 0, to: 2, by: 0.05, is: 0.15, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

/**
 * Code that needs the deck's values should come through here rather than take them from params,
 * where a setting may be absent.
 */
export const readDeck = (params: TemplateParams) => DECK.read(params);

const deckLoopSeconds = (params: TemplateParams): number => stepLoopSeconds(readDeck(params));

export const cardflip01: TemplateFamily = {
  id: "cardflip01",
  label: "Deck",
  motion: "A deck whose cards flip forward one after the other.",
  isSeamless: false,
  defaults: DECK.defaults,
  space: { hasMiddle: true },
  slugs: numberedSlugs("deck", 12),
  loopSec: deckLoopSeconds,
  followPictures: followInCircle,
  // Has to stay a dynamic import: contents.ts uses DECK while it is being evaluated, so a static
  // one would close a circle in which DECK isn't set yet.
  load: async () => (await import("./contents")).contents,
};
