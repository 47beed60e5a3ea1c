/*
 * Builds the two preset lists of the folding phone when the module loads. Each fold animation
 * starts from the first tablet preset, gets its own length and has chosen fields overlaid with new
 * keyframes. The first list pairs these parameter sets, and some taken unchanged from other
 * presets, with a body colour; the second combines every turning with every opening. Both lists
 * end in duoPreset, which names the device, fixes the light and numbers the entries, so the order
 * of the arrays decides the slugs.
 */
import type { TemplateParams } from "@document/world/templates";
import type { TemplatePreset } from "../../registry/family";
import { DARK, IPAD_PRO_PRESETS, IPHONE_17_PRO_PRESETS } from "./studio-presets";
import { EASE_FOLD, EASE_STANDARD, EASE_SWAY, keysAt, type Motion, move, type Tracks } from "./tracks";

/** Presets of the phone that folds. Their light, and what they don't say themselves, is the tablet's. */

const STAR_WHITE = "#f7f6f5";
const NIGHT_SKY = "#394452";
/** How long it takes to open. */
const FOLD_OPEN_SECONDS = 1.6;

const [TABLET] = IPAD_PRO_PRESETS;
/**
 * The slug must exist in one of the two source lists. A missing one makes the lookup undefined,
 * and reading its params then throws while the module is still loading.
 */
const duoSourceParams = (slug: string): TemplateParams =>
  [...IPAD_PRO_PRESETS, ...IPHONE_17_PRO_PRESETS].find((preset) => preset.slug === slug)!.params;

/**
 * A motion replaces the tablet's whole track of the same field, while fields without a motion keep
 * the tablet's keyframes. A plain number becomes a single key at time 0, so that it too overrides
 * a track; a function is given the duration and returns the keys.
 */
const duoFoldParams = (duration: number, motions: Record<string, Motion>): TemplateParams => ({
  ...TABLET.params,
  duration,
  tracks: {
    ...(TABLET.params.tracks as Tracks),
    ...Object.fromEntries(
      Object.entries(motions).map(([field, motion]) => [
        field,
        typeof motion === "number" ? [{ time: 0, value: motion, easing: "" }] : motion(duration),
      ]),
    ),
  },
});

/**
 * The lid stays shut until 1.6 s and is flat at 3.2 s. The device goes on moving back until 3.6 s,
 * 0.4 s longer than the lid needs.
 */
const OPEN_ONCE = duoFoldParams(7, {
  lidAngle: keysAt([0, FOLD_OPEN_SECONDS, 2 * FOLD_OPEN_SECONDS], "", EASE_FOLD)(0, 0, 180),
  tiltX: move(-6, -12, undefined, EASE_SWAY),
  tiltY: move(-38, 18, undefined, EASE_SWAY),
  posZ: keysAt(
    [0, FOLD_OPEN_SECONDS, 2 * FOLD_OPEN_SECONDS + 0.4, 7],
    "cubicBezier(0.4,0,0.2,1)",
    EASE_FOLD,
    EASE_STANDARD,
  )(-0.55, -0.62, -1.42, -1.38),
  envRotation: move(-30, 55),
});
/**
 * Most of the turn, from 155 to 338 degrees, is done at 2.9 s, just before the lid starts to move
 * at 3.1 s. It is open at 4.7 s.
 */
const OPEN_SPINNING = duoFoldParams(8, {
  lidAngle: keysAt([0, 3.1, 3.1 + FOLD_OPEN_SECONDS], "", EASE_FOLD)(0, 0, 180),
  tiltX: keysAt([0, 2.9, 8], EASE_SWAY, EASE_STANDARD)(-10, -6, -11),
  tiltY: keysAt([0, 2.9, 8], EASE_SWAY, EASE_STANDARD)(155, 338, 378),
  posZ: keysAt([0, 3.1, 3.1 + FOLD_OPEN_SECONDS + 0.4, 8], EASE_SWAY, EASE_FOLD, EASE_STANDARD)(
    -0.6,
    -0.6,
    -1.42,
    -1.38,
  ),
  envRotation: move(-40, 60),
});
const sway = keysAt([0, 4, 8], EASE_SWAY, EASE_SWAY);
/**
 * Shared by lid and depth so that both move in the same intervals: 1.4 to 3 s and 5.4 to 7 s, with
 * a rest between. First and last values must agree for the loop to close.
 */
const folding = keysAt(
  [0, 1.4, 1.4 + FOLD_OPEN_SECONDS, 5.4, 5.4 + FOLD_OPEN_SECONDS],
  "",
  EASE_FOLD,
  "",
  EASE_FOLD,
);
const CLOSE_AND_REOPEN = duoFoldParams(8, {
  lidAngle: folding(180, 180, 0, 0, 180),
  tiltX: sway(-10, -6, -10),
  tiltY: sway(22, -18, 22),
  posZ: folding(-1.42, -1.42, -0.62, -0.62, -1.42),
  envRotation: sway(10, 70, 10),
});
const TURNING = duoFoldParams(10, { tiltX: move(-12, -8), tiltY: move(160, 20), envRotation: move(-39, 60) });

