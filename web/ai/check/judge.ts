/*
 * Turns a frame into a sheet of layers and texts and joins the findings of all its checks into one
 * list. What nobody sees is found first and taken off the sheet, so the later checks deal only
 * with the rest. They share the trial, whose looks at chosen moments tell whether edges and words
 * can be made out.
 */
import { buildTreeOutline } from "../assistant/tools/methods/tree";
import type { BrandSummary } from "./brand";
import { velkCraftIssues } from "./craft";
import { checkEdges } from "./edges";
import type { Finding, FlatLayer } from "./finding";
import { checkFrameDesign } from "./frame-rules";
import { velkInkIssues } from "./ink";
import { checkLegible, momentsOf } from "./legible";
import { readSheet, type Sheet } from "./sheet";
import { type EdgeCheck, isEdgeSeen } from "./sight";
import { checkTime, checkUnseen } from "./time";
import type { Trial } from "./trial";

const DEPTH = 6;

export async function sheetOf({ world, frame }: Trial, brand: BrandSummary | null): Promise<Sheet | null> {
  return readSheet(world, await buildTreeOutline(world, frame, DEPTH), brand);
}

/** All that is wrong with a frame as it stands in a trial. */
export async function judgeFrame(trial: Trial, brand: BrandSummary | null): Promise<Finding[]> {
  const { world } = trial;
  const outline = await buildTreeOutline(world, trial.frame, DEPTH);
  const all = readSheet(world, outline, brand);
  if (!all) return [];
  const unseen = await checkUnseen(trial, all);
  // A path ends with the layer itself, so what lies inside an unseen layer goes with it.
  const isInSight = ({ path }: FlatLayer) => !unseen.some(({ layer_id }) => path.includes(layer_id!));
  // Nothing else is wrong with what nobody sees.
  const sheet = { ...all, layers: all.layers.filter(isInSight), texts: all.texts.filter(isInSight) };
  // A duration of zero or none counts as 1, which leaves room for moment 0.
  const length = world.components.Computed.duration[sheet.eid] || 1;
  const { texts } = sheet;
  trial.sharpenFor(Math.min(...texts.map(({ size }) => size)));
  const moments = momentsOf(sheet, length);
  const words = all.texts.map(({ eid }) => eid);
  /** A moment at which a layer is there; one that is looked at anyway, where there is one. */
  const momentOf = ({ start, end }: FlatLayer): number => {
    // A layer from 30 to 90 in a length of 60 is there from 30 to 60: a known moment 44 is taken,
    // else 45.
    const [from, to] = [Math.max(0, start), Math.min(length, end)];
    const known = [...moments.values()].find((moment) => from <= moment && moment < to);
    return known ?? Math.floor((from + to) / 2);
  };
  const isSeen: EdgeCheck = async (layer, line) => isEdgeSeen(await trial.look(momentOf(layer), words), line);
  return [
    ...unseen,
    ...(await checkFrameDesign(world, outline, sheet, brand, isSeen)),
    ...(await checkLegible(trial, sheet, moments)),
    ...(await checkEdges(outline, sheet, isSeen)),
    ...checkTime(world, outline, sheet),
    ...velkCraftIssues(world, sheet),
    ...(await velkInkIssues(world, sheet, isSeen)),
  ];
}
