import type { EditorWorld } from "@engine/world/core";
import { renderFrames } from "../assistant/tools/methods/render";
import { type CheckIssue, contrastRatio, type FlatLayer, isSeenTogether, shorten, toolCall } from "./finding";
import { backdropOf, readableOn, type Sheet, type TextLayer } from "./frame-rules";

/** Whether words can be read on what is really behind them, where that is a picture, a film or a template. */

const WIDTH = 540;
/** Pixels of the picture around the letters that are looked at. */
const RING = 3;
/** So much of what is around them may be as light or dark as the letters. */
const SHARE = 0.35;
const MOST_TIMES = 4;

async function readPixels(png: string): Promise<ImageData> {
  const bytes = Uint8Array.from(atob(png), (letter) => letter.charCodeAt(0));
  const picture = await createImageBitmap(new Blob([bytes]));
  const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
  context.drawImage(picture, 0, 0);
  picture.close();
  return context.getImageData(0, 0, context.canvas.width, context.canvas.height);
}

/** The colours in a ring around the letters of a text. */
function colorsAround(
  { x, y, w, h }: FlatLayer,
  { data, width, height }: ImageData,
  scale: number,
): string[] {
  const [left, top] = [Math.floor(x * scale) - RING, Math.floor(y * scale) - RING];
  const [right, bottom] = [Math.ceil((x + w) * scale) + RING, Math.ceil((y + h) * scale) + RING];
  const colors: string[] = [];
  const add = (across: number, down: number) => {
    if (across < 0 || down < 0 || across >= width || down >= height) return;
    const at = 4 * (down * width + across);
    colors.push(
      `#${[...data.slice(at, at + 3)].map((value) => value.toString(16).padStart(2, "0")).join("")}`,
    );
  };
  for (let across = left; across <= right; across++) for (const down of [top, bottom]) add(across, down);
  for (let down = top + 1; down < bottom; down++) for (const across of [left, right]) add(across, down);
  return colors;
}

const shareBelow = (colors: readonly string[], color: string, least: number): number =>
  colors.filter((other) => contrastRatio(color, other) < least).length / Math.max(1, colors.length);

/** A picture or template under a text, which could be made darker. */
const pictureUnder = (text: FlatLayer, { layers }: Sheet): FlatLayer | undefined =>
  layers
    .slice(
      0,
      layers.findIndex(({ eid }) => eid === text.eid),
    )
    .findLast(({ node }) => (node.media || node.template) && !node.text);

function judge(text: TextLayer, sheet: Sheet, pixels: ImageData): CheckIssue[] {
  const color = text.node.text!.color!;
  const colors = colorsAround(text, pixels, pixels.width / sheet.width);
  if (shareBelow(colors, color, 2.2) <= SHARE) return [];
  const other = ["#ffffff", "#111111", ...sheet.colors].find(
    (one) => shareBelow(colors, one, 3) <= SHARE / 2,
  );
  const under = pictureUnder(text, sheet);
  const darken = under && toolCall("add_effect", { layer_id: under.eid, effect: "brightness", amount: 0.4 });
  const recolor = toolCall("update_layer", { layer_id: text.eid, color: other ?? readableOn("#222222", []) });
  return [
    {
      issue: `"${shorten(text.said, 30)}" can hardly be read on the picture behind it`,
      layer_id: text.eid,
      fix: other || !darken ? recolor : `${darken}, then ${recolor}`,
    },
  ];
}

export async function checkPictures(world: EditorWorld, sheet: Sheet): Promise<CheckIssue[]> {
  const { eid, width } = sheet;
  const { start = [], duration = [] } = world.components.Computed;
  const [from, length] = [start[eid] ?? 0, duration[eid] ?? 0];
  const unsure = sheet.texts.filter(
    (text) => text.node.text!.color && text.cover > 0.5 && backdropOf(text, sheet) === null,
  );
  /** The moments at which each of them stands still, as few as will do. */
  const times = new Map<number, TextLayer[]>();
  for (const text of unsure) {
    const known = [...times].find(([, [first]]) => first && isSeenTogether(first, text));
    const last = Math.min(text.end, from + length) - 1;
    const time = Math.round(Math.max(0, (Math.max(text.start, from) + last) / 2 - from));
    const isIn = known && known[0] + from >= text.start && known[0] + from < text.end;
    if (isIn) known[1].push(text);
    else if (times.size < MOST_TIMES) times.set(time, [text]);
  }
  if (!times.size) return [];
  const pictures = await renderFrames(world, eid, {
    frames: [...times.keys()],
    maxWidth: Math.min(WIDTH, width),
  });
  const found = pictures.map(async ({ frame, png }) => {
    const pixels = await readPixels(png);
    return (times.get(frame) ?? []).flatMap((text) => judge(text, sheet, pixels));
  });
  return (await Promise.all(found)).flat();
}
