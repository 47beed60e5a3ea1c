import { type EditorWorld, PaintKind } from "@document/world/core";

/** What stands in front of a paint's row. */
export const PAINT_KIND_LABELS: Readonly<Record<PaintKind, string>> = {
  [PaintKind.SOLID]: "Solid",
  [PaintKind.IMAGE]: "Image",
  [PaintKind.VIDEO]: "Video",
  [PaintKind.SEQUENCE]: "Sequence",
  [PaintKind.LINEAR_GRADIENT]: "Gradient",
  [PaintKind.RADIAL_GRADIENT]: "Gradient",
  [PaintKind.ANGULAR_GRADIENT]: "Gradient",
  [PaintKind.WAVEFORM]: "Waveform",
  [PaintKind.HTML]: "Html",
  [PaintKind.SURFACE]: "Surface",
  [PaintKind.SHADER]: "Shader",
};
export const paintKindLabel = (kind: PaintKind): string => PAINT_KIND_LABELS[kind] ?? "Solid";

export const GRADIENT_NAMES = [
  { value: PaintKind.LINEAR_GRADIENT, label: "Linear" },
  { value: PaintKind.RADIAL_GRADIENT, label: "Radial" },
  { value: PaintKind.ANGULAR_GRADIENT, label: "Angular" },
] as const;

const OWN_NAMES: Partial<Record<PaintKind, string>> = {
  ...Object.fromEntries(GRADIENT_NAMES.map(({ value, label }) => [value, label])),
  [PaintKind.HTML]: "HTML",
  [PaintKind.SURFACE]: "Surface",
  [PaintKind.SHADER]: "Shader",
};

/** What a paint without a colour of its own is called inside its row: media by their file. */
export const paintLabel = (world: EditorWorld, paint: number): string =>
  OWN_NAMES[world.components.Paint[paint]!] ??
  world.assets.get(world.components.AssetId[paint] ?? "")?.name ??
  "Unknown";
