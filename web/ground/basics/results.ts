/**
 * Throws on any falsy value, so 0 and "" fail too.
 */
export function assert(value: unknown, message?: string): asserts value {
  if (!value) throw new Error(message ?? `Assertion failed: ${String(value)}`);
}
