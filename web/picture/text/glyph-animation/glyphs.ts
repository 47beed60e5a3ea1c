/*
 * Works out how a text's characters look under its animators at one moment, as runs that can be
 * drawn. It starts with one plain state for each piece of text and lets the animators change these
 * states in the order given: opacities multiply, blurs add up, transforms and clips pile up. Only
 * then are neighbours that look alike joined into runs, token by token, and the caret placed
 * behind the last visible character. Positions come from the layout and the text as written, not
 * from the characters shown, which a scramble or counter may have replaced.
 */
import { getScrambleCharset, hashText, pickScrambleGlyph } from "@document/keyframes";
import {
  computeStaggerWindow,
  computeUnitOrder,
  evaluateUnitState,
  isRevealUnitShown,
  resolveAnimatorChannels,
  type TextAnimatorSettings,
  unitProgress,
  wipeRect,
} from "@document/text-animator";
import type { Easing } from "@document/world/animation";
import { RevealCaretStyle, TextAnimatorBasis, TextMotion } from "@document/world/core";
import { clamp01, splitGraphemes } from "@ground/basics";
import { charSpan } from "../layout/bidi";
import { applyCounterAnimator } from "./counter";
import {
  type AnimatedRun,
  type AnimatedTextState,
  type ClipBox,
  type GlyphTilt,
  type GlyphTransform,
  NO_CLIPS,
  type TypingCaret,
  type UnitToken,
} from "./glyph-state";
import {
  type InkReach,
  isBlank,
  type PrefixWidth,
  TextUnitBoxes,
  type TokenSlot,
  type UnitLines,
  unitsOf,
} from "./units";

/** One animator at one moment. */
export interface AnimatorRecord extends TextAnimatorSettings {
  /** 0 to 1, before easing. */
  progress: number;
  /**
   * Null runs evenly.
   */
  ease: Easing | null;
  spanFrames: number;
  /**
   * 0 counts as 30 when the units' times are worked out.
   */
  fps: number;
}

/** A point from which tilted characters are seen, in the text's own space. */
export interface TextEye {
  x: number;
  y: number;
  distance: number;
}

/**
 * State of one piece of a token, which can be several letters where they join. Animators change it
 * in place. Its character may grow longer than the piece it stands for, as when a counter writes a
 * whole value into one glyph.
 */
export interface GlyphState {
  /** The character shown. */
  ch: string;
  /**
   * A hidden glyph yields no run, but still takes up its length in the token's text.
   */
  visible: boolean;
  alpha: number;
  blur: number;
  /**
   * Compared by identity when runs are formed, so characters of one unit must hold the same
   * object.
   */
  transforms: GlyphTransform[];
  clips: ClipBox[];
  /** Room that a counting digit keeps, from the token's x. */
  cell?: { x0: number; width: number };
  /** The digit that rolls in behind this one; its transform stands in the place of `of`. */
  ghost?: { ch: string; of: GlyphTransform | null; transform: GlyphTransform };
  feather?: number;
}

/**
 * Leaves room for rounding, so that a unit at its end counts as finished.
 */
const SETTLED = 1 - 1e-9;
/**
 * Anything this faint or fainter gets no run.
 */
const LEAST_ALPHA = 5e-4;

/**
 * A mere shift, with all else neutral. The counter's module imports this while being imported
 * here, so it may be called from inside functions there but not while the modules load.
 */
export const plainTransform = (px: number, py: number, dx: number, dy: number): GlyphTransform => ({
  px,
  py,
  dx,
  dy,
  scale: 1,
  rotation: 0,
  sx: 1,
  sy: 1,
  skewX: 0,
  skewY: 0,
});

