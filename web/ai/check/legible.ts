/*
 * Compares looks at a frame with and without some of its layers to tell whether its texts can be
 * read. The moments are picked first and handed to the check, which takes one text after another
 * at its own moment. A text that fails is blamed either on a layer over it or on the ground behind
 * it, by whether it gets better once all that covers it is gone. The first leads to steps that
 * bring it forward or give it room, the second to a longer list of opacities, colours, shades and
 * places.
 */
import { BlendMode, type EditorWorld } from "@document/world/core";
import { listLayerEffects, shaderEffectDefinition } from "@picture/effects";
import { hasTextPath } from "@picture/text";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import {
  bringForward,
  type Finding,
  type FlatLayer,
  intersectionOf,
  isSeenTogether,
  type Step,
  updateCall,
} from "./finding";
import { hasColorKeys, isOffFrame, quote } from "./frame-rules";
import { makeRoom, moveAway, type Place } from "./places";
import { motionsOf } from "./rest";
import { inSight, isCutInside, type Sheet, type TextLayer } from "./sheet";
import { backdropOf, changedShare, coveredShare, readableShare, type Sight, unreadShare } from "./sight";
import type { Trial } from "./trial";

/** Whether the words of a frame can be read, as they are painted. */

/** A word can't be read without so many of its letters. */
const UNREAD = 0.3;
/** Large letters are known by a part of them, such as behind the person of a photo. */
const UNREAD_LARGE = 0.7;
/**
 * A share of the frame's shorter side: at 1080 a text is large from a size of 162.
 */
const LARGE = 0.15;
/** Nor where so much of its ink is covered. */
const COVERED = 0.3;
const COVERED_LARGE = 0.75;
const MOST_MOMENTS = 6;

/** The moments at which texts stand still, as few as will do. */
export function momentsOf(sheet: Sheet, length: number): Map<TextLayer, number> {
  const moments = new Map<TextLayer, number>();
  for (const text of sheet.texts) {
    // The end is not part of the range. A text from 0 to 90 gets moment 44, halfway to its last
    // frame 89, and one from 40 to 120 then shares it.
    const [from, to] = [Math.max(0, text.start), Math.min(text.end, length)];
    if (to <= from) continue;
    const known = [...moments.values()].find((moment) => moment >= from && moment < to);
    const moment = known ?? Math.floor((from + to - 1) / 2);
    // The limit is on different moments, not on texts: once there are six, a text that fits a
    // known one is still taken, and another stays out of the map and so isn't judged.
    if (known !== undefined || new Set(moments.values()).size < MOST_MOMENTS) moments.set(text, moment);
  }
  return moments;
}

/** Letters on a path, or under an effect that bends them, aren't where their lines are. */
const isBent = (world: EditorWorld, { eid, path }: TextLayer): boolean =>
  hasTextPath(world, eid) ||
  path.some((layer) =>
    listLayerEffects(world, layer).some((effect) => shaderEffectDefinition(world, effect)),
  );

const isPictureLike = ({ node }: FlatLayer): boolean =>
  !node.text && !!(node.media || node.template || node.kind === "scene");

/**
 * Finds the word anywhere in the effects. Such a picture is offered no further darkening, so
 * shades don't pile up with each round.
 */
const brightened = (node: TreeOutlineNode): boolean =>
  JSON.stringify(node.effects ?? "").includes("brightness");

/** Whether a text stands still where its lines are, and nothing about its place has to be mended first. */
function isJudged(world: EditorWorld, text: TextLayer, sheet: Sheet, moment: number): boolean {
  // False means that no finding is made, not that the text reads well.
  if (hasColorKeys(text) || isBent(world, text) || isCutInside(text)) return false;
  if (isOffFrame(text, sheet) && !text.isMoving) return false;
  const isMoved = ({ start, end }: { start: number; end: number }) => start <= moment && moment < end;
  // The whole path counts, as a text also moves with the group that holds it.
  return !text.path.some((eid) => motionsOf(world, eid).some(isMoved));
}

