import type { EditorWorld } from "@document/world/core";
import { isTemplateCutOut } from "@templates/programs";
import {
  contains,
  type Finding,
  type FlatLayer,
  isSeenTogether,
  labelOf,
  move,
  type Step,
  updateCall,
} from "./finding";
import { makeRoom } from "./places";
import { inSight, isCutInside, type Sheet, type TextLayer } from "./sheet";
import type { EdgeCheck, Line } from "./sight";

/** An edge that letters could stand on, with the stretch that it covers. */
interface Edge extends Line {
  layer: FlatLayer;
}

/** Nearer than this, letters and edge are one to the eye. */
const ALIGNED = 1.5;
/** Farther than this they have nothing to do with each other. */
const NEAR = 16;
const SLACK = 4;
/** What touches its neighbour is moved so far away. */
const APART = 48;
/** Distances that differ by less look the same. */
const EVEN = 3;

/** Something that is almost right, and by how much the letters would have to move or grow. */
interface Miss {
  said: string;
  across?: number;
  down?: number;
  /** By how much they would have to grow. */
  grow?: number;
  isTouch?: true;
}

/** What a side of the letters almost stands on; null where it does, and where nothing is near. */
async function missedEdge(
  side: "left" | "right" | "top" | "bottom",
  at: number,
  text: FlatLayer,
  edges: readonly Edge[],
  isSeen: (edge: Edge) => Promise<boolean>,
): Promise<Miss | null> {
  const isUpright = side === "left" || side === "right";
  const span = isUpright ? [text.y, text.y + text.h] : [text.x, text.x + text.w];
  const beside = edges
    .filter(({ from, to }) => from - SLACK < span[1]! && span[0]! < to + SLACK)
    .map((edge) => ({ edge, off: Math.abs(edge.at - at) }))
    .sort((a, b) => a.off - b.off);
  // An edge that something covers is no edge to the eye, nor is one of the colour around it.
  let nearest: (typeof beside)[number] | undefined;
  for (const one of beside) {
    const [from, to] = [Math.max(one.edge.from, span[0]! - NEAR), Math.min(one.edge.to, span[1]! + NEAR)];
    if (one.off > NEAR) break;
    if (!(await isSeen({ ...one.edge, from, to }))) continue;
    nearest = one;
    break;
  }
  if (!nearest || nearest.off <= ALIGNED) return null;
  const { edge, off } = nearest;
  if (isPadding(text, edge.layer, off)) return null;
  const by = edge.at - at;
  const [near, length] = isUpright ? [edge.layer.x, edge.layer.w] : [edge.layer.y, edge.layer.h];
  const isFacing =
    side === "left" || side === "top" ? Math.abs(edge.at - near - length) < 1 : Math.abs(edge.at - near) < 1;
  if (isFacing) {
    // What stands beside it begins there: nothing lines up, they touch.
    const away = (side === "left" || side === "top" ? 1 : -1) * APART + by;
    return {
      said: `its ${side} edge touches ${labelOf(edge.layer)}`,
      isTouch: true,
      ...(isUpright ? { grow: (text.w - Math.abs(away)) / text.w } : { down: away }),
    };
  }
  return {
    said: `${side} ink ${Math.round(off)} px off ${labelOf(edge.layer)}`,
    ...(isUpright ? { across: by } : { down: by }),
  };
}

/** Whether letters keep the same distance to another side of the box that they stand in. */
function isPadding({ x, y, w, h }: FlatLayer, box: FlatLayer, off: number): boolean {
  const gaps = [x - box.x, box.x + box.w - x - w, y - box.y, box.y + box.h - y - h];
  return gaps.every((gap) => gap > ALIGNED) && gaps.filter((gap) => Math.abs(gap - off) <= EVEN).length > 1;
}