/** Progress of each unit of an animator by its place in the order, before and after easing. */
export function unitTimes(animator: AnimatorRecord, count: number) {
  const window = computeStaggerWindow(animator, count, animator.spanFrames, animator.fps || 30);
  const local = (rank: number) => unitProgress(clamp01(animator.progress), rank, window);
  // An easing that returns NaN or infinity for some progress falls back to the progress itself,
  // which keeps broken numbers out of the transforms.
  const eased = (rank: number) => {
    const progress = local(rank);
    const value = animator.ease ? animator.ease(progress) : progress;
    return Number.isFinite(value) ? value : progress;
  };
  return {
    clamped: (rank: number) => clamp01(eased(rank)),
    /** Springs and overshooting curves go past their end. */
    free: eased,
    // Digits may roll past their goal but not back before their start.
    atLeastZero: (rank: number) => Math.max(0, eased(rank)),
  };
}

/** What a unit's motion does to each of its characters. */
interface UnitEffect {
  alpha: number;
  blur: number;
  transform: GlyphTransform | null;
  clip: ClipBox | null;
}

/** How the characters of a laid-out text are shown under its animators. */
export function computeTextAnimatorGlyphs<T extends UnitToken>(
  animators: readonly AnimatorRecord[],
  lines: UnitLines<T>,
  prefixWidth: PrefixWidth<T>,
  layer: ClipBox,
  cellMeasure: ((token: T, text: string) => number) | null = null,
  tabularDigits = false,
  eye: TextEye | null = null,
  reachOf: (() => InkReach<T>) | null = null,
): AnimatedTextState<T> {
  // A slot's start is the index of its first glyph. The glyphs, their slots and the unit numbers
  // below are all looked up by that index, so the glyph list must keep the slots' order and hold
  // one entry for each piece.
  const { slots, units } = unitsOf(lines);
  const glyphs = slots.flatMap(({ segs }) =>
    segs.map<GlyphState>((ch) => ({ ch, visible: true, alpha: 1, blur: 0, transforms: [], clips: [] })),
  );
  const slotOf = slots.flatMap((slot) => slot.segs.map(() => slot));
  // Taken from the tokens and not from the glyphs, so a scramble's seed stays the same while
  // characters change.
  const fullText = slots.map(({ token }) => token.chars).join("");
  const boxes = new TextUnitBoxes(layer, lines, prefixWidth, reachOf);
  let caretStyle: RevealCaretStyle = RevealCaretStyle.NONE;

  for (const animator of animators) {
    const progress = clamp01(animator.progress);
    if (animator.motion === TextMotion.VOLUME) continue;
    if (animator.motion === TextMotion.COUNTER) {
      const work = { slots, glyphs, boxes, cellMeasure, tabularDigits };
      // Called at full progress too, since digits in cells still have to be centred there.
      applyCounterAnimator(animator, progress, work);
      continue;
    }
    // A scramble goes character by character, whatever basis is set.
    const basis = animator.motion === TextMotion.SCRAMBLE ? TextAnimatorBasis.CHAR : animator.basis;
    const { unitOf, count, spread } = units[basis];
    if (count === 0) continue;
    const rankOf = computeUnitOrder(count, animator.order);

    if (animator.motion === TextMotion.REVEAL) {
      const typed = basis === TextAnimatorBasis.CHAR && animator.style !== RevealCaretStyle.NONE;
      // Leaving before the style is set is what makes the caret vanish at the end. Of several
      // unfinished typing animators, the last one's caret wins.
      if (progress >= 1) continue;
      if (typed) caretStyle = animator.style as RevealCaretStyle;
      glyphs.forEach((glyph, index) => {
        const rank = rankOf[unitOf[index]];
        if (!isRevealUnitShown(progress, rank, count, animator.ease ?? undefined)) glyph.visible = false;
      });
      continue;
    }

    const times = unitTimes(animator, count);
    if (animator.motion === TextMotion.SCRAMBLE) {
      if (progress >= 1) continue;
      const charset = getScrambleCharset(animator.style);
      const seed = hashText(fullText);
      // The letters change only when this whole number does: with an amount of 30, progress 0.3
      // gives step 9. An amount below 1 counts as 1.
      const step = Math.floor(progress * Math.max(1, animator.amount));
      glyphs.forEach((glyph, index) => {
        if (isBlank(glyph.ch) || times.clamped(rankOf[unitOf[index]]) >= SETTLED) return;
        // A word whose letters join is one piece, of as many letters as it has.
        const letters = splitGraphemes(glyph.ch.trimEnd());
        glyph.ch = letters.map((_, at) => pickScrambleGlyph(seed, index + at, step, charset)).join("");
      });
      continue;
    }

    // One effect for each unit, worked out at its first glyph. Sharing it does more than save
    // work: its transform and clip are compared by identity, so separate copies would break a word
    // into single characters.
    const effects = new Map<number, UnitEffect>();
    glyphs.forEach((glyph, index) => {
      const unit = unitOf[index];
      let effect = effects.get(unit);
      if (!effect) {
        const rank = rankOf[unit];
        effect = unitEffect(animator, times, rank, unit, spread[unit], boxes, slotOf[index], index, eye);
        effects.set(unit, effect);
      }
      glyph.alpha *= effect.alpha;
      glyph.blur += effect.blur;
      if (effect.transform) glyph.transforms.push(effect.transform);
      if (!effect.clip) return;
      // A clip without area means that the unit has yet to appear. It is hidden altogether, so no
      // empty clip reaches the runs.
      if (effect.clip.width > 0 && effect.clip.height > 0) glyph.clips.push(effect.clip);
      else glyph.visible = false;
    });
  }

  // Characters with motions of their own are drawn one by one, so that none is cut off by its neighbour's run.
  const byChar = animators.some(
    ({ motion, basis }) =>
      basis === TextAnimatorBasis.CHAR || motion === TextMotion.SCRAMBLE || motion === TextMotion.COUNTER,
  );
  // With this list, runs also end where a character unit ends, even between glyphs that look
  // alike.
  const charOf = byChar ? units[TextAnimatorBasis.CHAR].unitOf : null;
  const tokens: AnimatedTextState<T>["tokens"] = new Map();
  for (const slot of slots) {
    const runs = runsOf(slot, glyphs, charOf, prefixWidth);
    // A token gets its entry even if no run is left. An empty list means hidden, whereas a token
    // without an entry would be drawn as it is.
    tokens.set(slot.token, { chars: runs.map(({ chars }) => chars).join(""), runs });
  }
  return { tokens, caret: typingCaret(caretStyle, slots, glyphs, prefixWidth) };
}

