import { type Call, isSeenTogether, move, moveCall, type Step, updateCall } from "./finding";
import type { Box } from "./rest";
import type { Sheet, TextLayer } from "./sheet";

/** Where else a text could stand, and how it gets there. */

export interface Place {
  x: number;
  y: number;
}

const MOST_PLACES = 6;

const gapOf = (text: TextLayer, other: TextLayer): number =>
  Math.round(Math.max(12, 0.25 * Math.max(text.size, other.size)));

/** How far one text stands above or below another; less than nothing where they are side by side. */
const distanceOf = (a: Box, b: Box): number => Math.max(b.y - a.y - a.h, a.y - b.y - b.h);

const middleOf = ({ y, h }: Box): number => y + h / 2;

/** Places inside the margins in which a text touches no other, the nearest first. */
function freePlaces(text: TextLayer, sheet: Sheet): Place[] {
  const { width, height, margin, texts, layers } = sheet;
  const { w, h } = text;
  if (w > width - 2 * margin || h > height - 2 * margin) return [];
  const others = texts.filter((other) => other.eid !== text.eid && isSeenTogether(other, text));
  const panels = layers.filter(
    (layer) =>
      !layer.node.text && layer.cover > 0.3 && layer.w * layer.h < 0.9 * width * height && layer.h > h,
  );
  const inside = ({ x, y }: Place): Place => ({
    x: Math.min(Math.max(x, margin), width - margin - w),
    y: Math.min(Math.max(y, margin), height - margin - h),
  });
  const columns = [text.x, ...others.map((other) => other.x)];
  const rows = [
    text.y,
    ...others.flatMap((other) => [other.y - h - gapOf(text, other), other.y + other.h + gapOf(text, other)]),
    ...panels.flatMap((panel) => [panel.y - h - margin, panel.y + margin, panel.y + panel.h + margin]),
  ];
  const isFree = (place: Place) =>
    others.every((other) => {
      // Lines that are set tightly may stay so.
      const now = distanceOf(text, other);
      const gap = (now >= 0 ? Math.min(now, gapOf(text, other)) : gapOf(text, other)) - 1;
      const isApart = place.x + w <= other.x || other.x + other.w <= place.x;
      return isApart || distanceOf({ ...place, w, h }, other) >= gap;
    });
  /** Lines that change places read wrong: that counts as a long way. */
  const way = ({ x, y }: Place) => {
    const passed = others.filter(
      (other) => middleOf(other) < middleOf(text) !== middleOf(other) < y + h / 2,
    ).length;
    return Math.abs(x - text.x) + Math.abs(y - text.y) + 0.15 * height * passed;
  };
  const places = columns.flatMap((x) => rows.map((y) => inside({ x, y }))).filter(isFree);
  return places
    .sort((a, b) => way(a) - way(b))
    .filter(({ x, y }, at, all) => at === all.findIndex((one) => one.x === x && one.y === y));
}

/** Brings the letters of a text to a place in the frame, however large they are by then. */
export const goTo =
  (eid: number, { x, y }: Place): Step =>
  ({ texts }) => {
    const text = texts.find((one) => one.eid === eid);
    return text ? moveCall(text, x - text.x, y - text.y) : null;
  };

/** The nearest free place, as large as it is by then. */
export const goToFreePlace =
  (eid: number): Step =>
  (now) => {
    const text = now.texts.find((one) => one.eid === eid);
    const [place] = text ? freePlaces(text, now) : [];
    if (!text || !place) throw new Error("There is no room for it");
    return moveCall(text, place.x - text.x, place.y - text.y);
  };

const SMALLER = [0.85, 0.7, 0.55, 0.4];

const sizeCall = ({ eid, node }: TextLayer, share: number): Call =>
  updateCall(eid, { font_size: Math.floor(node.text!.size * share) });

