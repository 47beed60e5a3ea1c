/*
 * Turns the props of a program's elements into component writes on an entity. applyEcsProperty
 * looks a name up in one table of setters; a setter checks the value, converts it to the stored
 * form and writes it, throwing with the prop's name when the value does not fit. Numeric props and
 * colors mostly pass through `animated`, which also accepts a list of keyframes. Several setters
 * look at components the entity already has, so its kind must be set before such props.
 * Transitions get a second check that depends on the parent.
 */
import { parseForeignFields } from "@canvas/clipboard/parse";
import { isRecord } from "@contracts/values";
import { isFrameKey } from "@document/commands";
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  AnimationPhase,
  AnimationType,
  appendChild,
  attachComponent,
  CaptionType,
  ChildOf,
  type Component,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  EffectType,
  FontStyle,
  GeometryKind,
  hasComponent,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  ScaleMode,
  setComponent,
  TextAlign,
  TextBaseline,
  TransitionType,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { applyComponents } from "@document/world/rows";
import {
  admitShaderProgram,
  type EffectParams,
  findLayerEffect,
  paintIdFor,
  readEffectParams,
  shaderEffectDefinition,
  writeEffectParams,
} from "@picture/effects";
import {
  codeOf,
  colorOf,
  findCode,
  framesOf,
  mustBe,
  numberOf,
  parseKeyframeList,
  textOf,
  wrongValue,
} from "./values";

/** What programs may set on a node that is there already. */
export const PATCH_PROP_KEYS = [
  ...["key", "scene", "name", "x", "y", "offsetX", "offsetY", "width", "height", "rotation", "opacity"],
  ...["cornerRadius", "start", "end", "sourceIn", "sourceOut", "syncTo", "transition", "animations", "fill"],
  ...["src", "objectFit", "wgsl", "uniforms", "volume", "muted", "fontFamily", "fontSize", "fontWeight"],
  ...[
    "fontStyle",
    "color",
    "textAlign",
    "textBaseline",
    "offset",
    "preset",
    "colors",
    "verticalAlign",
    "seed",
  ],
] as const;

const RECTANGLES = "a rectangle geometry (`<rect>`, `<group>`, `<html>`, `<image>`, `<video>`)";
const ANIMATION_ENTRIES = "{ type, phase?, duration?, delay? } objects";
/**
 * Lowest volume in dB that a keyframe may hold; a plain value is not raised to it.
 */
const LEAST_VOLUME = -60;
const ANIMATION_SECONDS = 0.5;
const TRANSITION_SECONDS = 0.5;
const TEXT_ANIMATIONS: readonly number[] = [
  AnimationType.SCRAMBLE,
  AnimationType.APPEAR_CHAR,
  AnimationType.APPEAR_WORD,
];

/**
 * The name is handed along for error messages, and so that one converter can serve several props.
 */
type Setter = (world: EditorWorld, eid: number, value: unknown, name: string) => void;

/** A number that may change over time: `write` gets the first value, and the channel all of them. */
const animated =
  (
    channelOf: (world: EditorWorld, eid: number) => string,
    convert: (name: string, value: unknown, isKey: boolean) => number,
    write: (world: EditorWorld, eid: number, value: number) => void,
  ): Setter =>
  (world, eid, value, name) => {
    // The whole list is parsed before the world is touched, so a bad entry throws while the old
    // track is still in place.
    const keys = Array.isArray(value)
      ? parseKeyframeList(name, value, world.frameRate, (one) => convert(name, one, true))
      : [];
    // The stored value starts as the first keyframe's. An empty array gives no keys, so the array
    // itself goes to `convert` as if it were a plain value.
    const first = keys[0]?.value ?? convert(name, value, false);
    // Cleared for plain values too: setting `x` to 10 after a list of keyframes ends that
    // animation instead of leaving a track beside the new value. The new keys go in after the
    // write.
    replaceTrackKeyframes(world, eid, channelOf(world, eid), []);
    write(world, eid, first);
    if (keys.length) replaceTrackKeyframes(world, eid, channelOf(world, eid), keys);
  };

