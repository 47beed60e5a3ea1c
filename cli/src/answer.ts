/** The value of that name, as a shell takes it: a text bare, and of a list each entry's value on its own line. */
function pick(answer: unknown, name: string): string {
  if (Array.isArray(answer)) return answer.map((entry) => pick(entry, name)).join("\n");
  const value = (answer as Record<string, unknown> | null)?.[name];
  if (value === undefined) throw new Error(`The answer has no “${name}”.`);
  return typeof value === "string" ? value : JSON.stringify(value);
}

/** What is printed of an answer; null for nothing. */
export function printedAnswer(answer: unknown, get: string | null): string | null {
  if (get !== null) return pick(answer, get);
  if (answer === undefined || answer === null) return null;
  return typeof answer === "string" ? answer : JSON.stringify(answer, null, 2);
}