/**
 * Works out a unit's pose at its own time, then turns it into a transform about the unit's pivot
 * and at most one clip. The given glyph and slot only serve to find the unit's box.
 */
function unitEffect<T extends UnitToken>(
  animator: AnimatorRecord,
  times: ReturnType<typeof unitTimes>,
  rank: number,
  unit: number,
  spread: number,
  boxes: TextUnitBoxes<T>,
  slot: TokenSlot<T>,
  glyph: number,
  eye: TextEye | null,
): UnitEffect {
  const channels = resolveAnimatorChannels(animator);
  // Channel motions may overshoot their end, as springs do; the others are held between 0 and 1.
  const time = channels ? times.free(rank) : times.clamped(rank);
  // Copied because the steps below change it.
  const pose = { ...evaluateUnitState(animator, time) };
  // Units count from 0, so the second, fourth and so on are mirrored. Opacity, blur and scale stay
  // as they are, and tracking is added afterwards so that it keeps its direction.
  if (channels && channels.alternate > 0 && unit % 2 === 1) {
    pose.dx = -pose.dx;
    pose.dy = -pose.dy;
    pose.rotation = -pose.rotation;
    pose.skewX = -pose.skewX;
    pose.skewY = -pose.skewY;
    if (pose.tiltX !== undefined) pose.tiltX = -pose.tiltX;
    if (pose.tiltY !== undefined) pose.tiltY = -pose.tiltY;
  }
  // Units start spread about the middle of their line and close up.
  if (channels?.tracking) pose.dx += channels.tracking * spread * (1 - time);

  const { scale, rotation, sx, sy, skewX, skewY } = pose;
  const active =
    pose.dx !== 0 ||
    pose.dy !== 0 ||
    scale !== 1 ||
    sx !== 1 ||
    sy !== 1 ||
    rotation !== 0 ||
    skewX !== 0 ||
    skewY !== 0;
  const effect: UnitEffect = { alpha: pose.alpha, blur: pose.blur, transform: null, clip: null };
  // A unit at rest adds no transform, so it can share a run with its neighbours, and its box
  // needn't be measured.
  if (!active && pose.wipe >= 1) return effect;

  const box = boxes.box(animator.basis, slot, glyph);
  const masked = pose.mask && active;
  const ink = masked ? boxes.window(animator.basis, slot, box) : box;
  // Stretching by a fixed ratio keeps the easing: with a window 16 high and a channel of 5, a
  // shift of 5 becomes 16 and one of 2.5 becomes 8. Longer ways stay as they are, and a channel of
  // 0 must not become the divisor.
  if (masked && channels) {
    // A masked unit comes from outside its window, however short its way is.
    if (channels.y !== 0 && Math.abs(channels.y) < ink.height) pose.dy *= ink.height / Math.abs(channels.y);
    if (channels.x !== 0 && Math.abs(channels.x) < ink.width) pose.dx *= ink.width / Math.abs(channels.x);
  }
  if (active) {
    const px = box.x + box.width / 2;
    const py = boxes.pivotY(animator.basis, slot, box, animator.origin);
    const { dx, dy } = pose;
    effect.transform = { px, py, dx, dy, scale, rotation, sx, sy, skewX, skewY };
    const tilt = tiltOf(pose, box, channels?.pivotZ, eye);
    if (tilt) effect.transform.tilt = tilt;
  }
  // The window takes precedence: a masked unit in motion isn't clipped by a wipe as well.
  if (masked) effect.clip = { ...ink, kind: "window" };
  else if (pose.wipe < 1) effect.clip = wipeRect(box, pose.wipe, pose.wipeDirection);
  return effect;
}

