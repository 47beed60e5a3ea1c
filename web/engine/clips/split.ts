import { copyClipPeaks } from "@engine/media/audio";
import { notices } from "@engine/page";
import { lastsToEnd } from "@engine/world/animation";
import { selectedForEdit } from "@engine/world/commands";
import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  hasComponent,
  PaintKind,
  parentOf,
  selectInStep,
  setComponent,
  stackingOrderOf,
} from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { setClipEnd } from "./clip-edges";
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
function wrapPair(world: EditorWorld, clip: number, copy: number): void {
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

/** Cuts the selected clips in two at the playhead. */
export function splitAtPlayhead(world: EditorWorld): void {
  const { scene } = world.selection;
  if (scene === null) return;
  if (templates.getTemplateDrawingSurface(world, scene) !== null) {
    if (templates.canSplitScreen(world, scene)) templates.split(world, scene);
    else notices.info("Templates cannot be split");
    return;
  }
  const { Computed } = world.components;
  const frame = Computed.localTime[scene] ?? 0;
  const selected = selectedForEdit(world).filter((eid) => eid !== scene);
  const clips = [...new Set(clipsAt(world, selected, frame))];
  if (!clips.length) {
    notices.info("Select a layer to split at the playhead");
    return;
  }
  const copier = createCopier(world);
  world.history.transaction("Split", () => {
    const originals = clips.map((clip) => copyEntities(world, clip));
    const copies = copier.insert(originals, ({ root }) => parentOf(world, root));
    const pairs = new Map<number, number>();
    for (const clip of clips) {
      const copy = copies.get(clip);
      if (copy === undefined) continue;
      cutClipEnd(world, clip, () => setClipEnd(world, clip, frame));
      // It leads into the next clip, which now follows the other half.
      detachComponent(world, clip, world.components.Transition);
      cutClipStart(world, copy, frame);
      copyClipPeaks(clip, copy);
      handOverDecoders(world, clip, copies);
      pairs.set(clip, copy);
    }
    stackAboveOriginals(world, pairs);
    for (const [clip, copy] of pairs) wrapPair(world, clip, copy);
    selectInStep(world, pairs.values());
  });
  copier.settle();
}
