import { runFontSize } from "@document/fonts/run-font";
import type { EditorWorld } from "@document/world/core";
import type { Box } from "@ground/basics";
import { measuredZoom, strokeWidthOf } from "@picture/paint";
import { hasTextPath } from "../layout/layout";
import type { TextLines } from "../layout/token";

/** How far letters stand out from a path that they follow: to the height of the tallest, accents included. */
const BESIDE_PATH = 1.5;

/** How far the shadows of a text and its ranges fall, in the text's units. They follow the view, not its scale. */
function shadowReach(world: EditorWorld, text: number): number {
  const { Cache, Computed, WorldTransform } = world.components;
  let reach = 0;
  for (const owner of [text, ...(Cache.textRanges[text] ?? [])]) {
    for (const shadow of Cache.shadows[owner] ?? []) {
      const offset = Math.hypot(Computed.offsetX[shadow] ?? 0, Computed.offsetY[shadow] ?? 0);
      reach = Math.max(reach, 2 * (Computed.blur[shadow] ?? 0) + offset);
    }
  }
  if (reach === 0) return 0;
  const scale = Math.hypot(WorldTransform.a[text] ?? 0, WorldTransform.b[text] ?? 0);
  return scale > 0 ? (reach * measuredZoom(world)) / scale : reach;
}

/** How far a text draws around its letters, in its own units: its line with the points at sharp corners, and its shadows. */
export const reachAroundLetters = (world: EditorWorld, text: number): number =>
  shadowReach(world, text) + (world.components.Cache.strokes[text]?.length ? strokeWidthOf(world, text) : 0);

interface Extent {
  left: number;
  right: number;
  bottom: number;
  tallest: number;
}

/** Of the words of each layout: a page has hundreds, and is asked for several times a frame. */
const extents = new WeakMap<TextLines, Extent>();

function extentOf(lines: TextLines): Extent {
  const known = extents.get(lines);
  if (known) return known;
  let left = Number.POSITIVE_INFINITY;
  let right = Number.NEGATIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  let tallest = 0;
  for (const line of lines) {
    for (const token of line) {
      left = Math.min(left, token.x);
      right = Math.max(right, token.x + token.width);
      bottom = Math.max(bottom, token.line.offsetY + token.line.height);
      tallest = Math.max(tallest, token.height);
    }
  }
  const extent = { left, right, bottom, tallest };
  extents.set(lines, extent);
  return extent;
}

/** The area that a text may ink, with its shadows, strokes and list markers, also where it follows a path. */
export function textInkBox(world: EditorWorld, text: number, lines: TextLines): Box {
  const { Computed } = world.components;
  const { left, right, bottom, tallest } = extentOf(lines);
  const around = shadowReach(world, text) + strokeWidthOf(world, text);
  if (hasTextPath(world, text)) {
    const room = around + BESIDE_PATH * (tallest || runFontSize(world, text, []));
    const [width, height] = [Computed.width[text] ?? 0, Computed.height[text] ?? 0];
    return { x: -room, y: -room, width: width + 2 * room, height: height + 2 * room };
  }
  const top = lines[0]?.[0]?.line.offsetY ?? 0;
  const room = around + tallest;
  // Markers stand in front of the line.
  const front = Math.min(left, 0) - room - 2 * tallest;
  return { x: front, y: top - room, width: right + room - front, height: bottom + room - (top - room) };
}
