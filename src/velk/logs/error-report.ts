/** What is sent of an error: its texts cut short, and nothing of the person. */
export function errorReport(reason: unknown, kind: "uncaught" | "rejection", version: string) {
  const error = reason instanceof Error ? reason : new Error(String(reason));
  return {
    message: error.message.slice(0, 500),
    stack: reason instanceof Error ? (error.stack ?? "").slice(0, 2000) : "",
    kind,
    path: "main",
    version,
    platform: "desktop-main",
    userId: null,
  };
}

/** The application goes on after an error that nothing caught; the endpoint hears of it once. */
export function reportUncaughtErrors(version: string, endpoint: string | undefined): void {
  const report = (reason: unknown, kind: "uncaught" | "rejection") => {
    if (!endpoint) return;
    fetch(`${endpoint}/errors`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(errorReport(reason, kind, version)),
    }).catch(() => {});
  };
  process.on("uncaughtException", (error) => {
    console.error("[velk] uncaught", error);
    report(error, "uncaught");
  });
  process.on("unhandledRejection", (reason) => {
    console.error("[velk] unhandled rejection", reason);
    report(reason, "rejection");
  });
}
