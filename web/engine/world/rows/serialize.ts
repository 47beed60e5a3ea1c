/*
 * Turns one entity into a plain row for storage. `serializeEntityRow` walks a fixed table of
 * component names and writers, skips the components that the entity lacks, and puts each answer
 * under the component's name. Many writers come from `data`, which copies the fields that are set;
 * others fill in defaults, drop empty fields or convert a value. The parent, the durable id and
 * the hiding of a selected sound's waveform are handled outside the writers.
 */
import { PaintKind } from "../core/codes";
import type { Column, Component, ComponentName, RecordStore, VectorPathValue } from "../core/components";
import { hasComponent, parentOf } from "../core/entities";
import { durableIdOf } from "../core/identity";
import { copyPlain } from "../core/snapshot";
import type { EditorWorld } from "../core/world";
import { serializeVectorPath } from "../geometry/path";

/** The stored form of an entity: its ids, and one field for each stored component, named like it. */
export interface EntityRow {
  /** The entity id as text. */
  id: string;
  eid: number;
  /**
   * The `eid` of the parent, left out when there is none.
   */
  ChildOf?: number;
  /** The id by which the entity is known on other devices. */
  velkEntityId?: string;
  [component: string]: unknown;
}

/**
 * Called only after `serializeEntityRow` has found the component on the entity, so a writer need
 * not check for that itself.
 */
type Writer = (world: EditorWorld, eid: number) => unknown;

/**
 * The empty object records that the component is present; undefined would drop the field.
 */
const tag: Writer = () => ({});
const flag: Writer = () => true;

/** The value of a component with one column, or those fields of a record that are set. */
const data =
  (name: ComponentName, fields?: string[]): Writer =>
  (world, eid) => {
    const store = world.components[name] as Component;
    // A component that is a single array, such as `Paint`, is stored as its bare value and not as
    // an object with fields.
    if (Array.isArray(store)) return copyPlain(store[eid]);
    const columns = store as RecordStore;
    const record: Record<string, unknown> = {};
    // Without a list every column of the record is considered; a list, such as the one for
    // `Playback`, keeps the other columns out of the row.
    for (const field of fields ?? Object.keys(columns)) {
      const value = columns[field][eid];
      // Only undefined counts as unset, so 0, false and null are stored.
      if (value !== undefined) record[field] = copyPlain(value);
    }
    // With no field set this is still an empty object, so the row keeps the fact that the
    // component is there.
    return record;
  };

/**
 * Picks these three members only; `polygon` is lost unless the caller adds it, as the `VectorPath`
 * writer does.
 */
const copyPath = ({ paths, w, h }: VectorPathValue) => ({ paths: copyPlain(paths), w, h });

/**
 * Null is replaced as well as undefined, while 0 and false are kept.
 */
const orElse = (column: Column<unknown>, eid: number, fallback: unknown) => column[eid] ?? fallback;

