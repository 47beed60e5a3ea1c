/*
 * Builds the preset lists for drawn screens as plain data, once, when the module loads. Stories,
 * posts, docks and flat devices hand their params to preset, which leaves the thumbnail empty and
 * uses a 1080 by 1440 frame unless given another. App icons take a longer path: a look or an
 * opening becomes one motion for each pose field, tracksOf turns those motions into tracks over a
 * ten second loop, and iconPreset lays the result over a shared base. Numbers in dock and app icon
 * slugs come from list positions, so reordering or inserting an entry renames the presets after
 * it.
 */
import type { TemplateParams } from "@document/world/templates";
import { dockAspect } from "../../chrome/dock";
import { DOCK_ICON_IDS } from "../../chrome/dock-order";
import { flatDeviceHeight } from "../../chrome/flat-device";
import { HOME_DOCK_IDS, HOME_GRID_IDS } from "../../chrome/home-layout";
import { withProgressKeys } from "../../chrome/progress-keys";
import { POST_TEXTS, STORY_TEXTS } from "../../chrome/texts";
import { dockWallpaper } from "../../chrome/wallpaper";
import type { TemplatePreset } from "../../registry/family";
import { FLAT_PRESETS } from "./family";
import { EASE_STANDARD, keysAt, type Motion, tracksOf } from "./tracks";

/** Presets of drawn screens: stories, posts, docks, icons on home screens, and devices seen from the front. */

const preset = (
  slug: string,
  name: string,
  params: TemplateParams,
  frame = { width: 1080, height: 1440 },
): TemplatePreset => ({ slug, name, thumb: "", thumbDur: 0, params, frame });

/**
 * Turns a zero-based position into a two-digit label: 0 gives "01" and 12 gives "13".
 */
const numbered = (index: number) => String(index + 1).padStart(2, "0");
const CARD = { statusBar: "off", cardMaterial: "flat" };
/**
 * Makes one flag for each id, such as homeShow_maps, all with the same value. Passing false turns
 * the same helper into a way to hide icons, which hide relies on.
 */
const shownAll = (key: string, ids: readonly string[], isShown = true) =>
  Object.fromEntries(ids.map((id) => [`${key}_${id}`, isShown]));

const STORY = {
  ...CARD,
  device: "story",
  cardCorner: 0,
  ...STORY_TEXTS,
  storyHomeIndicator: false,
  fadeBg: "#000000",
};
export const INSTAGRAM_STORY_PRESETS: readonly TemplatePreset[] = [
  preset(
    "instagram-story-01",
    "Instagram Story 01",
    { ...STORY, duration: 9, storyCount: 3, storyStatusBar: false, storyReplyBar: false },
    { width: 1080, height: 1920 },
  ),
  preset(
    "instagram-story-03",
    "Instagram Story 02",
    { ...STORY, duration: 5, storyCount: 5, storyStartAt: 2 },
    { width: 1080, height: 2341 },
  ),
];

/**
 * POST_TEXTS is spread before postTheme and fadeBg, so those two win if the texts ever carry the
 * same keys.
 */
export const INSTAGRAM_POST_PRESETS: readonly TemplatePreset[] = [
  preset(
    "instagram-post-01",
    "Instagram Post 01",
    {
      ...CARD,
      device: "post",
      duration: 9,
      postCount: 3,
      ...POST_TEXTS,
      postTheme: "light",
      fadeBg: "#ffffff",
    },
    { width: 1080, height: 1932 },
  ),
];

const DOCK_WIDTH = 900;
/**
 * Shared by the dock presets, with the full icon order and a show flag for each icon in it. The
 * order and the flags come from the same id list, so an icon added there appears in both.
 */