/**
 * Gives null for a unit that lies flat, or that has neither a shared eye nor a perspective of its
 * own.
 */
function tiltOf(
  pose: ReturnType<typeof evaluateUnitState>,
  box: ClipBox,
  pivotZ: number | undefined,
  eye: TextEye | null,
): GlyphTilt | null {
  const { tiltX = 0, tiltY = 0, persp = 0, depthZ = 0 } = pose;
  if (tiltX === 0 && tiltY === 0) return null;
  const z = Number.isFinite(pivotZ) ? -pivotZ! : 0;
  // A shared eye sets the distance for the whole text, so the unit's own perspective is ignored.
  if (eye) return { x: tiltX, y: tiltY, distance: eye.distance, eye, z, depth: depthZ };
  if (!(persp > 0)) return null;
  const sine = (angle: number) => Math.abs(Math.sin((angle * Math.PI) / 180));
  const reach = Math.max((box.width / 2) * sine(tiltY), (box.height / 2) * sine(tiltX));
  // A stronger perspective brings the eye closer: a box 20 high at 50 is seen from 20 * 400 / 50 =
  // 160. The second term keeps the eye in front of the edge that turns towards it: a box 400 wide
  // and 20 high, turned by 90 degrees at 100, reaches 200 forward and is seen from 321, not 80.
  const distance = Math.max((Math.max(1, box.height) * 400) / Math.min(100, persp), reach * 1.6 + 1);
  return { x: tiltX, y: tiltY, distance, z, depth: depthZ };
}

const sameItems = <T>(a: readonly T[], b: readonly T[]): boolean =>
  a.length === b.length && a.every((item, index) => item === b[index]);

