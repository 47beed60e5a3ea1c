import { createSlots } from "@ground/basics";

/** Where problems with copies go. The person isn't told: their film is safe. */
export const exportProblems = createSlots<{ report(error: Error): void }>("export problems", {
  report: (error) => console.info(error.message),
});

export const describeCause = (cause: unknown): string =>
  cause instanceof Error ? `${cause.name}: ${cause.message}` : String(cause);

export function reportCopyProblem(message: string, cause?: unknown): void {
  const error = new Error(`Export copy: ${message}${cause == null ? "" : ` (${describeCause(cause)})`}`);
  if (cause instanceof Error && cause.stack) error.stack = cause.stack;
  exportProblems.report(error);
}
