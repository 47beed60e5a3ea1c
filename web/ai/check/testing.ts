/** The calls that a fix names. */
export function callsIn(fix: string): [name: string, args: Record<string, unknown>][] {
  const calls: [string, Record<string, unknown>][] = [];
  const beginning = /([a-z]+_[a-z_]+) \{/g;
  for (let found = beginning.exec(fix); found; found = beginning.exec(fix)) {
    const from = beginning.lastIndex - 1;
    // The shortest text that is a record: its values may have braces, too.
    for (let to = fix.indexOf("}", from) + 1; to > 0; to = fix.indexOf("}", to) + 1) {
      try {
        calls.push([found[1]!, JSON.parse(fix.slice(from, to))]);
        beginning.lastIndex = to;
        break;
      } catch {}
    }
  }
  return calls;
}
