/*
 * Registers, for one world, the hooks that run when components for the look of layers are set, and
 * for some also when they are added or removed. Most components are described by small tables
 * passed to hookFields or hookValue, with a fallback, a check on the value and an animation
 * channel. Strokes, characters and text styles have handlers of their own, since their fields
 * depend on each other or on whether the entity is a text range. Those handlers settle the
 * authored columns first, then copy what is needed into Computed, touch the entity and, for
 * strokes and styles, record keyframes for the fields that were given.
 */
import { isFiniteNumber } from "@contracts/values";
import { resetComputedFromAuthored } from "../animation/channels";
import { refreshContainerTiming } from "../animation/clip-timing";
import { recordAutoKeyframe } from "../animation/keyframes";
import { animated } from "../animation/properties";
import {
  BlendMode,
  CaptionType,
  ConstraintMode,
  EffectType,
  FontStyle,
  GeometryKind,
  PaintKind,
  ScaleMode,
  StrokeCap,
  StrokeJoin,
  TextAlign,
  TextBaseline,
  TextCase,
} from "./codes";
import type { ComponentData, ComponentStores, VectorPathValue } from "./components";
import { documentSlots } from "./document-slots";
import { hasComponent, onComponent, touchEntity } from "./entities";
import { finite, hookFields, hookValue, touchOnChange } from "./field-hooks";
import { refreshComputedSize } from "./sizes";
import type { EditorWorld } from "./world";

/**
 * Negative numbers pass unchanged, so a shadow spread may lie below zero.
 */
const finiteOrZero = (value: unknown) => (isFiniteNumber(value) ? value : 0);
/**
 * Clamps to 0 through 1: 1.4 becomes 1 and -0.2 becomes 0. Anything that is not a finite number
 * gives undefined, which leaves the caller to choose what happens then.
 */
const share = (value: unknown) => (isFiniteNumber(value) ? Math.min(1, Math.max(0, value)) : undefined);

/**
 * Checks a path and builds a fresh object from the known fields, so extra properties are dropped
 * and the caller's object is not shared. One shape without a string d refuses the whole path,
 * while an empty list of shapes passes.
 */
function acceptPath(value: unknown): VectorPathValue | undefined {
  const path = value as VectorPathValue | null;
  if (!path || !Array.isArray(path.paths) || !isFiniteNumber(path.w) || !isFiniteNumber(path.h)) {
    return undefined;
  }
  if (!path.paths.every((shape) => typeof shape?.d === "string")) return undefined;
  const accepted: VectorPathValue = {
    paths: path.paths.map(({ d, rule }) => (rule ? { d, rule } : { d })),
    w: path.w,
    h: path.h,
  };
  // An unusable polygon is left out without refusing the path.
  if (isFiniteNumber(path.polygon)) accepted.polygon = path.polygon;
  return accepted;
}

/** Hooks of what layers look like: their place and form, fills, strokes, paths and texts. */
export function registerLookHooks(world: EditorWorld): void {
  registerAppearance(world);
  registerPaint(world);
  registerPathsAndText(world);
}