const at = (channel: string) => () => channel;
const rounded = (name: string, value: unknown) => Math.round(numberOf(name, value));
/**
 * Rounds before it compares, so -0.4 passes as zero while -0.6 becomes -1 and throws.
 */
function notNegative(name: string, value: unknown): number {
  const number = rounded(name, value);
  if (number < 0) throw new Error(`\`${name}\` must be >= 0`);
  return number;
}

/**
 * Keeps fractions, unlike `notNegative`: 0.4 stays 0.4, and -0.4 throws.
 */
function lengthOf(name: string, value: unknown): number {
  const length = numberOf(name, value);
  if (length < 0) throw new Error(`\`${name}\` must be >= 0`);
  return length;
}

function tag(
  world: EditorWorld,
  eid: number,
  component: "InnerShadow" | "Muted",
  name: string,
  value: unknown,
): void {
  if (typeof value !== "boolean") throw wrongValue(name, "a boolean", value);
  if (value) attachComponent(world, eid, world.components[component]);
  else detachComponent(world, eid, world.components[component]);
}

/**
 * Color stops share the prop names `opacity` and `color` with other entities but keep them in
 * their own component and under their own channels, hence the question in those setters.
 */
const isStop = (world: EditorWorld, eid: number) => hasComponent(world, eid, world.components.ColorStop);

/** The live children of one kind. */
export const partsOf = (world: EditorWorld, eid: number, kind: Component) =>
  queryEntities(world, [kind, noneOf(world.components.Deleted), ChildOf(eid)]);

/**
 * Looks at live direct children, and keeps those whose paint kind is among the given ones.
 */
const fillsOf = (world: EditorWorld, eid: number, ...kinds: number[]) =>
  partsOf(world, eid, world.components.Paint).filter((one) => kinds.includes(world.components.Paint[one]!));

/**
 * Guards a setter by what the entity is. Called ahead of the write, so a misplaced prop changes
 * nothing.
 */
const only = (isIt: boolean, name: string, where: string) => {
  if (!isIt) throw new Error(`\`${name}\` only applies to ${where}`);
};

const textStyle =
  (field: "fontStyle" | "textAlign" | "textBaseline", codes: Readonly<Record<string, number>>): Setter =>
  (world, eid, value, name) =>
    setComponent(world, eid, world.components.TextStyle, { [field]: codeOf(name, codes, value) });

/**
 * Checks one entry and converts it without writing, which lets the `animations` setter refuse a
 * list before it deletes anything. Left out fields fall back to "in", half a second and no delay;
 * an explicit null does not, as defaults fill in for undefined alone.
 */
function parseAnimationEntry(world: EditorWorld, eid: number, entry: unknown) {
  if (!isRecord(entry)) throw mustBe("`animations` entries", ANIMATION_ENTRIES, entry);
  const { type, phase = "in", duration = ANIMATION_SECONDS, delay = 0 } = entry;
  if (typeof type !== "string") throw mustBe("animation `type`", "a string", type);
  const code = findCode(AnimationType, type);
  if (code === undefined) throw new Error(`invalid animation type: "${type}"`);
  // Reads the geometry as it is now, so a text element must have its geometry before its
  // animations are set.
  if (TEXT_ANIMATIONS.includes(code) && world.components.Geometry[eid] !== GeometryKind.TEXT)
    throw new Error(`animation type "${type}" only applies to text elements`);
  const way = findCode(AnimationPhase, String(phase));
  if (way === undefined) throw mustBe("animation `phase`", '"in" or "out"', phase);
  const lasts = framesOf(duration, world.frameRate);
  // Null means that the value is no time at all, which is kept apart from a time that is too
  // short. The range is then checked in frames, the unit that is stored.
  if (lasts === null) throw mustBe("animation `duration`", "a time value", duration);
  if (lasts <= 0) throw new Error("animation `duration` must be > 0");
  const waits = framesOf(delay, world.frameRate);
  if (waits === null) throw mustBe("animation `delay`", "a time value", delay);
  if (waits < 0) throw new Error("animation `delay` must be >= 0");
  return { type: code, phase: way, duration: lasts, delay: waits };
}

