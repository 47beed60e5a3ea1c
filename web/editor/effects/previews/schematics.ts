import {
  type EffectDefinition,
  type EffectParams,
  listRepeatTiles,
  previewPathVisualizer,
} from "@picture/effects";
import { drawCardsInPerspective, drawTurnedCard } from "./cards";

/** Draws what an effect does where no picture of the layer could show it, in units of the page. */
type Schematic = (
  ctx: CanvasRenderingContext2D,
  params: EffectParams,
  width: number,
  height: number,
  seconds: number,
) => void;

export function schematicOf(definition: EffectDefinition): Schematic | null {
  const { overlay, perspective3d, repeat, transform3d } = definition;
  if (overlay) return previewPathVisualizer;
  if (transform3d) return drawTurnedCard;
  if (perspective3d) return drawCardsInPerspective;
  return repeat ? drawRepeat : null;
}

const CYCLE_SECONDS = 1.6;
/** The share of a cycle in which everything moves by a step. */
const MOVING = 0.6;

/** Bars that repeat as the layer would, moving on by one step over and over. */
const drawRepeat: Schematic = (ctx, params, width, height, seconds) => {
  const w = Math.min(width * 0.42, height * 0.9);
  const h = height * 0.2;
  const [left, top] = [(width - w) / 2, (height - h) / 2];
  const gap = Math.max(2, h * 0.25);
  const share = (seconds % CYCLE_SECONDS) / CYCLE_SECONDS;
  const moved = share < MOVING ? 0.5 - 0.5 * Math.cos((Math.PI * share) / MOVING) : 1;
  const isAcross = params.direction === "Across";
  const tiles = listRepeatTiles(
    { ...params, stepX: 0, stepY: 0, gapX: gap, gapY: gap },
    { x0: left, y0: top, x1: left + w, y1: top + h },
    { x0: 0, y0: 0, x1: width, y1: height },
  );
  ctx.save();
  ctx.beginPath();
  ctx.rect(0, 0, width, height);
  ctx.clip();
  ctx.lineCap = "round";
  ctx.lineWidth = Math.max(1.5, h * 0.45);
  for (const { dx, dy, i, j } of tiles) {
    const x = left + dx - (isAcross ? moved * (w + gap) : 0);
    const y = top + dy + h / 2 - (isAcross ? 0 : moved * (h + gap));
    ctx.strokeStyle = `rgba(140, 140, 140, ${i === 0 && j === 0 ? 0.95 : 0.45})`;
    ctx.beginPath();
    ctx.moveTo(x + h * 0.3, y);
    ctx.lineTo(x + w - h * 0.3, y);
    ctx.stroke();
  }
  ctx.restore();
};
