/*
 * Turns the stored settings of a mockup into typed shots with scene parameters, and notes problems
 * as warnings instead of stopping. `convertMockupSettings` finds the shots and builds one context
 * from the settings and the mode key; `convertMockupShot` then chooses a shot's device, filters
 * its look, reads its pose dots and passes the result to `readStoredPose`. The converted shots go
 * through `placeShots`, and the lengths and the choice between one template and a reel are worked
 * out from the placed ones. A shot gathers warnings in its own list, which is joined to that of
 * the settings near the end.
 */
import type { TemplateParams } from "@document/world/templates";
import { deviceByKey } from "@templates/scenes/rigs/rigs";
import { type PoseKeyframe, readStoredPose } from "@templates/scenes/rigs/stored-pose";
import { parseModeKey } from "./mode-key";
import type { ImportWarning } from "./record";
import { endOfShot, mockupReelLength, placeShots, TINY_SEC } from "./reel";
import { asJson, hasText, isNumber, isObject, isText, numberOr, objectOr, type Stored } from "./values";

type Kind = "text" | "number" | "flag" | "record";

/** How a device and its screen look: what is kept of a shot's settings, with the type that each must have. */
const MOCKUP_LOOK_PARAMS: ReadonlyMap<string, Kind> = new Map<string, Kind>([
  ["bodyColor", "text"],
  ["exposure", "number"],
  ["easing", "record"],
  ["envMode", "text"],
  ["rigHdr", "number"],
  ["envRotation", "number"],
  ["envTilt", "number"],
  ["envIntensity", "number"],
  ["orientation", "text"],
  ["cardCorner", "number"],
  ["cardThickness", "number"],
  ["cardMaterial", "text"],
  ["screenBright", "number"],
  ["ao", "flag"],
  ["aoIntensity", "number"],
  ["shadow", "number"],
  ["statusBar", "text"],
  ["statusBarStyle", "text"],
  ["statusBarBg", "text"],
  ["statusBarBgColor", "text"],
]);

/** These go without a word: they changed nothing, or are read elsewhere. */
const MOCKUP_INERT_PARAMS: ReadonlySet<string> = new Set([
  "screenGlare",
  "screenGlareRoughness",
  "bgColor",
  "duration",
  "story",
]);

/**
 * `envRotation`, `envTilt` and `screenBright` are look parameters as well, so they can be set for
 * the whole shot and again at a single dot.
 */
const MOCKUP_POSE_KEYS: readonly string[] = [
  ..."tiltX tiltY tiltZ posX posY posZ camDistance camOrbit camRoll camElevation fov".split(" "),
  ..."lightRot lightHeight lightBright lightFill lightWarm lightEdge".split(" "),
  ..."envRotation envTilt screenBright lidAngle".split(" "),
];

const HANDLES = ["h1x", "h1y", "h2x", "h2y"] as const;

/**
 * All four keys lead to the same model. Names that aren't listed pass through `deviceNamed`
 * unchanged, so an unknown one still reaches the check in `convertMockupShot`.
 */
const DEVICE_ALIASES: ReadonlyMap<string, string> = new Map(
  ["iphone16", "ipad", "macbook16", "xdr"].map((key) => [key, "iphone17pro"]),
);
const deviceNamed = (key: string): string => DEVICE_ALIASES.get(key) ?? key;

/**
 * The last resort for a shot's length, after its own duration and that of the composition.
 */
const SHOT_SECONDS = 6;

const isOfKind = (value: unknown, kind: Kind): boolean => {
  if (kind === "number") return isNumber(value);
  return typeof value === (kind === "flag" ? "boolean" : "string");
};

/**
 * "none" also stands for any stored frame that is neither "device" nor "flat".
 */
type StoryFrame = "device" | "flat" | "none";

/** How the screen of a story is drawn around its pictures. */
export function storyChromeParams(story: Stored, frame: StoryFrame): TemplateParams {
  const { count, startAt, accountName, timestamp } = story;
  // Without a frame all three bars are off, whatever is stored. Otherwise only a literal false
  // turns one off, so a key that is absent leaves its bar alone.
  const isOff = (key: string) => frame === "none" || story[key] === false;
  // Spreading false adds no key, so a setting that doesn't apply is left out rather than stored as
  // undefined. A `startAt` of 0 is left out this way, while 1 is kept.
  return {
    ...(frame === "device" && { storyFrame: "device" }),
    storyCount: numberOr(count, 3),
    ...(isNumber(startAt) && startAt >= 1 && { storyStartAt: startAt }),
    storyName: isText(accountName) ? accountName : "Your story",
    storyTimestamp: isText(timestamp) ? timestamp : "1h",
    ...(isOff("showStatusBar") && { storyStatusBar: false }),
    ...(isOff("showReplyBar") && { storyReplyBar: false }),
    ...(isOff("showHomeIndicator") && { storyHomeIndicator: false }),
  };
}

