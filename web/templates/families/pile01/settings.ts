/*
 * Declares the pile's parameters with their labels, ranges, defaults and the conditions under
 * which they apply. The timeline reads them through PILE.read and turns the seconds into ticks;
 * the placement reads the shares and sizes from the same result. The family takes its defaults
 * from here and the presets are built on it, so a changed default moves both.
 */
import { easeThrough } from "../../draw/easing";
import {
  cardRatio,
  cardShadow,
  choice,
  curve,
  during,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { percentTenths, pixels, seconds, shareInPercent, wholePercent } from "../../registry/units";

/**
 * The layout keys are the very strings that pileCardLayout switches on; one without a case there
 * ends up centered. The conditions on endless match pileTimeline, which then ignores the empty
 * start, the cycles, the hold and the exit. Slider ranges are not the last word: the timeline
 * clamps the count to 1 to 64, for instance. With the defaults, 9 cards at 30 ticks and an exit of
 * 30 make a loop of 300 ticks.
 */
export const PILE = settings({
  Scene: {
    layout: choice(
      "Layout",
      {
        centered: "Centered",
        scattered: "Scattered",
        rotated: "Rotated",
        circle: "Circle",
        loose: "Loose stack",
        collage: "Collage",
      },
      { is: "circle" },
    ),
    count: slider("Count", { from: 2, to: 24, is: 9 }),
    planeSize: slider("Plane size", { from: 10, to: 200, is: 60, as: wholePercent }),
    ...cardRatio({ is: "auto", label: "Crop" }),
    sizeVariance: slider("Size variance", { from: 0, to: 1, by: 0.01, is: 0, as: shareInPercent }),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    shadow: cardShadow(wholePercent),
    border: slider("Border", { from: 0, to: 20, by: 0.5, missing: 0, as: wholePercent }),
    tape: slider("Tape", { from: 0, to: 100, by: 5, missing: 0, as: wholePercent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    endless: toggle("Endless"),
    startEmpty: toggle("Start empty", { is: false, unless: { endless: true } }),
    duration: slider("Pop every", { from: 0.05, to: 5, by: 0.05, is: 0.5, as: seconds }),
    cycles: slider("Cycles", { from: 1, to: 4, is: 1, unless: { endless: true } }),
    hold: slider("Hold", { from: 0, to: 5, by: 0.1, is: 0, as: seconds, unless: { endless: true } }),
    exit: toggle("Exit", { is: true, unless: { endless: true } }),
    exitFrom: choice(
      "Exit from",
      { top: "Top", bottom: "Bottom" },
      { is: "top", when: { endless: false, exit: true } },
    ),
    exitLength: slider("Exit length", {
      from: 0,
      to: 5,
      by: 0.1,
      is: 0.5,
      as: seconds,
      when: { endless: false, exit: true },
    }),
  },
  Paper: {
    printLook: toggle("Print look"),
    ...during(
      { printLook: true },
      {
        grain: slider("Grain", { from: 0, to: 20, by: 0.1, missing: 10, as: percentTenths }),
        grainMode: choice(
          "Grain moves",
          { "per-step": "Per step", continuous: "Every frame", static: "Still" },
          { missing: "per-step" },
        ),
        blackLift: slider("Black floor", { from: 0, to: 60, missing: 15 }),
        whiteCeiling: slider("White ceiling", { from: 200, to: 255, missing: 245 }),
        saturation: slider("Saturation", { from: 0, to: 100, missing: 70, as: wholePercent }),
        warmth: slider("Warmth", { from: -10, to: 10, by: 0.1, missing: 1.5 }),
      },
    ),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0, 0, 0.3, 1)),
  },
});