function registerAppearance(world: EditorWorld): void {
  const c = world.components;
  hookFields(world, c.Position, {
    x: { or: 0, ...animated("position.x") },
    y: { or: 0, ...animated("position.y") },
  });
  hookFields(world, c.Offset, {
    x: { or: 0, ...animated("offset.x") },
    y: { or: 0, ...animated("offset.y") },
  });
  hookValue(world, c.Rotation, { or: 0, ...animated("rotation") });
  hookFields(world, c.Scale, {
    x: { or: 1, ...animated("scale.x") },
    y: { or: 1, ...animated("scale.y") },
  });
  // One number stands for two computed columns but has a single channel, so both columns are
  // spelled out here.
  hookValue(world, c.UniformScale, { or: 1, shows: ["scaleX", "scaleY"], channel: "scale" });
  hookFields(world, c.Anchor, {
    x: { or: 0.5, ...animated("anchor.x") },
    y: { or: 0.5, ...animated("anchor.y") },
  });
  hookFields(world, c.Pivot, { x: { or: 0 }, y: { or: 0 } });
  hookFields(world, c.Skew, {
    x: { or: 0, ...animated("skew.x") },
    y: { or: 0, ...animated("skew.y") },
  });
  hookFields(
    world,
    c.Size,
    // A side that was never set stays as long as it is.
    {
      width: { or: (eid) => c.Computed.width[eid] || 300 },
      height: { or: (eid) => c.Computed.height[eid] || 300 },
    },
    {
      after(eid) {
        // For a text, setting Size does not lead to a refresh of the computed size from here.
        if (c.Geometry[eid] !== GeometryKind.TEXT) refreshComputedSize(world, eid);
      },
    },
  );
  hookFields(world, c.Flip, { x: { or: 1 }, y: { or: 1 } });
  hookFields(world, c.Appearance, {
    opacity: { or: 1, ...animated("opacity") },
    blendMode: { or: BlendMode.SOURCE_OVER },
  });
  hookValue(world, c.CornerRadius, { or: 0, ...animated("vertexRadius") });
  // The computed column has to follow when the component comes and goes, not just when a value is
  // set. Without the removal hook below, a radius of 12 would stay in Computed after its component
  // is gone.
  onComponent(world, "add", c.CornerRadius, (eid) => {
    c.Computed.cornerRadius[eid] = c.CornerRadius[eid] ?? 0;
  });
  onComponent(world, "remove", c.CornerRadius, (eid) => {
    c.Computed.cornerRadius[eid] = 0;
  });
  const corners = {
    topLeft: { or: 0, ...animated("mixedVertexRadius.topLeft") },
    topRight: { or: 0, ...animated("mixedVertexRadius.topRight") },
    bottomRight: { or: 0, ...animated("mixedVertexRadius.bottomRight") },
    bottomLeft: { or: 0, ...animated("mixedVertexRadius.bottomLeft") },
  } as const;
  hookFields(world, c.MixedCornerRadius, corners);
  onComponent(world, "add", c.MixedCornerRadius, (eid) => {
    // Reuses the table given to hookFields: shows names the Computed column of each corner, so a
    // corner is described in one place.
    for (const [corner, { shows }] of Object.entries(corners)) {
      c.Computed[shows][eid] = c.MixedCornerRadius[corner as keyof typeof corners][eid] ?? 0;
    }
  });
  // An unusable value becomes 0 here, unlike the trim fields, which hand the undefined of share
  // on.
  hookValue(world, c.CornerSmoothing, { or: 0, accept: (value) => share(value) ?? 0 });
  hookValue(world, c.Color, { or: 0xe0e0e0, ...animated("color") });
  hookValue(world, c.Blur, { or: 0, ...animated("blur") });
  hookFields(world, c.Constraint, {
    horizontal: { or: ConstraintMode.MIN },
    vertical: { or: ConstraintMode.MIN },
    leastWidth: {},
    leastHeight: {},
  });
  onComponent(world, "remove", c.Constraint, (eid) => {
    // Empties both columns, so that old minimums are not found there when the component is added
    // again.
    c.Constraint.leastWidth[eid] = c.Constraint.leastHeight[eid] = undefined;
  });
  hookFields(world, c.KeepAspectRatio, { width: { or: 1 }, height: { or: 1 } });
}

function registerPaint(world: EditorWorld): void {
  const c = world.components;
  hookValue(
    world,
    c.Paint,
    { or: PaintKind.SOLID },
    {
      after(eid) {
        documentSlots.paintChanged(world, eid);
        refreshContainerTiming(world, eid);
      },
    },
  );
  hookFields(world, c.ColorStop, {
    offset: { or: 0, ...animated("stop.offset") },
    color: { or: 0xffffff, ...animated("stop.color") },
    opacity: { or: 1, ...animated("stop.opacity") },
  });
  for (const tag of [c.Stroke, c.Shadow, c.InnerShadow, c.Muted, c.PictureOff]) touchOnChange(world, tag);
  registerStrokeStyle(world);
  hookValue(world, c.ShadowSpread, { or: 0, accept: finiteOrZero });
  hookFields(world, c.Effect, {
    type: { or: EffectType.BRIGHTNESS },
    value: { or: 0.5, ...animated("effect.value") },
  });
  hookFields(world, c.Shader, { code: { or: "" }, uniforms: { or: null } });
  hookValue(
    world,
    c.AssetId,
    { or: "" },
    {
      // The media binding is refreshed before the timing, so the container is timed with the new
      // asset already bound.
      after(eid) {
        documentSlots.refreshMediaBinding(world, eid);
        refreshContainerTiming(world, eid);
      },
    },
  );
  hookValue(world, c.ScaleMode, { or: ScaleMode.FIT });
  hookValue(world, c.ImageCrop, {
    // Takes a non-empty list of finite numbers and stores a copy; a single bad entry refuses the
    // whole crop.
    accept: (crop) =>
      Array.isArray(crop) && crop.length > 0 && crop.every(isFiniteNumber) ? [...crop] : undefined,
  });
  hookValue(world, c.Volume, { or: 0, ...animated("volume") });
}

