import { normalizeSavedColor, type SavedGradient, savedPaintsStore } from "@ui/controls";

const DONE = "velk.v1SavedColorsImported";

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

/** A place along a gradient, 0 to 1; above 1 it was stored as a percentage. */
function fraction(value: unknown, fallback: number): number {
  if (typeof value !== "number" || !Number.isFinite(value)) return fallback;
  return Math.min(1, Math.max(0, value > 1 ? value / 100 : value));
}

/** A gradient as the first generation kept it, or null for what is none. */
export function convertLegacyGradient(record: unknown): Omit<SavedGradient, "id"> | null {
  if (!isRecord(record)) return null;
  const stopsOf = (list: readonly unknown[], last: number) =>
    list.flatMap((stop, index) => {
      const color = isRecord(stop) && normalizeSavedColor(stop.color);
      return color ? [{ offset: fraction(stop.position, index / last), color, opacity: 1 }] : [];
    });
  const listed = Array.isArray(record.stops) ? record.stops : [];
  let stops = stopsOf(listed, Math.max(1, listed.length - 1));
  if (stops.length < 2) {
    const { color1, color2, start, end } = record;
    const ends = [
      { color: color1, position: start },
      { color: color2, position: end },
    ];
    stops = stopsOf(ends, 1);
  }
  if (stops.length < 2) return null;
  const { type, angle } = record;
  return {
    type: type === "radial" ? "radial" : "linear",
    rotation: typeof angle === "number" && Number.isFinite(angle) ? angle : 0,
    stops: stops.sort((a, b) => a.offset - b.offset),
  };
}

function readList(key: string): unknown[] {
  const list: unknown = JSON.parse(localStorage.getItem(key) ?? "[]");
  return Array.isArray(list) ? list : [];
}

/** Takes over, once, the colours and gradients that the first generation kept on this device. */
export function importLegacySavedColours(): void {
  try {
    if (localStorage.getItem(DONE) === "1") return;
    let count = 0;
    // The newest stand first, and what is added last does, too.
    for (const color of readList("savedColors").reverse()) {
      if (typeof color === "string" && savedPaintsStore.addColor(color)) count++;
    }
    for (const record of readList("savedGradients").reverse()) {
      const gradient = convertLegacyGradient(record);
      if (gradient && savedPaintsStore.addGradient(gradient)) count++;
    }
    if (count > 0) localStorage.setItem(DONE, "1");
  } catch (error) {
    console.warn("[velk/start] older colours could not be taken over", error);
  }
}
