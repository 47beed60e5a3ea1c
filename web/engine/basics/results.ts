export function assert(value: unknown, message?: string): asserts value {
  if (!value) throw new Error(message ?? `Assertion failed: ${String(value)}`);
}

/** For stages that ran side by side: throws when any failed, with one line for each reason. */
export function assertPipelineStages(results: PromiseSettledResult<unknown>[]): void {
  const reasons = results.flatMap((result) =>
    result.status === "rejected"
      ? [result.reason instanceof Error ? result.reason.message : String(result.reason)]
      : [],
  );
  assert(!reasons.length, [`${reasons.length} pipeline stage(s) failed:`, ...reasons].join("\n"));
}

export type Captured<T> = { result: T; error?: undefined } | { result?: undefined; error: Error };

export function captureResult<T>(run: () => T): Captured<T> {
  try {
    return { result: run() };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error("Unknown error") };
  }
}
