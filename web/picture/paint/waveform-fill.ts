/*
 * Paints an audio or video asset as a rounded card with a row of loudness bars, clipped to the
 * layer's outline. The peaks come through the `waveforms` slot; without them nothing is drawn, not
 * even the card.
 */
import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";
import type { Outline } from "./outline";
import type { DrawContext } from "./style";

const CARD_COLOR = "#005627";
const CARD_RADIUS = 12;
const BAR_COLOR = "#27A369";
const BAR_RADIUS = 3;
const BAR_WIDTH = 6;
const BAR_STEP = 12;
const MARGIN = 12;
const LOWEST_BAR = 4;

type WaveformPeaks = (assetId: string) => ArrayLike<number> | null;
/** For whoever keeps the loudness of audio files: bytes over the length of the file. */
export const waveforms = createSlots<{ peaksOf: WaveformPeaks }>("waveforms", { peaksOf: () => null });

export function drawWaveformFill(
  world: EditorWorld,
  ctx: DrawContext,
  fill: number,
  outline: Outline,
  width: number,
  height: number,
): void {
  const asset = world.assets.get(world.components.AssetId[fill]);
  if (asset?.type !== "AUDIO" && asset?.type !== "VIDEO") return;
  const peaks = waveforms.peaksOf(asset.id);
  if (!peaks?.length) return;
  ctx.save();
  // The clip lasts until `restore`, so both stay paired.
  ctx.clip(outline.path, outline.rule);
  ctx.fillStyle = CARD_COLOR;
  ctx.beginPath();
  ctx.roundRect(0, 0, width, height, CARD_RADIUS);
  ctx.fill();
  const usable = width - 2 * MARGIN;
  const tallest = height - 2 * MARGIN;
  const bars = Math.floor(usable / BAR_STEP);
  if (bars > 0 && tallest > 0) {
    // Shares the leftover equally: at a width of 200, 14 bars run from 19 to 181.
    const first = MARGIN + (usable - BAR_STEP * bars + (BAR_STEP - BAR_WIDTH)) / 2;
    ctx.fillStyle = BAR_COLOR;
    ctx.beginPath();
    for (let bar = 0; bar < bars; bar++) {
      // Each bar samples one byte; `bar / bars` stays below 1, so the index stays inside.
      const peak = peaks[Math.floor((bar / bars) * peaks.length)];
      // A silent stretch still shows a bar 4 high.
      const tall = Math.max((peak / 255) * tallest, LOWEST_BAR);
      ctx.roundRect(first + BAR_STEP * bar, (height - tall) / 2, BAR_WIDTH, tall, BAR_RADIUS);
    }
    ctx.fill();
  }
  ctx.restore();
}
