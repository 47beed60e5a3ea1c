import { clamp } from "@ground/basics";
import { createMulberry32 } from "./random";
import type { Context2D } from "./shadow";

/** What makes a picture look printed: paler, warmer, between a floor and a ceiling, with the grain of paper. */
interface PrintLook {
  /** 0 to 1. */
  saturation: number;
  /** Levels of a colour from 0 to 255: red gains them and blue loses them. */
  warmth: number;
  blackLift: number;
  whiteCeiling: number;
  /** Opacity of the grain, 0 to 1. */
  grain: number;
}

/** The look that settings of these names describe: shares are percent there. */
export const readPrintLook = (look: Readonly<Record<keyof PrintLook, number>>): PrintLook => ({
  saturation: clamp(look.saturation, 0, 100) / 100,
  warmth: clamp(look.warmth, -20, 20),
  blackLift: Math.round(clamp(look.blackLift, 0, 255)),
  whiteCeiling: Math.round(clamp(look.whiteCeiling, 0, 255)),
  grain: clamp(look.grain, 0, 100) / 100,
});

const PAPER_GRAIN_TILE_SIZE = 256;
const PAPER_GRAIN_TILE_COUNT = 12;
const PAPER_GRAIN_SEED = 1592653589;
let tiles: OffscreenCanvas[] | null = null;

/** Grey noise, made once for the whole page. */
function paperGrainTiles(): readonly OffscreenCanvas[] {
  if (tiles) return tiles;
  const random = createMulberry32(PAPER_GRAIN_SEED);
  return (tiles = Array.from({ length: PAPER_GRAIN_TILE_COUNT }, () => {
    const tile = new OffscreenCanvas(PAPER_GRAIN_TILE_SIZE, PAPER_GRAIN_TILE_SIZE);
    const noise = new ImageData(PAPER_GRAIN_TILE_SIZE, PAPER_GRAIN_TILE_SIZE);
    for (let at = 0; at < noise.data.length; at += 4) {
      noise.data.fill(Math.floor(random() * 255), at, at + 3);
      noise.data[at + 3] = 255;
    }
    tile.getContext("2d")?.putImageData(noise, 0, 0);
    return tile;
  }));
}

/** When grain changes: with each step of the motion, thirty times a second, or never. */
type GrainMode = "per-step" | "continuous" | "static";
export const grainModeOf = ({ grainMode }: { grainMode: string }): GrainMode =>
  grainMode === "continuous" || grainMode === "static" ? grainMode : "per-step";

const PAPER_GRAIN_FPS = 30;
/** Counts the pictures of grain that changes all the time. */
export const grainFrameAt = (time: number) => Math.floor(time * PAPER_GRAIN_FPS + 1e-6);

/** One of the tiles of grain from a share from 0 to 1. */
export const grainTileAt = (share: number) => Math.floor(share * PAPER_GRAIN_TILE_COUNT);

interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Lays one of the tiles of grain over an area, a grain as large as `scale` pixels. */
export function drawGrain(
  context: Context2D,
  tile: number,
  opacity: number,
  scale: number,
  { x, y, width, height }: Area,
): void {
  if (opacity <= 0) return;
  const all = paperGrainTiles();
  const pattern = context.createPattern(all[((tile % all.length) + all.length) % all.length], "repeat");
  if (!pattern) return;
  pattern.setTransform(new DOMMatrix().scale(scale));
  context.save();
  context.globalAlpha *= opacity;
  // Shown small, grain is as faint as in a film that is shown small.
  context.imageSmoothingQuality = "medium";
  context.fillStyle = pattern;
  context.fillRect(x, y, width, height);
  context.restore();
}

/** Colours all that an area shows. Blending does it: a filter would take forty times as long. */
export function applyPrintGrade(
  context: Context2D,
  { saturation, warmth, blackLift, whiteCeiling }: PrintLook,
  { x, y, width, height }: Area,
): void {
  const fill = (operation: GlobalCompositeOperation, red: number, green: number, blue: number) => {
    context.globalCompositeOperation = operation;
    context.fillStyle = `rgb(${red}, ${green}, ${blue})`;
    context.fillRect(x, y, width, height);
  };
  context.save();
  const { globalAlpha } = context;
  if (saturation < 1) {
    context.globalAlpha = globalAlpha * (1 - saturation);
    fill("saturation", 128, 128, 128);
    context.globalAlpha = globalAlpha;
  }
  if (warmth > 0) {
    fill("lighter", warmth, 0, 0);
    fill("difference", 0, 0, warmth);
  } else if (warmth < 0) {
    fill("difference", -warmth, 0, 0);
    fill("lighter", 0, 0, -warmth);
  }
  if (blackLift > 0) fill("lighten", blackLift, blackLift, blackLift);
  if (whiteCeiling < 255) fill("darken", whiteCeiling, whiteCeiling, whiteCeiling);
  context.restore();
}
