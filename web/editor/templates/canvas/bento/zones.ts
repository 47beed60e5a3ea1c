import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import type { Corner } from "@templates/families/bento01/edits";
import type { BentoPlace } from "@templates/families/bento01/state";
import { shownTemplate } from "@templates/programs";
import { pickedBlocks } from "../../bento/blocks";
import { type BentoHitReport, isInRect, onScreen, within } from "./seen";

/** What can be taken hold of in a bento. */
export type Zone =
  | { kind: "corner"; id: string; corner: Corner }
  | { kind: "block"; id: string }
  | { kind: "hole"; place: BentoPlace };

/** In the order in which a rectangle's corners are listed. */
const CORNERS: readonly Corner[] = ["nw", "ne", "se", "sw"];
/** How far from a corner it is still taken hold of. */
const REACH_PX = 11;

export function picksIn(world: EditorWorld, { host, layout }: BentoHitReport): readonly string[] {
  const shown = shownTemplate(world, host);
  return shown ? pickedBlocks(world.components.Key[host] ?? "", shown, layout) : [];
}

/** The block that shows handles: the only one that is picked. */
export function pickedBlock(world: EditorWorld, bento: BentoHitReport) {
  const [only, ...others] = picksIn(world, bento);
  return others.length ? undefined : bento.blocks.find(({ id }) => id === only);
}

export function zoneAt(world: EditorWorld, bento: BentoHitReport, point: Point): Zone | null {
  if (bento.isTurning) return null;
  const picked = pickedBlock(world, bento);
  if (picked) {
    const reach = REACH_PX * world.resolution;
    const at = onScreen(world, bento, picked.rect).findIndex(
      ({ x, y }) => Math.abs(point.x - x) <= reach && Math.abs(point.y - y) <= reach,
    );
    if (at >= 0) return { kind: "corner", id: picked.id, corner: CORNERS[at] };
  }
  const inside = within(world, bento, point);
  const block = bento.blocks.find(({ rect }) => isInRect(inside, rect));
  if (block) return { kind: "block", id: block.id };
  const hole = bento.holes.find(({ rect }) => isInRect(inside, rect));
  return hole ? { kind: "hole", place: hole.place } : null;
}
