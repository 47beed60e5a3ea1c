import type { TemplateParams } from "@engine/world/templates";
import { readFill } from "../registry/fills";
import { deviceByKey, type ScreenChrome } from "../scenes/rigs/rigs";
import { AVATAR_KEYS } from "./brush";
import { DOCK_IDS } from "./dock-order";
import { hasFlatPhone } from "./flat-device";
import { HOME_DOCK_IDS, HOME_GRID_IDS } from "./home-layout";

/** Phones whose screens can show a drawn home screen or story instead of pictures. */
export const hostsHomeScreen = (device: unknown): boolean =>
  device === "iphone18pro" || device === "iphone17pro";

/** The screen that a mockup draws itself, alone or on a device; undefined where it shows plain pictures. */
export function drawnScreenOf(params: TemplateParams): ScreenChrome | undefined {
  const chrome = deviceByKey(params.device)?.chrome;
  if (chrome) return chrome;
  if (params.storyFrame === "device") return "story";
  return params.homeFrame === "device" ? "home" : undefined;
}

/** The keys of pictures that a drawn screen shows besides those of its slots. */
function pictureKeysOf(params: TemplateParams): readonly string[] {
  const avatar = readFill(AVATAR_KEYS, params).mode === "image" ? [AVATAR_KEYS.assetKey] : [];
  switch (drawnScreenOf(params)) {
    case "dock":
      return [...avatar, ...DOCK_IDS.map((id) => `dockIcon_${id}`)];
    case "home":
      return [
        ...avatar,
        "homeWallpaper",
        ...[...HOME_GRID_IDS, ...HOME_DOCK_IDS].map((id) => `homeIcon_${id}`),
      ];
    case "post":
      return [...avatar, ...[1, 2, 3].map((face) => `postFace${face}Asset`)];
    case "story":
      return avatar;
    default:
      return [];
  }
}

/** Whether a story or post stands out by its shape: on a phone, or with round corners. */
export function hasOwnOutline(params: TemplateParams): boolean {
  const isStory = params.device === "story";
  if (!isStory && params.device !== "post") return false;
  return hasFlatPhone(params) || (isStory && Number(params.cardCorner) > 0);
}

/** What a person made their own on drawn screens, by the beginnings of its keys. */
const OWN_KEYS: Partial<Record<ScreenChrome, RegExp>> = {
  dock: /^dock(Order|Icon_|Show_|Material|Blur|Refraction|Depth|Dispersion|Splay|Light)/,
  home: /^home(Icon_|Name)/,
  story: /^storyName/,
};

/** Another template with the same screen goes on with the person's own icon, and how they arranged the others. */
export function keepOwnScreen(params: TemplateParams, former: TemplateParams): TemplateParams {
  const screen = drawnScreenOf(params);
  if (!screen || screen !== drawnScreenOf(former)) return params;
  const avatar = readFill(AVATAR_KEYS, former).mode === "none" ? [] : Object.values(AVATAR_KEYS);
  const isOwn = (key: string) => avatar.includes(key) || OWN_KEYS[screen]?.test(key);
  return { ...params, ...Object.fromEntries(Object.entries(former).filter(([key]) => isOwn(key))) };
}

export const screenAssets = (params: TemplateParams): string[] => {
  const named = pictureKeysOf(params).map((key) => params[key]);
  return [...new Set(named.filter((asset): asset is string => typeof asset === "string" && asset !== ""))];
};
