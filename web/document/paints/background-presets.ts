/*
 * Holds a fixed list of named backgrounds, plain colours and linear gradients, described as data
 * that creates nothing in a world by itself. Gradients go through one helper, which derives the id
 * and the stops.
 */
import type { BackgroundSpec } from "@document/world/templates";
export interface BackgroundPreset {
  id: string;
  label: string;
  background: BackgroundSpec;
}

/**
 * Spreads the colours evenly: three land at 0, 0.5 and 1. At least two are needed, as one would
 * divide 0 by 0. Renaming a label changes its id as well.
 */
const gradient = (label: string, angleDeg: number, ...colors: string[]): BackgroundPreset => ({
  id: label.toLowerCase(),
  label,
  background: {
    kind: "gradient",
    angleDeg,
    stops: colors.map((color, at) => ({ offset: at / (colors.length - 1), color })),
  },
});

/** Ready-made backgrounds of recordings and of the frames around them. */
export const RECORDING_BACKGROUNDS: readonly BackgroundPreset[] = [
  { id: "graphite", label: "Graphite", background: { kind: "color", color: "#1c1c1e" } },
  { id: "paper", label: "Paper", background: { kind: "color", color: "#f4f2ee" } },
  gradient("Dusk", 135, "#2b2d42", "#8d99ae"),
  gradient("Peach", 160, "#ff9a8b", "#ff6a88"),
  gradient("Lagoon", 120, "#0f2027", "#203a43", "#2c5364"),
  gradient("Mint", 145, "#d4fc79", "#96e6a1"),
  gradient("Amethyst", 135, "#382b42", "#a28dae"),
  gradient("Rosewood", 135, "#422b34", "#ae8d99"),
  gradient("Copper", 120, "#271b0f", "#433120", "#64482c"),
  gradient("Forest", 120, "#12271b", "#20432e", "#2c6440"),
  gradient("Cobalt", 120, "#0f1727", "#202e43", "#2c4464"),
  gradient("Plum", 120, "#240f27", "#3d2043", "#5a2c64"),
];
