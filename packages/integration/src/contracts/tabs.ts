/** Which routes may be shown in a tab of the desktop window, and how a tab is named. */

export const DESKTOP_HOME = "/";
export const DESKTOP_STUDIO = "/studio";
/** The home view is not counted. */
export const DESKTOP_TAB_LIMIT = 12;

export type DesktopTabKind = "home" | "studio" | "production" | "stock" | "orvel" | "account";

export interface DesktopTabData {
  /** Never 0. */
  id: number;
  route: string;
  /** The tab is being asked to leave, close or reload. */
  closing: boolean;
  /** True for the home view only. */
  pinned: boolean;
  title: string;
  kind: DesktopTabKind;
}

export type RecordingPhase = "preparing" | "audio-check" | "countdown" | "recording" | "finishing";

export interface DesktopRecordingState {
  /** The tab that records. */
  tabId: number;
  phase: RecordingPhase;
  /** What the countdown shows. */
  count: number;
  elapsedMs: number;
  paused?: true;
}

/** What each tab's page knows of the strip. */
export interface DesktopTabsState {
  recording?: DesktopRecordingState;
  /** The home view first, then the strip in order. */
  tabs: DesktopTabData[];
  ownId: number;
  activeId: number;
  fullscreen: boolean;
  /** The page may reopen the last route; true once, for the home view of a new window. */
  restore: boolean;
}

export type LeaveResult = { ok: true } | { ok: false; reason: string };

export interface PrepareLeaveRequest {
  requestId: string;
  /** A quit goes on whatever the answer. */
  quitting: boolean;
}

const UUID = "[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}";
const WHOLE_UUID = new RegExp(`^${UUID}$`);
const ORVEL_NOTIFICATION_DESTINATION = new RegExp(
  `^(?:/orvel/(?:media|profile)/${UUID}|/orvel/boards/[A-Za-z0-9_-]{1,128}\\?id=${UUID})$`,
);
/** Routes are parsed as if they stood on this host; ".invalid" never names a real one. */
const ROUTE_ORIGIN = "http://app.invalid";
const TAB_PATHS = new Set(["/", "/studio", "/production", "/stock", "/orvel", "/orvel-entry"]);

export function canonicalDesktopPath(url: URL): string {
  if (url.pathname === "/home") return DESKTOP_HOME;
  if (url.pathname !== "/") return url.pathname;
  const query = url.searchParams;
  const dashboard = query.get("dashboard");
  const opensStudio =
    query.has("project") || query.has("library") || dashboard === "projects" || dashboard === "templates";
  return opensStudio ? DESKTOP_STUDIO : DESKTOP_HOME;
}

export const orvelNotificationDestination = (value: string): boolean =>
  value.length <= 256 && ORVEL_NOTIFICATION_DESTINATION.test(value);

/** The route in its one canonical form, or null when it may not open in a tab. */
export function desktopTabRoute(value: unknown): string | null {
  if (typeof value !== "string" || !value.startsWith("/") || value.startsWith("//")) return null;
  if (!URL.canParse(value, ROUTE_ORIGIN)) return null;
  const url = new URL(value, ROUTE_ORIGIN);
  // A parser reads a slash and a backslash as the start of a host.
  if (url.origin !== ROUTE_ORIGIN) return null;
  const path = canonicalDesktopPath(url);
  if (!TAB_PATHS.has(path)) return null;
  const query = new URLSearchParams();
  const only = (name: string) => {
    const values = url.searchParams.getAll(name);
    return values.length === 1 ? values[0]! : null;
  };
  if (url.pathname === "/orvel" || url.pathname === "/orvel-entry") {
    const board = only("board");
    const back = only("return");
    if (board && WHOLE_UUID.test(board)) query.set("board", board);
    if (back && orvelNotificationDestination(back)) query.set("return", back);
    if (only("solid") === "0") query.set("solid", "0");
    return withQuery("/orvel", query);
  }
  for (const name of ["project", "dashboard", "library"]) {
    const text = url.searchParams.get(name);
    if (text && text.length <= 160) query.set(name, text);
  }
  if (path === "/production" && only("mode") === "video") query.set("mode", "video");
  return withQuery(path, query);
}

const withQuery = (path: string, query: URLSearchParams) => (query.size ? `${path}?${query}` : path);

const DASHBOARD_SECTIONS = new Map<string | null, string>([
  ["account", "Personal details"],
  ["settings", "Settings"],
  ["help", "Help"],
]);

/** The tab's name until its page gives a better one. */
export function describeDesktopTab(route: string): { title: string; kind: DesktopTabKind } {
  const url = new URL(route, ROUTE_ORIGIN);
  const query = url.searchParams;
  switch (canonicalDesktopPath(url)) {
    case "/production":
      return { title: query.get("mode") === "video" ? "Video" : "Image", kind: "production" };
    case "/stock":
      return { title: "Stock", kind: "stock" };
    case "/orvel":
      return { title: "Orvel", kind: "orvel" };
    case DESKTOP_STUDIO:
      return { title: query.has("project") ? "Untitled project" : "Studio", kind: "studio" };
    default: {
      const section = DASHBOARD_SECTIONS.get(query.get("dashboard"));
      return section ? { title: section, kind: "account" } : { title: "Dashboard", kind: "home" };
    }
  }
}

/** The project that a route shows, if any. */
export const projectOfRoute = (route: string): string | null =>
  new URL(route, ROUTE_ORIGIN).searchParams.get("project");

/** In an open project the editor itself uses the command key with 1 and 2. */
export function desktopTabKeepsCommandDigit(route: string, key: string): boolean {
  if (key !== "1" && key !== "2") return false;
  const url = new URL(route, ROUTE_ORIGIN);
  return canonicalDesktopPath(url) === DESKTOP_STUDIO && url.searchParams.has("project");
}

export function moveDesktopTabId(ids: readonly number[], id: number, index: number): number[] {
  if (!ids.includes(id) || !Number.isFinite(index)) return [...ids];
  const rest = ids.filter((other) => other !== id);
  rest.splice(Math.min(Math.max(Math.trunc(index), 0), rest.length), 0, id);
  return rest;
}

/** The neighbour of the active tab, round both ends. */
export function nextDesktopTabId(
  ids: readonly number[],
  activeId: number,
  direction: 1 | -1,
): number | undefined {
  const from = Math.max(0, ids.indexOf(activeId));
  return ids[(from + direction + ids.length) % ids.length];
}

export const pinnedTabOf = (state: DesktopTabsState | null | undefined): DesktopTabData | undefined =>
  state?.tabs.find((tab) => tab.pinned);

export const stripTabsOf = (state: DesktopTabsState | null | undefined): DesktopTabData[] =>
  state?.tabs.filter((tab) => !tab.pinned) ?? [];

/** Where a tab lands that was dragged by `offset` pixels; `lefts` are the left edges of all tabs in order. */
export function desktopTabDropIndex(
  lefts: readonly number[],
  width: number,
  from: number,
  offset: number,
): number {
  const centre = (lefts[from] ?? 0) + offset + width / 2;
  return lefts.filter((left, index) => {
    if (index === from) return false;
    const other = left + width / 2;
    return offset > 0 ? other <= centre : other < centre;
  }).length;
}
