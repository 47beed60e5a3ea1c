import { desktopBridge } from "@engine/desktop";
import { whenIdle } from "@engine/store";

const AFTER_OPENING_MS = 5000;
let isAsked = false;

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
      // Those that the browser has already are not asked for again.
      for (const file of files)
        await (await fetch(file, { priority: "low", cache: "force-cache" })).arrayBuffer();
    } catch {
      // The next project that is opened tries again.
      isAsked = false;
    }
  }, AFTER_OPENING_MS);
}
