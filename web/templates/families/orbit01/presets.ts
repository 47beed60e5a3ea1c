/*
 * Lists the ready-made variants of the orbit, which differ in card size, radius, tilt, speed and
 * fading. Each entry gives a slug known to the family and the settings that set it apart, so a
 * default changed in ORBIT reaches the presets that leave that setting out.
 */
import { EASE_IN_OUT_STRONG, EASE_LINEAR } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { ORBIT, orbit01 } from "./family";

const orbitPreset = presetsOf(orbit01, ORBIT);

/**
 * Eleven presets leave the count at its default of 7; the last two raise it to 20. The curve is
 * written out in each of them, so another default curve would not change how they move. Some
 * entries are variations of others: orbit-10 is orbit-04-b with solo switched on, and orbit-08 is
 * orbit-07 in reverse with its rotation mirrored, 360 - 126 = 234.
 */
export const ORBIT_PRESETS: readonly TemplatePreset[] = [
  orbitPreset("orbit-01", 8 / 7, { bezier: EASE_IN_OUT_STRONG }),
  orbitPreset("orbit-02", 8 / 7, { orbitRadius: 450, rotationZ: 270, bezier: EASE_IN_OUT_STRONG }),
  orbitPreset("orbit-03", 8 / 7, {
    planeSize: 230,
    orbitRadius: 485,
    perspective: 140,
    fade: 45,
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-04", 8 / 7, { planeSize: 430, orbitRadius: 300, bezier: EASE_IN_OUT_STRONG }),
  orbitPreset("orbit-04-b", 8 / 7, { planeSize: 512, orbitRadius: 216, bezier: EASE_IN_OUT_STRONG }),
  orbitPreset("orbit-05", 8 / 7, {
    planeSize: 250,
    orbitRadius: 485,
    rotationX: 12,
    perspective: 140,
    fade: 45,
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-07", 8 / 7, {
    planeSize: 257,
    orbitRadius: 518,
    rotationZ: 126,
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-08", 8 / 7, {
    planeSize: 257,
    orbitRadius: 518,
    rotationZ: 234,
    direction: "reverse",
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-09", 16 / 7, {
    planeSize: 235,
    orbitRadius: 511,
    rotationX: 90,
    duration: 16,
    bezier: EASE_LINEAR,
  }),
  orbitPreset("orbit-10", 8 / 7, {
    planeSize: 512,
    orbitRadius: 216,
    solo: "on",
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-11", 8 / 7, {
    planeSize: 512,
    orbitRadius: 216,
    rotationZ: 270,
    direction: "reverse",
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-12", 1, {
    count: 20,
    planeSize: 372,
    orbitRadius: 407,
    rotationZ: 90,
    duration: 14,
    fade: 40,
    bezier: EASE_IN_OUT_STRONG,
  }),
  orbitPreset("orbit-15", 1, {
    count: 20,
    planeSize: 150,
    orbitRadius: 470,
    rotationX: 62,
    duration: 20,
    fade: 40,
    bezier: EASE_LINEAR,
  }),
];
