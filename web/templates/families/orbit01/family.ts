import type { TemplateParams } from "@engine/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";
import { stepLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

export const ORBIT_DEFAULTS = {
  direction: "forward",
  count: 7,
  planeSize: 370,
  cornerRadius: 0,
  orbitRadius: 420,
  rotationX: 0,
  rotationY: 0,
  rotationZ: 0,
  perspective: 100,
  offsetX: 0,
  offsetY: 0,
  fade: 0,
  solo: "off",
  cycles: 1,
  duration: 8,
  delay: 0,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

export const readOrbit = (params: TemplateParams) =>
  readParams(params, ORBIT_DEFAULTS, {
    distance: 0,
    autoFaceCamera: "",
    ...{ axis: "", backface: "", flipImage: "", surface: "" },
  });

/** From here the ring is as large as its settings say. */
export const orbitDistance = (params: TemplateParams): number =>
  1200 / Math.max(0.001, readOrbit(params).number("perspective") / 100);

const NUMBERS = ["01", "02", "03", "04", "04-b", "05", "07", "08", "09", "10", "11", "12", "15"];

const orbitLoopSeconds = (params: TemplateParams): number => stepLoopSeconds(readOrbit(params));

export const orbit01: TemplateFamily = {
  id: "orbit01",
  label: "Orbit",
  motion: "A small ring of cards, each of which looks at the viewer.",
  isSeamless: true,
  defaults: ORBIT_DEFAULTS,
  space: { hasMiddle: true },
  slugs: NUMBERS.map((number) => `orbit-${number}`),
  loopSec: orbitLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
