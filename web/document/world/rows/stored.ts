import { isRecord } from "@contracts/values";
import type {
  Column,
  Component,
  ComponentName,
  ComponentStores,
  RecordStore,
  Tag,
  VectorPathValue,
} from "../core/components";
import { isLive } from "../core/entities";
import { copyPlain } from "../core/snapshot";
import type { EditorWorld } from "../core/world";
import { parseSvgPathData, serializeVectorPath } from "../geometry/path";
import { takeEntriesApart } from "./entries";

/** The stored form of an entity: its ids, and one field for each stored component, named like it. */
export interface EntityRow {
  /** The entity id as text. */
  id: string;
  eid: number;
  ChildOf?: number;
  /** The id by which the entity is known on other devices. */
  velkEntityId?: string;
  [component: string]: unknown;
}

type FieldValue = Record<string, unknown>;
type Writer = (world: EditorWorld, eid: number) => unknown;

const flag: Writer = () => true;

/** The value of a component with one column, or those fields of a record that are set. */
const data =
  (name: ComponentName, fields?: string[]): Writer =>
  (world, eid) => {
    const store = world.components[name] as Component;
    if (Array.isArray(store)) return copyPlain(store[eid]);
    const columns = store as RecordStore;
    const record: Record<string, unknown> = {};
    for (const field of fields ?? Object.keys(columns)) {
      const value = columns[field][eid];
      if (value !== undefined) record[field] = copyPlain(value);
    }
    return record;
  };

const copyPath = ({ paths, w, h }: VectorPathValue) => ({ paths: copyPlain(paths), w, h });

const orElse = (column: Column<unknown>, eid: number, fallback: unknown) => column[eid] ?? fallback;

/** Letter spacing of rows from before it became a share of the font size was in pixels. */
function readTextStyle(
  world: EditorWorld,
  style: FieldValue,
  { ChildOf: parent }: Partial<EntityRow>,
): FieldValue {
  const { letterSpacingUnit, ...fields } = style;
  const spacing = fields.letterSpacing;
  if (letterSpacingUnit === 1 || typeof spacing !== "number" || spacing === 0) return fields;
  const fontSize =
    (fields.fontSize as number | undefined) ??
    (typeof parent === "number" ? world.components.TextStyle.fontSize[parent] : undefined) ??
    16;
  return { ...fields, letterSpacing: spacing / Math.max(1, fontSize) };
}

function readKeyframe(_world: EditorWorld, keyframe: FieldValue): FieldValue {
  if (typeof keyframe.path !== "string") return keyframe;
  return { ...keyframe, path: parseSvgPathData(keyframe.path).geometry };
}

/** Far more than anybody gives one template; a damaged file could hold any number. */
const MOST_IMAGES = 1000;

/** The images of a template. An entry of another kind is an empty slot; those after it keep their places. */
export const readTemplateImages = (images: unknown): string[] =>
  Array.isArray(images)
    ? images.slice(0, MOST_IMAGES).map((image) => (typeof image === "string" ? image : ""))
    : [];

/** A template as it is stored. In older rows its pictures are a list, and no list of its settings lies apart. */
function readTemplate({ images, ...template }: FieldValue): FieldValue {
  if (images === undefined) return template;
  const settings = { ...(isRecord(template.params) && template.params), images: readTemplateImages(images) };
  return { ...template, params: takeEntriesApart(settings) };
}

/** A row with its template as it is stored today: others may have changed it since. */
export const withTodaysTemplate = <Row extends Readonly<Record<string, unknown>>>(row: Row): Row =>
  isRecord(row.Template) && row.Template.images !== undefined
    ? { ...row, Template: readTemplate(row.Template) }
    : row;

/** What a stored value may be, where it is no number. */
export type StoredKind = "number" | "text" | "boolean" | "list" | "record";

type HeldBy<C> = C extends Column<infer T> ? NonNullable<T> : never;
type OtherFields<C> = { [F in keyof C as HeldBy<C[F]> extends number ? never : F]: StoredKind };
/** A component whose values are no numbers has to say what they are. */
type Holds<C> = C extends Tag
  ? { holds?: undefined }
  : C extends Column<unknown>
    ? HeldBy<C> extends number
      ? { holds?: undefined }
      : { holds: StoredKind }
    : keyof OtherFields<C> extends never
      ? { holds?: undefined }
      : { holds: OtherFields<C> };

