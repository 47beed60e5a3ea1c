import { clamp } from "@engine/basics";
import type { RecordingEdit } from "@templates/families/recording/edit";

/** A frame is never shown without its hidden areas. */
export class RedactionError extends Error {
  override name = "RedactionError";
  constructor() {
    super(
      "The hidden areas could not be applied, so nothing was rendered. Close some tabs or windows and try again.",
    );
  }
}

type Canvas = OffscreenCanvas;

function contextOf(canvas: Canvas): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext("2d");
  if (!context) throw new RedactionError();
  return context;
}

/** Draws frames with the areas hidden that are not to be seen at their time. */
export function createRedactor({ redactions }: Pick<RecordingEdit, "redactions">) {
  let whole: Canvas | null = null;
  let cells: Canvas | null = null;
  return {
    /** The frame itself where nothing is hidden. */
    apply(frame: Canvas, width: number, height: number, sourceMs: number): Canvas {
      const active = redactions.filter(({ startMs, endMs }) => startMs <= sourceMs && sourceMs <= endMs);
      if (!active.length) return frame;
      whole ??= new OffscreenCanvas(width, height);
      const context = contextOf(whole);
      context.drawImage(frame, 0, 0, width, height);
      for (const { rect, mode, strength } of active) {
        const [x, y, across, down] = [
          rect.x * width,
          rect.y * height,
          rect.width * width,
          rect.height * height,
        ];
        if (across < 1 || down < 1) continue;
        const side = Math.min(across, down);
        const amount = clamp(strength, 0, 1);
        context.save();
        context.beginPath();
        context.rect(x, y, across, down);
        context.clip();
        if (mode === "blur") {
          context.filter = `blur(${Math.max(6, Math.round(side * (0.18 + 0.32 * amount)))}px)`;
          context.drawImage(frame, 0, 0, width, height);
        } else {
          const cell = Math.max(6, Math.round(side * (0.12 + 0.25 * amount)));
          const columns = Math.max(1, Math.round(across / cell));
          const rows = Math.max(1, Math.round(down / cell));
          cells ??= new OffscreenCanvas(1, 1);
          Object.assign(cells, { width: columns, height: rows });
          const small = contextOf(cells);
          small.imageSmoothingQuality = "high";
          small.drawImage(whole, x, y, across, down, 0, 0, columns, rows);
          context.imageSmoothingEnabled = false;
          context.drawImage(cells, x, y, across, down);
        }
        context.restore();
      }
      return whole;
    },
  };
}
