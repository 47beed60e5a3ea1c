/** What a page has sent, where a field that is missing is no error. */
export const fieldsOf = (data: unknown): Record<string, unknown> =>
  data && typeof data === "object" && !Array.isArray(data) ? (data as Record<string, unknown>) : {};

/** The record that a page must send with a request. */
export function recordOf(data: unknown): Record<string, unknown> {
  if (!data || typeof data !== "object" || Array.isArray(data))
    throw new Error("The request needs a record.");
  return data as Record<string, unknown>;
}

export function textOf(record: Record<string, unknown>, key: string): string {
  const value = record[key];
  if (typeof value !== "string") throw new Error(`The request needs the text "${key}".`);
  return value;
}

export function numberOf(record: Record<string, unknown>, key: string): number {
  const value = record[key];
  if (typeof value !== "number" || !Number.isFinite(value)) {
    throw new Error(`The request needs the number "${key}".`);
  }
  return value;
}
