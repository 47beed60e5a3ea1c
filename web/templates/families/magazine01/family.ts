/*
 * Declares the controls of a magazine of turning pages and turns stored parameters into values the
 * animation can rely on. Both the leaf angles and the loop length go through readMagazine, so they
 * agree on how the magazine opens, how many leaves it has and how long one round takes. The family
 * record hands out defaults and loop length at once, while the contents are imported on demand.
 */
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { easeThrough } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";
import { curve, type Stored, settings, slider, withoutControl } from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";

export const MAGAZINE01 = settings({
  Scene: {
    count: slider("Pages", { from: 3, to: 20, is: 5 }),
    pageSize: slider("Page size", { from: 10, to: 200, is: 55, as: percent }),
    curveAmount: slider("Curve amount", { from: 0, to: 30, is: 15, as: percent }),
    restCurve: slider("Rest curve", { from: 0, to: 15, is: 6, as: percent }),
    segments: slider("Segments", { from: 4, to: 30, is: 20 }),
    lightIntensity: slider("Light intensity", { from: 0, to: 200, by: 5, is: 100, as: percent }),
    lightAmbient: slider("Light ambient", { from: 0, to: 100, is: 60, as: percent }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    distance: slider("Distance", { from: -3000, to: 3000, by: 50, is: 0 }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    coverStart: withoutControl({ is: false }),
    fullFlip: withoutControl({ is: false }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 2, to: 60, by: 0.1, is: 10, as: seconds }),
    coverPause: slider("Cover pause", {
      from: 0,
      to: 15,
      by: 0.1,
      is: 3,
      as: seconds,
      // A spread has its pause set to 0 when leaves are scheduled, so the slider is offered only
      // where the magazine starts closed.
      when: ({ coverStart, fullFlip }: Stored<"coverStart" | "fullFlip">) =>
        coverStart === true || fullFlip === true,
    }),
    flipDuration: slider("Flip duration", { from: 0.3, to: 8, by: 0.1, is: 2, as: seconds }),
    stagger: slider("Stagger", { from: 0, to: 3, by: 0.02, is: 0.72, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0.333, 0, 0.571, 1)),
  },
});

/** How a magazine begins: open, closed, or closed and turned over to its back. */
export type Opening = "spread" | "cover" | "through";

export const readMagazine = (params: TemplateParams) => {
  const read = MAGAZINE01.read(params);
  // fullFlip wins over coverStart: with both set, or with fullFlip alone, the opening is
  // "through".
  const opening: Opening = read.fullFlip ? "through" : read.coverStart ? "cover" : "spread";
  // The corrected values follow the spread so that they replace what was read. A count of 40 ends
  // as 20 leaves. Two is the least, because a spread keeps its first and last leaf still and turns
  // the leaves - 2 between them.
  return {
    ...read,
    opening,
    leaves: clampRound(read.count, 2, 20),
    /** Seconds until it looks as it did at first. */
    duration: Math.max(0.5, read.duration),
  };
};

function magazine01LoopSeconds(params: TemplateParams): number {
  const read = readMagazine(params);
  // One duration covers opening and closing again, so the loop is that span times the cycles.
  return read.duration * cyclesOf(read);
}

export const magazine01: TemplateFamily = {
  id: "magazine01",
  label: "Magazine",
  motion: "Pages that turn one after another, and back again.",
  isSeamless: false,
  defaults: MAGAZINE01.defaults,
  slugs: ["magazine-01", "magazine-02", "magazine-08", "magazine-09"],
  loopSec: magazine01LoopSeconds,
  load: async () => (await import("./contents")).contents,
};