function registerStrokeStyle(world: EditorWorld): void {
  const c = world.components;
  const { StrokeStyle: style, Computed } = c;
  const atLeastZero = (value: number) => Math.max(0, value);
  // Undoing the first change of a stroke takes its settings away.
  onComponent(world, "remove", style, (eid) => resetComputedFromAuthored(world, eid));
  // Each plain field takes the given value, else the stored one, else a default. Setting just a
  // cap therefore keeps a stored width of 4, and a set without data fills in what is still
  // missing.
  onComponent(world, "set", style, (eid, data: ComponentData<ComponentStores["StrokeStyle"]> = {}) => {
    style.width[eid] = data.width ?? style.width[eid] ?? 1;
    style.join[eid] = data.join ?? style.join[eid] ?? StrokeJoin.MITER;
    style.cap[eid] = data.cap ?? style.cap[eid] ?? StrokeCap.BUTT;
    style.miterLimit[eid] = data.miterLimit ?? style.miterLimit[eid] ?? 3;
    style.align[eid] = data.align ?? style.align[eid] ?? 0;

    // The dash comes as a list or as length and gap, and both forms are kept in step. A list wins
    // when both are given, and naming dash with undefined clears it, which is why the key is
    // tested and not the value.
    if ("dash" in data) {
      const given = data.dash;
      // A list without a positive entry means no dash. Otherwise negatives become 0: [8, -2] is
      // stored as [8, 0].
      const dash = given?.some((length) => length > 0) ? given.map(atLeastZero) : undefined;
      style.dash[eid] = dash;
      style.dashLength[eid] = dash?.[0] ?? 0;
      // A single entry serves as its own gap: [6] gives length 6 and gap 6.
      style.dashGap[eid] = dash?.[1] ?? dash?.[0] ?? 0;
    } else if (data.dashLength !== undefined || data.dashGap !== undefined) {
      // The number not given comes from the stored one, and the list is rebuilt from the two. With
      // [8, 3, 2, 3] stored, a gap of 5 leaves [8, 5].
      const length = atLeastZero(data.dashLength ?? style.dashLength[eid] ?? 0);
      const gap = atLeastZero(data.dashGap ?? style.dashGap[eid] ?? 0);
      style.dashLength[eid] = length;
      style.dashGap[eid] = gap;
      style.dash[eid] = length > 0 || gap > 0 ? [length, gap] : undefined;
    } else {
      const dash = style.dash[eid];
      // Nothing about dashes was given, so this just fills numbers that are missing, from the
      // stored list if there is one.
      style.dashLength[eid] ??= dash?.[0] ?? 0;
      style.dashGap[eid] ??= dash?.[1] ?? dash?.[0] ?? 0;
    }
    style.dashOffset[eid] = data.dashOffset ?? style.dashOffset[eid] ?? 0;
    if ("sides" in data) {
      // Exactly four widths are accepted; naming sides with anything else clears them.
      style.sides[eid] = data.sides?.length === 4 ? data.sides.map(atLeastZero) : undefined;
    }

    Computed.dash[eid] = style.dashLength[eid];
    Computed.dashGap[eid] = style.dashGap[eid];
    Computed.dashOffset[eid] = style.dashOffset[eid];
    Computed.strokeWidth[eid] = style.width[eid];
    touchEntity(world, eid);
    // Keyframes are recorded for what the caller gave, not for kept or default values. A list
    // covers both channels: [6, 2] records stroke.dash and stroke.dashGap.
    const dashGiven = data.dash !== undefined;
    if (data.width !== undefined) recordAutoKeyframe(world, eid, "stroke.width");
    if (dashGiven || data.dashLength !== undefined) recordAutoKeyframe(world, eid, "stroke.dash");
    if (dashGiven || data.dashGap !== undefined) recordAutoKeyframe(world, eid, "stroke.dashGap");
    if (data.dashOffset !== undefined) recordAutoKeyframe(world, eid, "stroke.dashOffset");
  });
}

