/** Which places in Orvel somebody may be led to, also by an address that came from outside. */
import { ORVEL_WEB_PATH_PREFIX } from "./orvel";

export const MAX_PATH_LENGTH = 2048;
export const FORBIDDEN_RETURN_PARAMETERS = ["access_token", "code", "refresh_token", "token"] as const;
/** Marks addresses of a page that the application hosts. */
export const ORVEL_WORKSPACE_PARAM = "velk-workspace";
/** Where the page stands that a tab of the desktop application shows. */
export const ORVEL_SOLID_DESKTOP_BASE = "/orvel-solid-desktop";

/** Paths are read against it; nothing can lie there. */
const NOWHERE = "https://velk.invalid";
/** Below Orvel's path, but none of its pages. */
const RESERVED = /^\/orvel\/(api|_next|admin|auth|login)(\/|$)/;

export const isBelow = (path: string, base: string): boolean => path === base || path.startsWith(`${base}/`);
export const pathOf = ({ pathname, search, hash }: URL | Location): string => pathname + search + hash;

/** The path when it leads to a place in Orvel and carries no secret, as the browser writes it; else Orvel's first page. */
export function normalizeOrvelReturnPath(value: unknown): string {
  if (typeof value !== "string" || value.length > MAX_PATH_LENGTH || !/^\/(?!\/)[^\\\0]*$/.test(value)) {
    return ORVEL_WEB_PATH_PREFIX;
  }
  if (!URL.canParse(value, NOWHERE)) return ORVEL_WEB_PATH_PREFIX;
  const url = new URL(value, NOWHERE);
  const given = [url.searchParams, new URLSearchParams(url.hash.slice(1))];
  const hasSecret = FORBIDDEN_RETURN_PARAMETERS.some((name) => given.some((one) => one.has(name)));
  const isInside = url.origin === NOWHERE && isBelow(url.pathname, ORVEL_WEB_PATH_PREFIX);
  return isInside && !hasSecret ? pathOf(url) : ORVEL_WEB_PATH_PREFIX;
}

/** The path as a page that the application hosts may show it; null for what it doesn't show. */
export function workspacePath(value: unknown): string | null {
  if (typeof value !== "string" || normalizeOrvelReturnPath(value) !== value) return null;
  const url = new URL(value, NOWHERE);
  if (RESERVED.test(url.pathname) || /[%\\]/.test(url.pathname)) return null;
  // Touching the query writes it anew, and the address would no longer be its own canonical form.
  if (url.searchParams.has(ORVEL_WORKSPACE_PARAM)) url.searchParams.delete(ORVEL_WORKSPACE_PARAM);
  return pathOf(url);
}

/** Where the desktop application's page shows a place in Orvel. */
export function desktopSolidPath(value: unknown): string {
  const isOwn = typeof value === "string" && /^\/orvel-solid-desktop([/?#]|$)/.test(value);
  const path = isOwn ? ORVEL_WEB_PATH_PREFIX + value.slice(ORVEL_SOLID_DESKTOP_BASE.length) : value;
  const shown = workspacePath(path) ?? ORVEL_WEB_PATH_PREFIX;
  return ORVEL_SOLID_DESKTOP_BASE + shown.slice(ORVEL_WEB_PATH_PREFIX.length);
}

/** The place in Orvel that such a page shows. */
export const desktopOriginalPath = (value: unknown): string =>
  normalizeOrvelReturnPath(
    ORVEL_WEB_PATH_PREFIX + desktopSolidPath(value).slice(ORVEL_SOLID_DESKTOP_BASE.length),
  );

/** The address when it lies on the origin and names nobody. */
function ownAddress(address: string, origin: string): URL | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  return url.origin === origin && !url.username && !url.password ? url : null;
}

/** Whether the desktop application's own page stands at an address, written as that page writes it. */
export function isOrvelSolidDesktopDocument(address: string, origin: string): boolean {
  const url = ownAddress(address, origin);
  if (!url || !isBelow(url.pathname, ORVEL_SOLID_DESKTOP_BASE)) return false;
  return desktopSolidPath(pathOf(url)) === pathOf(url);
}

export function isOrvelWebDocument(address: string, origin: string): boolean {
  if (isOrvelSolidDesktopDocument(address, origin)) return true;
  const url = ownAddress(address, origin);
  return url !== null && isBelow(url.pathname, ORVEL_WEB_PATH_PREFIX);
}
