/*
 * Carries out one edit of the stored world at a time, from arguments that a model wrote and that
 * count as unknown until they are checked. The edit's name picks a handler from a table; the
 * handler resolves the ids to live entities, changes the world and answers with a small object
 * that names what it touched. Whole records take a longer way: they are parsed as foreign rows,
 * then checked against known codes, number ranges and the project's media, and only then applied.
 * The exported helpers for keys and for reparenting expect an entity id that the caller has
 * already resolved.
 */
import { parseForeignFields, parseForeignRows } from "@canvas/clipboard/parse";
import { takesKeyframes } from "@canvas/edit/animated-value";
import { isRecord } from "@contracts/values";
import { reparentInPlace } from "@document/clips/reparent";
import { keepStackingOrder } from "@document/clips/stacking";
import { deleteLayers, isFrameKey } from "@document/commands";
import { setKeyframe } from "@document/keyframes";
import { deleteKeyframes, findKeyframeTrack, keyframesOf, propertyOf } from "@document/world/animation";
import {
  AnimationPhase,
  AnimationType,
  appendChild,
  BlendMode,
  CaptionType,
  ChildOf,
  type Component,
  ConstraintMode,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  EffectType,
  FontStyle,
  GeometryKind,
  isLayer,
  isLive,
  ListStyle,
  MaskModeCode,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  removeChild,
  ScaleMode,
  StrokeAlign,
  StrokeCap,
  StrokeJoin,
  setComponent,
  stackingOrderOf,
  TextAlign,
  TextAnimatorBasis,
  TextAnimatorOrigin,
  TextBaseline,
  TextCase,
  TextDecoration,
  TextMotion,
  TextPosition,
  TextUnitOrder,
  TransitionType,
} from "@document/world/core";
import {
  applyComponentRecord,
  type EntityRow,
  instantiateEntityRows,
  STORED_COMPONENTS,
} from "@document/world/rows";
import {
  FONT_SIZE,
  type Limits,
  optionalNumberArg,
  PLACE,
  quoted,
  requireNumberArg,
  requireText,
  SIDE,
} from "../protocol/arguments";
import { requireLiveEntity } from "./entities";

/** A change of the stored records themselves. */
export type RecordOp = Record<string, unknown>;

/** Numbers beyond which nothing could be found again on the canvas or the timeline. */
const WIDEST: Readonly<Record<string, Limits>> = {
  Position: PLACE,
  Offset: PLACE,
  Size: SIDE,
  Delay: PLACE,
  Trim: PLACE,
};

type Codes = Readonly<Record<string, unknown>>;

/** Components that are a code, or have fields that are: nothing is drawn of a layer with one that doesn't exist. */
const CODES: Readonly<Record<string, Codes | Readonly<Record<string, Codes>>>> = {
  ...{ Geometry: GeometryKind, Paint: PaintKind, ScaleMode, MaskMode: MaskModeCode },
  Appearance: { blendMode: BlendMode },
  Constraint: { horizontal: ConstraintMode, vertical: ConstraintMode },
  StrokeStyle: { join: StrokeJoin, cap: StrokeCap, align: StrokeAlign },
  Effect: { type: EffectType },
  TextStyle: {
    ...{ fontStyle: FontStyle, textAlign: TextAlign, textBaseline: TextBaseline, textCase: TextCase },
    ...{ textDecoration: TextDecoration, listStyle: ListStyle, textPosition: TextPosition },
  },
  Caption: { type: CaptionType },
  Transition: { type: TransitionType },
  Animation: { type: AnimationType, phase: AnimationPhase },
  TextAnimator: {
    ...{ motion: TextMotion, basis: TextAnimatorBasis, order: TextUnitOrder, origin: TextAnimatorOrigin },
  },
};

/**
 * Walks the table and the value side by side. For a component with coded fields it calls itself
 * per field, so that the error can name the exact place, such as "Effect.type".
 */
function checkCode(name: string, value: unknown, codes: Codes | Readonly<Record<string, Codes>>): void {
  // Object() turns a missing component into an empty object, so its fields read as undefined and
  // pass: a record needs to hold only what it changes.
  for (const [field, inside] of Object.entries(codes))
    if (typeof inside === "object") checkCode(`${name}.${field}`, Object(value)[field], inside as Codes);
  // The first entry tells the two shapes of table apart. If it is an object, this level only
  // groups fields, and the value itself is not compared.
  const known = Object.values(codes);
  if (value !== undefined && typeof known[0] !== "object" && !known.includes(value))
    throw new Error(`${name} can't be ${JSON.stringify(value)}`);
}