/**
 * The position here gives the number in the slug, and the studio presets are counted on from the
 * length of this list. Inserting or removing an entry renumbers all that follow, in both lists.
 */
const SHOWN: readonly (readonly [TemplateParams, string])[] = [
  [OPEN_ONCE, STAR_WHITE],
  [{ ...OPEN_SPINNING, ...DARK }, NIGHT_SKY],
  [CLOSE_AND_REOPEN, STAR_WHITE],
  [TURNING, STAR_WHITE],
  [TABLET.params, STAR_WHITE],
  [duoSourceParams("iphone-17-pro-03"), STAR_WHITE],
  [duoSourceParams("ipad-pro-08"), STAR_WHITE],
  [duoSourceParams("ipad-pro-04"), STAR_WHITE],
];

/** How it opens: degrees at moments of a loop of eight seconds, and how far away it then stands. */
const OPENINGS: readonly { angles: Motion; depth: Motion; isOneSided?: boolean }[] = [
  {
    angles: keysAt([0, 1.2, 2.8, 6, 7.6], "", EASE_FOLD, "", EASE_FOLD)(0, 0, 180, 180, 0),
    depth: keysAt([0, 1.2, 3.2, 6, 7.6], "", EASE_FOLD, "", EASE_FOLD)(-0.55, -0.55, -1.4, -1.4, -0.55),
  },
  {
    angles: keysAt([0, 1.2, 2.8, 6, 7.6], "", EASE_FOLD, "", EASE_FOLD)(0, 0, 180, 180, 0),
    depth: keysAt([0, 1.2, 3.2, 6, 7.6], "", EASE_FOLD, "", EASE_FOLD)(-0.55, -0.55, -1.4, -1.4, -0.55),
    isOneSided: true,
  },
  {
    angles: keysAt([0, 2, 4, 6, 8], EASE_SWAY, EASE_SWAY, EASE_SWAY, EASE_SWAY)(180, 110, 180, 110, 180),
    depth: -1.4,
  },
  { angles: 115, depth: -1.2 },
  { angles: 180, depth: -1.4 },
];
/** How it turns meanwhile, ending as it began. */
const SWAYS: readonly Record<string, Motion>[] = [
  { tiltX: sway(-10, -6, -10), tiltY: sway(24, -20, 24) },
  { tiltX: sway(-24, -8, -24), tiltY: sway(-28, 12, -28) },
  { tiltX: sway(6, -14, 6), tiltY: sway(32, 4, 32) },
  // Its front is seen while it is open.
  { tiltX: -8, tiltY: move(180, 540, undefined, "") },
  { tiltX: sway(-30, 0, -30), tiltY: sway(0, 0, 0) },
  { tiltX: -12, tiltY: sway(-52, 22, -52) },
  { tiltX: sway(-18, -6, -18), tiltY: sway(-16, -40, -16), tiltZ: sway(-8, 6, -8) },
  { tiltX: sway(-4, -16, -4), tiltY: sway(14, 38, 14), posY: sway(-0.06, 0.06, -0.06) },
];

/**
 * Eight turnings times five openings give 40 entries, with the opening changing fastest. After the
 * eight entries of SHOWN, the fourth turning with the third opening is 8 + 3 * 5 + 3 = 26, thus
 * iphone-duo-26.
 */
const studioMoves = SWAYS.flatMap((turning) =>
  OPENINGS.map(({ angles, depth, isOneSided }) => {
    const params = duoFoldParams(8, {
      envRotation: 0,
      envTilt: 0,
      ...turning,
      lidAngle: angles,
      posZ: depth,
    });
    const opening = isOneSided ? { foldOpening: "single" } : {};
    return { ...params, ...opening, render: "studio", bodyColor: "#e3e4e5" };
  }),
);

const duoPreset = (source: TemplateParams, index: number): TemplatePreset => {
  // Orientation and status bar of the source are dropped. The device and light values are spread
  // last, so they win over whatever the source says.
  const { orientation: _upright, statusBar: _bar, ...params } = source;
  const number = String(index + 1).padStart(2, "0");
  return {
    slug: `iphone-duo-${number}`,
    name: `iPhone Duo ${number}`,
    thumb: "",
    thumbDur: 0,
    params: { ...params, device: "iphoneduo", exposure: 1, envIntensity: 0.35, rigHdr: 0.6 },
  };
};

export const IPHONE_DUO_PRESETS = SHOWN.map(([params, bodyColor], index) =>
  duoPreset({ ...params, bodyColor }, index),
);
export const IPHONE_DUO_STUDIO_PRESETS = studioMoves.map((params, index) =>
  duoPreset(params, SHOWN.length + index),
);
