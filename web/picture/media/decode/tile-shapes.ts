import { hasGraphicsCard } from "@ground/page";
import type { TileShape } from "./draw-turned";

const SMALLEST_BUDGET = 14_400;

/** Tells how a film's frames become small pictures: upright, and not much larger than they are shown. */
export class TileShapes {
  /** Degrees, clockwise, by which the frames of a video filmed upright are turned. */
  rotation: TileShape["rotation"] = 0;
  mirrored = false;
  displayHintPixels = 0;
  effectivePixels: number | null = null;

  constructor(private readonly mostPixels: number) {}

  /** The area at which the frames are about to be shown. */
  hintDisplayPixels(pixels: number): void {
    this.displayHintPixels = Math.max(this.displayHintPixels, pixels);
  }

  /** The area of a picture as far as it is known. */
  get pixels(): number {
    return this.effectivePixels ?? this.mostPixels;
  }

  tilePixelBudget(): number {
    const hint = this.displayHintPixels;
    this.displayHintPixels = 0;
    if (hint === 0) return this.pixels;
    let budget = SMALLEST_BUDGET;
    while (budget < hint * 1.33 && budget < this.mostPixels) budget *= 2;
    this.effectivePixels = Math.min(budget, this.mostPixels);
    return this.effectivePixels;
  }

  shapeFor(frameWidth: number, frameHeight: number): TileShape {
    const { rotation, mirrored } = this;
    const times = (pixels: number) => Math.max(1, Math.sqrt((frameWidth * frameHeight) / pixels));
    const fitting = times(this.tilePixelBudget());
    // Whole factors are quick to make where no graphics card helps.
    const factor = Math.max(Math.round(fitting), Math.ceil(times(this.mostPixels) - 0.01));
    const scale = 1 / (hasGraphicsCard() ? fitting : factor);
    const [width, height] = rotation % 180 === 0 ? [frameWidth, frameHeight] : [frameHeight, frameWidth];
    return {
      width: Math.max(1, Math.floor(width * scale)),
      height: Math.max(1, Math.floor(height * scale)),
      rotation,
      mirrored,
    };
  }
}