/** The fields of a text, with what a whole text shows when they were never set. */
const TEXT_DEFAULTS = {
  leading: 1,
  fontSize: 16,
  fontFamily: "Arial",
  fontWeight: "400",
  fontStyle: FontStyle.NORMAL,
  textAlign: TextAlign.LEFT,
  textBaseline: TextBaseline.TOP,
  textCase: TextCase.ORIGINAL,
  letterSpacing: 0,
  textDecoration: 0,
  paragraphSpacing: 0,
  paragraphIndent: 0,
  verticalTrim: 0,
  listStyle: 0,
  listLevel: 1,
  listSpacing: 0,
  hangingList: 0,
  textPosition: 0,
  lineHeightUnit: 0,
} as const;

/** What a styled range of a text may change. */
const RANGE_FIELDS = [
  "leading",
  "fontSize",
  "fontFamily",
  "fontWeight",
  "fontStyle",
  "textAlign",
  "textBaseline",
  "textCase",
  "letterSpacing",
  "textDecoration",
  "textPosition",
  "listStyle",
  "listLevel",
  "openType",
] as const;

function registerPathsAndText(world: EditorWorld): void {
  const c = world.components;
  hookValue(world, c.VectorPath, { accept: acceptPath });
  hookValue(world, c.PathStart, {
    accept(value) {
      const start = value as { first?: unknown; reverse?: unknown } | null;
      if (!Array.isArray(start?.first) || !start.first.every(isFiniteNumber)) return undefined;
      if (!Array.isArray(start.reverse)) return undefined;
      return { first: [...start.first], reverse: start.reverse.map(Boolean) };
    },
  });
  hookFields(world, c.TextPath, {
    path: {
      accept(value) {
        const path = acceptPath(value);
        // Deletes from the copy made by acceptPath, so the path handed in keeps its polygon.
        if (path) delete path.polygon;
        return path;
      },
    },
    start: { or: 0, accept: finite },
    offset: { or: 0, accept: finite, ...animated("textPath.offset") },
  });
  hookFields(world, c.PathTrim, {
    start: { or: 0, accept: share, ...animated("trim.start") },
    end: { or: 1, accept: share, ...animated("trim.end") },
    offset: { or: 0, accept: finite, ...animated("trim.offset") },
    mode: { or: 0, accept: (mode) => (mode === 0 || mode === 1 ? mode : undefined) },
  });

  onComponent(world, "set", c.Chars, (eid, given: string | undefined) => {
    const write = () => {
      // An empty string is kept as given; "Text" appears when there is neither a given nor a
      // stored value.
      c.Chars[eid] = given ?? c.Chars[eid] ?? "Text";
      c.Computed.chars[eid] = c.Chars[eid];
      touchEntity(world, eid);
    };
    // A range writes directly, while a whole text writes inside keepTextInPlace.
    if (hasComponent(world, eid, c.TextRange)) write();
    else documentSlots.keepTextInPlace(world, eid, write);
  });

  onComponent(world, "set", c.TextStyle, (eid, data: Record<string, unknown> = {}) => {
    const columns = c.TextStyle as Record<string, unknown[]>;
    // A range stores just the fields named in data, without defaults, Computed values or
    // keyframes. Filling in defaults would make a range that changes one field override the others
    // as well.
    if (hasComponent(world, eid, c.TextRange)) {
      for (const field of RANGE_FIELDS) if (field in data) columns[field][eid] = data[field];
      touchEntity(world, eid);
      return;
    }
    documentSlots.keepTextInPlace(world, eid, () => {
      for (const [field, fallback] of Object.entries(TEXT_DEFAULTS)) {
        columns[field][eid] = data[field] ?? columns[field][eid] ?? fallback;
      }
      // Null and an empty string both clear the features; leaving the key out keeps them.
      if ("openType" in data) c.TextStyle.openType[eid] = (data.openType as string | null) || undefined;
      c.Computed.fontSize[eid] = c.TextStyle.fontSize[eid];
      c.Computed.letterSpacing[eid] = c.TextStyle.letterSpacing[eid];
      c.Computed.leading[eid] = c.TextStyle.leading[eid];
      touchEntity(world, eid);
      // These are the three fields copied to Computed above; a change of fontFamily, for instance,
      // records no keyframe here.
      for (const field of ["fontSize", "letterSpacing", "leading"]) {
        if (data[field] !== undefined) recordAutoKeyframe(world, eid, `textStyle.${field}`);
      }
    });
  });

  hookFields(world, c.TextRange, { start: { or: 0 }, end: { or: null } });
  hookFields(world, c.Caption, {
    type: { or: CaptionType.CLASSIC },
    colors: { or: [0xffffff] },
    verticalAlign: {},
  });
  hookFields(world, c.TypeReel, { scale: { or: 1 }, width: { or: 0 }, height: { or: 0 } });
}