const DOCK_PRESET_BASE = {
  ...CARD,
  device: "dock",
  duration: 6,
  dockTheme: "light",
  dockName: "Your App",
  dockOrder: DOCK_ICON_IDS,
  ...shownAll("dockShow", DOCK_ICON_IDS),
};
export const DOCK_PRESETS: readonly TemplatePreset[] = ["still", "add", "magnify", "jump"].map(
  (dockAnim, index) => {
    // The animation name goes in first because the aspect and the progress keys below are both
    // worked out from these params.
    const params = { ...DOCK_PRESET_BASE, dockAnim };
    const number = numbered(index);
    // The result is merged below only if it has paramTracks. An animation for which none come back
    // keeps its plain params.
    const keyed = withProgressKeys(params, "dockProgress", dockAnim);
    // The layer is always 900 wide and its height follows from the aspect of these params: an
    // aspect of 4 would give 225. Rounding keeps the height a whole number of pixels.
    const layer = { width: DOCK_WIDTH, height: Math.round(DOCK_WIDTH / dockAspect(params)) };
    return {
      ...preset(`dock-${number}`, `Dock ${number}`, { ...params, ...(keyed.paramTracks ? keyed : {}) }),
      stage: { layer, backdrop: dockWallpaper },
    };
  },
);

/**
 * Length of an app icon preset in seconds, used for the duration and for the last key of the
 * tracks. The inner times in openAppTracks and OPEN_APP_PROGRESS_KEYS are written out in seconds,
 * so they need adjusting by hand if this changes.
 */
const APP_ICON_LOOP_SECONDS = 10;
const HOME_ICON_IDS = [...HOME_GRID_IDS, ...HOME_DOCK_IDS];
/**
 * Lowest layer of an app icon preset. Looks and openings are spread over it, so they need to name
 * only what differs, such as another device or a few hidden icons.
 */
const APP_ICON_BASE = {
  device: "iphone18pro",
  duration: APP_ICON_LOOP_SECONDS,
  bodyColor: "#c4c4c4",
  exposure: 1,
  rigHdr: 0.1,
  envIntensity: 0.15,
  shadow: 0.5,
  statusBar: "off",
  fadeBg: "#000000",
  homeFrame: "device",
  homeTheme: "dark",
  homeName: "Your App",
  homeWallpaperMode: "color",
  homeWallpaperColor: "#0E0E0E",
  homeOrder: HOME_GRID_IDS,
  homeDock: HOME_DOCK_IDS,
  ...shownAll("homeShow", HOME_ICON_IDS),
};

/**
 * The order here must match the order of numbers in Place, because poses are read by position:
 * place[3] is posX.
 */
const FIELDS = ["tiltX", "tiltY", "tiltZ", "posX", "posY", "posZ"] as const;
type Field = (typeof FIELDS)[number];
type Place = readonly [x: number, y: number, z: number, posX: number, posY: number, posZ: number];
/**
 * One pose of the phone together with its light, its movement and the icons it shows. A look is
 * used twice, once moving and once still.
 */
interface Look {
  place: Place;
  fov: number;
  /**
   * Without it both angles count as 0.
   */
  env?: readonly [turn: number, tilt: number];
  /** What its fields are moved by in the middle of a loop; a reveal begins there and rests in the middle. */
  by?: Partial<Record<Field, number>>;
  /**
   * Swaps which end of the movement is the resting pose: the loop then starts displaced and
   * reaches place at its middle.
   */
  reveals?: boolean;
  /**
   * Written over the motions derived from place, by and env, so a field named here ignores them in
   * the moving preset. The still preset does not read it.
   */
  keyed?: Record<string, Motion>;
  /**
   * Any params may stand here, not only icon flags: the last look also changes the device, its
   * colour and the light.
   */
  icons: TemplateParams;
}

const hide = (...ids: string[]): TemplateParams => shownAll("homeShow", ids, false);
/**
 * Hides every icon but "user", whose flag is left as the base sets it.
 */
const ONLY_OWN = hide(...HOME_ICON_IDS.filter((id) => id !== "user"));
/**
 * Puts the own icon in the dock. It is taken out of the grid order so that it is not listed in
 * both places, and the three flags come after ONLY_OWN because they switch icons back on that it
 * has just hidden.
 */
const docked = (...homeDock: string[]): TemplateParams => ({
  ...ONLY_OWN,
  homeOrder: HOME_GRID_IDS.filter((id) => id !== "user"),
  homeDock,
  ...shownAll("homeShow", ["phone", "safari", "music"]),
});
const DOCKED_FIRST = docked("user", ...HOME_DOCK_IDS);
const DOCKED_LAST = docked(...HOME_DOCK_IDS, "user");

