import { keyAtPlayhead } from "@document/keyframes/keyframes";
import { keepShownPath } from "@document/keyframes/path-keyframes";
import { keepShownText, resetComputedChars, TEXT_CHARS_PROPERTY } from "@document/keyframes/text-keyframes";
import {
  ensureRowExpanded,
  evaluateChannelKeyframes,
  findKeyframeTrack,
  getChannelTable,
  keyframeAtPlayhead,
  keyframesOf,
  owningLayerOf,
  pausePlaybackOf,
  propertyLabel,
  propertyOf,
  toggleChannelKeyframe,
  type ValueDisplay,
  valueAtRest,
} from "@document/world/animation";
import {
  type Component,
  type ComponentStores,
  componentName,
  type EditorWorld,
  hasComponent,
  PaintKind,
  parentOf,
  setComponent,
} from "@document/world/core";
import { isTextLayer } from "./kinds";
import { setLayerSide } from "./transform";

/** "none": can't be keyed. "free": has no keyframes. "active": one stands at the playhead. */
export type KeyState = "none" | "free" | "keyed" | "active";

/**
 * One value that can have keyframes, as a field, the diamond beside it, a row of the timeline or the assistant work
 * with it. Everything is read anew at each call.
 */
export interface AnimatedValue {
  readonly label: string;
  /** How its number is written; null for what is no number. */
  readonly display: ValueDisplay | null;
  /** What it is at the playhead once nothing comes or goes, as it is stored. */
  read(): number | null;
  write(value: number): void;
  keyState(): KeyState;
  /** Removes the keyframe at the playhead, or adds one with what it is. */
  toggleKey(): void;
  /** Opens the value's own settings, in place of a field for its number. */
  openSettings?(): void;
}

interface FamilyValue extends Partial<AnimatedValue> {
  /** Stores what holds without keyframes. */
  keep?(value: number): void;
}
export type PropertyFamily = (world: EditorWorld, target: number, name: string) => FamilyValue | null;
const families = new Map<string, PropertyFamily>();

/**
 * Adds properties whose names begin with a prefix: parameters of shaders and templates, poses of devices. What the
 * family leaves out works on the keyframes alone.
 */
export function registerPropertyFamily(prefix: string, family: PropertyFamily): void {
  families.set(prefix, family);
}

const familyOf = (name: string): PropertyFamily | undefined => {
  for (const [prefix, family] of families) if (name.startsWith(prefix)) return family;
  return undefined;
};

/** Subtitles get their words from a file: a text with keyframes would stand in front of them. */
const isSubtitleText = (world: EditorWorld, eid: number, name: string): boolean =>
  name === TEXT_CHARS_PROPERTY && hasComponent(world, eid, world.components.Caption);

function plainKeyState(world: EditorWorld, target: number, name: string): KeyState {
  const owner = parentOf(world, target) === null ? null : owningLayerOf(world, target);
  if (owner === null || isSubtitleText(world, target, name)) return "none";
  const track = findKeyframeTrack(world, target, name);
  if (track === null) return "free";
  return keyframeAtPlayhead(world, track) === undefined ? "keyed" : "active";
}

/** Components that make something what it is: only with them it has their values. */
const DEFINING = ["Chars", "ColorStop", "Effect", "TextAnimator", "TextPath", "TextStyle", "VectorPath"];

/** Whether keyframes of that name would show on an entity. */
export function takesKeyframes(world: EditorWorld, eid: number, name: string): boolean {
  const record = propertyOf(name);
  if (!record) {
    const family = familyOf(name);
    return family ? family(world, eid, name) !== null : findKeyframeTrack(world, eid, name) !== null;
  }
  const { Audio, Cache, Group, Paint } = world.components;
  if (isSubtitleText(world, eid, name)) return false;
  const isHeard = hasComponent(world, eid, Audio);
  if (name === "volume")
    return isHeard || (Cache.fills[eid] ?? []).some((fill) => Paint[fill] === PaintKind.VIDEO);
  if (isHeard || (hasComponent(world, eid, Group) && (name === "width" || name === "height"))) return false;
  const [component] = record.from.split(".") as [keyof ComponentStores];
  return !DEFINING.includes(component) || hasComponent(world, eid, world.components[component] as Component);
}

