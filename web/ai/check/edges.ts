import type { EditorWorld } from "@engine/world/core";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import {
  type CheckIssue,
  colorDifference,
  contains,
  type FlatLayer,
  isSeenTogether,
  labelOf,
  moveCall,
  toolCall,
} from "./finding";
import type { Sheet } from "./frame-rules";
import { motionsOf } from "./rest";

/** What the edges of a frame cut off or leave free, and what its time leaves empty. */

const SIDES = ["left", "right", "top", "bottom"] as const;

/** How much a layer leaves free at each edge; less than nothing where it goes beyond. */
const gapsOf = ({ x, y, w, h }: FlatLayer, { width, height }: Sheet): [number, number, number, number] => [
  x,
  width - x - w,
  y,
  height - y - h,
];

const isShown = ({ node, cover }: FlatLayer): boolean => !node.text && (cover > 0.5 || !!node.template);
const isMoving = ({ node }: FlatLayer): boolean =>
  Array.isArray(node.tracks) && node.tracks.some((track) => /^(position|offset|scale)/.test(track));

/**
 * Pictures that one edge cuts by a part. What goes from one edge to the other, around a corner or beyond by half is cut
 * on purpose.
 */
function checkCut(sheet: Sheet): CheckIssue[] {
  return sheet.layers.flatMap((layer) => {
    const isPiece = layer.node.media || layer.node.template;
    if (!isPiece || !isShown(layer) || isMoving(layer)) return [];
    const gaps = gapsOf(layer, sheet);
    const cut = SIDES.filter((_side, at) => gaps[at]! < -2);
    const [side] = cut;
    if (cut.length !== 1 || !side) return [];
    const at = SIDES.indexOf(side);
    const isAcross = at < 2;
    const beyond = -gaps[at]!;
    const [free, other] = isAcross ? [gaps[2], gaps[3]] : [gaps[0], gaps[1]];
    // A picture that fills the frame from side to side is a ground.
    if (free <= 2 || other <= 2 || beyond > 0.5 * (isAcross ? layer.w : layer.h)) return [];
    const back = (beyond + sheet.margin) * (at % 2 ? -1 : 1);
    return [
      {
        issue: `${labelOf(layer)} is cut off by the ${side} edge (${Math.round(beyond)} px of it)`,
        layer_id: layer.eid,
        fix: moveCall(layer, isAcross ? back : 0, isAcross ? 0 : back),
      },
    ];
  });
}

/** A picture or panel that was meant to fill the frame and leaves a strip of it. */
function checkStrip(sheet: Sheet): CheckIssue[] {
  const { layers, width, height, ground } = sheet;
  return layers.flatMap((layer) => {
    if (!isShown(layer) || isMoving(layer) || layer.path.length > 1) return [];
    const gaps = gapsOf(layer, sheet);
    const widest = Math.max(...gaps);
    const at = gaps.indexOf(widest);
    const share = widest / (at < 2 ? width : height);
    const isFlush = gaps.filter((gap) => gap <= 1).length >= 2 && gaps[at ^ 1]! <= 1;
    if (!isFlush || widest < 1.5 || share > 0.15) return [];
    if (ground && layer.node.fill && colorDifference(ground, layer.node.fill) < 8) return [];
    const strip = {
      x: at === 1 ? width - widest : 0,
      y: at === 3 ? height - widest : 0,
      w: at < 2 ? widest : width,
      h: at < 2 ? height : widest,
    };
    const isUsed = layers.some(
      (other) => other !== layer && isSeenTogether(other, layer) && contains(strip, other, 2),
    );
    const isCovered = layers.some(
      (other) =>
        other !== layer && other.cover > 0.5 && isSeenTogether(other, layer) && contains(other, strip, 1),
    );
    if (isUsed || isCovered) return [];
    const size = { x: 0, y: 0, width, height };
    return [
      {
        issue: `${labelOf(layer)} leaves a strip of ${Math.round(widest)} px free at the ${SIDES[at]} edge`,
        layer_id: layer.eid,
        fix: toolCall("update_layer", { layer_id: layer.eid, ...size }),
      },
    ];
  });
}

/** Seconds without anything that nobody takes for a pause. */
const PAUSE = 1;

