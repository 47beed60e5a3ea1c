/*
 * Walks an answer of any nesting and swaps each base64 text in a record for the path of the PNG
 * file it was written to, while other values are kept.
 */
import { writeFileSync } from "node:fs";

/** Saves every picture of an answer as a file that isn't there yet, and names the file in its place. */
export function savePictures(answer: unknown, file: string): unknown {
  let count = 0;
  const stem = file.replace(/\.png$/i, "");
  const saved = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(saved);
    if (typeof value !== "object" || value === null) return value;
    const { base64, ...rest } = value as Record<string, unknown>;
    const others = Object.fromEntries(Object.entries(rest).map(([key, one]) => [key, saved(one)]));
    if (typeof base64 !== "string") return "base64" in value ? { ...others, base64 } : others;
    count++;
    // Given shot.png, three pictures become shot.png, shot-2.png and shot-3.png.
    const path = `${stem}${count > 1 ? `-${count}` : ""}.png`;
    try {
      // The flag wx fails on an existing file instead of overwriting it; pictures written before
      // that stay.
      writeFileSync(path, Buffer.from(base64, "base64"), { flag: "wx" });
    } catch (error) {
      const isThere = (error as NodeJS.ErrnoException).code === "EEXIST";
      throw isThere ? new Error(`${path} is there already. Remove it, or save under another name.`) : error;
    }
    return { ...others, file: path };
  };
  return saved(answer);
}