export interface MockupShot {
  /**
   * For a story in a device frame this is the device around it, not "story"; `storyCycles` still
   * tells that it is one.
   */
  device: string;
  params: TemplateParams;
  /** The card that it names for its screen. */
  screenAssetId: string | null;
  /** As it is stored. */
  bg: unknown;
  /**
   * Null when the shot states no start; once `placeShots` has run it is a number.
   */
  startSec: number | null;
  durationSec: number;
  /** A story goes through all cards. */
  storyCycles: boolean;
  /** Its film begins anew, even if the shot before showed it, too. */
  screenFromStart: boolean;
  warnings: ImportWarning[];
}

export interface ShotContext {
  settings: Stored;
  /** The device that the mode key names. */
  modeDevice: string | null;
  compDuration: number | null;
}

/**
 * Walks the stored keys rather than the table, so that unknown ones can be reported. For example,
 * { exposure: "1", ao: true, bgColor: "red" } gives { ao: true } with one warning, for `exposure`.
 */
function readLookParams(stored: Stored, warnings: ImportWarning[]): TemplateParams {
  const look: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(stored)) {
    const kind = MOCKUP_LOOK_PARAMS.get(key);
    if (!kind) {
      if (MOCKUP_INERT_PARAMS.has(key)) continue;
      const detail = "not a mockup param in 2.0 and not one of the known inert keys; dropped";
      warnings.push({ kind: "dropped-param", key, detail });
    } else if (isObject(value) && kind === "record") look[key] = finiteFields(value, HANDLES);
    else if (isOfKind(value, kind)) look[key] = value;
    else {
      const detail = `expected a ${kind}, got ${asJson(value)}; dropped, the scene's default renders`;
      warnings.push({ kind: "bad-value", key, detail });
    }
  }
  return look;
}

/**
 * Keeps just the listed keys that hold numbers, without a warning for the rest: { h1x: 0.2, h1y:
 * "0" } gives { h1x: 0.2 }. The result may therefore be partial or empty.
 */
const finiteFields = (stored: Stored, keys: readonly string[]): Record<string, number> =>
  Object.fromEntries(
    keys.flatMap((key) => {
      const value = stored[key];
      return isNumber(value) ? [[key, value] as const] : [];
    }),
  );

/** The moments at which a shot's device and camera were set. */
function readPoseDots(dots: unknown, warnings: ImportWarning[]): PoseKeyframe[] {
  // A dot without a numeric time has no place on the timeline and is left out. The pose may lie in
  // `pose` or directly on the dot. The stored order is kept; nothing is sorted here.
  const kept = (Array.isArray(dots) ? dots : []).flatMap((dot: unknown): PoseKeyframe[] => {
    if (!isObject(dot) || !isNumber(dot.time)) return [];
    return [
      {
        time: dot.time,
        pose: finiteFields(isObject(dot.pose) ? dot.pose : dot, MOCKUP_POSE_KEYS),
        easeIn: finiteFields(objectOr(dot.easeIn), HANDLES),
      },
    ];
  });
  if (!kept.length) {
    const detail = "the shot has no usable pose dots; it stands still and wants review";
    warnings.push({ kind: "bad-value", key: "dots", detail });
  }
  return kept;
}