/** Every stored component in the order of its field. A writer that answers undefined leaves its field out. */
const WRITERS: [name: ComponentName, write: Writer][] = [
  ["Geometry", data("Geometry")],
  ["Paint", data("Paint")],
  ["Group", tag],
  ["Scene", tag],
  ["Audio", tag],
  ["AdjustmentLayer", tag],
  ["AdjustTargets", ({ components: c }, eid) => ({ eids: [...(c.AdjustTargets.eids[eid] ?? [])] })],
  ["Effect", data("Effect")],
  ["LayoutGuides", ({ components: c }, eid) => ({ entries: copyPlain(c.LayoutGuides.entries[eid] ?? []) })],
  ["Shadow", tag],
  ["InnerShadow", tag],
  ["ShadowSpread", data("ShadowSpread")],
  ["Stroke", tag],
  ["Name", data("Name")],
  ["Key", data("Key")],
  ["MountScript", data("MountScript")],
  ["MountPath", data("MountPath")],
  ["ItemIndex", ({ components: c }, eid) => c.ItemIndex[eid] ?? 0],
  ["ClipHeight", data("ClipHeight")],
  ["Expanded", tag],
  // The parent stands here; see `serializeEntityRow`.
  ["IsMask", tag],
  ["MaskMode", data("MaskMode")],
  ["SceneFps", data("SceneFps")],
  ["Position", data("Position")],
  ["Offset", data("Offset")],
  ["Rotation", data("Rotation")],
  ["Scale", data("Scale")],
  ["UniformScale", data("UniformScale")],
  ["Pivot", data("Pivot")],
  ["AnchorPosition", tag],
  ["Anchor", data("Anchor")],
  ["Skew", data("Skew")],
  ["Size", data("Size")],
  ["Flip", data("Flip")],
  ["Appearance", data("Appearance")],
  ["CornerRadius", data("CornerRadius")],
  ["CornerSmoothing", data("CornerSmoothing")],
  ["MixedCornerRadius", data("MixedCornerRadius")],
  ["Color", data("Color")],
  ["Blur", data("Blur")],
  ["AssetId", data("AssetId")],
  ["ScaleMode", data("ScaleMode")],
  ["ImageCrop", data("ImageCrop")],
  [
    "VectorPath",
    ({ components: c }, eid) => {
      const path = c.VectorPath[eid];
      if (!path) return undefined;
      // The key `polygon` appears only if it holds a number, 0 included, so other paths have no
      // such key in their row.
      return typeof path.polygon === "number" ? { ...copyPath(path), polygon: path.polygon } : copyPath(path);
    },
  ],
  [
    "TextPath",
    ({ components: { TextPath } }, eid) =>
      TextPath.path[eid] && {
        path: copyPath(TextPath.path[eid]),
        start: orElse(TextPath.start, eid, 0),
        offset: orElse(TextPath.offset, eid, 0),
      },
  ],
  ["PathStart", data("PathStart")],
  ["PathTrim", data("PathTrim")],
  ["Shader", data("Shader")],
  ["Volume", data("Volume")],
  ["PictureOff", tag],
  [
    "TypeReel",
    ({ components: { TypeReel } }, eid) => ({
      scale: orElse(TypeReel.scale, eid, 1),
      width: orElse(TypeReel.width, eid, 0),
      height: orElse(TypeReel.height, eid, 0),
    }),
  ],
  ["Muted", tag],
  ["ColorStop", data("ColorStop")],
  [
    "StrokeStyle",
    ({ components: { StrokeStyle: style } }, eid) => ({
      width: style.width[eid],
      join: style.join[eid],
      cap: style.cap[eid],
      miterLimit: style.miterLimit[eid],
      ...(style.align[eid] !== undefined && { align: style.align[eid] }),
      ...(style.dash[eid]?.length && { dash: [...style.dash[eid]] }),
      ...(style.dashOffset[eid] && { dashOffset: style.dashOffset[eid] }),
      ...(style.sides[eid] && { sides: [...style.sides[eid]] }),
    }),
  ],
  ["Hidden", flag],
  ["ClipsContent", flag],
  ["AutoHeight", flag],
  ["Sequential", tag],
  ["Playback", data("Playback", ["loop"])],
  ["Delay", data("Delay")],
  ["PlaybackRate", data("PlaybackRate")],
  ["Trim", data("Trim")],
  ["Transition", data("Transition")],
  ["Constraint", data("Constraint")],
  ["KeepAspectRatio", data("KeepAspectRatio")],
  ["KeyframeTrack", data("KeyframeTrack", ["property"])],
  [
    "Keyframe",
    (world, eid) => {
      const path = world.components.Keyframe.path[eid];
      // `path` is missing from this list on purpose: it is added below in the form that
      // `serializeVectorPath` gives, not as a copy of the live value.
      const keyframe = data("Keyframe", ["time", "value", "easing"])(world, eid) as object;
      return path ? { ...keyframe, path: serializeVectorPath(path, 6) } : keyframe;
    },
  ],
  ["EndAnchor", data("EndAnchor")],
  [
    "TextAnimator",
    data("TextAnimator", [
      "motion",
      "basis",
      "order",
      "overlap",
      "amount",
      "style",
      "channels",
      "delay",
      "unit",
      "linked",
      "origin",
    ]),
  ],
  ["Animation", data("Animation")],
  ["Caption", data("Caption")],
  ["Chars", data("Chars")],
  [
    "TextStyle",
    (world, eid) => {
      const style = data("TextStyle")(world, eid) as Record<string, unknown>;
      // The unit is taken out here and put back only if it is 1 or 2, so with 0, for example, the
      // row has no `lineHeightUnit`. `letterSpacingUnit` is spread after the rest and is therefore
      // 1 whatever the component holds.
      const { lineHeightUnit, ...rest } = style;
      // A share of the font size.
      const row = { ...rest, letterSpacingUnit: 1 };
      return lineHeightUnit === 1 || lineHeightUnit === 2 ? { ...row, lineHeightUnit } : row;
    },
  ],
  [
    "TextRange",
    ({ components: { TextRange } }, eid) => ({
      start: orElse(TextRange.start, eid, 0),
      end: orElse(TextRange.end, eid, null),
    }),
  ],
  [
    "ExportSettings",
    (world, eid) => ({ templateId: null, ...(data("ExportSettings")(world, eid) as object) }),
  ],
];

/** A selected sound shows its waveform to the person who edits; it is no part of the film. */
function isShownBySelection(world: EditorWorld, eid: number): boolean {
  const { Audio, Paint, Selected } = world.components;
  if (!hasComponent(world, eid, Paint) || Paint[eid] !== PaintKind.WAVEFORM) return false;
  // The waveform is the paint of a clip: the sound and the selection are looked up on its parent,
  // not on the paint itself.
  const clip = parentOf(world, eid);
  return clip !== null && hasComponent(world, clip, Audio) && hasComponent(world, clip, Selected);
}

/** What is stored of an entity. The row shares nothing with the world. */
export function serializeEntityRow(world: EditorWorld, eid: number): EntityRow {
  const row: EntityRow = { id: String(eid), eid };
  for (const [name, write] of WRITERS) {
    // `IsMask` merely marks the place in the order. This stands before the component check, so
    // entities that are no masks get their `ChildOf` too.
    if (name === "IsMask") {
      const parent = parentOf(world, eid);
      if (parent !== null) row.ChildOf = parent;
    }
    // Some writers supply defaults, such as 0 for `ItemIndex`; without this check, entities that
    // lack the component would be stored with it.
    if (!hasComponent(world, eid, world.components[name] as Component)) continue;
    const value = write(world, eid);
    if (value !== undefined) row[name] = value;
  }
  // `Selected` has no writer, so a stored row could not tell that the waveform is visible only
  // through the selection. The row therefore says hidden, while the world itself is left
  // unchanged.
  if (isShownBySelection(world, eid)) row.Hidden = true;
  const velkEntityId = durableIdOf(world, eid);
  if (velkEntityId) row.velkEntityId = velkEntityId;
  return row;
}
