/** A system that throws costs one frame, never the loop. */

type ErrorReporter = (error: unknown) => void;

const reported = new Set<string>();
let reporter: ErrorReporter | null = null;

export function setManualErrorReporter(report: ErrorReporter | null): void {
  reporter = report;
}

export function guardFrameTick(error: unknown, context: CanvasRenderingContext2D | null): void {
  const text = error instanceof Error ? `${error.name}: ${error.message}` : `Error: ${String(error)}`;
  if (!reported.has(text)) {
    reported.add(text);
    console.error("[velk tick] a system threw; the frame was dropped and the loop goes on.", error);
    try {
      reporter?.(error);
    } catch {
      // A failing reporter must not stop the loop that it reports on.
    }
  }
  if (!context) return;
  if (typeof context.reset === "function") {
    context.reset();
    return;
  }
  for (let i = 0; i < 64; i += 1) context.restore();
  context.setTransform(1, 0, 0, 1, 0, 0);
}
