/*
 * Draws labelled pictures into a grid on one canvas and returns it as content for a tool's answer.
 * The pictures are loaded side by side but painted in the order given, so each label stays with
 * its own cell. One that can't be loaded leaves a labelled empty cell, and only when all fail is
 * there no sheet.
 */
import { pictureContent } from "../protocol/picture";
import type { ToolContent } from "../protocol/tool";

const CELL = 240;
/**
 * 8 pixels less than a cell, which leaves at least 4 free on each side.
 */
const PICTURE = 232;

async function loadThumb(address: string): Promise<ImageBitmap | null> {
  try {
    const answer = await fetch(address);
    return answer.ok ? await createImageBitmap(await answer.blob()) : null;
  } catch {
    return null;
  }
}

interface Labelled {
  address: string;
  label: string;
}

/** Small pictures with their labels on one sheet, or null when none can be had. */
export async function contactSheet(pictures: readonly Labelled[], most: number): Promise<ToolContent | null> {
  if (!pictures.length) return null;
  // `most` limits the columns and not the pictures: 10 pictures with a `most` of 4 make 3 rows,
  // 960 by 720 pixels.
  const columns = Math.min(most, pictures.length);
  const canvas = new OffscreenCanvas(columns * CELL, Math.ceil(pictures.length / columns) * CELL);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#1a1a1a";
  context.fillRect(0, 0, canvas.width, canvas.height);
  const thumbs = await Promise.all(pictures.map(({ address }) => loadThumb(address)));
  for (const [at, thumb] of thumbs.entries()) {
    const [left, top] = [(at % columns) * CELL, Math.floor(at / columns) * CELL];
    if (thumb) {
      // The smaller ratio keeps the whole picture in view: 464 by 232 is scaled by 0.5 to 232 by
      // 116 and centered.
      const scale = Math.min(PICTURE / thumb.width, PICTURE / thumb.height);
      const [width, height] = [thumb.width * scale, thumb.height * scale];
      context.drawImage(thumb, left + (CELL - width) / 2, top + (CELL - height) / 2, width, height);
      thumb.close();
    }
    const { label } = pictures[at]!;
    context.font = "600 15px system-ui";
    context.fillStyle = "rgb(0 0 0 / 75%)";
    context.fillRect(left + 4, top + 4, Math.max(28, context.measureText(label).width + 12), 22);
    context.fillStyle = "white";
    context.fillText(label, left + 10, top + 20);
  }
  if (!thumbs.some(Boolean)) return null;
  return pictureContent(canvas, 0.8);
}