export function convertMockupShot(stored: unknown, context: ShotContext): MockupShot {
  const shot = objectOr(stored);
  const given = objectOr(shot.params);
  const warnings: ImportWarning[] = [];
  // The first that has text wins: the shot's own device, then that of the settings, then that of
  // the mode key.
  const named = [shot.deviceKey, context.settings.device, context.modeDevice].find(hasText);
  let device = deviceNamed(named ?? "universal");

  // Must be settled before `device` is replaced below, since a framed story takes the name of the
  // device around it.
  const storyCycles = device === "story";
  let storyParams: TemplateParams = {};
  if (storyCycles) {
    const story = objectOr(given.story);
    const frame = story.frame === "flat" || story.frame === "device" ? story.frame : "none";
    if (frame === "device") device = deviceNamed(hasText(story.deviceKey) ? story.deviceKey : "iphone17pro");
    storyParams = storyChromeParams(story, frame);
  }
  // Stands after the story's device is chosen, so it tests the final name. It only warns: the shot
  // keeps the device it named.
  if (!deviceByKey(device)) {
    const detail = `the device “${device}” has no model in 2.0; on another it would be a different mockup`;
    warnings.push({ kind: "unsupported-device", device, detail });
  }

  // The stored `story` record is among the inert keys, so it comes in through `storyParams` alone
  // and raises no warning.
  const look = { ...readLookParams(given, warnings), ...storyParams };
  // With no duration of its own, a shot in a composition of 8 seconds lasts 8; if that is unknown
  // too, it lasts 6.
  const durationSec = numberOr(given.duration, context.compDuration ?? SHOT_SECONDS);
  const dots = readPoseDots(shot.dots, warnings);
  return {
    device,
    // Dots are how poses were stored; templates are made from poses as they are used.
    params: readStoredPose({ device, duration: durationSec, ...look, fadeBg: "#000000", dots }),
    screenAssetId: hasText(shot.screenAssetId) ? shot.screenAssetId : null,
    bg: shot.bg,
    startSec: numberOr(shot.start, null),
    durationSec,
    storyCycles,
    screenFromStart: shot.screenFromStart === true,
    warnings,
  };
}

export interface MockupSettings {
  /** The first shot, or a default one. */
  first: MockupShot;
  shots: (MockupShot & { index: number; startSec: number })[];
  compSec: number;
  lengthSec: number;
  /** It takes more than one template to show it. */
  reel: boolean;
  warnings: ImportWarning[];
}

export function convertMockupSettings(stored: unknown): MockupSettings {
  const settings = objectOr(stored);
  const warnings: ImportWarning[] = [];
  if (!isObject(stored)) {
    const detail = "not an object; converted to a default mockup";
    warnings.push({ kind: "bad-value", key: "settings", detail });
  }
  let given: readonly unknown[] = Array.isArray(settings.shots) ? settings.shots : [];
  if (!given.length) {
    // Older rows have a single one.
    const { dots, params } = settings;
    // Either of the two is enough to count as a shot. It gets start 0 because such a row has no
    // list that could place it.
    if (Array.isArray(dots) || isObject(params)) given = [{ dots, params, start: 0 }];
    else {
      const detail = "no shots and no older single-shot data";
      warnings.push({ kind: "bad-value", key: "shots", detail });
    }
  }
  const base = parseModeKey(settings.mode)?.base ?? "";
  // "mockup_iphone16_webgl_77e2a5ac" has the base "mockup_iphone16", which gives "iphone16" here
  // and "iphone17pro" once a shot resolves it.
  const context: ShotContext = {
    settings,
    modeDevice: base.startsWith("mockup_") ? base.slice("mockup_".length) : null,
    compDuration: numberOr(settings.compDuration, null),
  };
  const shots = placeShots(given.map((shot) => convertMockupShot(shot, context))).map((shot, index) => ({
    ...shot,
    index,
  }));
  const first = shots[0] ?? convertMockupShot({}, context);
  // The default shot's warnings count only when there are no others; otherwise `first` is already
  // in the list and would be reported twice.
  for (const shot of shots.length ? shots : [first]) warnings.push(...shot.warnings);
  // Without a stored composition length, that of the reel stands in. It has to be known first,
  // because `lengthSec` is computed from it.
  const compSec = context.compDuration ?? mockupReelLength(shots, 0);
  const lengthSec = mockupReelLength(shots, compSec);
  const [only, ...others] = shots;
  // One template is enough for a single shot that isn't a bare story, starts at 0 and ends with
  // the reel. If it ends at 6 while `lengthSec` is 10, a reel is needed to hold the rest. Having
  // no shots counts as plain, too.
  const isPlain =
    !only ||
    (only.device !== "story" && only.startSec <= TINY_SEC && lengthSec <= endOfShot(only) + TINY_SEC);
  const reel = others.length > 0 || !isPlain;
  return { first, shots, compSec, lengthSec, reel, warnings };
}