/** Ways to move a text to where it has room; it may need more than that. */
export const moveAway = (
  text: TextLayer,
  sheet: Sheet,
  isGood: (place: Place) => boolean = () => true,
): Step[][] =>
  freePlaces(text, sheet)
    .filter((place) => Math.abs(place.x - text.x) + Math.abs(place.y - text.y) > 1 && isGood(place))
    .slice(0, MOST_PLACES)
    .map((place) => [goTo(text.eid, place)]);

/** Ways to give a text room: moved, else smaller, else in several lines. */
export function makeRoom(text: TextLayer, sheet: Sheet): Step[][] {
  const { eid } = text;
  const free = goToFreePlace(eid);
  const moved = moveAway(text, sheet);
  const room = { w: sheet.width - 2 * sheet.margin, h: sheet.height - 2 * sheet.margin };
  const fitting = Math.min(1, (0.97 * room.w) / text.w, (0.97 * room.h) / text.h);
  const sizes = [...(fitting < 1 ? [fitting] : []), ...SMALLER.filter((share) => share < fitting - 0.05)];
  const smaller = sizes
    .filter((share) => text.size * share >= sheet.smallest)
    .map((share) => [sizeCall(text, share), free]);
  // A line that is a little too long begins where it did, as others may.
  const fromItsEdge = (sheet.width - sheet.margin - text.x) / text.w;
  const isLittle = text.x >= sheet.margin && fromItsEdge < 1 && fromItsEdge > 0.85;
  const shorter =
    isLittle && text.size * fromItsEdge >= sheet.smallest ? [[sizeCall(text, fromItsEdge)]] : [];
  const wide = Math.floor(room.w / text.scale);
  const lines: Step[] = [
    updateCall(eid, { width: wide }),
    ["style_text", { layer_ids: [eid], grow: "auto-height" }],
  ];
  const isLong = text.said.trim().includes(" ") && text.w > 0.6 * room.w;
  const wrapped = isLong
    ? [[...lines, free], ...SMALLER.map((share) => [sizeCall(text, share), ...lines, free])]
    : [];
  // Words that would become small are better set in lines.
  return fitting < 0.6 ? [...wrapped, ...moved, ...smaller] : [...shorter, ...moved, ...smaller, ...wrapped];
}

/** Two lines that lie on each other, and those that go on below them: all but the first move down together. */
export function moveApart(one: TextLayer, other: TextLayer, { texts, height, margin }: Sheet): Step[] {
  const [upper, lower] = middleOf(one) <= middleOf(other) ? [one, other] : [other, one];
  const lines = [upper, lower];
  const below = texts
    .filter((text) => text.y > lower.y && isSeenTogether(text, lower))
    .sort((a, b) => a.y - b.y);
  for (const text of below) {
    const last = lines.at(-1)!;
    if (text.y < last.y + last.h + last.size) lines.push(text);
  }
  let bottom = upper.y + upper.h;
  const moves = lines.slice(1).flatMap((text, at) => {
    const before = lines[at]!;
    const y = bottom + Math.max(gapOf(before, text), text.y - before.y - before.h);
    bottom = y + text.h;
    return move(text, 0, y - text.y);
  });
  return bottom <= height - margin ? moves : [];
}

/** Ways to bring a text inside the mask or box that cuts it. */
export function fitInto(text: TextLayer): Step[][] {
  const { eid, window, w, h, size } = text;
  if (!window) return [];
  const inside =
    (room: number): Step =>
    ({ texts }) => {
      const now = texts.find((one) => one.eid === eid);
      if (!now) return null;
      const by = (at: number, length: number, from: number, side: number) =>
        length > side - 2 * room
          ? from + (side - length) / 2 - at
          : Math.min(Math.max(at, from + room), from + side - room - length) - at;
      return moveCall(now, by(now.x, now.w, window.x, window.w), by(now.y, now.h, window.y, window.h));
    };
  const fitting = Math.min(1, (0.9 * window.w) / w, (0.9 * window.h) / h);
  return [fitting, ...SMALLER.filter((share) => share < fitting)].flatMap((share) => {
    const smaller = share < 1 ? [sizeCall(text, share)] : [];
    return [size, 0.5 * size].map((room) => [...smaller, inside(room * share)]);
  });
}
