/*
 * Looks for layers that the frame's edges cut, lose or leave a strip beside, and for a frame with
 * nothing in it, and gives findings steps that could mend them. Distances come from gapsOf in the
 * order of SIDES, so an index below 2 stands for left or right, and one from 2 on for top or
 * bottom. Strip findings also carry the line where the layer ends, by which keepSeen sifts them;
 * the others are returned directly.
 */
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import {
  contains,
  type Finding,
  type FlatLayer,
  isSeenTogether,
  labelOf,
  moveCall,
  type Step,
  updateCall,
} from "./finding";
import { isCutInside, isOutside, type Sheet } from "./sheet";
import { type EdgeCheck, type EdgeFinding, keepSeen, type Line } from "./sight";

/** What the edges of a frame cut off or leave free. */

const SIDES = ["left", "right", "top", "bottom"] as const;

/** How much a layer leaves free at each edge; less than nothing where it goes beyond. */
export const gapsOf = (
  { x, y, w, h }: FlatLayer,
  { width, height }: Sheet,
): [number, number, number, number] => [x, width - x - w, y, height - y - h];

const isShown = ({ node, cover }: FlatLayer): boolean => !node.text && (cover > 0.5 || !!node.template);
const isGrowing = ({ node }: FlatLayer): boolean =>
  Array.isArray(node.tracks) && node.tracks.some((track) => track.startsWith("scale"));

/** Ways to bring a piece inside the frame: moved, made smaller, or over all of the frame. */
function bringInside(layer: FlatLayer, sheet: Sheet): Step[][] {
  const { width, height, margin } = sheet;
  const { eid, node, scale } = layer;
  const [w, h] = [node.width ?? 1, node.height ?? 1];
  // This step looks the layer up again in the sheet it is given, because a resize before it
  // changes the box that the move is measured from.
  const inside =
    (room: number): Step =>
    ({ layers }) => {
      const now = layers.find((one) => one.eid === eid);
      if (!now) return null;
      // A piece too long for the room is centred, any other is clamped: at -50, 300 long, with
      // side 1080 and room 40, it moves by 90.
      const by = (at: number, length: number, side: number) =>
        length > side - 2 * room
          ? (side - length) / 2 - at
          : Math.min(Math.max(at, room), side - room - length) - at;
      return moveCall(now, by(now.x, now.w, width), by(now.y, now.h, height));
    };
  // The ratio is taken from the box in the frame but applied to the layer's own size, so it holds
  // at any scale. It never exceeds 1: a piece that fits is not enlarged.
  const share = Math.min(1, (width - 2 * margin) / layer.w, (height - 2 * margin) / layer.h);
  const smaller = updateCall(eid, { width: Math.floor(w * share), height: Math.floor(h * share) });
  // The larger ratio covers both sides of the frame; rounding up keeps a fraction of a pixel from
  // staying free.
  const filling = Math.max(width / layer.w, height / layer.h);
  const larger = updateCall(eid, { width: Math.ceil(w * filling), height: Math.ceil(h * filling) });
  // A tilted layer's box differs from its scaled width, and filling the frame by that box could
  // leave corners bare.
  const isUpright = Math.abs(layer.w - w * scale) < 1;
  return [
    ...(share === 1 ? [[inside(margin)], [inside(0)]] : []),
    ...(share < 1 ? [[smaller, inside(margin)]] : []),
    ...(isUpright && filling < 1.6 ? [[larger, inside(0)]] : []),
    [
      updateCall(eid, { width: Math.floor(w * share * 0.8), height: Math.floor(h * share * 0.8) }),
      inside(margin),
    ],
  ];
}

/**
 * Pictures that one edge cuts by a part, and those that lie beyond all edges. What goes from one edge to the other, around
 * a corner or beyond by half is cut on purpose.
 */
