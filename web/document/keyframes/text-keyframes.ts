import {
  clipRate,
  deleteKeyframes,
  ensureKeyframeTrack,
  findKeyframeTrack,
  isKeyframeAt,
  keyframesOf,
  keyframeUnderPlayhead,
  layerLocalFrame,
  pausePlaybackOf,
} from "@document/world/animation";
import {
  appendChild,
  ChildOf,
  clearTextRanges,
  createEntity,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { type EntityRow, instantiateEntityRows, serializeEntityRow } from "@document/world/rows";
import { parseScrambleEasing } from "./easing";
import { scrambleTransitionText } from "./scramble";

/**
 * Texts that change over time. A keyframe on the channel "chars" holds a whole text with its styled ranges,
 * as a text layer does.
 */
export const TEXT_CHARS_PROPERTY = "chars";

/** The keyframes of a text in time order. */
export function listTextKeyframes(world: EditorWorld, text: number): number[] {
  const track = findKeyframeTrack(world, text, TEXT_CHARS_PROPERTY);
  return track === null ? [] : keyframesOf(world, track);
}

/**
 * The place of the keyframe whose text is shown at a frame, at the playhead when none is given. Before the first one that is
 * the first.
 */
function findTextKeyIndexAt(
  world: EditorWorld,
  text: number,
  keys: readonly number[],
  frame = layerLocalFrame(world, text),
): number {
  const { Keyframe } = world.components;
  const passed = keys.findLastIndex((key) => Keyframe.time[key] <= frame);
  // A scene with fewer pictures a second may go past the frame itself.
  const isNow = frame === layerLocalFrame(world, text);
  const meant = isNow ? keys.indexOf(keyframeUnderPlayhead(world, text, keys) ?? -1) : -1;
  return Math.max(0, passed, meant);
}

/** Shows a text layer's own text. */
export function resetComputedChars(world: EditorWorld, text: number): void {
  const { Chars, Computed } = world.components;
  Computed.chars[text] = Chars[text] ?? "";
  Computed.textKey[text] = -1;
}

/** Sets the text that a layer shows at a frame from its keyframes, which must be in the order of time. */
export function evaluateTextKeyframes(
  world: EditorWorld,
  text: number,
  keys: readonly number[],
  frame: number,
): void {
  // What subtitles say is in their file.
  if (hasComponent(world, text, world.components.Caption)) return;
  if (!keys.length || edits.get(world)?.text === text) {
    resetComputedChars(world, text);
    return;
  }
  const { Chars, Computed, Keyframe } = world.components;
  const at = findTextKeyIndexAt(world, text, keys, frame);
  const key = keys[at];
  const next = keys[at + 1];
  let shown = Chars[key] ?? "";
  const seconds = next === undefined ? null : parseScrambleEasing(Keyframe.easing[key]);
  if (seconds !== null) {
    const gap = Math.max(1, Keyframe.time[next] - Keyframe.time[key]);
    const frames = Math.round(seconds * world.frameRate * clipRate(world, text));
    const length = Math.min(gap, Math.max(1, frames));
    const start = Keyframe.time[next] - length;
    if (frame >= start) {
      shown = scrambleTransitionText(Chars[next] ?? "", (frame - start) / length, Math.floor(frame));
    }
  }
  Computed.chars[text] = shown;
  Computed.textKey[text] = key;
}

// Writing

/** The stored form of an entity and of everything below it. */
export const rowsOf = (world: EditorWorld, root: number): EntityRow[] =>
  entitySubtree(world, root)
    .filter((member) => !hasComponent(world, member, world.components.Deleted))
    .map((member) => serializeEntityRow(world, member));

/** Makes a copy of what such rows hold under a parent. */
export function addRows(world: EditorWorld, [root, ...others]: readonly EntityRow[], parent: number): number {
  return instantiateEntityRows(world, [root, ...others], new Map([[root.eid, parent]])).get(root.eid)!;
}

const copyTree = (world: EditorWorld, root: number, parent: number): number =>
  addRows(world, rowsOf(world, root), parent);

const rangesOf = (world: EditorWorld, owner: number): readonly number[] => {
  const { TextRange, Deleted } = world.components;
  return queryEntities(world, [TextRange, noneOf(Deleted), ChildOf(owner)]);
};

/** Adds a keyframe without a text yet. */
export function createTextKeyframe(world: EditorWorld, text: number, frame: number): number {
  const track = ensureKeyframeTrack(world, text, TEXT_CHARS_PROPERTY);
  const key = createEntity(world);
  setComponent(world, key, world.components.Keyframe, { time: frame, value: 0, easing: "" });
  appendChild(world, key, track);
  return key;
}

/** Gives a keyframe the text of a layer or of another keyframe, styles included. Works the other way too. */
function copyTextIntoKey(world: EditorWorld, source: number, key: number): void {
  const { Chars } = world.components;
  const ranges = rangesOf(world, source);
  clearTextRanges(world, key);
  setComponent(world, key, Chars, Chars[source] ?? "");
  for (const range of ranges) copyTree(world, range, key);
}

/** A second keyframe with the same text, at the same time. */
export const duplicateTextKeyframe = (world: EditorWorld, key: number): number =>
  copyTree(world, key, parentOf(world, key)!);

/** Makes the text that a track shows at a frame the layer's own, before the track goes. */
export function keepShownText(world: EditorWorld, text: number, track: number, frame: number): void {
  const keys = keyframesOf(world, track);
  const shown = keys[findTextKeyIndexAt(world, text, keys, frame)];
  if (computeTextSignature(world, shown) !== computeTextSignature(world, text))
    copyTextIntoKey(world, shown, text);
}

/** The keyframe button of a text. */
export function toggleTextKeyframe(world: EditorWorld, text: number): void {
  if (hasComponent(world, text, world.components.Caption)) return;
  const frame = layerLocalFrame(world, text);
  const keys = listTextKeyframes(world, text);
  const existing = keyframeUnderPlayhead(world, text, keys);
  if (existing !== undefined) {
    world.history.transaction("Remove text keyframe", () => deleteKeyframes(world, [existing]));
    return;
  }
  const inEffect = edits.get(world)?.text === text ? undefined : keys[findTextKeyIndexAt(world, text, keys)];
  world.history.transaction("Add text keyframe", () =>
    copyTextIntoKey(world, inEffect ?? text, createTextKeyframe(world, text, frame)),
  );
}

// Typing on the canvas

interface TextKeyframeEdit {
  text: number;
  /** What the layer got from a keyframe, to tell later whether it was changed. */
  loaded: { frame: number; signature: string } | null;
  /** The keyframe on which the playhead stood. */
  key: number | undefined;
}
const edits = new WeakMap<EditorWorld, TextKeyframeEdit>();

/** Two texts that differ in their characters, ranges, styles or colours have different signatures. */
export function computeTextSignature(world: EditorWorld, text: number): string {
  const { Chars, Color, Deleted, Paint, TextRange, TextStyle } = world.components;
  const styles = Object.entries(TextStyle)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([, column]) => column as unknown[]);
  const ranges = rangesOf(world, text)
    .toSorted((a, b) => (TextRange.start[a] ?? 0) - (TextRange.start[b] ?? 0))
    .map((range) => [
      TextRange.start[range] ?? 0,
      TextRange.end[range] ?? null,
      styles.map((column) => column[range] ?? null),
      queryEntities(world, [Paint, noneOf(Deleted), ChildOf(range)]).map((paint) => Color[paint] ?? null),
    ]);
  return JSON.stringify([Chars[text] ?? "", ranges]);
}