/**
 * Goes from ends to middle and back, at 0, 5 and 10 seconds. First and last value are equal, so
 * the loop closes without a jump. Mind the argument order: swingTrack(0, -22) starts at -22,
 * reaches 0 halfway and returns to -22.
 */
const swingTrack = (middle: number, ends: number): Motion =>
  keysAt([0, APP_ICON_LOOP_SECONDS / 2, APP_ICON_LOOP_SECONDS], EASE_STANDARD, EASE_STANDARD)(
    ends,
    middle,
    ends,
  );
/**
 * Same keys and argument order as swingTrack, but no easing is passed for either half.
 */
const linearSwing = (middle: number, ends: number): Motion =>
  keysAt([0, APP_ICON_LOOP_SECONDS / 2, APP_ICON_LOOP_SECONDS])(ends, middle, ends);

/**
 * Kept under a name because the last look uses it twice: as its still pose and as the ends of its
 * keyed tracks, which turn the phone to zero tilt at the middle of the loop.
 */
const FACING: Place = [
  -28.483089880286453, 17.71465369871141, 26.458461069678155, 0.5875681743130252, -0.5691515090272763, -0.876,
];
/**
 * Thirteen looks, whose order sets the preset numbers. Tilts and positions are in the order of
 * FIELDS.
 */
const APP_ICON_LOOKS: readonly Look[] = [
  {
    place: [0, 0, 0, 0.293, -0.739, 1.769],
    fov: 15,
    env: [-11, -11],
    by: { tiltY: 16, tiltX: -6, posZ: -0.8 },
    reveals: true,
    icons: ONLY_OWN,
  },
  {
    place: [-12, 35, 1, 0.2116, -0.7164, 2.401],
    fov: 20,
    env: [-23, -47],
    by: { tiltY: -6, tiltX: 3, posZ: 0.25 },
    icons: hide("news", "games"),
  },
  {
    place: [-40, 6.8, 21.3, 0.565, -0.477, 2.966],
    fov: 20,
    env: [70, -59],
    by: { tiltX: 6, posZ: 0.35, posX: -0.0044, posY: -0.033 },
    icons: hide("maps", "news", "appstore", "games", "health"),
  },
  {
    place: [-29.7, 24.1, 41, 0.666, -0.3617, 2.428],
    fov: 20,
    env: [153, -40],
    by: { tiltZ: -10, posZ: 0.25, posX: -0.0653, posY: -0.0994 },
    icons: {},
  },
  {
    place: [-43.9, 24.5, 23.5, 0.527, -0.55, 3.01],
    fov: 20,
    by: { tiltY: -7, posZ: 0.3, posX: 0.0271, posY: 0.0333 },
    icons: hide("tv", "news", "appstore", "games", "health"),
  },
  {
    place: [-10, 22, -6, 0.1537, -0.6858, 2.2647],
    fov: 20,
    env: [-19, -7],
    by: { tiltY: 14, tiltZ: 4, posZ: -0.7 },
    reveals: true,
    icons: ONLY_OWN,
  },
  {
    place: [0, 0, 0, 0.2507, 0.7456, 1.2962],
    fov: 15,
    env: [-11, -11],
    by: { tiltY: 8, tiltX: -4, posZ: 0.2 },
    icons: DOCKED_FIRST,
  },
  {
    place: [0, 0, 0, 0.0016, 0.8802, -0.8134],
    fov: 15,
    env: [-11, -11],
    keyed: {
      tiltX: swingTrack(0, -22),
      posX: swingTrack(-0.0057, 0.0016),
      posY: swingTrack(0.871, 0.83),
      envRotation: swingTrack(9, -43),
      envTilt: -71,
    },
    icons: DOCKED_FIRST,
  },
  {
    place: [-18, 12, 34, -0.665, 0.422, 1.79],
    fov: 19,
    env: [-11, -11],
    by: { tiltZ: -10, posZ: 0.3, tiltX: 8, posX: 0.0888, posY: 0.1222 },
    icons: DOCKED_LAST,
  },
  {
    place: [-32, -33.207, -9, -0.081, 0.6008, 1.79],
    fov: 19,
    env: [-10, -73],
    keyed: {
      tiltX: swingTrack(-32, -36.224540230695766),
      tiltY: swingTrack(-33.207, -39.54381034604365),
      posZ: swingTrack(1.79, 1.4731594826978176),
      envRotation: swingTrack(-130, -77),
      envTilt: linearSwing(-77, -54),
    },
    icons: DOCKED_LAST,
  },
  {
    place: [-14, 39, 0, 0.1714, 0.7555, 1.79],
    fov: 19,
    env: [-10, -73],
    by: { tiltY: -7, posZ: 0.25 },
    icons: DOCKED_FIRST,
  },
  {
    place: [-18.451, 44.211, 0, 0.0097, 0.6839, 0.3754],
    fov: 19,
    env: [-62, -46],
    keyed: {
      tiltX: swingTrack(-18.451, -26.451),
      tiltY: swingTrack(44.211, 47),
      posZ: swingTrack(0.3754, -0.2246),
      envRotation: swingTrack(-142, -78),
      envTilt: -47,
    },
    icons: DOCKED_FIRST,
  },
  {
    place: FACING,
    fov: 6.867260724901044,
    keyed: {
      tiltX: swingTrack(0, FACING[0]),
      tiltY: swingTrack(0, FACING[1]),
      tiltZ: swingTrack(0, FACING[2]),
      posX: swingTrack(0.30758613520584094, FACING[3]),
      posY: swingTrack(-0.7314660107759751, FACING[4]),
    },
    icons: { device: "iphone17pro", bodyColor: "#d9dadc", envIntensity: 0.1 },
  },
];

