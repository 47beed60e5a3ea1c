/*
 * Tells the service once a day that this desktop installation is in use. The installation's id and
 * the last successful ping live in localStorage, so both outlast a restart. Start, sign-in and an
 * hourly timer all call the same function, which lets one ping run at a time and folds calls made
 * meanwhile into one repeat.
 */
import { twoDigits } from "@ground/basics";
import { isDesktopApp } from "@ground/page";
import { ANALYTICS_URL, BUILD } from "@ground/settings";
import { freshSession, onAuthEvent, studioAuthHeaders } from "@service/session";

const ID_KEY = "velk.desktop.install-id";
const LAST_KEY = "velk.desktop.install-ping";
const PING_EVERY_MS = 3_600_000;

/** A well-formed language tag; others would tell more than the language. */
export const languageTag = (text: string): string | null => {
  const tag = text.trim();
  return tag.length <= 20 && /^[a-z]{2,3}(-[a-z\d]{1,8}){0,3}$/i.test(tag) ? tag : null;
};

function installId(): string {
  const known = localStorage.getItem(ID_KEY);
  if (known) return known;
  const id = crypto.randomUUID();
  localStorage.setItem(ID_KEY, id);
  return id;
}

function lastPing(): { day?: string; user?: string | null } | null {
  try {
    return JSON.parse(localStorage.getItem(LAST_KEY) ?? "null");
  } catch {
    return null;
  }
}

async function sendPing(service: string) {
  const install = installId();
  const { data: session } = await freshSession();
  const user = session?.user.id ?? null;
  const now = new Date();
  // The day follows the computer's own clock and time zone, not UTC.
  const day = [now.getFullYear(), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())].join("-");
  const last = lastPing();
  // Signed out, any ping of today is enough. After one noted as { day: today, user: null },
  // signing in as "ada" sends another, while signing out again sends none.
  if (last?.day === day && (!user || last.user === user)) return;
  const response = await fetch(`${service}/desktop/ping`, {
    method: "POST",
    headers: { "content-type": "application/json", ...studioAuthHeaders(session?.accessToken) },
    body: JSON.stringify({ install, version: BUILD.version, day, language: languageTag(navigator.language) }),
    credentials: "omit",
  });
  // Only an accepted ping is noted, so a refused one is due again at the next call.
  if (response.ok) localStorage.setItem(LAST_KEY, JSON.stringify({ day, user }));
}

let running: Promise<void> | null = null;
let isAskedAgain = false;

/** Counts this installation once a day, and again when somebody else signs in. A failure waits for the next time. */
export async function pingInstall(service: string | null = ANALYTICS_URL): Promise<void> {
  if (!service) return;
  if (running) {
    // The ping under way may have read the session before a sign-in, so it is followed by another
    // look. This caller waits for the current ping only, not for the repeat.
    isAskedAgain = true;
    return running;
  }
  // Swallowing the failure here makes sure that running is cleared below; otherwise later calls
  // would keep joining a failed ping.
  running = sendPing(service).catch(() => {});
  await running;
  running = null;
  if (!isAskedAgain) return;
  isAskedAgain = false;
  await pingInstall(service);
}

export function installDailyPing(): void {
  if (!isDesktopApp() || !ANALYTICS_URL) return;
  void pingInstall();
  onAuthEvent((event) => event === "SIGNED_IN" && void pingInstall());
  // Far more often than daily, so that a window left open past midnight is counted for the new day
  // and a failed ping gets another chance.
  setInterval(() => void pingInstall(), PING_EVERY_MS);
}
