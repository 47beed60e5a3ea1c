/*
 * Feeds a log ring through hand-driven page signals and checks which lines remain, then checks the
 * shape of error reports. No page or network is involved.
 */
import { expect, it } from "vitest";
import { type ConsoleMessage, type ProcessGone, signalSource } from "../../ground";
import { errorReport } from "./error-report";
import { LogRing } from "./log-ring";

it("keeps the newest 2000 lines of pages and process", () => {
  const ring = new LogRing();
  const console = signalSource<ConsoleMessage>();
  const gone = signalSource<ProcessGone>();
  ring.captureConsole({
    onConsole: console.on,
    onProcessGone: gone.on,
    onBridgeFailed: signalSource<{ message: string; script: string }>().on,
  });
  // The loop pushes 1999 lines and the three signals below add three, 2002 in total. Two must go,
  // so the oldest one left is "3".
  for (let count = 1; count < 2000; count++) ring.pushLog("info", String(count));
  console.tell({ level: "warning", text: "slow", source: "file:///a.js", line: 3 });
  // With an empty source no line number is added, so the entry's source stays empty instead of
  // ":0".
  console.tell({ level: "info", text: "plain", source: "", line: 0 });
  gone.tell({ reason: "killed", exitCode: 9 });
  expect(ring.entries).toHaveLength(2000);
  expect(ring.entries[0]!.message).toBe("3");
  expect(ring.entries.slice(-3).map(({ level, message, source }) => [level, message, source])).toEqual([
    ["warning", "slow", "file:///a.js:3"],
    ["info", "plain", ""],
    ["error", "Renderer process gone: killed (exit code 9)", ""],
  ]);
});

it("reports errors cut short, and thrown texts", () => {
  const report = errorReport(new Error("x".repeat(600)), "uncaught", "1.0.0");
  expect([report.message.length, report.stack.length <= 2000]).toEqual([500, true]);
  // A thrown text has no stack of its own, and the report leaves it empty.
  expect(errorReport("lost", "rejection", "1.0.0")).toMatchObject({
    message: "lost",
    stack: "",
    userId: null,
  });
});
