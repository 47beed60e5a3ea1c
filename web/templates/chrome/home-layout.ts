import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";

/** Where icons stand on a phone's home screen, 402 wide and 874 high. */
export const HOME_SCREEN_WIDTH = 402;
export const HOME_SCREEN_HEIGHT = 874;
export const HOME_ICON_SIZE = 64;
export const HOME_DOCK_BOX = { x: 17, y: 754, width: 368, height: 103 };
const [HOME_GRID_LEFT, HOME_GRID_TOP] = [30, 90];
const HOME_GRID_COLUMNS = 4;
const HOME_GRID_ROWS = 6;
export const HOME_SEARCH_PILL = { x: 162.5, y: 704, width: 77, height: 30 };
const HOME_COLUMN_PITCH = (342 - HOME_ICON_SIZE) / 3;
const HOME_ROW_PITCH = 100.33;
export const HOME_DOCK_CAPACITY = 4;
const HOME_DOCK_PAD = 19;
const HOME_DOCK_ICON_TOP = 20;
const HOME_DOCK_GAP = (HOME_DOCK_BOX.width - 2 * HOME_DOCK_PAD - HOME_DOCK_CAPACITY * HOME_ICON_SIZE) / 3;

export const HOME_GRID_IDS =
  "user calendar photos camera maps clock mail reminders tv news appstore games health wallet siri settings".split(
    " ",
  );
export const HOME_DOCK_IDS = "phone safari messages music".split(" ");

export const HOME_ICON_LABELS: Record<string, string | undefined> = {
  calendar: "Calendar",
  photos: "Photos",
  camera: "Camera",
  maps: "Maps",
  clock: "Clock",
  mail: "Mail",
  reminders: "Reminders",
  tv: "TV",
  news: "News",
  appstore: "App Store",
  games: "Games",
  health: "Health",
  wallet: "Wallet",
  siri: "Siri",
  settings: "Settings",
  phone: "Phone",
  safari: "Safari",
  messages: "Messages",
  music: "Music",
};

export interface HomeLayout {
  grid: string[];
  dock: string[];
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** All icons, each once, in the order that the person gave them. */
export function normalizeHomeOrder({ homeOrder, homeDock }: TemplateParams): HomeLayout {
  const known = new Set([...HOME_GRID_IDS, ...HOME_DOCK_IDS]);
  const take = (ids: readonly unknown[]) =>
    ids.filter((id): id is string => typeof id === "string" && known.delete(id));
  const [grid, dock] = [take(listOf(homeOrder)), take(listOf(homeDock))];
  return { grid: [...grid, ...take(HOME_GRID_IDS)], dock: [...dock, ...take(HOME_DOCK_IDS)] };
}

/** Tells which icons the person put away. */
const homeHiddenIcons =
  (params: TemplateParams) =>
  (id: string): boolean =>
    params[`homeShow_${id}`] === false;

/** The icons that show: a dock has room for four, those beyond stand at the end of the grid. */
export function resolveHomeScreenLayout(params: TemplateParams): HomeLayout {
  const all = normalizeHomeOrder(params);
  const isHidden = homeHiddenIcons(params);
  const shown = (ids: readonly string[]) => ids.filter((id) => !isHidden(id));
  const dock = shown(all.dock);
  return {
    grid: [...shown(all.grid), ...dock.slice(HOME_DOCK_CAPACITY)].slice(
      0,
      HOME_GRID_ROWS * HOME_GRID_COLUMNS,
    ),
    dock: dock.slice(0, HOME_DOCK_CAPACITY),
  };
}

export const homeGridIconRect = (index: number) => ({
  x: HOME_GRID_LEFT + (index % HOME_GRID_COLUMNS) * HOME_COLUMN_PITCH,
  y: HOME_GRID_TOP + Math.floor(index / HOME_GRID_COLUMNS) * HOME_ROW_PITCH,
});

export function homeDockIconRect(index: number, count: number) {
  const shown = Math.min(HOME_DOCK_CAPACITY, Math.max(1, count));
  const span = shown * HOME_ICON_SIZE + (shown - 1) * HOME_DOCK_GAP;
  return {
    x: HOME_DOCK_BOX.x + (HOME_DOCK_BOX.width - span) / 2 + index * (HOME_ICON_SIZE + HOME_DOCK_GAP),
    y: HOME_DOCK_BOX.y + HOME_DOCK_ICON_TOP,
  };
}

export interface IconPlace {
  container: "grid" | "dock";
  index: number;
}

/** Where an icon shows; null for one that doesn't. */
export function findHomeIcon(
  id: string,
  { grid, dock }: Record<IconPlace["container"], readonly (string | null)[]>,
): IconPlace | null {
  if (grid.includes(id)) return { container: "grid", index: grid.indexOf(id) };
  return dock.includes(id) ? { container: "dock", index: dock.indexOf(id) } : null;
}

/**
 * Moves an icon before the one that shows at a place; hidden ones keep theirs. The last one that a full dock has no
 * room for any more goes on to the grid.
 */
export function moveHomeScreenIcon(params: TemplateParams, id: string, to: IconPlace): TemplateParams {
  const shown = resolveHomeScreenLayout(params)[to.container].filter((one) => one !== id);
  const all = normalizeHomeOrder(params);
  const [grid, dock] = [all.grid, all.dock].map((ids) => ids.filter((one) => one !== id));
  const list = to.container === "grid" ? grid : dock;
  const before = list.indexOf(shown[to.index]);
  list.splice(before < 0 ? list.length : before, 0, id);
  const isHidden = homeHiddenIcons(params);
  const docked = dock.filter((one) => !isHidden(one));
  if (to.container === "dock" && docked.length > HOME_DOCK_CAPACITY) {
    const last = docked.findLast((one) => one !== id)!;
    dock.splice(dock.indexOf(last), 1);
    grid.unshift(last);
  }
  return { homeOrder: grid, homeDock: dock };
}

/** Where an icon would come to lie that is let go at a point of the screen; null beside it. */
export function homeScreenDropTarget(x: number, y: number, { grid, dock }: HomeLayout): IconPlace | null {
  if (!(x >= 0 && x <= HOME_SCREEN_WIDTH && y >= 0 && y <= HOME_SCREEN_HEIGHT)) return null;
  const half = HOME_ICON_SIZE / 2;
  if (y >= HOME_DOCK_BOX.y && y <= HOME_DOCK_BOX.y + HOME_DOCK_BOX.height) {
    const count = Math.min(HOME_DOCK_CAPACITY, dock.length);
    const after = Array.from({ length: count }, (_, at) => homeDockIconRect(at, count).x + half).findIndex(
      (centre) => centre > x,
    );
    return { container: "dock", index: after < 0 ? count : after };
  }
  const column = clampRound((x - HOME_GRID_LEFT - half) / HOME_COLUMN_PITCH, 0, HOME_GRID_COLUMNS - 1);
  const row = clampRound((y - HOME_GRID_TOP - half) / HOME_ROW_PITCH, 0, HOME_GRID_ROWS - 1);
  return { container: "grid", index: Math.min(grid.length, row * HOME_GRID_COLUMNS + column) };
}