export const keyStateOf = (world: EditorWorld, target: number, name: string): KeyState =>
  familyOf(name)?.(world, target, name)?.keyState?.() ?? plainKeyState(world, target, name);

/** Has a value hold what its track shows at a frame, once the track is gone: what is answered is called then. */
export function keepKeyedValue(world: EditorWorld, holder: number, track: number, frame: number): () => void {
  const name = world.components.KeyframeTrack.property[track];
  if (name === TEXT_CHARS_PROPERTY) {
    keepShownText(world, holder, track, frame);
    return () => resetComputedChars(world, holder);
  }
  if (name === "path") {
    keepShownPath(world, holder);
    return () => {};
  }
  const value = evaluateChannelKeyframes(world, keyframesOf(world, track), frame, name);
  return () => {
    if (value !== null) familyOf(name)?.(world, holder, name)?.keep?.(value);
  };
}

/** These belong to what they describe and are never added to an entity without it. */
const NEVER_ADDED = ["Effect", "ColorStop", "TextPath"];

function setAnimatablePropertyValue(world: EditorWorld, target: number, name: string, value: number): void {
  if (name === "width" || name === "height") {
    setLayerSide(world, target, name, value);
    return;
  }
  const channel = getChannelTable(world)[name];
  if (!channel) {
    keyAtPlayhead(world, target, name, value);
    return;
  }
  const { component, field } = channel;
  if (NEVER_ADDED.includes(componentName(world, component)) && !hasComponent(world, target, component))
    return;
  setComponent(world, target, component, (field === null ? value : { [field]: value }) as never);
}

const SIDES = ["width", "height"];

/** A layer that keeps its proportions, as photos and films do, keeps them at each moment: both sides are keyed. */
const withOtherSide = (world: EditorWorld, target: number, names: readonly string[]): readonly string[] =>
  names.some((name) => SIDES.includes(name)) &&
  hasComponent(world, target, world.components.KeepAspectRatio) &&
  !isTextLayer(world, target)
    ? [...new Set([...names, ...SIDES])]
    : names;

/**
 * Keys values that belong together, of one thing or of several that are edited as one, or takes their keyframes at the
 * playhead away, as one step. The first one decides which. `prepare` makes ready what is keyed.
 */
export function toggleKeys(
  world: EditorWorld,
  edited: number | readonly number[],
  names: readonly string[],
  prepare?: () => void,
): void {
  const targets = [edited].flat().filter((target) => owningLayerOf(world, target) !== null);
  const [first] = targets;
  if (first === undefined) return;
  pausePlaybackOf(world, owningLayerOf(world, first)!);
  const before = keyStateOf(world, first, names[0]!);
  prepare?.();
  const wasActive = before === "active";
  // The first keyframe's row is to be seen.
  if (before === "free") for (const target of targets) ensureRowExpanded(world, target);
  const toggle = (target: number, name: string) => {
    const state = keyStateOf(world, target, name);
    if (state === "none" || (state === "active") !== wasActive) return;
    const ownToggle = familyOf(name)?.(world, target, name)?.toggleKey;
    if (ownToggle) ownToggle();
    else toggleChannelKeyframe(world, target, name);
  };
  world.history.transaction(wasActive ? "Remove keyframe" : "Add keyframe", () => {
    for (const target of targets)
      for (const name of withOtherSide(world, target, names)) toggle(target, name);
  });
}

/** The value of that name on an entity; null where there is no such value. */
export function animatedValue(world: EditorWorld, target: number, name: string): AnimatedValue | null {
  const record = propertyOf(name);
  const family = record ? undefined : familyOf(name);
  if (!record && !family && findKeyframeTrack(world, target, name) === null) return null;
  const isNumber = !record || record.kind === undefined || record.kind === "number";
  return {
    label: propertyLabel(name),
    display: isNumber ? (record ?? {}) : null,
    read: () => valueAtRest(world, target, name),
    write: (value) =>
      world.history.transaction(`Edit ${name}`, () => setAnimatablePropertyValue(world, target, name, value)),
    keyState: () => plainKeyState(world, target, name),
    ...family?.(world, target, name),
    toggleKey: () => toggleKeys(world, target, [name]),
  };
}
