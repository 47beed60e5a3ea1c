import { type AssetRecord, isFileAwaited } from "@document/sources";
import { adjustmentLayers, readMatrix } from "@document/transforms";
import { clipRate } from "@document/world/animation";
import {
  ChildOf,
  createEditorWorld,
  createInertStore,
  durableIdOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { type Affine, applyAffine, type Bounds, identityAffine } from "@document/world/geometry";
import { type EntityRow, serializeEntityRow } from "@document/world/rows";
import { templates } from "@document/world/templates";
import { frameAround, toParentSpace } from "@picture/render/extent";
import { textSurroundings } from "@picture/text";

/** An entity and all below it that is not deleted, parents first. What is omitted takes its content along. */
export function liveSubtree(world: EditorWorld, root: number, omit?: ReadonlySet<number>): number[] {
  const found = [root];
  for (let at = 0; at < found.length; at++) {
    for (const child of queryEntities(world, [noneOf(world.components.Deleted), ChildOf(found[at])])) {
      if (!omit?.has(child)) found.push(child);
    }
  }
  return found;
}

/** The rows of a subtree, with its root free of its old place: visible, at the top level, from time 0. */
function copyableRows(world: EditorWorld, entities: readonly number[]): EntityRow[] {
  return entities.map((eid, index) => {
    const { velkEntityId: _, ...row } = serializeEntityRow(world, eid);
    if (index > 0) return row as EntityRow;
    const { ChildOf: _parent, Delay: _delay, Hidden: _hidden, ...root } = row;
    return root as EntityRow;
  });
}

/** An adjustment layer from outside a subtree that changes something in it. */
export interface LentAdjustment {
  /** The layer comes first. Its times are those of the subtree's root. */
  rows: readonly EntityRow[];
  /** From the space that it stands in to that of the subtree's root. */
  place: Affine;
}

/** A subtree as it was at one moment. */
export interface SubtreeCopy {
  /** The root comes first. */
  rows: readonly EntityRow[];
  /** Frames in a second: its times count them. */
  frameRate: number;
}

/** A project's files as they are now, whatever becomes of them. Those still on their way come in once they are here. */
class HeldAssets extends Map<string, AssetRecord> {
  constructor(private readonly project: ReadonlyMap<string, AssetRecord>) {
    super(project);
  }

  override get(id: string): AssetRecord | undefined {
    const held = super.get(id);
    return isFileAwaited(held) ? (this.project.get(id) ?? held) : held;
  }
}

/** A subtree with all that its picture takes from around it, as it was at one moment. */
export interface FilmCopy extends SubtreeCopy {
  assets: ReadonlyMap<string, AssetRecord>;
  adjustments: readonly LentAdjustment[];
  /** By which the entities are known everywhere. */
  ids: ReadonlyMap<number, string>;
  /** What the root's frame shows around it, and the eye that it is seen from together with others. */
  frame: Bounds | null;
  eye: EditorWorld["velkEye"];
  /** Remembers what templates show. */
  memory: EditorWorld;
}

export const copySubtree = (world: EditorWorld, root: number, omit?: ReadonlySet<number>): SubtreeCopy => ({
  rows: copyableRows(world, liveSubtree(world, root, omit)),
  frameRate: world.frameRate,
});

/**
 * Edits that come later don't change what is rendered of the copy, however often that is done. Another offline world may
 * serve as its `memory`.
 */
export function copyForFilm(
  world: EditorWorld,
  root: number,
  omit?: ReadonlySet<number>,
  memory: EditorWorld = createEditorWorld(world.projectId, world.audio, createInertStore()),
): FilmCopy {
  const members = liveSubtree(world, root, omit);
  const isScene = hasComponent(world, root, world.components.Scene);
  templates.shareFrames(world, memory, members);
  return {
    rows: copyableRows(world, members),
    frameRate: world.frameRate,
    assets: new HeldAssets(world.assets),
    adjustments: isScene ? [] : lentAdjustments(world, root, new Set(members)),
    ids: new Map(members.map((eid) => [eid, durableIdOf(world, eid) ?? ""])),
    frame: isScene ? null : frameAround(world, root),
    eye: isScene ? null : eyeAround(world, root),
    memory,
  };
}

/** The eye that a layer shares with those around it, in the space of its parent. */
function eyeAround(world: EditorWorld, layer: number): EditorWorld["velkEye"] {
  const eye = textSurroundings.eyeOf(world, layer);
  if (!eye) return null;
  const own = readMatrix(world.components.LocalTransform, layer);
  const scale = Math.sqrt(Math.abs(own.a * own.d - own.b * own.c)) || 1;
  return { ...applyAffine(own, eye.x, eye.y), distance: eye.distance * scale };
}

function lentAdjustments(
  world: EditorWorld,
  root: number,
  members: ReadonlySet<number>,
): readonly LentAdjustment[] {
  const { Computed, Hidden } = world.components;
  const begin = Computed.delay[root] ?? 0;
  return adjustmentLayers.listAdjustmentLayers(world).flatMap((layer) => {
    if (members.has(layer) || hasComponent(world, layer, Hidden)) return [];
    if (!adjustmentLayers.targetsOf(world, layer).some((target) => members.has(target))) return [];
    const delay = Computed.delay[layer];
    // Longer than the root, it would make that longer, too.
    const start = Math.max(Computed.start[layer], Computed.start[root]);
    const end = Math.min(Computed.end[layer], Computed.end[root]);
    if (!(start < end)) return [];
    const [first, ...rest] = copyableRows(world, liveSubtree(world, layer));
    const rate = clipRate(world, layer);
    const times = {
      Delay: delay - begin,
      Trim: { start: (start - delay) * rate, end: (end - delay) * rate },
    };
    const place = toParentSpace(world, root, parentOf(world, layer)) ?? identityAffine();
    return [{ rows: [{ ...first, ...times } as EntityRow, ...rest], place }];
  });
}
/** A world beside the open project: it takes its media and fonts along, and stores nothing. */
export function createOfflineWorld(
  source: EditorWorld,
  audio: BaseAudioContext,
  settings: Pick<EditorWorld, "mode" | "frameRate">,
  assets: ReadonlyMap<string, AssetRecord> = source.assets,
): EditorWorld {
  const world = createEditorWorld(source.projectId, audio as AudioContext, createInertStore());
  Object.assign(world, settings, { resolution: 1, assets: new HeldAssets(assets), fonts: [...source.fonts] });
  world.promises = [];
  return world;
}