/** What a component is to those who compare two versions of a layer, bring them together or send what changed. */
interface Meaning {
  /** It counts from what a layer lies in, and is another place or time in another group or scene. */
  within?: "parent";
  /** It is how a person's own timeline looks: no work on the layer, and nobody else gets it. */
  own?: "view";
  /** One value, though it has parts: half of one outline and half of another are none. */
  whole?: true;
  /** Fields that mean nothing without each other. */
  joined?: readonly string[];
  /** Words, in which several people may write at once. */
  letters?: true;
  /** Numbers that move along with what is written before them: what each of several people adds counts. */
  shifts?: true;
  /** One drag sets all of it. */
  gesture?: true;
  /** How a layer itself looks or sounds: a frame or layer that takes its place has it, too. */
  look?: true;
  /** Pixels, which grow with a layer that the Scale tool enlarges: all of its numbers, or some fields. */
  lengths?: true | readonly string[];
  /** What the other fields are settings of: they mean nothing to another one. */
  settingsOf?: string;
  /** A record of settings that people change one by one: each of them is merged and sent by itself. */
  apart?: string;
  /** It follows from no device's own fonts or files: where it differs, somebody changed it. */
  everywhere?: "same";
  /** People set it without an undo step, so it must outlast an undo and redo of its entity's creation. */
  unrecorded?: true;
  /**
   * It makes an entity a part of a layer. Parts of one kind lie above each other, and each kind has an order of its own;
   * of several kinds the "first" counts.
   */
  part?: true | "first";
}

interface Form extends Meaning {
  /** Undefined leaves the field out. Without a writer all that is set is stored. */
  write?: Writer;
  /** Brings a value from an older form into today's. */
  read?(world: EditorWorld, value: FieldValue, row: Partial<EntityRow>): FieldValue;
}

/** Marks of the moment, derived values and live objects. */
type NotStored =
  | "Workarea"
  | "ClipDragOrigin"
  | "KeyframeDragOrigin"
  | "TrimDragOrigin"
  | "Selected"
  | "Hovering"
  | "Dragging"
  | "Culled"
  | "Interactive"
  | "Generating"
  | "Soloed"
  | "Deleted"
  | "Computed"
  | "Cache"
  | "TextCache"
  | "LocalTransform"
  | "WorldTransform"
  | "WorldBounds"
  | "ConstraintCache"
  | "Timeline"
  | "AudioPlayback"
  | "AudioBus"
  | "ShaderHost"
  | "SurfaceHost"
  | "HtmlHost"
  | "ImageDecoder"
  | "VideoDecoder"
  | "SequenceDecoder"
  | "CaptionDecoder"
  | "AudioDecoder";
type StoredName = Exclude<ComponentName, NotStored>;

/**
 * Every stored component in the order of its field. Writing, reading, checking, comparing, merging and sending rows go by
 * this table alone; the compiler names a component that stands neither here nor among those that aren't stored.
 */
