import { selectedForEdit } from "@document/commands";
import { lastsToEnd } from "@document/world/animation";
import {
  ancestorsOf,
  attachComponent,
  detachComponent,
  documentSlots,
  type EditorWorld,
  hasComponent,
  outermost,
  PaintKind,
  parentOf,
  selectInStep,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { notices } from "@ground/page";
import { playableFrames, setClipEnd } from "./clip-edges";
import { copyEntities, createCopier, stackAboveOriginals } from "./copies";
import { cutClipEnd, cutClipStart } from "./end-anchors";
import { createGroup } from "./grouping";
import { arrangeLayers } from "./stacking";

/** The clips to cut at a frame. A sequence stands for its clips. */
function clipsAt(world: EditorWorld, layers: readonly number[], frame: number): number[] {
  const { Computed, Sequential } = world.components;
  return layers.flatMap((eid) => {
    if (hasComponent(world, eid, Sequential)) return clipsAt(world, stackingOrderOf(world, eid), frame);
    // The first frame of a clip leaves nothing before the cut.
    return Computed.start[eid] < frame && frame < Computed.end[eid] ? [eid] : [];
  });
}

/** The copy goes on where the clip played, so it takes over what is decoded already. Undo hands it back. */
function handOverDecoders(world: EditorWorld, clip: number, copies: ReadonlyMap<number, number>): void {
  const { Cache, Hidden, Paint } = world.components;
  const move = (from: number, to: number, kind: PaintKind) => {
    const decoders = world.components[kind === PaintKind.VIDEO ? "VideoDecoder" : "SequenceDecoder"];
    if (!decoders[from]) return;
    attachComponent(world, to, decoders, false);
    decoders[to] = decoders[from];
    decoders[from] = null;
    detachComponent(world, from, decoders, false);
  };
  for (const kind of [PaintKind.VIDEO, PaintKind.SEQUENCE]) {
    const fill = Cache.fills[clip]?.find((eid) => Paint[eid] === kind && !hasComponent(world, eid, Hidden));
    const copy = fill === undefined ? undefined : copies.get(fill);
    if (fill === undefined || copy === undefined) continue;
    world.history.push({
      label: "handing over the decoder",
      execute: () => move(fill, copy, kind),
      reverse: () => move(copy, fill, kind),
    });
  }
}

/** Two clips that stood free now play one after the other. */
export function wrapPair(world: EditorWorld, clip: number, copy: number): void {
  const { AdjustmentLayer, Group, Sequential, ClipHeight } = world.components;
  // What lies over other clips, such as the zooms of a recording, is none of those that play one after another; and
  // what has no end of its own would end with the sequence.
  if (hasComponent(world, clip, AdjustmentLayer) || lastsToEnd(world, copy)) return;
  const parent = parentOf(world, clip);
  if (parent === null || hasComponent(world, parent, Group) || hasComponent(world, parent, Sequential))
    return;
  const order = stackingOrderOf(world, parent);
  const sequence = createGroup(world, true, { x: 0, y: 0 });
  if (hasComponent(world, clip, ClipHeight)) setComponent(world, sequence, ClipHeight, ClipHeight[clip]);
  arrangeLayers(world, sequence, [clip, copy]);
  arrangeLayers(
    world,
    parent,
    order.flatMap((eid) => (eid === clip ? sequence : eid === copy ? [] : eid)),
  );
}

/** The selected layers that a cut is about; in a template's frame those that lie over the template. */
function layersToSplit(world: EditorWorld, scene: number): number[] {
  const surface = templates.getTemplateDrawingSurface(world, scene);
  const selected = selectedForEdit(world).filter(
    (eid) => eid !== scene && (surface === null || ![eid, ...ancestorsOf(world, eid)].includes(surface)),
  );
  // What lies in them is cut with them.
  return outermost(world, selected);
}

/** What "Split" cuts: layers, the film of the open template, or nothing, as in a template that shows none. */
export function splitTarget(world: EditorWorld): "layers" | "film" | "none" {
  const { scene } = world.selection;
  if (scene === null || templates.getTemplateDrawingSurface(world, scene) === null) return "layers";
  if (layersToSplit(world, scene).length) return "layers";
  return templates.canSplitScreen(world, scene) ? "film" : "none";
}

/** Cuts the film of the open template in two at the playhead. */
export function splitScreenFilm(world: EditorWorld): void {
  if (world.selection.scene !== null) templates.split(world, world.selection.scene);
}

/** Cuts the selected clips in two at the playhead. */
export function splitAtPlayhead(world: EditorWorld): void {
  const { scene } = world.selection;
  if (scene === null) return;
  const target = splitTarget(world);
  if (target === "film") splitScreenFilm(world);
  if (target === "none") notices.info("Templates cannot be split");
  if (target !== "layers") return;
  const { Computed } = world.components;
  const frame = Computed.localTime[scene] ?? 0;
  const clips = clipsAt(world, layersToSplit(world, scene), frame);
  if (!clips.length) {
    notices.info("Select a layer to split at the playhead");
    return;
  }
  const ends = new Map(clips.map((clip) => [clip, Computed.end[clip]]));
  const copier = createCopier(world);
  world.history.transaction("Split", () => {
    const originals = clips.map((clip) => copyEntities(world, clip));
    const copies = copier.insert(originals, ({ root }) => parentOf(world, root));
    const pairs = new Map<number, number>();
    for (const clip of clips) {
      const copy = copies.get(clip);
      if (copy === undefined) continue;
      cutClipStart(world, copy, frame);
      pairs.set(clip, copy);
    }
    for (const [clip, copy] of pairs) {
      cutClipEnd(world, clip, () => setClipEnd(world, clip, frame));
      // It leads into the next clip, which now follows the other half.
      detachComponent(world, clip, world.components.Transition);
      documentSlots.copyClipPeaks(clip, copy);
      handOverDecoders(world, clip, copies);
    }
    for (const [clip, copy] of pairs) {
      // Where nothing but them has given the scene its length, that would end with the first halves. And pieces of music
      // play one after another, to ends of their own.
      const needsEnd = playableFrames(world, copy) !== null || Computed.end[copy] !== ends.get(clip);
      if (lastsToEnd(world, copy) && needsEnd) setClipEnd(world, copy, ends.get(clip)!);
    }
    stackAboveOriginals(world, pairs);
    for (const [clip, copy] of pairs) wrapPair(world, clip, copy);
    selectInStep(world, pairs.values());
  });
  copier.settle();
}