/** Whether two neighbouring characters can be drawn in one run. */
const glyphStatesMatch = (a: GlyphState, b: GlyphState): boolean =>
  a.visible === b.visible &&
  a.alpha === b.alpha &&
  a.blur === b.blur &&
  sameItems(a.transforms, b.transforms) &&
  sameItems(a.clips, b.clips);

/**
 * Walks through a token's glyphs and joins each with the like ones behind it. Cells, feathers and
 * ghosts aren't compared; they come from counters, for which the caller passes charOf to part the
 * characters.
 */
function runsOf<T extends UnitToken>(
  slot: TokenSlot<T>,
  glyphs: readonly GlyphState[],
  charOf: readonly number[] | null,
  prefixWidth: PrefixWidth<T>,
): AnimatedRun[] {
  const { token, start, segs } = slot;
  const end = start + segs.length;
  const runs: AnimatedRun[] = [];
  let from = 0;
  for (let first = start; first < end; ) {
    const glyph = glyphs[first];
    let next = first + 1;
    while (
      next < end &&
      glyphStatesMatch(glyph, glyphs[next]) &&
      (!charOf || charOf[next] === charOf[first])
    ) {
      next++;
    }
    // Lengths are taken from the text as written, since places in the token are measured there,
    // while the characters shown may be more or fewer.
    const own = segs.slice(first - start, next - start).join("");
    const to = from + own.length;
    if (glyph.visible && glyph.alpha > LEAST_ALPHA) {
      const whole = first === start && next === end;
      // A space behind a number in such a word would come to lie in front of it.
      const trims = token.rtl && !whole;
      const shownTo = trims ? from + own.trimEnd().length : to;
      // A counting digit's cell comes first, then the token's own width, and only a part of a
      // token is measured.
      const { x0, width } =
        glyph.cell ??
        (whole
          ? { x0: 0, width: token.width }
          : charSpan(token, from, shownTo, (length) => prefixWidth(token, length)));
      const { alpha, blur, transforms, feather, ghost } = glyph;
      const clips = glyph.clips.length > 0 ? glyph.clips : NO_CLIPS;
      const joined = glyphs.slice(first, next).map(({ ch }) => ch);
      const chars = trims ? joined.join("").trimEnd() : joined.join("");
      const run: AnimatedRun = { chars, from, x0, width, alpha, blur, transforms, clips };
      if (feather !== undefined) run.feather = feather;
      runs.push(run);
      if (ghost) {
        // The ghost differs from its digit in this one transform. Other animators' moves stay in
        // their places, so both digits travel together.
        const moved = transforms.map((transform) => (transform === ghost.of ? ghost.transform : transform));
        runs.push({ ...run, chars: ghost.ch, transforms: moved });
      }
    }
    // Moves on past hidden glyphs too, or the runs behind them would be placed too far forward.
    from = to;
    first = next;
  }
  return runs;
}

/** The caret behind the last character that a typed text shows. */
function typingCaret<T extends UnitToken>(
  style: RevealCaretStyle,
  slots: readonly TokenSlot<T>[],
  glyphs: readonly GlyphState[],
  prefixWidth: PrefixWidth<T>,
): TypingCaret<T> | null {
  if (style === RevealCaretStyle.NONE || slots.length === 0) return null;
  // -1 when nothing is shown yet.
  const last = glyphs.findLastIndex((glyph) => glyph.visible);
  // The last slot that begins at or before that glyph holds it. Empty slots are passed over, as
  // they can share their start with the next one. With -1 none fits, and the caret goes to the
  // first slot.
  const slot = slots.findLast(({ start, segs }) => segs.length > 0 && start <= last) ?? slots[0];
  const { token, start, segs } = slot;
  const shown = last < 0 ? 0 : segs.slice(0, last - start + 1).join("").length;
  // A span without length gives the place between two characters, also in a token that runs right
  // to left.
  const x = token.x + charSpan(token, shown, shown, (length) => prefixWidth(token, length)).x0;
  const y = token.y - (token.metrics?.fontBoundingBoxAscent ?? 0);
  return { x, y, height: token.height, style, token };
}
