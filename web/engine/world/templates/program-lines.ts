/**
 * Compares the stored text of a template's program with the one that would be written today. The text is only
 * read, never run.
 */

const onlyMatch = (program: string, line: RegExp): string | null => {
  const found = program.split("\n").flatMap((text) => line.exec(text)?.[1] ?? []);
  return found.length === 1 ? found[0] : null;
};

const frames = (text: string | null): number | null => {
  const count = text === null ? Number.NaN : Number(text);
  return Number.isSafeInteger(count) ? count : null;
};

export const templateSourceProbes = {
  /** What a program does: without its header, comments and layout. */
  significantLines(program: string): string {
    let inComment = false;
    const kept = program
      .split("\n")
      .slice(1)
      .map((line) => line.trim())
      .filter((line) => {
        inComment ||= line.startsWith("/*");
        const skips = inComment || !line || line.startsWith("//");
        if (line.endsWith("*/")) inComment = false;
        return !skips;
      });
    return kept.join("\n");
  },

  /** The frame at which the template ends. */
  endFrame: (program: string): number | null => frames(onlyMatch(program, /^const END = "(\d+)f";$/)),
  /** The frame at which a template layer begins. */
  startFrame: (program: string): number | null => frames(onlyMatch(program, /^ {4}start: "(\d+)f",$/)),

  /** A text that the program declares. */
  constText(program: string, name: string): string | null {
    const start = `const ${name} = `;
    const declared = program.split("\n").filter((line) => line.startsWith(start) && line.endsWith(";"));
    if (declared.length !== 1) return null;
    try {
      const value: unknown = JSON.parse(declared[0].slice(start.length, -1));
      return typeof value === "string" ? value : null;
    } catch {
      return null;
    }
  },

  /** Whether two programs differ in nothing but where they end. */
  differOnlyInLoop(stored: string, current: string): boolean {
    const [before, after] = [stored.split("\n"), current.split("\n")];
    const changed = before.filter((line, at) => line !== after[at]);
    return before.length === after.length && changed.length === 1 && changed[0].startsWith("const END = ");
  },
};
