import { clamp } from "@ground/basics";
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

interface Area {
  x: number;
  y: number;
  across: number;
  down: number;
}

/** All pixels that the area touches. */
function pixelsOf(rect: RecordingEdit["redactions"][number]["rect"], width: number, height: number): Area {
  const [x, y] = [Math.floor(clamp(rect.x, 0, 1) * width), Math.floor(clamp(rect.y, 0, 1) * height)];
  const right = Math.ceil(clamp(rect.x + rect.width, 0, 1) * width);
  const bottom = Math.ceil(clamp(rect.y + rect.height, 0, 1) * height);
  return { x, y, across: right - x, down: bottom - y };
}

function contextOf(canvas: Canvas): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext("2d");
  if (!context) throw new RedactionError();
  return context;
}

/** What surrounds a pixel up to here counts for its blurred colour. */
const BLUR_REACH = 3;

/** Draws frames with the areas hidden that are not to be seen at their time. */
export function createRedactor({ redactions }: Pick<RecordingEdit, "redactions">) {
  let whole: Canvas | null = null;
  const scratch = new OffscreenCanvas(1, 1);

  /** An opaque picture of the area in which nothing can be read, blurred over `radius` pixels. */
  function blur(frame: Canvas, { x, y, across, down }: Area, radius: number) {
    const margin = BLUR_REACH * radius;
    Object.assign(scratch, { width: across + 2 * margin, height: down + 2 * margin });
    const context = contextOf(scratch);
    context.filter = `blur(${radius}px)`;
    context.drawImage(frame, margin - x, margin - y);
    context.filter = "none";
    // Towards the frame's own edges it fades out, which would let the letters beneath shine through: drawn over itself
    // it becomes opaque.
    for (let i = 0; i < 6; i++) context.drawImage(scratch, 0, 0);
    return { x: margin, y: margin, across, down };
  }
  function reduce(frame: Canvas, { x, y, across, down }: Area, cell: number) {
    const size = {
      across: Math.max(1, Math.round(across / cell)),
      down: Math.max(1, Math.round(down / cell)),
    };
    Object.assign(scratch, { width: size.across, height: size.down });
    const context = contextOf(scratch);
    context.imageSmoothingQuality = "high";
    context.drawImage(frame, x, y, across, down, 0, 0, size.across, size.down);
    return { x: 0, y: 0, ...size };
  }

  return {
    /** The frame itself where nothing is hidden. */
    apply(frame: Canvas, width: number, height: number, sourceMs: number): Canvas {
      const active = redactions.filter(({ startMs, endMs }) => startMs <= sourceMs && sourceMs <= endMs);
      if (!active.length) return frame;
      whole ??= new OffscreenCanvas(width, height);
      const context = contextOf(whole);
      context.drawImage(frame, 0, 0, width, height);
      for (const { rect, mode, strength } of active) {
        const area = pixelsOf(rect, width, height);
        if (area.across < 1 || area.down < 1) continue;
        const side = Math.min(area.across, area.down);
        const amount = clamp(strength, 0, 1);
        const hidden =
          mode === "blur"
            ? blur(frame, area, Math.max(6, Math.round(side * (0.18 + 0.32 * amount))))
            : reduce(whole, area, Math.max(6, Math.round(side * (0.12 + 0.25 * amount))));
        const { x, y, across, down } = area;
        context.imageSmoothingEnabled = false;
        // Nothing of what was there may lie below.
        context.clearRect(x, y, across, down);
        context.drawImage(scratch, hidden.x, hidden.y, hidden.across, hidden.down, x, y, across, down);
      }
      return whole;
    },
  };
}
