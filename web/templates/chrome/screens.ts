import type { TemplateParams } from "@document/world/templates";
import type { MockupParams } from "../families/mockup01/params";
import { readFill } from "../registry/fills";
import type { Stored } from "../registry/settings";
import { deviceByKey, type ScreenChrome } from "../scenes/rigs/rigs";
import { AVATAR_KEYS } from "./brush";
import { DOCK_ICON_IDS } from "./dock-order";
import { hasFlatPhoneVariant } from "./flat-device";
import { HOME_DOCK_IDS, HOME_GRID_IDS } from "./home-layout";

/** Phones whose screens can show a drawn home screen or story instead of pictures. */
export const hostsHomeScreen = (device: unknown): boolean =>
  device === "iphone18pro" || device === "iphone17pro";

/** The screen that a mockup draws itself, alone or on a device; undefined where it shows plain pictures. */
export function drawnScreenOf(
  params: Stored<"device" | "storyFrame" | "homeFrame">,
): ScreenChrome | undefined {
  const chrome = deviceByKey(params.device)?.chrome;
  if (chrome) return chrome;
  if (params.storyFrame === "device") return "story";
  return params.homeFrame === "device" ? "home" : undefined;
}

/** What happens on a home screen: an application is installed or opened, or nothing. */
export const homeAnimOf = ({ homeAnim }: MockupParams): "install" | "open" | "still" =>
  homeAnim === "install" || homeAnim === "open" ? homeAnim : "still";

interface ScreenKind {
  /** It shows the person's own icon or portrait. */
  hasAvatar: boolean;
  /** The keys of other pictures that it shows besides those of its slots. */
  pictures: readonly string[];
  /** What goes along to another template with it, by the beginnings of the keys. */
  own: RegExp | null;
  /** What goes along only where somebody changed it: templates differ in it, too. */
  changed: RegExp | null;
  /** Whether the film on it is heard: slides may be many, and icons lie over what is behind them. */
  isHeard: boolean;
}

const SCREENS: Record<ScreenChrome, ScreenKind> = {
  dock: {
    hasAvatar: true,
    pictures: DOCK_ICON_IDS.map((id) => `dockIcon_${id}`),
    own: /^dock(Order|Icon_|Show_|Material|Blur|Refraction|Depth|Dispersion|Splay|Light)/,
    changed: null,
    isHeard: false,
  },
  home: {
    hasAvatar: true,
    pictures: ["homeWallpaper", ...[...HOME_GRID_IDS, ...HOME_DOCK_IDS].map((id) => `homeIcon_${id}`)],
    own: /^home(Icon_|Name)/,
    changed: /^home(Show_|Wallpaper|Order|Dock)/,
    isHeard: false,
  },
  story: { hasAvatar: true, pictures: [], own: /^storyName/, changed: /^storyTimestamp/, isHeard: false },
  post: {
    hasAvatar: true,
    pictures: [1, 2, 3].map((face) => `postFace${face}Asset`),
    own: null,
    changed: /^post(Name|Text|Time|Face)/,
    isHeard: false,
  },
  flat: { hasAvatar: false, pictures: [], own: null, changed: null, isHeard: true },
};

/** Whether the film on a device's screen is heard. */
export function isScreenHeard(params: MockupParams): boolean {
  const screen = drawnScreenOf(params);
  return screen === undefined || SCREENS[screen].isHeard;
}

/** The keys of pictures that a drawn screen shows besides those of its slots. */
function pictureKeysOf(params: TemplateParams): readonly string[] {
  const screen = drawnScreenOf(params);
  if (!screen) return [];
  const { hasAvatar, pictures } = SCREENS[screen];
  const isSeen = hasAvatar && readFill(AVATAR_KEYS, params).mode === "image";
  return isSeen ? [AVATAR_KEYS.assetKey, ...pictures] : pictures;
}

/** Whether what is shown stands out by its shape: a phone seen from the front, a story or post on one or with round corners. */
export function hasOwnOutline(params: MockupParams): boolean {
  if (params.device === "phoneflat") return true;
  const isStory = params.device === "story";
  if (!isStory && params.device !== "post") return false;
  return hasFlatPhoneVariant(params) || (isStory && Number(params.cardCorner) > 0);
}

/**
 * Another template with the same screen goes on with the person's own icon, and how they arranged the others. `untouched`
 * is the former one as it comes.
 */
export function keepOwnScreen(
  params: TemplateParams,
  former: TemplateParams,
  untouched: TemplateParams = {},
): TemplateParams {
  const screen = drawnScreenOf(params);
  if (!screen || screen !== drawnScreenOf(former)) return params;
  const avatar = readFill(AVATAR_KEYS, former).mode === "none" ? [] : Object.values(AVATAR_KEYS);
  const { own, changed } = SCREENS[screen];
  const isOther = (key: string) => JSON.stringify(former[key]) !== JSON.stringify(untouched[key]);
  const isOwn = (key: string) =>
    avatar.includes(key) || own?.test(key) || (changed?.test(key) && isOther(key));
  return { ...params, ...Object.fromEntries(Object.entries(former).filter(([key]) => isOwn(key))) };
}

export const screenAssets = (params: TemplateParams): string[] => {
  const named = pictureKeysOf(params).map((key) => params[key]);
  return [...new Set(named.filter((asset): asset is string => typeof asset === "string" && asset !== ""))];
};
