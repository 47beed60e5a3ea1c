import { firstLetters } from "@engine/basics";
import { textLinesOf } from "@engine/text";
import type { EditorWorld } from "@engine/world/core";
import { multiplyAffine } from "@engine/world/geometry";
import { renderFrames } from "../assistant/tools/methods/render";
import { type CheckIssue, contrastRatio, type FlatLayer, isSeenTogether, toolCall } from "./finding";
import { backdropOf, type Sheet, type TextLayer } from "./frame-rules";
import { boxThrough, restingMatrix } from "./rest";

/** Whether words can be read on what is really behind them, where that is a picture, a film or a template. */

const WIDTH = 540;
/** A word can't be read where so much of what is behind it is as light or dark as its letters. */
const SHARE = 0.25;
const UNREADABLE = 2.5;
const MOST_TIMES = 4;

async function readPixels(png: string): Promise<ImageData> {
  const bytes = Uint8Array.from(atob(png), (letter) => letter.charCodeAt(0));
  const picture = await createImageBitmap(new Blob([bytes]));
  const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
  context.drawImage(picture, 0, 0);
  picture.close();
  return context.getImageData(0, 0, context.canvas.width, context.canvas.height);
}

/** The colours behind each word of a text, in a picture without the text. */
function colorsBehind(
  world: EditorWorld,
  { eid, outer }: FlatLayer,
  pixels: ImageData,
  scale: number,
): string[][] {
  const { data, width, height } = pixels;
  const matrix = multiplyAffine(outer, restingMatrix(world, eid));
  const words = (textLinesOf(world, eid) ?? []).flat().filter(({ chars }) => chars.trim());
  return words.map(({ left, top, right, bottom }) => {
    const box = boxThrough(matrix, { x: left, y: top, w: right - left, h: bottom - top });
    const [from, to] = [
      Math.max(0, Math.floor(box.x * scale)),
      Math.min(width, Math.ceil((box.x + box.w) * scale)),
    ];
    const colors: string[] = [];
    for (
      let y = Math.max(0, Math.floor(box.y * scale));
      y < Math.min(height, (box.y + box.h) * scale);
      y += 2
    )
      for (let x = from; x < to; x += 2) {
        const at = 4 * (y * width + x);
        const hex = [...data.slice(at, at + 3)].map((value) => value.toString(16).padStart(2, "0"));
        colors.push(`#${hex.join("")}`);
      }
    return colors;
  });
}

/** How much is as light or dark as a colour behind the word that can be read worst. */
const worstShare = (words: readonly string[][], color: string, least: number): number =>
  Math.max(
    0,
    ...words.map(
      (colors) =>
        colors.filter((other) => contrastRatio(color, other) < least).length / Math.max(1, colors.length),
    ),
  );

/** A picture or template under a text, which could be made darker. */
const pictureUnder = (text: FlatLayer, { layers }: Sheet): FlatLayer | undefined =>
  layers
    .slice(
      0,
      layers.findIndex(({ eid }) => eid === text.eid),
    )
    .findLast(({ node }) => (node.media || node.template) && !node.text);

function judge(world: EditorWorld, text: TextLayer, sheet: Sheet, pixels: ImageData): CheckIssue[] {
  const color = text.node.text!.color!;
  const words = colorsBehind(world, text, pixels, pixels.width / sheet.width);
  if (worstShare(words, color, UNREADABLE) <= SHARE) return [];
  const other = [...sheet.colors, "#ffffff", "#111111"].find((one) => worstShare(words, one, 3) <= SHARE / 2);
  const under = pictureUnder(text, sheet);
  const darken = under && toolCall("add_effect", { layer_id: under.eid, effect: "brightness", amount: 0.35 });
  const recolor = toolCall("update_layer", { layer_id: text.eid, color: other ?? "#ffffff" });
  return [
    {
      issue: `"${firstLetters(text.said, 30)}" can hardly be read on the picture behind it`,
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
    omit: new Set(sheet.texts.map((text) => text.eid)),
  });
  const found = pictures.map(async ({ frame, png }) => {
    const pixels = await readPixels(png);
    return (times.get(frame) ?? []).flatMap((text) => judge(world, text, sheet, pixels));
  });
  return (await Promise.all(found)).flat();
}
