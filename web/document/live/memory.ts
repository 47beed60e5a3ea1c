/** Who holds much memory reports it here, for the performance panel. */
export interface MemoryReport {
  label: string;
  count: number;
  /** How many of them differ. */
  unique?: number;
  bytes: number;
}
type MemoryReporter = () => MemoryReport | readonly MemoryReport[] | undefined;

/**
 * Shared by the whole page; a reporter stays in it once added.
 */
const reporters: MemoryReporter[] = [];

export function registerMemoryReporter(reporter: MemoryReporter): void {
  reporters.push(reporter);
}

/** Smaller copies for the distance take a third more. */
export const estimateTextureBytes = (width: number, height: number, mipmapped = false): number =>
  Math.max(0, width * height * 4 * (mipmapped ? 4 / 3 : 1));

/**
 * A reporter may answer with one report, several or none. Reports with neither a count nor bytes
 * are left out, but bytes without a count still show.
 */
export const collectMemoryReports = (): MemoryReport[] =>
  reporters.flatMap((report) => report() ?? []).filter(({ count, bytes }) => count > 0 || bytes > 0);

/**
 * Units are decimal: 2.4e6 bytes give 2 MB, and less than half a megabyte reads as 0 MB.
 */
const formatBytes = (bytes: number): string =>
  bytes >= 1e9 ? `${(bytes / 1e9).toFixed(2)} GB` : `${Math.round(bytes / 1e6)} MB`;

/** The lines of the performance panel: all together, then each holder. */
export function formatMemoryReport(reports: readonly MemoryReport[]): string[] {
  if (!reports.length) return [];
  const total = reports.reduce((sum, { bytes }) => sum + bytes, 0);
  return [
    `memory ≈ ${formatBytes(total)}`,
    ...reports.map(({ label, count, unique = count, bytes }) => {
      const distinct = unique === count ? "" : ` (${unique} distinct)`;
      return `  ${label} ${count}${distinct} ${formatBytes(bytes)}`;
    }),
  ];
}

/**
 * Holds the canvases themselves, so one stays in memory until it is unregistered. Adding the same
 * canvas twice counts it once.
 */
const framePictures = new Set<{ readonly width: number; readonly height: number }>();
export const registerFramePicture = (canvas: HTMLCanvasElement | OffscreenCanvas): void =>
  void framePictures.add(canvas);
export const unregisterFramePicture = (canvas: HTMLCanvasElement | OffscreenCanvas): void =>
  void framePictures.delete(canvas);

// Sizes are read at each collection, so a resized canvas counts with its present size: 1920 by
// 1080 takes 8,294,400 bytes. One with no area is not counted.
registerMemoryReporter(() => {
  const sizes = [...framePictures].map(({ width, height }) => estimateTextureBytes(width, height));
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  return { label: "frame pictures", count: sizes.filter((size) => size > 0).length, bytes };
});