/** When nothing but the ground is seen, and what is never seen. */
function checkTime(world: EditorWorld, sheet: Sheet): CheckIssue[] {
  const { start: starts, end: ends, duration } = world.components.Computed;
  const [from, length] = [starts[sheet.eid] ?? 0, duration[sheet.eid] ?? 0];
  const end = from + length;
  const layers = sheet.layers.filter(
    ({ cover, node }) => cover > 0.02 || node.template || node.kind === "vector",
  );
  const issues: CheckIssue[] = layers
    .filter(({ eid, path }) => path.length === 1 && (starts[eid] ?? 0) >= end)
    .map((layer) => ({
      issue: `${labelOf(layer)} is never seen: it begins at ${starts[layer.eid]! - from}, when the frame is over`,
      layer_id: layer.eid,
      fix: toolCall("update_layer", { layer_id: layer.eid, start: 0 }),
    }));
  // A panel as large as the frame is its ground.
  const isGround = (layer: FlatLayer) =>
    !layer.node.text &&
    !layer.node.media &&
    !layer.node.template &&
    gapsOf(layer, sheet).every((gap) => gap <= 1);
  const shown = layers
    .filter((layer) => !isGround(layer) && (starts[layer.eid] ?? 0) < end)
    .sort((a, b) => (starts[a.eid] ?? 0) - (starts[b.eid] ?? 0));
  const rate = world.frameRate || 30;
  let until = from;
  for (const layer of shown) {
    const begin = starts[layer.eid] ?? 0;
    if (begin - until >= PAUSE * rate)
      issues.push({
        issue: `nothing is seen from frame ${until - from} to ${begin - from}`,
        layer_id: layer.eid,
        fix: toolCall("update_layer", { layer_id: layer.eid, start: until - from }),
      });
    until = Math.max(until, ends[layer.eid] ?? 0);
  }
  if (shown.length && end - until >= PAUSE * rate)
    issues.push({
      issue: `nothing is seen from frame ${until - from} to its end at ${length}`,
      layer_id: sheet.eid,
      fix: `${toolCall("update_layer", { layer_id: sheet.eid, duration: until - from })}, or let its layers last longer`,
    });
  return issues;
}

/** Seconds for which a shot of a film may stand still. */
const STILL = 3;

/** Shots of a film in which nothing moves for too long. */
function checkStill(world: EditorWorld, { children = [] }: TreeOutlineNode, sheet: Sheet): CheckIssue[] {
  const { start: starts, end: ends } = world.components.Computed;
  const rate = world.frameRate || 30;
  const shots = children.filter(
    ({ children: held, width = 0, height = 0 }) =>
      held?.length && width >= sheet.width - 1 && height >= sheet.height - 1,
  );
  if (shots.length < 2) return [];
  return shots.flatMap(({ eid, name, trim }) => {
    const [start, end] = [starts[eid] ?? 0, ends[eid] ?? 0];
    const layers = sheet.layers.filter(({ path }) => path[0] === eid);
    const isAlive = ({ node }: FlatLayer) =>
      node.template || (node.media && world.assets.get(node.media.id)?.type !== "IMAGE");
    if (layers.some(isAlive)) return [];
    const moves = layers.flatMap((layer) => motionsOf(world, layer.eid));
    const moments = [
      ...moves.flatMap((move) => [move.start, move.end]),
      ...layers.flatMap((layer) => [starts[layer.eid] ?? 0, ends[layer.eid] ?? 0]),
    ].filter((time) => time > start && time < end);
    const times = [start, ...moments, end].sort((one, other) => one - other);
    const stills = times.slice(1).map((time, at) => {
      const isMoving = moves.some((move) => move.start <= times[at]! && move.end >= time);
      return isMoving ? 0 : time - times[at]!;
    });
    const longest = Math.max(...stills);
    if (longest <= (STILL + 0.5) * rate) return [];
    const [from, to] = Array.isArray(trim) ? trim : [0, end - start];
    const keyframes = [
      { frame: from, value: 1 },
      { frame: to, value: 1.08 },
    ];
    return [
      {
        issue: `nothing moves in "${name}" for ${(longest / rate).toFixed(1)} s`,
        layer_id: eid,
        fix: `${toolCall("set_keyframes", { layer_id: eid, property: "scale", keyframes })}, or make the shot shorter`,
      },
    ];
  });
}

function checkEmpty(frame: TreeOutlineNode, { layers }: Sheet): CheckIssue[] {
  if (layers.length || frame.template || frame.media) return [];
  const hidden = frame.children?.[0];
  return [
    {
      issue: "nothing can be seen in this frame",
      layer_id: frame.eid,
      fix: hidden
        ? toolCall("update_layer", { layer_id: hidden.eid, hidden: false, opacity: 1 })
        : `${toolCall("delete_layer", { layer_id: frame.eid })}, or add what it is for with compose_frame`,
    },
  ];
}

export const checkEdges = (world: EditorWorld, frame: TreeOutlineNode, sheet: Sheet): CheckIssue[] => [
  ...checkEmpty(frame, sheet),
  ...checkCut(sheet),
  ...checkStrip(sheet),
  ...checkTime(world, sheet),
  ...checkStill(world, frame, sheet),
];
