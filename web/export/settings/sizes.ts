import { formatDimensions } from "@ground/basics";

const EXPORT_SIZE_FACTORS: readonly { factor: number; name: string }[] = [
  { factor: 0.5, name: "0.5x" },
  { factor: 1, name: "Original" },
  { factor: 2, name: "2x" },
];

export interface Dimensions {
  width: number;
  height: number;
}

/** A choice of size. `value` is the height of the output in lines. */
export interface ExportSizeOption {
  value: number;
  name: string | null;
  dims: string;
}

const isPositive = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;
/** Encoders take even sides only. */
const even = (value: number) => Math.round(value / 2) * 2;

/** Output pixels per unit of the scene. */
export const exportScale = (sceneHeight: number, lines: number): number =>
  Math.round((lines * 1_000_000) / sceneHeight) / 1_000_000;

/** The size of a scene's film when it is `lines` high. */
export function fitExportSize(sceneWidth: number, sceneHeight: number, lines: number): Dimensions | null {
  if (!isPositive(sceneWidth) || !isPositive(sceneHeight) || !isPositive(lines)) return null;
  const scale = exportScale(sceneHeight, lines);
  return { width: even(sceneWidth * scale), height: even(sceneHeight * scale) };
}

/** The height of a film in its scene's own size; 0 for a scene without one. */
export const ownExportLines = (sceneHeight: number): number =>
  isPositive(sceneHeight) ? Math.max(2, even(sceneHeight)) : 0;

/** The sizes to choose from, with the present one if it is none of the named. */
export function exportSizeOptions(
  sceneWidth: number,
  sceneHeight: number,
  current?: number,
): ExportSizeOption[] {
  if (!(sceneWidth > 0) || !(sceneHeight > 0)) return [];
  const options: ExportSizeOption[] = [];
  const add = (value: number, name: string | null) => {
    const size = fitExportSize(sceneWidth, sceneHeight, value);
    if (size) options.push({ value, name, dims: formatDimensions(size.width, size.height) });
  };
  for (const { factor, name } of EXPORT_SIZE_FACTORS) add(Math.max(2, even(sceneHeight * factor)), name);
  if (current && current > 0 && !options.some((option) => option.value === current)) add(current, null);
  return options;
}

export function exportSizeLabel(sceneWidth: number, sceneHeight: number, value: number): ExportSizeOption {
  const options = exportSizeOptions(sceneWidth, sceneHeight);
  const named = options.find((option) => option.value === value);
  if (named) return named;
  if (value > 0) return { value, name: null, dims: `${value}p` };
  return options.find((option) => option.name === "Original") ?? { value: 0, name: "Original", dims: "" };
}

/** The bitrate that an export really takes: never too low for its size, unless `exact`. */
export const scaledExportBitrate = (
  bitrate: number,
  width: number,
  height: number,
  fps: number,
  exact = false,
): number => Math.max(bitrate, exact ? 0 : Math.round(Math.min(120_000_000, width * height * fps * 0.5)));
