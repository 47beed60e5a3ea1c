import { isBelow, normalizeOrvelReturnPath } from "@contracts/orvel-paths";
import { isDesktopApp } from "@ground/page";

const APP_PATH = "/orvel";
const ENTRY_ROUTE = "/orvel-entry";
/** Where Orvel's pages stand; the first is the main one. */
const PAGE_BASES = [APP_PATH, "/orvel-solid"] as const;
const STORAGE_KEY = "velk:orvel-login-return";
const VALID_MS = 30 * 60_000;

interface ReturnRecord {
  returnTo: string;
  createdAt: number;
  solid?: true;
  base?: string;
}

/** Notes the Orvel page that the person signs in from, to bring them back there. */
export function rememberOrvelReturn(): void {
  if (isDesktopApp()) return;
  try {
    sessionStorage.removeItem(STORAGE_KEY);
    const { pathname, search, hash } = location;
    const createdAt = Date.now();
    const base = PAGE_BASES.find((one) => isBelow(pathname, one));
    let record: ReturnRecord | null = null;
    if (base) {
      const path = APP_PATH + pathname.slice(base.length) + search + hash;
      record = { returnTo: normalizeOrvelReturnPath(path), solid: true, base, createdAt };
    } else if (pathname === ENTRY_ROUTE) {
      const wanted = new URLSearchParams(search).get("return");
      record = { returnTo: normalizeOrvelReturnPath(wanted), createdAt };
    }
    if (record) sessionStorage.setItem(STORAGE_KEY, JSON.stringify(record));
  } catch {
    // Then they stay on the page that the sign-in leads to.
  }
}

/** Where somebody goes who has just signed in from an Orvel page; null when they didn't. Asked once. */
export function takeOrvelReturn(now = Date.now()): string | null {
  if (isDesktopApp()) return null;
  try {
    const record = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? "null") as ReturnRecord | null;
    sessionStorage.removeItem(STORAGE_KEY);
    const age = now - Number(record?.createdAt);
    if (!record || !(age >= 0 && age <= VALID_MS)) return null;
    if (location.pathname !== "/" && location.pathname !== "/auth/callback") return null;
    const returnTo = normalizeOrvelReturnPath(record.returnTo);
    if (!record.solid) return `${ENTRY_ROUTE}?${new URLSearchParams({ return: returnTo })}`;
    const base = record.base === PAGE_BASES[0] ? PAGE_BASES[0] : PAGE_BASES[1];
    return base + returnTo.slice(APP_PATH.length);
  } catch {
    return null;
  }
}

export function returnToOrvelAfterSignIn(isSignedIn: boolean): void {
  const target = isSignedIn ? takeOrvelReturn() : null;
  if (target) location.replace(target);
}
