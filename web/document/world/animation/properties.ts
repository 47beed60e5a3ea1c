import type { Column, Component, ComponentStores, RecordStore } from "../core/components";
import type { EditorWorld } from "../core/world";

/** How a value is written, in panels and in the timeline alike. */
export interface ValueDisplay {
  /** What is shown for a stored 1. */
  factor?: number;
  /** Between what is stored and what is shown, where no factor says it. */
  ui?: { toUi(stored: number): number; fromUi(shown: number): number };
  unit?: string;
  decimals?: number;
  step?: number;
  /** Limits of what is shown. */
  min?: number;
  max?: number;
}

interface PropertyRecord extends ValueDisplay {
  label: string;
  /** The component that holds the authored value, with the field where it has several. */
  from: string;
  /** The field of `Computed` that shows it; none where the authored value is what is shown. */
  shows?: keyof ComponentStores["Computed"];
  /** What is shown without an authored value. Absent for what is worked out elsewhere. */
  rest?: unknown;
  /** Keyed together with this one: a keyframe of one moves with that of the other. */
  partner?: string;
  /** Measured in pixels, so that the Scale tool scales it; a "box" is resized by whoever scales the layer itself. */
  length?: "box" | "look";
  kind?: "number" | "color" | "text" | "path" | "progress";
}

const PERCENT = { factor: 100, unit: "%" } as const;
const SHARE = { ...PERCENT, min: 0, max: 100 } as const;
const ANGLE = { unit: "°", decimals: 2 } as const;
const LENGTH = { min: 0, decimals: 2, length: "look" } as const;

/**
 * Every value of a layer, or of what hangs on one, that can have keyframes. Fields, keyframe buttons, the timeline's
 * rows, the Scale tool and the frame loop go by this table alone. Its names are stored with the tracks.
 */
const PROPERTIES = {
  "position.x": {
    label: "Position X",
    from: "Position.x",
    shows: "positionX",
    rest: 0,
    partner: "position.y",
    length: "box",
  },
  "position.y": {
    label: "Position Y",
    from: "Position.y",
    shows: "positionY",
    rest: 0,
    partner: "position.x",
    length: "box",
  },
  "anchor.x": {
    label: "Anchor X",
    from: "Anchor.x",
    shows: "anchorX",
    rest: 0.5,
    partner: "anchor.y",
    ...PERCENT,
  },
  "anchor.y": {
    label: "Anchor Y",
    from: "Anchor.y",
    shows: "anchorY",
    rest: 0.5,
    partner: "anchor.x",
    ...PERCENT,
  },
  "offset.x": {
    label: "Offset X",
    from: "Offset.x",
    shows: "offsetX",
    rest: 0,
    partner: "offset.y",
    length: "box",
  },
  "offset.y": {
    label: "Offset Y",
    from: "Offset.y",
    shows: "offsetY",
    rest: 0,
    partner: "offset.x",
    length: "box",
  },
  rotation: { label: "Rotation", from: "Rotation", shows: "rotation", rest: 0, ...ANGLE },
  "scale.x": { label: "Scale X", from: "Scale.x", shows: "scaleX", partner: "scale.y", ...PERCENT },
  "scale.y": { label: "Scale Y", from: "Scale.y", shows: "scaleY", partner: "scale.x", ...PERCENT },
  scale: { label: "Scale", from: "UniformScale", shows: "scaleX", ...PERCENT },
  "skew.x": { label: "Skew X", from: "Skew.x", shows: "skewX", rest: 0, partner: "skew.y", ...ANGLE },
  "skew.y": { label: "Skew Y", from: "Skew.y", shows: "skewY", rest: 0, partner: "skew.x", ...ANGLE },
  width: { label: "Width", from: "Size.width", shows: "width", partner: "height", min: 1, length: "box" },
  height: { label: "Height", from: "Size.height", shows: "height", partner: "width", min: 1, length: "box" },
  opacity: { label: "Opacity", from: "Appearance.opacity", shows: "opacity", rest: 1, ...SHARE },
  color: { label: "Color", from: "Color", shows: "color", rest: 0, kind: "color" },
  blur: { label: "Blur", from: "Blur", shows: "blur", rest: 0, ...LENGTH },
  volume: {
    label: "Volume",
    from: "Volume",
    shows: "volume",
    rest: 0,
    decimals: 1,
    unit: " dB",
    min: -60,
    max: 12,
  },
  "effect.value": { label: "Amount", from: "Effect.value", shows: "value", decimals: 2, step: 0.01 },
  "stroke.width": { label: "Weight", from: "StrokeStyle.width", shows: "strokeWidth", rest: 1, ...LENGTH },
  "stroke.dash": { label: "Dash", from: "StrokeStyle.dashLength", shows: "dash", rest: 0, ...LENGTH },
  "stroke.dashGap": { label: "Gap", from: "StrokeStyle.dashGap", shows: "dashGap", rest: 0, ...LENGTH },
  "stroke.dashOffset": {
    label: "Dash offset",
    from: "StrokeStyle.dashOffset",
    shows: "dashOffset",
    rest: 0,
    decimals: 2,
    length: "look",
  },
  path: { label: "Path", from: "VectorPath", shows: "path", kind: "path" },
  "trim.start": { label: "Trim start", from: "PathTrim.start", shows: "trimStart", rest: 0, ...SHARE },
  "trim.end": { label: "Trim end", from: "PathTrim.end", shows: "trimEnd", rest: 1, ...SHARE },
  "trim.offset": {
    label: "Trim offset",
    from: "PathTrim.offset",
    shows: "trimOffset",
    rest: 0,
    ...PERCENT,
  },
  "textPath.offset": {
    label: "Path offset",
    from: "TextPath.offset",
    shows: "textPathOffset",
    rest: 0,
    ...PERCENT,
  },
  vertexRadius: { label: "Corner radius", from: "CornerRadius", shows: "cornerRadius", rest: 0, ...LENGTH },
  "mixedVertexRadius.topLeft": {
    label: "Top left radius",
    from: "MixedCornerRadius.topLeft",
    shows: "cornerRadiusTopLeft",
    rest: 0,
    ...LENGTH,
  },
  "mixedVertexRadius.topRight": {
    label: "Top right radius",
    from: "MixedCornerRadius.topRight",
    shows: "cornerRadiusTopRight",
    rest: 0,
    ...LENGTH,
  },
  "mixedVertexRadius.bottomRight": {
    label: "Bottom right radius",
    from: "MixedCornerRadius.bottomRight",
    shows: "cornerRadiusBottomRight",
    rest: 0,
    ...LENGTH,
  },
  "mixedVertexRadius.bottomLeft": {
    label: "Bottom left radius",
    from: "MixedCornerRadius.bottomLeft",
    shows: "cornerRadiusBottomLeft",
    rest: 0,
    ...LENGTH,
  },
  "stop.offset": { label: "Position", from: "ColorStop.offset", shows: "stopOffset", rest: 0, ...SHARE },
  "stop.color": { label: "Color", from: "ColorStop.color", shows: "stopColor", rest: 0, kind: "color" },
  "stop.opacity": { label: "Opacity", from: "ColorStop.opacity", shows: "stopOpacity", rest: 1, ...SHARE },
  chars: { label: "Text", from: "Chars", shows: "chars", rest: "", kind: "text" },
  "textAnimator.progress": { label: "Progress", from: "TextAnimator.progress", kind: "progress" },
  "textStyle.fontSize": {
    label: "Font size",
    from: "TextStyle.fontSize",
    shows: "fontSize",
    rest: 16,
    min: 1,
    length: "box",
  },
  "textStyle.letterSpacing": {
    label: "Letter spacing",
    from: "TextStyle.letterSpacing",
    shows: "letterSpacing",
    rest: 0,
    ...PERCENT,
    decimals: 1,
    min: -100,
    max: 1000,
  },
  "textStyle.leading": {
    label: "Line height",
    from: "TextStyle.leading",
    shows: "leading",
    rest: 1,
    ...PERCENT,
    min: 0,
    max: 1200,
  },
} as const satisfies Record<string, PropertyRecord>;