/** What the border for foreign rows can't know: what is in this project. */
function checkRow(world: EditorWorld, row: Partial<EntityRow>): void {
  for (const [name, codes] of Object.entries(CODES)) checkCode(name, row[name], codes);
  for (const [name, limits] of Object.entries(WIDEST)) {
    const value = row[name];
    // A component that is a bare number is treated as one field without a name. The label is then
    // "Delay", where a component with fields gives "Position.x".
    const numbers = typeof value === "object" && value !== null ? Object.entries(value) : [["", value]];
    for (const [field, number] of numbers)
      optionalNumberArg(number, `${name}${field && `.${field}`}`, limits);
  }
  const { opacity } = Object(row.Appearance) as { opacity?: unknown };
  optionalNumberArg(opacity, "Appearance.opacity", [0, 1]);
  const { fontSize } = Object(row.TextStyle) as { fontSize?: unknown };
  optionalNumberArg(fontSize, "TextStyle.fontSize", FONT_SIZE);
  if (row.Chars !== undefined) requireText(row.Chars, "Chars");
  // Ids of media are looked up as text, so one that came as a number is compared by its digits.
  if (row.AssetId !== undefined && !world.assets.has(String(row.AssetId)))
    throw new Error(`No media ${quoted(row.AssetId)} — see list_media`);
}

/** A new entity lies in front of those that are there. */
function frontIndex(world: EditorWorld, parent: number | null): number {
  const { Deleted, ItemIndex } = world.components;
  // Without a parent the siblings are the entities that are no one's child; otherwise they are the
  // children of that parent.
  const siblings = queryEntities(world, [
    ItemIndex,
    noneOf(Deleted, ...(parent === null ? [ChildOf("*")] : [])),
    ...(parent === null ? [] : [ChildOf(parent)]),
  ]);
  // Indexes 0, 4 and 2 give 5. The count starts from 0, which is also the answer when there are no
  // siblings.
  return siblings.reduce((front, eid) => Math.max(front, (ItemIndex[eid] ?? 0) + 1), 0);
}

function create(world: EditorWorld, { records, root, parent }: RecordOp) {
  if (!Array.isArray(records) || !records.length || !records.every(isRecord))
    throw new Error("create needs records");
  // The ids in the records are only names by which the rows refer to each other; root has to be
  // one of them.
  const rootId = requireNumberArg(root, "root");
  if (!records.some(({ eid }) => eid === rootId)) throw new Error("create: root not among the records");
  if (records.some(({ MountScript }) => MountScript !== undefined))
    throw new Error("create can't make templates — use place_template, or duplicate one");
  // Parsing, finding the parent and checking each row all come before instantiation, so input
  // refused there has created no entity.
  const rows = parseForeignRows(rootId, records, world.components);
  const under = parent === undefined || parent === null ? null : requireLiveEntity(world, parent, "parent");
  for (const row of rows) {
    checkRow(world, row);
    // Two frames with one key could not be told apart.
    if (isFrameKey(row.Key)) delete row.Key;
    // Rows below the root keep the parent that their record names. Only the root gets its parent
    // and its index from this operation, whatever its record said.
    if (row.eid !== rootId) continue;
    delete row.ChildOf;
    row.ItemIndex = frontIndex(world, under);
  }
  // An empty map leaves the root without a parent, on the canvas itself.
  const parents = new Map(under === null ? [] : [[rootId, under]]);
  const created = instantiateEntityRows(world, rows, parents, (eid) => isLive(world, eid));
  // Whether the root's record could be read shows only once the rows are instantiated, so this
  // check can't stand with the others above.
  if (!isLive(world, created.get(rootId)!)) throw new Error("create: the root's record can't be read");
  // ids leads from each id used in the records to the entity made for it, so that later operations
  // can address the new ones.
  return { root: created.get(rootId), ids: Object.fromEntries(created) };
}

/** The property that a keyframe is to hold, where it can hold a number there. */
function requireProperty(world: EditorWorld, eid: number, name: unknown): string {
  // Texts and paths are refused because a key set here holds a number.
  const known = typeof name === "string" ? propertyOf(name) : undefined;
  if (!known || known.kind === "text" || known.kind === "path")
    throw new Error(
      `No property ${quoted(name)} — use position.x, position.y, scale, rotation, opacity or color`,
    );
  if (!takesKeyframes(world, eid, name as string)) throw new Error(`${eid} has no ${String(name)}`);
  return name as string;
}

export function setPropertyKey(world: EditorWorld, eid: number, { property, time, value, easing }: RecordOp) {
  const name = requireProperty(world, eid, property);
  const { min, max, factor = 1 } = propertyOf(name)!;
  // The bounds are divided by the factor, as the value is checked in the unit in which it is
  // given: a max of 1 with a factor of 0.01 allows up to 100. Where a property has no bound, 1e8
  // stands in for it before the division.
  const limits: Limits = [(min ?? -1e8) / factor, (max ?? 1e8) / factor];
  const keyframe = setKeyframe(world, eid, name, {
    time: requireNumberArg(time, "time", PLACE),
    value: requireNumberArg(value, "value", limits),
    ...(typeof easing === "string" && { easing }),
  });
  return { eid, keyframe };
}

