import { whenIdle } from "@document/store/idle";
import { desktopBridge } from "@ground/desktop";
import { isPhoneBrowser } from "./root/device";

const AFTER_LISTING_MS = 500;

/**
 * The editor is the largest part of the application. Whoever sees their projects will soon open one, and needn't wait for
 * it then. In the desktop application each has a page of its own.
 */
export function loadEditorAhead(): void {
  if (isPhoneBrowser() || desktopBridge()) return;
  whenIdle(() => {
    // Whoever opens a project without it is told what is missing, and nobody else.
    if (navigator.onLine) void import("./studio/project-page").catch(() => {});
  }, AFTER_LISTING_MS);
}

const AFTER_OPENING_MS = 5000;
let isAsked = false;

/** The list of projects is where everybody goes back to, and all of it is shown at once. */
const loadDashboard = () =>
  Promise.all([
    import("./dashboard/home-page"),
    import("./templates/template-browser"),
    import("./templates/published/shelf"),
  ]);

/**
 * Panels load their programs when they are first opened, and devices and pictures of templates come when they are first
 * shown. Once the editor stands, the browser fetches them all, so that they are there without a connection, too. The
 * desktop application has them on the disk.
 */
export function fetchLaterFiles(): void {
  if (isAsked || desktopBridge()) return;
  isAsked = true;
  whenIdle(async () => {
    try {
      const files: string[] = await (await fetch("/later.json")).json();
      // Only once the service answers: the person is told of programs that can't be had.
      await loadDashboard();
      // Those that the browser has already are not asked for again.
      for (const file of files)
        await (await fetch(file, { priority: "low", cache: "force-cache" })).arrayBuffer();
    } catch {
      // The next project that is opened tries again.
      isAsked = false;
    }
  }, AFTER_OPENING_MS);
}
