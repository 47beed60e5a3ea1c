import { buildTreeOutline } from "../assistant/tools/methods/tree";
import type { BrandSummary } from "./brand";
import { velkCraftIssues } from "./craft";
import { checkEdges } from "./edges";
import type { Finding, FlatLayer } from "./finding";
import { checkFrameDesign } from "./frame-rules";
import { velkInkIssues } from "./ink";
import { checkLegible, momentsOf } from "./legible";
import { readSheet, type Sheet } from "./sheet";
import { isEdgeSeen, type Line } from "./sight";
import { checkTime } from "./time";
import type { Picture, Trial } from "./trial";

const DEPTH = 6;

export async function sheetOf({ world, frame }: Trial, brand: BrandSummary | null): Promise<Sheet | null> {
  return readSheet(world, await buildTreeOutline(world, frame, DEPTH), brand);
}

/** All that is wrong with a frame as it stands in a trial. */
export async function judgeFrame(trial: Trial, brand: BrandSummary | null): Promise<Finding[]> {
  const { world } = trial;
  const outline = await buildTreeOutline(world, trial.frame, DEPTH);
  const sheet = readSheet(world, outline, brand);
  if (!sheet) return [];
  const length = world.components.Computed.duration[sheet.eid] || 1;
  const { texts } = sheet;
  trial.sharpenFor(Math.min(...texts.map(({ size }) => size)));
  const moments = momentsOf(sheet, length);
  const all = texts.map(({ eid }) => eid);
  const grounds = new Map<number, Picture>();
  for (const moment of new Set(moments.values())) grounds.set(moment, await trial.look(moment, all));
  const isSeenBeside = (text: FlatLayer, line: Line) => {
    const ground = grounds.get([...moments].find(([{ eid }]) => eid === text.eid)?.[1] ?? -1);
    return !!ground && isEdgeSeen(ground, line);
  };
  // A layer without texts is looked at in the middle of its time.
  const own = new Map<number, Picture>();
  for (const layer of sheet.layers) {
    if (layer.node.text || layer.path.length > 1 || layer.start >= length) continue;
    const [from, to] = [Math.max(0, layer.start), Math.min(length, layer.end)];
    const known = [...grounds.keys()].find((moment) => from <= moment && moment < to);
    const moment = known ?? Math.floor((from + to) / 2);
    const ground = grounds.get(moment) ?? (await trial.look(moment, all));
    grounds.set(moment, ground);
    own.set(layer.eid, ground);
  }
  const isSeen = ({ eid }: FlatLayer, line: Line) => {
    const ground = own.get(eid);
    return !!ground && isEdgeSeen(ground, line);
  };
  const isLeftEdgeSeen = (layer: FlatLayer) =>
    isSeen(layer, { isUpright: true, at: layer.x, from: layer.y, to: layer.y + layer.h });
  return [
    ...checkFrameDesign(world, outline, sheet, brand, isLeftEdgeSeen),
    ...(await checkLegible(trial, sheet, moments)),
    ...checkEdges(outline, sheet, isSeen),
    ...(await checkTime(trial, outline, sheet)),
    ...velkCraftIssues(world, sheet),
    ...velkInkIssues(world, sheet, isSeenBeside),
  ];
}
