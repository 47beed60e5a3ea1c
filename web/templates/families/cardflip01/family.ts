import type { TemplateParams } from "@engine/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { stepLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

export const DECK_DEFAULTS = {
  count: 12,
  planeSize: 300,
  cornerRadius: 16,
  distance: 1000,
  perspective: 100,
  gap: 0.24,
  maxScale: 1.15,
  tilt: 0,
  fade: 0,
  direction: "up",
  flipAxis: "vertical",
  twoSided: "on",
  solo: "off",
  cycles: 1,
  duration: 8,
  delay: 0.15,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

export const readDeck = (params: TemplateParams) =>
  readParams(params, DECK_DEFAULTS, {
    turn: "",
    offsetX: 0,
    offsetY: 0,
    rotationX: 0,
    rotationY: 0,
    rotationZ: 0,
  });

const deckLoopSeconds = (params: TemplateParams): number => stepLoopSeconds(readDeck(params));

export const cardflip01: TemplateFamily = {
  id: "cardflip01",
  label: "Deck",
  motion: "A deck whose cards flip forward one after the other.",
  isSeamless: false,
  defaults: DECK_DEFAULTS,
  space: { hasMiddle: true },
  slugs: numberedSlugs("deck", 12),
  loopSec: deckLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
