/** The rate by which a written number of frames is read. */
export const TIME_FPS = 30;

const FRAMES = /^(-?\d+(?:\.\d+)?)f$/i;

/** Seconds of a time as people write it: 2.5, "90f", "1:30" or "1:02:03"; null when it is none. */
export function parseTime(value: unknown): number | null {
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  const text = typeof value === "string" ? value.trim() : "";
  if (!text) return null;
  const frames = FRAMES.exec(text);
  if (frames) return Number(frames[1]) / TIME_FPS;
  if (!text.includes(":")) {
    const seconds = Number.parseFloat(text);
    return Number.isFinite(seconds) ? seconds : null;
  }
  const isNegative = text.startsWith("-");
  const parts = text.slice(isNegative ? 1 : 0).split(":");
  const numbers = parts.map(Number);
  if (parts.length > 3 || !numbers.every(Number.isFinite)) return null;
  const seconds = numbers.reduce((sum, part) => sum * 60 + part, 0);
  return isNegative ? -seconds : seconds;
}