const STORED: { [N in StoredName]: Form & Holds<ComponentStores[N]> } = {
  Geometry: {},
  Paint: { part: true },
  Group: {},
  Scene: {},
  Audio: {},
  AdjustmentLayer: {},
  AdjustTargets: {
    holds: { eids: "list" },
    everywhere: "same",
    // A deleted layer's number may become another one's.
    write: (world, eid) => ({
      eids: (world.components.AdjustTargets.eids[eid] ?? []).filter((target) => isLive(world, target)),
    }),
  },
  Effect: { whole: true, part: true },
  LayoutGuides: {
    holds: { entries: "list" },
    unrecorded: true,
    write: ({ components: c }, eid) => ({ entries: copyPlain(c.LayoutGuides.entries[eid] ?? []) }),
  },
  Shadow: { part: true },
  InnerShadow: {},
  ShadowSpread: { lengths: true },
  Stroke: { part: "first" },
  Name: { holds: "text" },
  Key: { holds: "text" },
  MountScript: { holds: { mountId: "text", scriptAssetId: "text" } },
  MountPath: { holds: { mountId: "text", path: "text" } },
  Template: {
    holds: { family: "text", name: "text", params: "record", program: "text" },
    settingsOf: "family",
    apart: "params",
    everywhere: "same",
    read: (_world, template) => readTemplate(template),
  },
  ItemIndex: { everywhere: "same", write: ({ components: c }, eid) => c.ItemIndex[eid] ?? 0 },
  ClipHeight: { own: "view" },
  Expanded: { own: "view", unrecorded: true },
  // The parent stands here in a row; see `serializeEntityRow`.
  IsMask: { part: "first" },
  MaskMode: {},
  SceneFps: {},
  Position: { within: "parent" },
  Offset: { within: "parent" },
  Rotation: { within: "parent" },
  Scale: { within: "parent" },
  UniformScale: { within: "parent" },
  Pivot: { gesture: true },
  AnchorPosition: {},
  Anchor: {},
  Skew: { within: "parent" },
  Size: { gesture: true },
  Flip: { within: "parent" },
  Appearance: { look: true },
  CornerRadius: { look: true, lengths: true },
  CornerSmoothing: { look: true },
  MixedCornerRadius: { look: true, lengths: true },
  Color: {},
  Blur: { look: true, lengths: true },
  AssetId: { holds: "text" },
  ScaleMode: {},
  ImageCrop: { holds: "list" },
  VectorPath: {
    holds: "record",
    write: ({ components: c }, eid) => {
      const path = c.VectorPath[eid];
      if (!path) return undefined;
      return typeof path.polygon === "number" ? { ...copyPath(path), polygon: path.polygon } : copyPath(path);
    },
  },
  TextPath: {
    holds: { path: "record" },
    whole: true,
    write: ({ components: { TextPath } }, eid) =>
      TextPath.path[eid] && {
        path: copyPath(TextPath.path[eid]),
        start: orElse(TextPath.start, eid, 0),
        offset: orElse(TextPath.offset, eid, 0),
      },
  },
  PathStart: { holds: "record" },
  PathTrim: { look: true },
  Shader: { holds: { code: "text", uniforms: "record" }, settingsOf: "code" },
  Volume: { look: true },
  PictureOff: { look: true },
  TypeReel: {
    whole: true,
    write: ({ components: { TypeReel } }, eid) => ({
      scale: orElse(TypeReel.scale, eid, 1),
      width: orElse(TypeReel.width, eid, 0),
      height: orElse(TypeReel.height, eid, 0),
    }),
  },
  Muted: { look: true },
  ColorStop: {},
  StrokeStyle: {
    holds: { dash: "list", sides: "list" },
    look: true,
    lengths: ["width", "dash", "dashOffset", "sides"],
    write: ({ components: { StrokeStyle: style } }, eid) => ({
      width: style.width[eid],
      join: style.join[eid],
      cap: style.cap[eid],
      miterLimit: style.miterLimit[eid],
      ...(style.align[eid] !== undefined && { align: style.align[eid] }),
      ...(style.dash[eid]?.length && { dash: [...style.dash[eid]] }),
      ...(style.dashOffset[eid] && { dashOffset: style.dashOffset[eid] }),
      ...(style.sides[eid] && { sides: [...style.sides[eid]] }),
    }),
  },
  Hidden: { write: flag },
  ClipsContent: { write: flag },
  AutoHeight: { write: flag },
  Sequential: {},
  Playback: { write: data("Playback", ["loop"]) },
  Delay: { within: "parent" },
  PlaybackRate: {},
  Trim: {},
  Transition: {},
  Constraint: {},
  KeepAspectRatio: {},
  KeyframeTrack: { part: true, holds: { property: "text" }, write: data("KeyframeTrack", ["property"]) },
  Keyframe: {
    holds: { easing: "text", path: "text" },
    joined: ["easing", "path"],
    write: (world, eid) => {
      const path = world.components.Keyframe.path[eid];
      const keyframe = data("Keyframe", ["time", "value", "easing"])(world, eid) as object;
      return path ? { ...keyframe, path: serializeVectorPath(path, 6) } : keyframe;
    },
    read: readKeyframe,
  },
  EndAnchor: {},
  TextAnimator: {
    holds: { channels: "record" },
    write: data("TextAnimator", [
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
  },
  Animation: { part: true },
  Caption: { holds: { colors: "list" } },
  Chars: { holds: "text", letters: true },
  TextStyle: {
    holds: { fontFamily: "text", fontWeight: "text", openType: "text" },
    joined: ["leading", "lineHeightUnit"],
    write: (world, eid) => {
      const style = data("TextStyle")(world, eid) as Record<string, unknown>;
      const { lineHeightUnit, ...rest } = style;
      // A share of the font size.
      const row = { ...rest, letterSpacingUnit: 1 };
      return lineHeightUnit === 1 || lineHeightUnit === 2 ? { ...row, lineHeightUnit } : row;
    },
    read: readTextStyle,
  },
  TextRange: {
    part: true,
    shifts: true,
    write: ({ components: { TextRange } }, eid) => ({
      start: orElse(TextRange.start, eid, 0),
      end: orElse(TextRange.end, eid, null),
    }),
  },
  ExportSettings: {
    unrecorded: true,
    holds: {
      templateId: "text",
      format: "text",
      videoCodec: "text",
      audioCodec: "text",
      videoEnabled: "boolean",
      audioEnabled: "boolean",
    },
    write: (world, eid) => ({ templateId: null, ...(data("ExportSettings")(world, eid) as object) }),
  },
};

export interface StoredComponent extends Form {
  name: StoredName;
  holds?: StoredKind | Record<string, StoredKind>;
}

export const STORED_COMPONENTS: readonly StoredComponent[] = Object.entries(STORED).map(([name, form]) => ({
  name: name as StoredName,
  ...form,
}));

/** The names of those stored components for which something holds, such as `({ within }) => within`. */
export const storedNames = (holds: (stored: StoredComponent) => unknown): StoredName[] =>
  STORED_COMPONENTS.filter(holds).map(({ name }) => name);

/** What is stored of one component of an entity. */
export function writeStored(world: EditorWorld, eid: number, { name, write }: StoredComponent): unknown {
  if (write) return write(world, eid);
  return (world.components[name] as Tag).tag === true ? {} : data(name)(world, eid);
}
