import type { PageView } from "../../ground";

export interface LogEntry {
  /** Milliseconds since 1970. */
  ts: number;
  level: string;
  message: string;
  source: string;
}

const LOG_BUFFER_MAX = 2000;

/** The newest log lines of the whole application, oldest first. */
export class LogRing {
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