export async function checkLegible(
  trial: Trial,
  sheet: Sheet,
  moments: ReadonlyMap<TextLayer, number>,
): Promise<Finding[]> {
  const { world } = trial;
  const texts = sheet.texts.map(({ eid }) => eid);
  const findings: Finding[] = [];
  for (const [text, moment] of moments) {
    if (!isJudged(world, text, sheet, moment)) continue;
    const isLarge = text.size >= LARGE * Math.min(sheet.width, sheet.height);
    const above = layersOver(text, sheet);
    // Both looks lack the layers that are gone, and the second lacks all texts as well, so what
    // differs between them is the ink of the words.
    const without = async (gone: readonly FlatLayer[]): Promise<Sight> => {
      const left = gone.map(({ eid }) => eid);
      return {
        shown: await trial.look(moment, left),
        behind: await trial.look(moment, [...new Set([...left, ...texts])]),
      };
    };
    const free = above.length ? await without(above) : null;
    // With nothing over the text the covered share is 0, and an unread share that can't be told
    // counts as 0 too. At 0.5 unread, a large text passes and a small one fails.
    const isRead = (sight: Sight): boolean => {
      const unread = unreadShare(world, text, sight) ?? 0;
      const covered = free ? coveredShare(world, text, sight, free) : 0;
      return unread <= (isLarge ? UNREAD_LARGE : UNREAD) && covered <= (isLarge ? COVERED_LARGE : COVERED);
    };
    const now = await without([]);
    if (isRead(now)) continue;
    // Tells ink from none. A text that is painted only once its cover is gone counts as covered,
    // even if it would still be hard to read then.
    const isPainted = ({ shown, behind }: Sight) => changedShare(shown, behind, text) > 0.002;
    // One that is quite covered may be hard to read without that, too.
    const isCovered = free && (isRead(free) || (isPainted(free) && !isPainted(now)));
    if (!isCovered) {
      findings.push(await hardToRead(trial, text, sheet, moment));
      continue;
    }
    // The topmost layer is named unless taking away a single one is enough, tried from the lowest
    // up. Where two layers each hide the words, no single one helps and the topmost stays. With
    // one layer there is nothing to try.
    let cover = above.at(-1)!;
    for (const layer of above.length > 1 ? above : [])
      if (isRead(await without([layer]))) {
        cover = layer;
        break;
      }
    findings.push({
      key: `hidden ${text.eid}`,
      issue: `${quote(text, 24)} is hidden under "${cover.name}"`,
      layer_id: text.eid,
      mends: [[bringForward(text, cover)], ...makeRoom(text, sheet)],
      advice: `move "${cover.name}" away, or drop one of them`,
    });
  }
  return findings;
}

/** What lies over a text; what is in a layer goes with it. */
function layersOver(text: TextLayer, { layers }: Sheet): FlatLayer[] {
  // Layers are listed from the bottom up, so those after the text are painted over it.
  const at = layers.findIndex(({ eid }) => eid === text.eid);
  const above = layers.slice(at + 1).filter((layer) => {
    const { w, h } = intersectionOf(inSight(layer), text);
    return w > 0 && h > 0 && !layer.node.text && isSeenTogether(layer, text);
  });
  // Only the outermost are kept: if group 7 and its child 9 both lie over the text, 9 is dropped,
  // because it goes when 7 goes.
  return above.filter(({ path }) => !above.some(({ eid }) => eid !== path.at(-1) && path.includes(eid)));
}