/** A box that the letters span from one edge almost to the other. */
function shortSpan(text: FlatLayer, obstacles: readonly FlatLayer[]): Miss | null {
  for (const layer of obstacles) {
    const { x, w } = layer;
    if (w < 60 || !contains(layer, text, ALIGNED)) continue;
    const [before, after] = [text.x - x, x + w - (text.x + text.w)];
    const [least, most] = [Math.min(before, after), Math.max(before, after)];
    if (least > ALIGNED || most <= ALIGNED || most > 0.12 * w) continue;
    return {
      said: `spans ${labelOf(layer)} but stops ${Math.round(most)} px short of its ${before > after ? "left" : "right"} edge`,
      grow: w / text.w,
    };
  }
  return null;
}

function edgesOf(obstacles: readonly FlatLayer[]): { upright: Edge[]; level: Edge[] } {
  const upright = obstacles.flatMap((layer) =>
    [layer.x, layer.x + layer.w].map((at) => ({
      ...{ isUpright: true, at, from: layer.y, to: layer.y + layer.h },
      layer,
    })),
  );
  const level = obstacles.flatMap((layer) =>
    [layer.y, layer.y + layer.h].map((at) => ({
      ...{ isUpright: false, at, from: layer.x, to: layer.x + layer.w },
      layer,
    })),
  );
  return { upright, level };
}

function mendsOf(text: TextLayer, misses: readonly Miss[], sheet: Sheet): Step[][] {
  const grow = misses.find((miss) => miss.grow)?.grow;
  const by = (axis: "across" | "down") => misses.find((miss) => miss[axis] !== undefined)?.[axis] ?? 0;
  const font_size = grow && Math.round(text.node.text!.size * grow * 10) / 10;
  return [
    ...(font_size ? [[updateCall(text.eid, { font_size })]] : []),
    move(text, by("across"), by("down")),
    ...misses.flatMap(({ across = 0, down = 0 }) => [
      move(text, across, down),
      // Clearly apart is right, too.
      move(text, -Math.sign(across) * 2 * NEAR, -Math.sign(down) * 2 * NEAR),
    ]),
    ...makeRoom(text, sheet),
  ];
}

/** Letters that almost line up with what stands beside them, as far as its edge is seen. */
export async function velkInkIssues(
  world: EditorWorld,
  sheet: Sheet,
  isSeenBeside: EdgeCheck,
): Promise<Finding[]> {
  const { layers, texts, width, height } = sheet;
  // The edges of what is see-through are seen by nobody, unless it is a device that fills its box.
  const beside = layers
    .filter(({ eid, node, cover }) => !node.text && (cover > 0 || isTemplateCutOut(world, eid)))
    .map((layer) => ({ ...layer, ...inSight(layer) }))
    .filter(({ w, h }) => w > 0 && h > 0 && !(w >= width - 1 && h >= height - 1));
  const findings: Finding[] = [];
  for (const text of texts) {
    if (text.isMoving || isCutInside(text)) continue;
    const obstacles = beside.filter((layer) => isSeenTogether(layer, text) && !layer.isMoving);
    const { upright, level } = edgesOf(obstacles);
    const isSeen = async (edge: Edge) => isTemplateCutOut(world, edge.layer.eid) || isSeenBeside(text, edge);
    const misses = [
      await missedEdge("left", text.x, text, upright, isSeen),
      await missedEdge("right", text.x + text.w, text, upright, isSeen),
      await missedEdge("top", text.y, text, level, isSeen),
      await missedEdge("bottom", text.y + text.h, text, level, isSeen),
      shortSpan(text, obstacles),
    ].filter((one) => one !== null);
    // Nothing else can be right before there is room.
    const touch = misses.find(({ isTouch }) => isTouch);
    const told = touch ? [touch] : misses;
    if (!told.length) continue;
    const said = told.map((miss) => miss.said).join(", ");
    findings.push({
      key: `ink ${text.eid}`,
      issue: `${labelOf(text)}: ${said}${touch ? "" : " — it almost lines up but doesn't"}`,
      layer_id: text.eid,
      mends: mendsOf(text, told, sheet),
      advice: touch ? "give it room" : "align the letters themselves, or move it clearly away",
    });
  }
  return findings;
}