/**
 * Gives each field a plain number instead of keys, so the phone stands still. It is a preset's
 * whole motion for the still looks and the starting layer for the moving ones.
 */
const staticPoseTracks = ({ place, fov, env = [0, 0] }: Look): Record<string, Motion> => ({
  ...Object.fromEntries(FIELDS.map((field, at) => [field, place[at]])),
  fov,
  envRotation: env[0],
  envTilt: env[1],
});
/**
 * Turns a look into a looping movement. Later spreads win: the still pose supplies fov and
 * envTilt, the swinging fields replace the pose, the light turns by 20 to either side, and keyed
 * overrides any of these.
 */
const buildPoseDriftKeys = (look: Look): Record<string, Motion> => {
  const { place, env = [0, 0], by = {}, reveals = false, keyed } = look;
  const fields = FIELDS.map((field, at) => {
    // A field that by leaves out is moved by 0, so its three keys are equal and it holds still.
    const away = place[at] + (by[field] ?? 0);
    // In the first look tiltY is 0 and moved by 16 with reveals set, so it runs 16, 0, 16. In the
    // second it is 35 and moved by -6 without reveals, so it runs 35, 29, 35.
    return [field, reveals ? swingTrack(place[at], away) : swingTrack(away, place[at])] as const;
  });
  return {
    ...staticPoseTracks(look),
    ...Object.fromEntries(fields),
    envRotation: swingTrack(env[0] + 20, env[0] - 20),
    ...keyed,
  };
};
/**
 * The tracks are set last, so params cannot replace them.
 */
const iconPreset = (slug: string, name: string, params: TemplateParams, motions: Record<string, Motion>) =>
  preset(slug, name, { ...APP_ICON_BASE, ...params, tracks: tracksOf(APP_ICON_LOOP_SECONDS, motions) });

/**
 * The slug number is padded and the name number is not: index 0 gives "app-icon-01" and "App icon
 * 1".
 */
const lookPreset = (look: Look, index: number, motions: Record<string, Motion>) =>
  iconPreset(
    `app-icon-${numbered(index)}`,
    `App icon ${index + 1}`,
    { ...look.icons, homeAnim: "still" },
    motions,
  );

/** The phone holds still, comes forward as its application opens, and goes back. */
const openAppTracks = (
  from: Partial<Record<Field, number>>,
  to: Partial<Record<Field, number>> = {},
  push: Partial<Record<Field, number>> = {},
): Record<string, Motion> =>
  Object.fromEntries(
    FIELDS.map((field) => {
      // A field named in neither pose starts and ends at 0.
      const [start, end] = [from[field] ?? 0, to[field] ?? 0];
      const track = keysAt(
        [0, 1.4, 2.8, 7.4, 8.8, APP_ICON_LOOP_SECONDS],
        "",
        EASE_STANDARD,
        "cubicBezier(0.42,0,0.58,1)",
        EASE_STANDARD,
      );
      // The phone holds start until 1.4 s, reaches end at 2.8, drifts by push until 7.4 and is
      // back at 8.8. With posZ 3.41 in from and nothing in to, it moves from 3.41 to 0 and returns
      // to 3.41.
      return [field, track(start, start, end, end + (push[field] ?? 0), start, start)];
    }),
  );

