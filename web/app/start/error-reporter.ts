/*
 * Turns errors into short reports and posts them to whichever service is found at that moment.
 * Uncaught errors, unhandled rejections and errors handed over by other parts all go through one
 * function, which filters, removes repeats, shortens and sends. A module-wide set of keys serves
 * both to spot repeats and to count towards the limit, and it is never emptied while the page
 * lives.
 */
import type { PageErrorReport } from "@contracts/reports";
import { setManualErrorReporter } from "@document/loop/tick-error";
import { exportProblems } from "@export/history/problems";
import { provide } from "@ground/basics";
import { isDesktopApp, tellablePath } from "@ground/page";
import { BUILD } from "@ground/settings";
import { currentUser } from "@service/session";

type ErrorKind = "error" | "rejection" | "manual";

const MAX_REPORTS = 20;
const MAX_MESSAGE = 500;
const MAX_STACK = 2000;

let findService = (): string | null => null;
const sentKeys = new Set<string>();

const HARMLESS = new Set([
  "ResizeObserver loop completed with undelivered notifications.",
  "ResizeObserver loop limit exceeded",
]);
/**
 * Stack lines look like "at f (address)" in some browsers and "f@address" in others.
 */
const FRAME_LINE = /^\s*at |@/;
const EXTENSION = /(?:chrome|moz|safari|safari-web)-extension:/;

function describeError(error: unknown): { message: string; stack: string | null } {
  if (error instanceof Error) return { message: error.message || error.name, stack: error.stack ?? null };
  if (typeof error === "string") return { message: error, stack: null };
  try {
    // JSON.stringify gives undefined for undefined or a function, hence String; it throws on
    // circular objects, which the catch turns into text as well.
    return { message: JSON.stringify(error) ?? String(error), stack: null };
  } catch {
    return { message: String(error), stack: null };
  }
}

/**
 * Only the first frame decides, so an error thrown in the page's own code still counts when an
 * extension called it.
 */
const isFromExtension = (stack: string | null) =>
  EXTENSION.test(stack?.split("\n").find((line) => FRAME_LINE.test(line)) ?? "");

function send(url: string, body: string) {
  try {
    // sendBeacon returns false when the browser won't queue the data; only then, or when it
    // throws, does fetch take over.
    if (navigator.sendBeacon?.(url, new Blob([body], { type: "application/json" }))) return;
  } catch {
    // A browser may refuse the beacon; the request below reaches as far.
  }
  fetch(url, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body,
    keepalive: true,
    credentials: "omit",
  }).catch(() => {});
}

/** Files an error with the analytics service, if there is one; each error once, and few from one page. */
export function reportClientError(error: unknown, kind: ErrorKind = "manual"): void {
  const service = findService();
  // Leaving before the key is stored lets an error that occurred without a service be reported
  // later, once there is one.
  if (!service || sentKeys.size >= MAX_REPORTS) return;
  const { message, stack } = describeError(error);
  if (!message || HARMLESS.has(message) || isFromExtension(stack)) return;
  const key = `${message.slice(0, 200)}|${(stack ?? "").slice(0, 300)}`;
  if (sentKeys.has(key)) return;
  // Stored before sending, so a report that fails on its way is not tried again and still uses one
  // of the places.
  sentKeys.add(key);
  const { pathname, hash } = window.location;
  const report: PageErrorReport = {
    message: message.slice(0, MAX_MESSAGE),
    stack: stack?.slice(0, MAX_STACK) ?? null,
    kind,
    path: tellablePath(pathname + hash.split("?")[0]),
    version: BUILD.version,
    platform: isDesktopApp() ? "desktop" : "web",
    userId: currentUser()?.id ?? null,
  };
  send(`${service}/errors`, JSON.stringify(report));
}

/** Reports what nothing caught to the service that is found then; without one, errors stay on this device. */
export function installErrorReporter(find: () => string | null): void {
  findService = find;
  addEventListener("error", (event) => reportClientError(event.error ?? event.message, "error"));
  addEventListener("unhandledrejection", (event) => reportClientError(event.reason, "rejection"));
  setManualErrorReporter(reportClientError);
}

provide(exportProblems, { report: reportClientError });