export type PropertyName = keyof typeof PROPERTIES;

// Names come from stored files: none may meet what every object has.
const records: Readonly<Record<string, PropertyRecord>> = Object.assign(Object.create(null), PROPERTIES);

/** What is known of a property; undefined for those of a family, such as a shader's parameters. */
export const propertyOf = (name: string): PropertyRecord | undefined => records[name];

export function propertyLabel(name: string): string {
  const known = propertyOf(name);
  if (known) return known.label;
  const last = name.split(".").at(-1) ?? name;
  const words = last.replace(/([a-z0-9])([A-Z])/g, "$1 $2").toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

export const linkedChannel = (name: string): string | null => propertyOf(name)?.partner ?? null;

/** The tracks whose values the Scale tool scales. */
export const lengthProperties = (length: "box" | "look"): string[] =>
  Object.keys(records).filter((name) => records[name].length === length);

/** A property in one world: what the user set, and what is shown at the current time. */
export interface Channel {
  /** The component that holds the authored value. */
  readonly component: Component;
  /** The component's field; null for one with a single column. */
  readonly field: string | null;
  readonly authored: Column<unknown>;
  readonly computed: Column<unknown>;
  readonly rest: unknown;
}
export type ChannelTable = Readonly<Record<string, Channel>>;

const tables = new WeakMap<ComponentStores, ChannelTable>();

/** The properties by name, bound to the world's columns. */
export function getChannelTable({ components }: EditorWorld): ChannelTable {
  const known = tables.get(components);
  if (known) return known;
  const bind = ({ from, shows, rest }: PropertyRecord): Channel => {
    const [name, field = null] = from.split(".");
    const component = components[name as keyof ComponentStores] as Component;
    const authored = (field === null ? component : (component as RecordStore)[field]) as Column<unknown>;
    return { component, field, authored, computed: shows ? components.Computed[shows] : authored, rest };
  };
  const table = Object.fromEntries(Object.entries(records).map(([name, record]) => [name, bind(record)]));
  tables.set(components, table);
  return table;
}

/** How a hook shows and keys the field of a property. */
export const animated = <N extends PropertyName>(name: N) => ({
  shows: (records[name].shows ?? []) as keyof ComponentStores["Computed"],
  channel: name,
});