/**
 * Opening runs from 1.5 to 2.6 s and closing from 7.6 to 8.6, each inside the phone's own moves of
 * 1.4 to 2.8 and 7.4 to 8.8. Change these times together with those in openAppTracks.
 */
const OPEN_APP_PROGRESS_KEYS = [
  { time: 0, value: 0, easing: "" },
  { time: 1.5, value: 0, easing: EASE_STANDARD },
  { time: 2.6, value: 100, easing: "" },
  { time: 7.6, value: 100, easing: EASE_STANDARD },
  { time: 8.6, value: 0, easing: "" },
];
/**
 * In the last two, a swing over the whole loop replaces a track from openAppTracks, so it has to
 * be spread after it.
 */
const OPENINGS: readonly Record<string, Motion>[] = [
  openAppTracks({ posX: 0.293, posY: -0.739, posZ: 3.41 }),
  openAppTracks({}, {}, { posZ: 0.7 }),
  openAppTracks({ tiltX: -6, tiltY: 32 }),
  { ...openAppTracks({ tiltX: -4 }, { tiltX: -4 }), tiltY: swingTrack(18, -18) },
  { ...openAppTracks({}), tiltY: swingTrack(4, -4), posY: swingTrack(0.02, -0.02) },
];

/**
 * Moving looks take numbers 01 to 13 and their still twins 14 to 26, so look 01 stands still as
 * 14. Another look would shift the numbers of all still ones.
 */
export const APP_ICON_PRESETS: readonly TemplatePreset[] = [
  ...APP_ICON_LOOKS.map((look, index) => lookPreset(look, index, buildPoseDriftKeys(look))),
  ...APP_ICON_LOOKS.map((look, index) =>
    lookPreset(look, index + APP_ICON_LOOKS.length, staticPoseTracks(look)),
  ),
  ...OPENINGS.map((motions, index) =>
    iconPreset(
      `app-icon-open-${numbered(index)}`,
      `App icon open ${numbered(index)}`,
      { homeAnim: "open", paramTracks: { homeProgress: OPEN_APP_PROGRESS_KEYS } },
      motions,
    ),
  ),
];

/** Devices seen from the front fill their frame; the second of a kind may scroll through a long picture. */
const flatDevicePreset = (slug: string, name: string, scrolls: boolean, width = 1080) => {
  // The slug is also the key into FLAT_PRESETS, so both have to be renamed together.
  const flatPhone = FLAT_PRESETS[slug];
  // Only the width is chosen; the height comes from the device, so the frame takes its
  // proportions.
  const height = flatDeviceHeight(width, flatPhone);
  const motion = scrolls ? { phoneScroll: true, phoneScrollHold: 1, phoneScrollLoop: true } : {};
  const params = { ...CARD, device: "phoneflat", duration: scrolls ? 8 : 6, flatPhone, ...motion };
  return preset(slug, name, params, { width, height });
};

export const IPHONE_FLAT_PRESETS = [
  flatDevicePreset("iphone-flat-01", "iPhone Flat 01", false),
  flatDevicePreset("iphone-flat-02", "iPhone Flat 02", true),
];
export const IPHONE_17_FLAT_PRESETS = [
  flatDevicePreset("iphone17-flat-01", "iPhone 17 Flat 01", false),
  flatDevicePreset("iphone17-flat-02", "iPhone 17 Flat 02", true),
];
export const IPHONE_DUO_FLAT_PRESETS = [
  flatDevicePreset("iphoneduo-flat-01", "iPhone Duo Flat 01", false),
  flatDevicePreset("iphoneduo-flat-02", "iPhone Duo Flat 02", false, 1920),
];
export const IPAD_FLAT_PRESETS = [
  flatDevicePreset("ipad-flat-01", "iPad Flat 01", false, 1920),
  flatDevicePreset("ipad-flat-02", "iPad Flat 02", true, 1920),
];
