/** Who holds much memory reports it here, for the performance panel. */
export interface MemoryReport {
  label: string;
  count: number;
  bytes: number;
}
type MemoryReporter = () => MemoryReport | readonly MemoryReport[] | undefined;

const reporters: MemoryReporter[] = [];

/**
 * Reporters are asked anew at each collection and stay registered for good, so register once for
 * each kind of memory, not for each object.
 */
export function registerMemoryReporter(reporter: MemoryReporter): void {
  reporters.push(reporter);
}

/**
 * A reporter may return one report, several or undefined. Reports with neither count nor bytes are
 * dropped.
 */
export const collectMemoryReports = (): MemoryReport[] =>
  reporters.flatMap((report) => report() ?? []).filter(({ count, bytes }) => count > 0 || bytes > 0);

/** Bytes of a picture on the graphics card. */
export const estimatePictureBytes = (width: number, height: number, mipmapped = false): number =>
  Math.max(0, width * height * 4 * (mipmapped ? 4 / 3 : 1));

/**
 * Holds its canvases strongly: one that is not unregistered stays in memory. Registering the same
 * canvas twice counts it once.
 */
const framePictures = new Set<{ readonly width: number; readonly height: number }>();
export const registerFramePicture = (canvas: HTMLCanvasElement | OffscreenCanvas): void =>
  void framePictures.add(canvas);
export const unregisterFramePicture = (canvas: HTMLCanvasElement | OffscreenCanvas): void =>
  void framePictures.delete(canvas);

registerMemoryReporter(() => {
  // Sizes are read at collection, so a resized canvas counts as it is now and one shrunk to
  // nothing is left out. At 4 bytes a pixel, 1920 by 1080 makes 8,294,400 bytes.
  const areas = [...framePictures].map(({ width, height }) => width * height).filter((area) => area > 0);
  const bytes = areas.reduce((sum, area) => sum + area * 4, 0);
  return { label: "frame pictures", count: areas.length, bytes };
});
