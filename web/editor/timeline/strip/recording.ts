/*
 * Finds the video recording that fills the selected scene, applies edits to its pieces and holds
 * which piece is picked. recordingOnTimeline returns a cached record. editPieces takes only the
 * host from it and reads the pieces afresh from the template, so a record from before an earlier
 * edit still leads to the current pieces.
 */
import { setTimelinePlayhead, timelinePlayhead } from "@document/clips";
import type { AssetRecord } from "@document/sources";
import { type EditorWorld, hasComponent } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { type Piece, piecesOf, shownSeconds, withPieces } from "@templates/families/recording/pieces";
import { editTemplate, shownTemplate } from "@templates/programs";
import { createSignal } from "solid-js";

/** The recording that fills the frame on the timeline. */
export interface StripRecording {
  host: number;
  asset: AssetRecord;
  params: TemplateParams;
}

const RECORDING = "screenrec01";
const last = new WeakMap<EditorWorld, StripRecording>();

/** The same record until something about it changes. */
export function recordingOnTimeline(world: EditorWorld): StripRecording | null {
  const { scene } = world.selection;
  if (scene === null || hasComponent(world, scene, world.components.Deleted)) return null;
  const template = shownTemplate(world, scene);
  const asset = template?.template === RECORDING ? world.assets.get(template.images[0]) : undefined;
  // A video whose duration is zero or not yet known counts as no recording.
  if (!template || asset?.type !== "VIDEO" || !asset.duration) return null;
  const known = last.get(world);
  // All three are compared by identity, so params changed in place would go unnoticed.
  if (known?.host === scene && known.asset === asset && known.params === template.params) return known;
  const next = { host: scene, asset, params: template.params };
  last.set(world, next);
  return next;
}

export function editPieces(
  world: EditorWorld,
  { host }: StripRecording,
  label: string,
  edit: (pieces: Piece[], params: TemplateParams) => readonly Piece[] | null,
): void {
  // A null or empty result passes null on instead of params, so a recording is never written
  // without pieces.
  editTemplate(world, host, label, ({ params }) => {
    const pieces = edit(piecesOf(params), params);
    return pieces?.length ? { params: withPieces(params, pieces) } : null;
  });
  // What it stood on may be gone.
  const end = Math.floor(shownSeconds(shownTemplate(world, host)?.params ?? {}) * world.frameRate) - 1;
  // The end is the last whole frame: 4 s at 30 fps give 119. Less than one frame gives -1, hence
  // the lower bound of 0.
  if (timelinePlayhead(world) > end) setTimelinePlayhead(world, Math.max(0, end));
}

/** The piece that a person pressed last, by its place; null once they press elsewhere. */
export const [pickedPiece, pickPiece] = createSignal<number | null>(null);
