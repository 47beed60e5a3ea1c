import { isShareToken } from "@cloud/share/token";
import { isDesktopApp } from "@ground/page";

/** What somebody was looking at before they went to sign in, which may lead them to the first page. */
const SHARE_LOGIN_RETURN_KEY = "velk:share-login-return";
const LASTS_MS = 30 * 60_000;
const LASTS_ONCE_REACHED_MS = 60_000;

interface Visit {
  token: string;
  createdAt: number;
  reachedAt?: number;
}

function readVisit(): Visit | null {
  try {
    return JSON.parse(localStorage.getItem(SHARE_LOGIN_RETURN_KEY) ?? "null");
  } catch {
    return null;
  }
}

function writeVisit(visit: Visit): void {
  try {
    localStorage.setItem(SHARE_LOGIN_RETURN_KEY, JSON.stringify(visit));
  } catch {
    // Then they stay on the first page.
  }
}

export function rememberSharedViewVisit(token: string): void {
  if (!isDesktopApp() && isShareToken(token)) writeVisit({ token, createdAt: Date.now() });
}

/** Whoever is signed in here needs to be led back for a moment only. */
export function markSharedViewReached(token: string): void {
  const visit = readVisit();
  if (visit?.token === token && typeof visit.reachedAt !== "number") {
    writeVisit({ ...visit, reachedAt: Date.now() });
  }
}

const isWithin = (time: unknown, span: number) =>
  typeof time === "number" && Date.now() - time >= 0 && Date.now() - time <= span;

/** Where somebody who has signed in goes on, or null. It is told once. */
export function pendingShareLoginTarget(): string | null {
  if (isDesktopApp()) return null;
  const visit = readVisit();
  try {
    localStorage.removeItem(SHARE_LOGIN_RETURN_KEY);
  } catch {
    return null;
  }
  if (!visit || !isShareToken(visit.token) || !isWithin(visit.createdAt, LASTS_MS)) return null;
  const isOver = visit.reachedAt !== undefined && !isWithin(visit.reachedAt, LASTS_ONCE_REACHED_MS);
  return isOver ? null : `/view/${visit.token}`;
}
