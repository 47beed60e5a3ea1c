/*
 * Declares the settings of the wheel and the entry under which it is registered. The placing
 * function reads the same settings object, so a name or a choice changed here has to be changed
 * there too. The length of the loop comes from duration and cycles alone, and the contents are
 * imported only when load is called.
 */
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  choice,
  curve,
  ON_OFF,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { followInCircle } from "../../slots/places";

/**
 * Several limits stand again in drawWheel01, among them count, cycleDeg, ringSquash, focusScale
 * and focusDim, so a wider slider alone does not change the picture. The sliders of the large
 * picture apply only while bigImage is "on"; the placing code makes the same test for the picture
 * itself, but lays the shade of dimAmount in either case.
 */
export const WHEEL = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    anchor: choice(
      "Anchor",
      { top: "Top", bottom: "Bottom", left: "Left", right: "Right" },
      { missing: "top", display: "segmented" },
    ),
    spinThumbs: choice("Spin thumbs", ON_OFF, { is: "on" }),
    bigImage: choice("Background image", ON_OFF, { is: "on" }),
    bigScale: slider("Big scale", { from: 50, to: 200, is: 115, as: percent, when: { bigImage: "on" } }),
    bigSettle: slider("Big settle", { from: 0, to: 30, by: 0.5, is: 7, when: { bigImage: "on" } }),
    dimAmount: slider("Dim amount", { from: 0, to: 100, is: 10, as: percent, when: { bigImage: "on" } }),
    repeatImages: choice("Repeat images", ON_OFF, { is: "on" }),
    count: slider("Count", { from: 3, to: 20, is: 10 }),
    ringRadius: slider("Ring radius", { from: 200, to: 2000, is: 990, as: pixels }),
    ringSquash: slider("Squash", { from: 20, to: 100, missing: 100, as: percent }),
    thumbSize: slider("Thumb size", { from: 0, to: 400, is: 184, as: pixels }),
    focusScale: slider("Focus scale", { from: 100, to: 250, missing: 100, as: percent }),
    focusDim: slider("Focus dim", { from: 0, to: 100, missing: 0, as: percent }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 50, by: 0.5, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 2, to: 60, by: 0.1, is: 13.3, as: seconds }),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, is: 180, as: degrees }),
    delay: slider("Delay", { from: 0, to: 2, by: 0.05, is: 0, as: seconds }),
  },
  Easing: { bezier: curve("Feel", EASE_IN_OUT_STRONG) },
});

export const wheel01: TemplateFamily = {
  id: "wheel01",
  label: "Wheel",
  motion: "A ring of small pictures that turns step by step, the foremost one large behind it.",
  isSeamless: true,
  defaults: WHEEL.defaults,
  slugs: numberedSlugs("wheel", 6),
  loopSec(params) {
    const { duration, cycles } = WHEEL.read(params);
    // The floor of half a second matches the one in drawWheel01, so that the loop holds whole
    // rounds. Cycles of zero or less count as one: 13.3 seconds with 2 cycles give 26.6, with 0
    // cycles 13.3.
    return Math.max(0.5, duration) * (cycles > 0 ? cycles : 1);
  },
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