/** Shows the layer's own text from now on, and puts the text of the current keyframe into it. */
export function beginTextKeyframeEdit(world: EditorWorld, text: number): void {
  const edit: TextKeyframeEdit = { text, loaded: null, key: undefined };
  edits.set(world, edit);
  const keys = listTextKeyframes(world, text);
  if (!keys.length) return;
  pausePlaybackOf(world, text);
  const frame = layerLocalFrame(world, text);
  edit.key = keyframeUnderPlayhead(world, text, keys);
  const key = keys[findTextKeyIndexAt(world, text, keys)];
  const signature = computeTextSignature(world, key);
  if (signature !== computeTextSignature(world, text)) copyTextIntoKey(world, key, text);
  edit.loaded = { frame, signature };
}

/** Puts a changed text into the keyframe at which the edit began, unless `commit` is false. */
export function endTextKeyframeEdit(world: EditorWorld, text: number, commit: boolean): void {
  const edit = edits.get(world);
  edits.delete(world);
  const keys = listTextKeyframes(world, text);
  if (!commit || !keys.length) return;
  const loaded = edit?.text === text ? edit.loaded : null;
  if (loaded?.signature === computeTextSignature(world, text)) return;
  const time = loaded?.frame ?? layerLocalFrame(world, text);
  const { Keyframe } = world.components;
  const at = loaded ? edit?.key : keyframeUnderPlayhead(world, text, keys);
  const existing = keys.find((key) => key === at) ?? keys.find((key) => isKeyframeAt(world, key, time));
  // Between two pictures it would show only with the next one.
  if (existing !== undefined && Keyframe.time[existing] !== time)
    setComponent(world, existing, Keyframe, { time });
  copyTextIntoKey(world, text, existing ?? createTextKeyframe(world, text, time));
}