function checkCut(sheet: Sheet): Finding[] {
  return sheet.layers.flatMap((layer) => {
    const isPiece = layer.node.media || layer.node.template;
    const isLost = isOutside(layer);
    if (!isPiece || !isShown(layer) || layer.isMoving || isGrowing(layer)) return [];
    if (isCutInside(layer) && !isLost) return [];
    const gaps = gapsOf(layer, sheet);
    const tell = (issue: string): Finding[] => [
      { key: `cut ${layer.eid}`, issue, layer_id: layer.eid, mends: bringInside(layer, sheet) },
    ];
    // A gap of minus the whole length means nothing is left inside: 300 wide at x = -299 counts,
    // with one pixel of tolerance.
    const isAway = gaps.some((gap, at) => -gap >= (at < 2 ? layer.w : layer.h) - 1);
    if (isAway || isLost) return tell(`${labelOf(layer)} lies outside the frame, where nobody sees it`);
    const cut = SIDES.filter((_side, at) => gaps[at]! < -2);
    const [side] = cut;
    if (cut.length !== 1 || !side) return [];
    const at = SIDES.indexOf(side);
    const isAcross = at < 2;
    const beyond = -gaps[at]!;
    // These are the gaps along the cut edge. A layer 400 wide at x = -100 is told; at x = -250
    // more than half is beyond, so it is not.
    const [free, other] = isAcross ? [gaps[2], gaps[3]] : [gaps[0], gaps[1]];
    // A picture that fills the frame from side to side is a ground.
    if (free <= 2 || other <= 2 || beyond > 0.5 * (isAcross ? layer.w : layer.h)) return [];
    return tell(`${labelOf(layer)} is cut off by the ${side} edge (${Math.round(beyond)} px of it)`);
  });
}

/** A picture or panel that was meant to fill the frame and leaves a strip of it. */
function checkStrip(sheet: Sheet): EdgeFinding[] {
  const { layers, width, height } = sheet;
  return layers.flatMap((layer) => {
    // The mend sets x and y to 0 and the frame's size, which suits layers placed directly in the
    // frame.
    if (!isShown(layer) || layer.isMoving || isGrowing(layer) || layer.path.length > 1) return [];
    const gaps = gapsOf(layer, sheet);
    const widest = Math.max(...gaps);
    const at = gaps.indexOf(widest);
    const share = widest / (at < 2 ? width : height);
    // `at ^ 1` is the opposite side (0 and 1, 2 and 3). In a frame 1080 wide, full height and 1060
    // wide from x = 0 gives gaps 0, 20, 0, 0: a strip of 20 at the right.
    const isFlush = gaps.filter((gap) => gap <= 1).length >= 2 && gaps[at ^ 1]! <= 1;
    if (!isFlush || widest < 1.5 || share > 0.15) return [];
    const strip = {
      x: at === 1 ? width - widest : 0,
      y: at === 3 ? height - widest : 0,
      w: at < 2 ? widest : width,
      h: at < 2 ? height : widest,
    };
    // Another layer that spans the whole strip at the same time, give or take 2 px, accounts for
    // it.
    const isUsed = layers.some(
      (other) => other !== layer && isSeenTogether(other, layer) && contains(strip, other, 2),
    );
    const line: Line = {
      isUpright: at < 2,
      at: [widest, width - widest, widest, height - widest][at]!,
      from: 0,
      to: at < 2 ? height : width,
    };
    if (isUsed) return [];
    const size = { x: 0, y: 0, width, height };
    return [
      {
        finding: {
          key: `strip ${layer.eid}`,
          issue: `${labelOf(layer)} leaves a strip of ${Math.round(widest)} px free at the ${SIDES[at]} edge`,
          layer_id: layer.eid,
          mends: [[updateCall(layer.eid, size)]],
        },
        edge: { layer, line },
      },
    ];
  });
}

function checkEmpty(frame: TreeOutlineNode, { layers }: Sheet): Finding[] {
  // A frame that is itself a template or picture may have no layers. Otherwise the mend shows the
  // first child, and without children only the advice remains.
  if (layers.length || frame.template || frame.media) return [];
  const hidden = frame.children?.[0];
  return [
    {
      key: "empty",
      issue: "nothing can be seen in this frame",
      layer_id: frame.eid,
      mends: hidden ? [[updateCall(hidden.eid, { hidden: false, opacity: 1 })]] : [],
      advice: "add what it is for with compose_frame, or delete it",
    },
  ];
}

export const checkEdges = async (
  frame: TreeOutlineNode,
  sheet: Sheet,
  isSeen: EdgeCheck,
): Promise<Finding[]> => [
  ...checkEmpty(frame, sheet),
  ...checkCut(sheet),
  ...(await keepSeen(checkStrip(sheet), isSeen)),
];
