import { setTimelinePlayhead } from "@document/clips";
import { findKeyframeTrack } from "@document/world/animation";
import {
  anyOf,
  ChildOf,
  ConstraintMode,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  queryEntities,
  setComponent,
  TextAlign,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { layoutText, textLinesOf } from "@picture/text";
import { type FrameDocument, insertSceneRecords } from "../presentation/ready-frame";
import { typographyReelBySlug } from "./catalogue";

/** How type reels come into a project: with every layer held by the side of the frame that it stands at. */

let loading: Promise<Readonly<Record<string, FrameDocument>>> | undefined;

/** The layers of all reels, by their ids. */
export const loadTypeReels = (): Promise<Readonly<Record<string, FrameDocument>>> =>
  (loading ??= import("./documents").then(
    ({ TYPE_REELS }) => TYPE_REELS,
    (error) => {
      // The next one tries again.
      loading = undefined;
      throw error;
    },
  ));

/** Places a type reel as one step. Answers null when there is none of that name. */
export async function pinTypeReel(world: EditorWorld, slug: string, point?: Point): Promise<number | null> {
  const entry = typographyReelBySlug(slug);
  const document = entry && (await loadTypeReels())[entry.id];
  if (!document) return null;
  const { root, width, height, records } = document;
  const reel = records.map((row) =>
    row.eid === root ? { ...row, TypeReel: { scale: 1, width, height } } : row,
  );
  const pinned = { ...document, records: reel };
  const frame = await insertSceneRecords(world, pinned, entry.name, point, (made) => pinLayers(world, made));
  // Most begin with an empty frame, which would look as if nothing had come.
  if (frame !== null) setTimelinePlayhead(world, entry.still);
  return frame;
}

export interface Span {
  from: number;
  to: number;
}

/** The layers of a frame themselves, without what is in them. */
export const layersOf = (world: EditorWorld, frame: number): readonly number[] => {
  const { Deleted, Geometry, Group } = world.components;
  return queryEntities(world, [anyOf(Geometry, Group), noneOf(Deleted), ChildOf(frame)]);
};

/** What is seen of a layer, in its frame; null for a text without a letter. */
export function seenBox(world: EditorWorld, layer: number): { x: Span; y: Span } | null {
  const { Computed, Geometry, Position } = world.components;
  const [left, top] = [Position.x[layer] ?? 0, Position.y[layer] ?? 0];
  if (Geometry[layer] !== GeometryKind.TEXT) {
    const { width, height } = Computed;
    return { x: { from: left, to: left + width[layer] }, y: { from: top, to: top + height[layer] } };
  }
  layoutText(world, layer);
  const words = (textLinesOf(world, layer) ?? []).flat().filter(({ chars }) => chars.trim());
  if (!words.length) return null;
  return {
    x: {
      from: left + Math.min(...words.map((word) => word.left)),
      to: left + Math.max(...words.map((word) => word.right)),
    },
    y: {
      from: top + Math.min(...words.map((word) => word.top)),
      to: top + Math.max(...words.map((word) => word.bottom)),
    },
  };
}

export function isFullFrameBackground(
  world: EditorWorld,
  layer: number,
  width: number,
  height: number,
): boolean {
  const { Geometry, Position, Size } = world.components;
  if (Geometry[layer] === GeometryKind.TEXT || !hasComponent(world, layer, Size)) return false;
  const isAtCorner = Math.abs(Position.x[layer] ?? 0) <= 1 && Math.abs(Position.y[layer] ?? 0) <= 1;
  return isAtCorner && Math.abs(Size.width[layer] - width) <= 2 && Math.abs(Size.height[layer] - height) <= 2;
}

export const movesAlong = (world: EditorWorld, layer: number, axis: "x" | "y"): boolean =>
  findKeyframeTrack(world, layer, `position.${axis}`) !== null;

const NEAR_MIDDLE = 0.08;
/** Centred lines are seldom equally long on both sides. */
const NEAR_MIDDLE_CENTRED = 0.15;

/** The side that a span is nearest to; `middle` is what stands for the middle. */
function anchorForSpan(
  { from, to }: Span,
  length: number,
  tolerance: number,
  middle: ConstraintMode,
): ConstraintMode {
  const off = (from + to) / 2 - length / 2;
  if (Math.abs(off) <= tolerance * length) return middle;
  return off < 0 ? ConstraintMode.MIN : ConstraintMode.MAX;
}

const SIDE_OF_ALIGNMENT: Partial<Record<number, ConstraintMode>> = {
  [TextAlign.LEFT]: ConstraintMode.MIN,
  [TextAlign.RIGHT]: ConstraintMode.MAX,
};

function pinLayers(world: EditorWorld, frame: number): void {
  const { Constraint, Geometry, Size, TextStyle } = world.components;
  const [width, height] = [Size.width[frame], Size.height[frame]];
  const { CENTER, STRETCH } = ConstraintMode;
  for (const layer of layersOf(world, frame)) {
    if (isFullFrameBackground(world, layer, width, height)) {
      setComponent(world, layer, Constraint, { horizontal: STRETCH, vertical: STRETCH });
      continue;
    }
    if (movesAlong(world, layer, "x") || movesAlong(world, layer, "y")) continue;
    const box = seenBox(world, layer);
    if (!box) continue;
    const align = Geometry[layer] === GeometryKind.TEXT ? (TextStyle.textAlign[layer] ?? 0) : undefined;
    const tolerance = align === TextAlign.CENTER ? NEAR_MIDDLE_CENTRED : NEAR_MIDDLE;
    const middle = align === undefined ? CENTER : (SIDE_OF_ALIGNMENT[align] ?? CENTER);
    setComponent(world, layer, Constraint, {
      horizontal: anchorForSpan(box.x, width, tolerance, middle),
      vertical: anchorForSpan(box.y, height, NEAR_MIDDLE, CENTER),
    });
  }
}
