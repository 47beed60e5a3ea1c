import type { TemplateParams } from "@document/world/templates";

/** Applications in a desk's dock, in their usual order; "user" is the person's own. */
export const DOCK_LABELS: Record<string, string> = {
  finder: "Finder",
  safari: "Safari",
  mail: "Mail",
  maps: "Maps",
  photos: "Photos",
  facetime: "FaceTime",
  calendar: "Calendar",
  reminders: "Reminders",
  user: "Your icon",
  notes: "Notes",
  tv: "Apple TV",
  music: "Music",
  appstore: "App Store",
  settings: "Settings",
  weather: "Weather",
  bin: "Bin",
};
export const DOCK_ICON_IDS = Object.keys(DOCK_LABELS);

/** All icons, each once, in the order that the person gave them. */
export function normalizeDockOrder({ dockOrder }: TemplateParams): string[] {
  const given: unknown[] = Array.isArray(dockOrder) ? dockOrder : [];
  const known = given.filter((id): id is string => DOCK_ICON_IDS.includes(id as string));
  return [...new Set([...known, ...DOCK_ICON_IDS])];
}

export const visibleDockOrder = (params: TemplateParams): string[] =>
  normalizeDockOrder(params).filter((id) => params[`dockShow_${id}`] !== false);
