import { desktopBridge } from "@engine/desktop";
import { whenIdle } from "@engine/store";

const AFTER_OPENING_MS = 5000;
let isAsked = false;

/**
 * Panels load their programs when they are first opened. Once the editor stands, the browser fetches them all, so that
 * they open without a connection, too. The desktop application has them on the disk.
 */
export function fetchLaterPrograms(): void {
  if (isAsked || desktopBridge()) return;
  isAsked = true;
  whenIdle(async () => {
    try {
      const programs: string[] = await (await fetch("/programs.json")).json();
      for (const program of programs) await (await fetch(program, { priority: "low" })).arrayBuffer();
    } catch {
      // The next project that is opened tries again.
      isAsked = false;
    }
  }, AFTER_OPENING_MS);
}