/**
 * Checks and converts nothing: the color that `colorOf` answers is dropped, and the setter stores
 * the value as it was given.
 */
function readUniform(name: string, value: unknown): void {
  const subject = `uniform \`${name}\``;
  if (typeof value === "string") colorOf(subject, value);
  else if (Array.isArray(value)) {
    // [0.2, 0.4] passes; [1] is too short, and ["1", 2] fails because Number.isFinite does not
    // convert strings.
    if (value.length < 2 || value.length > 4 || !value.every(Number.isFinite))
      throw mustBe(subject, "an array of 2-4 finite numbers", value);
  } else if (typeof value !== "number") throw mustBe(subject, "a number, number array, or CSS color", value);
  else if (!Number.isFinite(value)) throw mustBe(subject, "finite", value);
}

/**
 * Setters run one at a time in whatever order the caller applies the props; nothing here sorts
 * them. A new entry becomes settable through applyEcsProperty by its key alone.
 */
const SETTERS: Readonly<Record<string, Setter>> = {
  name: (world, eid, value, name) => {
    if (typeof value !== "string") throw wrongValue(name, "a string", value);
    setComponent(world, eid, world.components.Name, value);
  },
  key: (world, eid, value, name) => setComponent(world, eid, world.components.Key, textOf(name, value)),
  scene: (world, eid, value, name) => {
    const { ClipsContent, Geometry, Key, Playback, Scene } = world.components;
    const key = textOf(name, value);
    only(Geometry[eid] === GeometryKind.RECT, name, RECTANGLES);
    // Clipping and the playback defaults come with the first `scene`. Setting it again changes the
    // key alone, so a playback state that has changed since is not reset.
    if (!hasComponent(world, eid, Scene)) {
      attachComponent(world, eid, Scene);
      attachComponent(world, eid, ClipsContent);
      setComponent(world, eid, Playback, { playing: 0, loop: 1, speed: 1 });
    }
    setComponent(world, eid, Key, key);
  },
  x: animated(at("position.x"), rounded, (world, eid, x) =>
    setComponent(world, eid, world.components.Position, { x }),
  ),
  y: animated(at("position.y"), rounded, (world, eid, y) =>
    setComponent(world, eid, world.components.Position, { y }),
  ),
  offsetX: animated(at("offset.x"), numberOf, (world, eid, x) =>
    setComponent(world, eid, world.components.Offset, { x }),
  ),
  offsetY: animated(at("offset.y"), numberOf, (world, eid, y) =>
    setComponent(world, eid, world.components.Offset, { y }),
  ),
  width: animated(at("width"), notNegative, (world, eid, width) => resizeEntity(world, eid, { width })),
  height: animated(at("height"), notNegative, (world, eid, height) => resizeEntity(world, eid, { height })),
  rotation: animated(at("rotation"), numberOf, (world, eid, degrees) =>
    setComponent(world, eid, world.components.Rotation, degrees),
  ),
  opacity: animated(
    (world, eid) => (isStop(world, eid) ? "stop.opacity" : "opacity"),
    (name, value) => Math.min(1, Math.max(0, numberOf(name, value))),
    (world, eid, opacity) =>
      setComponent(
        world,
        eid,
        isStop(world, eid) ? world.components.ColorStop : world.components.Appearance,
        { opacity },
      ),
  ),
  cornerRadius: animated(at("vertexRadius"), notNegative, (world, eid, radius) =>
    setComponent(world, eid, world.components.CornerRadius, radius),
  ),
  volume: animated(
    at("volume"),
    (name, value, isKey) => {
      // Infinities pass here, so a plain -Infinity is stored as it is.
      if (typeof value !== "number" || Number.isNaN(value)) throw wrongValue(name, "a number (dB)", value);
      // Keyframes are held at -60 or above: -80 and -Infinity both become -60, which gives the
      // values between two keys a finite start and end.
      return isKey ? Math.max(LEAST_VOLUME, value) : value;
    },
    (world, eid, volume) => setComponent(world, eid, world.components.Volume, volume),
  ),
  // The guard has to come before `animated` touches any track, so the animated setter is made
  // inside, once the entity is known to carry a color. A stop writes its own component and the
  // `stop.color` channel, the others Color and `color`.
  color: (world, eid, value, name) => {
    const { Color, ColorStop, Paint, Shadow, Stroke } = world.components;
    const isColored = [ColorStop, Paint, Shadow, Stroke].some((kind) => hasComponent(world, eid, kind));
    only(isColored, name, "paints or color stops");
    const write = animated(at(isStop(world, eid) ? "stop.color" : "color"), colorOf, (_world, _eid, color) =>
      isStop(world, eid)
        ? setComponent(world, eid, ColorStop, { color })
        : setComponent(world, eid, Color, color),
    );
    write(world, eid, value, name);
  },
  strokeWidth: animated(at("stroke.width"), lengthOf, (world, eid, width) =>
    setComponent(world, eid, world.components.StrokeStyle, { width }),
  ),
  blur: animated(at("blur"), lengthOf, (world, eid, blur) =>
    setComponent(world, eid, world.components.Blur, blur),
  ),
  spread: (world, eid, value, name) => {
    only(hasComponent(world, eid, world.components.Shadow), name, "<Shadow>");
    setComponent(world, eid, world.components.ShadowSpread, numberOf(name, value));
  },
  inner: (world, eid, value, name) => {
    only(hasComponent(world, eid, world.components.Shadow), name, "<Shadow>");
    tag(world, eid, "InnerShadow", name, value);
  },
  // A name that findLayerEffect knows wins over the codes of EffectType. Such an effect is stored
  // as type SHADER, with the id of its definition in place of shader code.
  type: (world, eid, value, name) => {
    const { Effect, Shader } = world.components;
    only(hasComponent(world, eid, Effect), name, "<Effect>");
    const definition = findLayerEffect(textOf(name, value));
    if (!definition) {
      setComponent(world, eid, Effect, { type: codeOf("effect type", EffectType, value) });
      return;
    }
    setComponent(world, eid, Effect, { type: EffectType.SHADER });
    setComponent(world, eid, Shader, { code: paintIdFor(definition.key) });
    // Follows the two writes above, so the parameters are read and stored with the entity already
    // set to this definition.
    writeEffectParams(world, eid, definition, readEffectParams(world, eid, definition));
  },
  value: animated(at("effect.value"), numberOf, (world, eid, value) =>
    setComponent(world, eid, world.components.Effect, { value }),
  ),
  // Needs an effect whose `type` has already led to a definition; without one it throws.
  params: (world, eid, value, name) => {
    const definition = shaderEffectDefinition(world, eid);
    only(definition !== null, name, "an <Effect> with parameters");
    if (!isRecord(value)) throw wrongValue(name, "an object", value);
    // One unknown key refuses the whole object, before any parameter is written.
    const unknown = Object.keys(value).find((key) => !definition!.params.some((param) => param.key === key));
    if (unknown) throw new Error(`<Effect type="${definition!.key}"> has no parameter "${unknown}"`);
    // Parameters that are not named keep their values: with { a: 1, b: 2 } stored, { b: 5 } writes
    // { a: 1, b: 5 }.
    const params = { ...readEffectParams(world, eid, definition!), ...(value as EffectParams) };
    writeEffectParams(world, eid, definition!, params);
  },
  components: (world, eid, value, name) => {
    if (!isRecord(value)) throw wrongValue(name, "an object of stored components", value);
    const { Key, ...row } = parseForeignFields(value, world.components);
    // Two frames with one key could not be told apart.
    applyComponents(world, eid, isFrameKey(Key) ? row : { ...row, Key });
  },
  offset: (world, eid, value, name) => {
    only(isStop(world, eid), name, "<ColorStop>");
    // Out of range throws here, whereas `opacity` clamps: 1.2 is an error as an offset and becomes
    // 1 as an opacity. Keyframes go through the same check.
    const convert = (_name: string, one: unknown) => {
      const offset = numberOf(name, one);
      if (offset < 0 || offset > 1) throw new Error("`offset` must be between 0 and 1");
      return offset;
    };
    const write = animated(at("stop.offset"), convert, (_world, _eid, offset) =>
      setComponent(world, eid, world.components.ColorStop, { offset }),
    );
    write(world, eid, value, name);
  },
  // Recolors each solid fill that is there, and adds one when there is none. Gradients, images and
  // other kinds of paint are left alone, so a new solid fill may join them.
  fill: (world, eid, value, name) => {
    const { Color, Paint } = world.components;
    const color = colorOf(name, value);
    const solid = fillsOf(world, eid, PaintKind.SOLID);
    for (const fill of solid) setComponent(world, fill, Color, color);
    if (solid.length) return;
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    setComponent(world, fill, Color, color);
    appendChild(world, fill, eid);
  },
  muted: (world, eid, value, name) => tag(world, eid, "Muted", name, value),
  transition: (world, eid, value, name) => {
    const { Transition } = world.components;
    const has = hasComponent(world, eid, Transition);
    // Null takes the transition away, and is harmless where there is none.
    if (value === null) return has ? detachComponent(world, eid, Transition) : undefined;
    if (typeof value !== "object" || Array.isArray(value))
      throw wrongValue(name, "a { type?, duration? } object or null", value);
    // Defaults apply to a new transition alone. There, {} gives a dissolve of half a second; on an
    // existing one, { duration: 1 } leaves the type out of the write rather than putting it back
    // to dissolve.
    const { type = has ? undefined : "dissolve", duration = has ? undefined : TRANSITION_SECONDS } =
      value as Record<string, unknown>;
    const lasts = duration === undefined ? undefined : framesOf(duration, world.frameRate);
    // Undefined means not given and passes; null comes from framesOf for what is no time.
    if (lasts === null) throw wrongValue("transition duration", "a time value", duration);
    setComponent(world, eid, Transition, {
      ...(type !== undefined && { type: codeOf("transition type", TransitionType, type) }),
      ...(lasts !== undefined && { duration: lasts }),
    });
  },
  animations: (world, eid, value, name) => {
    if (!Array.isArray(value)) throw wrongValue(name, `an array of ${ANIMATION_ENTRIES}`, value);
    const { Animation } = world.components;
    // Parsed in full before the old ones are deleted, so one bad entry leaves the present
    // animations standing. The new list replaces the old, and an empty one clears it.
    const records = value.map((entry) => parseAnimationEntry(world, eid, entry));
    for (const old of partsOf(world, eid, Animation)) deleteEntity(world, old);
    for (const record of records) {
      const animation = createEntity(world);
      setComponent(world, animation, Animation, record);
      appendChild(world, animation, eid);
    }
  },
  objectFit: (world, eid, value, name) => {
    // The mode goes to the image and video fills that exist now. Without any it is checked and
    // then has no effect, so the fills must come first.
    const mode = codeOf(name, ScaleMode, value);
    for (const fill of fillsOf(world, eid, PaintKind.IMAGE, PaintKind.VIDEO))
      setComponent(world, fill, world.components.ScaleMode, mode);
  },
  wgsl: (world, eid, value, name) => {
    only(world.components.Paint[eid] === PaintKind.SHADER, name, "<ShaderPaint>");
    const code = textOf(name, value);
    // Ahead of the write, so code that this throws on does not reach the component.
    admitShaderProgram(code);
    setComponent(world, eid, world.components.Shader, { code });
  },
  uniforms: (world, eid, value, name) => {
    only(world.components.Paint[eid] === PaintKind.SHADER, name, "<ShaderPaint>");
    if (!isRecord(value)) throw wrongValue(name, "an object of numbers, number arrays, or CSS colors", value);
    // All entries are checked before the object is stored as a whole; uniforms are not merged one
    // by one as `params` are.
    for (const [key, one] of Object.entries(value)) readUniform(key, one);
    setComponent(world, eid, world.components.Shader, { uniforms: { ...value } as never });
  },
  fontFamily: (world, eid, value, name) =>
    setComponent(world, eid, world.components.TextStyle, { fontFamily: textOf(name, value) }),
  fontSize: (world, eid, value, name) => {
    const fontSize = rounded(name, value);
    // Compared after rounding: 0.4 becomes 0 and throws, 0.5 becomes 1 and passes.
    if (fontSize <= 0) throw new Error("`fontSize` must be > 0");
    setComponent(world, eid, world.components.TextStyle, { fontSize });
  },
  fontWeight: (world, eid, value, name) => {
    if (typeof value !== "string" && typeof value !== "number")
      throw wrongValue(name, 'a number, "normal", or "bold"', value);
    // Weights are kept as strings: "bold" gives "700", and the number 700 misses the lookup and
    // gives "700" as well.
    const fontWeight = { normal: "400", bold: "700" }[value] ?? String(value);
    // Digits alone pass, so "450.5", "-1" and "light" are refused.
    if (!/^\d+$/.test(fontWeight)) throw new Error("`fontWeight` must be a number");
    setComponent(world, eid, world.components.TextStyle, { fontWeight });
  },
  fontStyle: textStyle("fontStyle", FontStyle),
  textAlign: textStyle("textAlign", TextAlign),
  textBaseline: textStyle("textBaseline", TextBaseline),
  preset: (world, eid, value, name) => {
    only(hasComponent(world, eid, world.components.Caption), name, "<Captions>");
    setComponent(world, eid, world.components.Caption, { type: codeOf(name, CaptionType, value) });
  },
  colors: (world, eid, value, name) => {
    only(hasComponent(world, eid, world.components.Caption), name, "<Captions>");
    if (!Array.isArray(value)) throw wrongValue(name, "an array of CSS colors", value);
    // Converts the whole list before the write, so one bad color leaves the stored ones as they
    // were.
    const colors = value.map((one) => {
      if (typeof one !== "string") throw mustBe("`colors` entries", "strings", one);
      return colorOf("colors entry", one);
    });
    setComponent(world, eid, world.components.Caption, { colors });
  },
  verticalAlign: (world, eid, value, name) => {
    only(hasComponent(world, eid, world.components.Caption), name, "<Captions>");
    // Shares its names with `textBaseline`, as both are looked up in TextBaseline.
    setComponent(world, eid, world.components.Caption, { verticalAlign: codeOf(name, TextBaseline, value) });
  },
};

/** A transition leads into the next clip of a sequence: elsewhere nothing would come of it. */
export function checkTransitions(world: EditorWorld, eids: readonly number[]): void {
  // Reads the parents as they are now, so call it once the elements have been attached; one with
  // no parent yet counts as stray. Deleted entities are passed over, and the first stray one
  // throws.
  const { Sequential, Transition } = world.components;
  const stray = eids.find((eid) => {
    const parent = parentOf(world, eid);
    const isInSequence = parent !== null && hasComponent(world, parent, Sequential);
    return hasComponent(world, eid, Transition) && isLive(world, eid) && !isInSequence;
  });
  if (stray !== undefined)
    throw new Error("`transition` needs a <Sequence> around the element: it leads into the next one there");
}

/** Gives an entity what a program says of it. Names that mean nothing here have no effect. */
export function applyEcsProperty(world: EditorWorld, eid: number, name: string, value: unknown): void {
  // Asks for own keys, since a plain lookup of a name such as `toString` would find the function
  // that objects inherit and call it as a setter.
  if (Object.hasOwn(SETTERS, name)) SETTERS[name]!(world, eid, value, name);
}
