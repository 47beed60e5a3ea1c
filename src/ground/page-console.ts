/*
 * Turns the runtime events of a session into plain console messages for one listener. Calls to the
 * console and uncaught exceptions take the same shape, with script addresses passed through
 * toFileAddress.
 */
import type { Session } from "./devtools";
import { toFileAddress } from "./page-server";

export interface ConsoleMessage {
  level: "debug" | "info" | "warning" | "error";
  text: string;
  /** The script's address; "" when unknown. */
  source: string;
  line: number;
}

/**
 * Types that are not listed, such as "log", become "info".
 */
const LEVELS: Record<string, ConsoleMessage["level"]> = {
  debug: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
};

/** Tells what a page writes to its console, and the errors that nothing in it catches. */
export function listenToConsole(session: Session, tell: (message: ConsoleMessage) => void): void {
  session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    const frame = stackTrace?.callFrames[0];
    // Objects that came by value, and null, are written as JSON; what has no value shows its
    // description.
    const texts = args.map((part: { value?: unknown; description?: string }) =>
      typeof part.value === "object" ? JSON.stringify(part.value) : String(part.value ?? part.description),
    );
    tell({
      level: LEVELS[type] ?? "info",
      text: texts.join(" "),
      source: frame ? toFileAddress(frame.url) : "",
      line: frame ? frame.lineNumber + 1 : 0,
    });
  });
  session.on("Runtime.exceptionThrown", ({ exceptionDetails: fault }) => {
    tell({
      level: "error",
      text: fault.exception?.description ?? fault.text,
      source: toFileAddress(fault.url ?? ""),
      line: fault.lineNumber + 1,
    });
  });
}