export function removePropertyKeys(world: EditorWorld, eid: number, property: unknown): boolean {
  // A property that is unknown or isn't a text counts as one without a track: the answer is false,
  // not an error.
  const track = typeof property === "string" ? findKeyframeTrack(world, eid, property) : null;
  if (track !== null) deleteKeyframes(world, keyframesOf(world, track));
  return track !== null;
}

/** Puts an entity in front of what another one holds. A layer is seen where it was. */
export function reparent(world: EditorWorld, eid: number, parent: number): void {
  if (isLayer(world, eid)) reparentInPlace(world, eid, parent);
  else {
    const from = parentOf(world, eid);
    // Under the same parent nothing is detached and appended again. A layer doesn't stop here: it
    // still comes to the front.
    if (from === parent) return;
    if (from !== null) removeChild(world, eid, from);
    appendChild(world, eid, parent);
  }
  // The last in the order is in front: moving 9 within 4, 9, 7 gives 4, 7, 9. Filtering first
  // keeps the layer from being listed twice.
  if (isLayer(world, eid))
    keepStackingOrder(world, [...stackingOrderOf(world, parent).filter((other) => other !== eid), eid]);
}

/**
 * Keyed by unknown, so that an unchecked name can be looked up as it came. A Map finds only its
 * own entries, not names that every object inherits.
 */
const OPERATIONS = new Map<unknown, (world: EditorWorld, op: RecordOp) => unknown>([
  [
    "record",
    (world, { eid, record }) => {
      const entity = requireLiveEntity(world, eid, "eid");
      if (!isRecord(record)) throw new Error("record needs a record");
      const row = parseForeignFields(record, world.components);
      // Comes before the move below, so a record with a bad value leaves the entity under its old
      // parent.
      checkRow(world, row);
      const { ChildOf: parent, ...fields } = row;
      // First, so that a place that is given counts in the new parent.
      if (parent !== undefined && parent !== parentOf(world, entity))
        reparent(world, entity, requireLiveEntity(world, parent, "ChildOf"));
      applyComponentRecord(world, entity, fields);
      return { eid };
    },
  ],
  [
    "remove",
    (world, { eid, component }) => {
      const entity = requireLiveEntity(world, eid, "eid");
      // Only components that are stored can be removed; a name that exists in the world but isn't
      // in this list is refused.
      const stored = STORED_COMPONENTS.find(({ name }) => name === component);
      if (!stored) throw new Error(`No component ${quoted(component)}`);
      detachComponent(world, entity, world.components[stored.name] as Component);
      return { eid };
    },
  ],
  ["key", (world, op) => setPropertyKey(world, requireLiveEntity(world, op.eid, "eid"), op)],
  [
    "unkey",
    (world, { eid, property }) => {
      const removed = removePropertyKeys(world, requireLiveEntity(world, eid, "eid"), property);
      return { eid, removed };
    },
  ],
  ["create", create],
  [
    "reparent",
    (world, { eid, parent, x, y }) => {
      const entity = requireLiveEntity(world, eid, "eid");
      reparent(world, entity, requireLiveEntity(world, parent, "parent"));
      // Set after the move, so x and y count in the new parent. Either may be given alone, and
      // what isn't a number is ignored; with neither, Position is left as the move made it.
      const place = {
        ...(typeof x === "number" && { x: requireNumberArg(x, "x", PLACE) }),
        ...(typeof y === "number" && { y: requireNumberArg(y, "y", PLACE) }),
      };
      if (Object.keys(place).length) setComponent(world, entity, world.components.Position, place);
      return { eid, parent };
    },
  ],
  [
    "delete",
    (world, { eid }) => {
      const entity = requireLiveEntity(world, eid, "eid");
      if (isLayer(world, entity)) deleteLayers(world, [entity]);
      else deleteEntity(world, entity);
      return { eid };
    },
  ],
]);

/** Makes one change of the stored records, within a step; answers what came of it. */
export function applyRecordOp(world: EditorWorld, op: unknown): unknown {
  // Anything but a record has no name, and so ends as an unknown op. The cast below relies on
  // this: once a handler is found, op is a record.
  const { op: name } = isRecord(op) ? op : {};
  const run = OPERATIONS.get(name);
  if (!run) throw new Error(`Unknown op ${quoted(name)}`);
  return run(world, op as RecordOp);
}
