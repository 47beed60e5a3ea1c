/*
 * Gathers pushed lines and what pages signal in one array of bounded length.
 */
import type { LogEntry } from "@contracts/channels";
import type { PageView } from "../../ground";

const LOG_BUFFER_MAX = 2000;

/** The newest log lines of the whole application, oldest first. */
export class LogRing {
  /**
   * The array is changed in place and never replaced, so whoever holds it sees later lines too.
   */
  readonly entries: LogEntry[] = [];

  pushLog(level: string, message: string, source = ""): void {
    this.entries.push({ ts: Date.now(), level, message, source });
    if (this.entries.length > LOG_BUFFER_MAX) this.entries.shift();
  }

  captureConsole(view: Pick<PageView, "onConsole" | "onBridgeFailed" | "onProcessGone">): void {
    view.onConsole(({ level, text, source, line }) =>
      this.pushLog(level, text, source ? `${source}:${line}` : ""),
    );
    view.onBridgeFailed(({ message, script }) =>
      this.pushLog("error", `The page's bridge script failed: ${message}`, script),
    );
    view.onProcessGone(({ reason, exitCode }) =>
      this.pushLog("error", `Renderer process gone: ${reason} (exit code ${exitCode})`),
    );
  }
}
