import { generationEvents } from "@ai/generation/events";
import { exportEvents } from "@export/status/events";
import { provide } from "@ground/basics";
import { isDesktopApp, tellablePath } from "@ground/page";
import { ANALYTICS_URL, PREVIEW_DOMAIN, PRODUCTION_DOMAIN } from "@ground/settings";
import { currentUser, onAuthEvent } from "@service/session";

const SENT_KEY = "velk.visit-link.sent";

const cookie = (name: string): string | undefined =>
  document.cookie
    .split("; ")
    .find((pair) => pair.startsWith(`${name}=`))
    ?.slice(name.length + 1);

/** Nothing waits for it, and nobody hears when it fails. */
function post(path: string, record: object) {
  if (!ANALYTICS_URL) return;
  fetch(ANALYTICS_URL + path, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(record),
    keepalive: true,
    credentials: "omit",
  }).catch(() => {});
}

/** What the person did, if this build has somewhere to tell it. Texts that they wrote never belong here. */
export function trackEvent(name: string, properties: Record<string, unknown> = {}): void {
  post("/e", {
    site: "app",
    type: "event",
    name,
    path: tellablePath(),
    user_id: currentUser()?.id,
    properties,
  });
}

provide(exportEvents, { track: trackEvent });
provide(generationEvents, { track: trackEvent });

/** Whether people at large open the pages there. */
export function isProductionWebHost(host: string, desktop: boolean): boolean {
  if (desktop || !host || !PRODUCTION_DOMAIN || host === "localhost" || host === "127.0.0.1") return false;
  if (host.includes("-staging.") || (PREVIEW_DOMAIN && host.includes(PREVIEW_DOMAIN))) return false;
  return host === PRODUCTION_DOMAIN || host.endsWith(`.${PRODUCTION_DOMAIN}`);
}

let identified: string | null = null;

/** Joins earlier visits to the maker's web site with the account, once in a browser session. */
export function identifyUser(userId: string): void {
  if (identified === userId) return;
  identified = userId;
  try {
    if (sessionStorage.getItem(SENT_KEY) === userId) return;
    sessionStorage.setItem(SENT_KEY, userId);
  } catch {
    // Then it may be told twice.
  }
  const visitor = cookie("velk_v");
  post("/e", {
    site: "app",
    type: "event",
    name: "__identify",
    ...(visitor && { visitor, session: cookie("velk_s") ?? visitor }),
    path: tellablePath() || "/",
    language: navigator.language,
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    screen: `${screen.width}x${screen.height}`,
    viewport: `${innerWidth}x${innerHeight}`,
    user_id: userId,
  });
}

export function installUserIdentification(): void {
  if (!ANALYTICS_URL || !isProductionWebHost(location.hostname, isDesktopApp())) return;
  const user = currentUser();
  if (user) identifyUser(user.id);
  onAuthEvent((_, session) => session && identifyUser(session.user.id));
}