async function hardToRead(trial: Trial, text: TextLayer, sheet: Sheet, moment: number): Promise<Finding> {
  const { world } = trial;
  const { eid, node, path } = text;
  const behind = await trial.look(
    moment,
    sheet.texts.map((one) => one.eid),
  );
  const { color, evenness, ratio } = backdropOf(world, text, { shown: await trial.look(moment), behind });
  const at = sheet.layers.findIndex((layer) => layer.eid === eid);
  // The last match wins, which is the topmost picture that matters. One that is wholly hidden by
  // another changes nothing when it is left out, so it is never blamed.
  let under: FlatLayer | undefined;
  for (const layer of sheet.layers.slice(0, at).filter(isPictureLike)) {
    const bare = await trial.look(moment, [...sheet.texts.map((one) => one.eid), layer.eid]);
    if (changedShare(behind, bare, text) > 0.2) under = layer;
  }
  const own = node.text!.color;
  // Sums are rounded to tenths before they are compared: 0.52 + 0.90 and 0.50 + 0.93 both give 14.
  // A tie keeps the order of the list, so the colours of the sheet come before white and
  // near-black.
  const readable = [...new Set([...sheet.colors, "#ffffff", "#111111"])]
    .filter((one) => one !== own)
    .map((one) => ({
      call: updateCall(eid, { color: one }),
      well: readableShare(text, behind, one),
      just: readableShare(text, behind, one, 3.1),
    }))
    .filter(({ just }) => just > 0.6)
    .sort((a, b) => Math.round(10 * (b.well + b.just)) - Math.round(10 * (a.well + a.just)))
    .slice(0, 4);
  // Colours that do well are offered early, the weaker ones only after nearby places and shades.
  const colors = readable.filter(({ well, just }) => well > 0.8 || just > 0.95).map(({ call }) => call);
  const otherColors = readable.map(({ call }) => call).filter((call) => !colors.includes(call));
  // It or what it lies in may be see-through.
  const dense = path.filter((layer) => (world.components.Appearance.opacity[layer] ?? 1) < 0.98);
  // A fill has an opacity apart from its layer's, so it needs a step of its own.
  const isFaded = (world.components.Cache.fills[eid] ?? []).some(
    (fill) => (world.components.Appearance.opacity[fill] ?? 1) < 0.98,
  );
  const opaque: Step[] = [
    ...dense.map((layer) => updateCall(layer, { opacity: 1 })),
    ...(own && isFaded ? [updateCall(eid, { fill_opacity: 1 })] : []),
  ];
  // Where it is multiplied or the like, no colour of its own may be seen.
  const { blendMode } = world.components.Appearance;
  // A group that blends takes its text along, so the whole path is looked through and changed in
  // one call.
  const blended = path.filter((layer) => blendMode[layer]);
  const plain: Step[] = blended.length
    ? [
        [
          "edit_records",
          {
            ops: blended.map((layer) => ({
              ...{ op: "record", eid: layer },
              record: { Appearance: { blendMode: BlendMode.SOURCE_OVER } },
            })),
          },
        ],
      ]
    : [];
  // Lays the text's box on the same picture at the new place. Without a colour of its own there is
  // nothing to measure, and each place will do.
  const isCalm = (place: Place) => !own || readableShare({ ...text, ...place }, behind, own) > 0.9;
  // What belongs together stays together, if a darker picture allows it.
  const isNear = ({ x, y }: Place) => Math.abs(x - text.x) + Math.abs(y - text.y) < 3 * text.size;
  // At size 40 the limit is 120: 80 across and 30 down is near, 80 across and 50 down is far.
  const near = moveAway(text, sheet, (place) => isNear(place) && isCalm(place));
  const far = moveAway(text, sheet, (place) => !isNear(place) && isCalm(place));
  const isFaint = text.cover < 0.98;
  // For a text that is both faint and blended, one repair alone may not be enough; colours are
  // also tried on top of both.
  const restored = [...(isFaint ? opaque : []), ...plain];
  const canShade = own && under && !brightened(under.node);
  const darker = (amount: number): Step => [
    "add_effect",
    { layer_id: under!.eid, effect: "brightness", amount },
  ];
  // Words that can nearly be read keep their colour.
  const isNearly = canShade && readableShare(text, behind, own, 2.2) > 0.6;
  const shadedALittle = isNearly ? [0.8, 0.6].map((amount) => [darker(amount)]) : [];
  const shaded = (canShade ? [0.6, 0.35] : []).flatMap((amount): Step[][] => [
    [darker(amount)],
    [darker(amount), updateCall(eid, { color: "#ffffff" })],
  ]);
  // Low contrast is named only on an even ground without a picture, where one ratio holds for all
  // the words: 2.14 reads as 2.1:1. The mends begin with changes to the text where it stands and
  // end with far places and a smaller size.
  return {
    key: `read ${eid}`,
    issue:
      !under && evenness >= 0.8 && ratio < 3
        ? `${quote(text, 30)} has low contrast (${ratio.toFixed(1)}:1 on ${color})`
        : `${quote(text, 30)} can hardly be read on the ${under ? "picture" : "colours"} behind it`,
    layer_id: eid,
    mends: [
      ...(isFaint ? [opaque] : []),
      ...shadedALittle,
      ...(own ? colors.map((step) => [step]) : []),
      ...(plain.length ? [plain] : []),
      ...(restored.length
        ? [restored, ...[...colors, ...otherColors].map((step) => [...restored, step])]
        : []),
      ...near.slice(0, 3),
      ...shaded,
      ...(own ? otherColors.map((step) => [step]) : []),
      ...far,
      ...makeRoom(text, sheet),
    ],
    advice: "give it a calm ground of one colour, or another place",
  };
}
