/*
 * Finds what is wrong with the timing of a frame: stretches with nothing to see, shots that stand
 * still, exits that are cut off, texts gone before they are read, and layers hidden by others.
 * checkTime runs the checks that need only computed times; checkUnseen stands apart and is
 * awaited, since it looks at pictures to make sure. Spans are worked out in frames of the
 * timeline, while the starts written into mends count from the frame or the parent. Each finding
 * carries its mends as lists of steps, with advice in words beside them.
 */
import { type EditorWorld, parentOf } from "@document/world/core";
import { firstLetters } from "@ground/basics";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { gapsOf } from "./edges";
import {
  bringForward,
  contains,
  type Finding,
  type FlatLayer,
  intersectionOf,
  isSeenTogether,
  labelOf,
  type Step,
  updateCall,
} from "./finding";
import { motionsOf } from "./rest";
import type { Sheet } from "./sheet";
import { changedShare } from "./sight";
import type { Trial } from "./trial";

/** What a film leaves empty, what is over before it was seen, and what nobody sees at all. */

/** Seconds without anything that nobody takes for a pause. */
const PAUSE = 1;

/** When nothing but the ground is seen, and what begins too late. */
function checkPauses(world: EditorWorld, sheet: Sheet): Finding[] {
  const { start: starts, end: ends, duration } = world.components.Computed;
  const [from, length] = [starts[sheet.eid] ?? 0, duration[sheet.eid] ?? 0];
  const end = from + length;
  const layers = sheet.layers.filter(
    ({ cover, node }) => cover > 0.02 || node.template || node.kind === "vector",
  );
  // Only layers directly in the frame are judged here. With a frame from 100 to 190, a layer that
  // starts at 200 is reported as beginning at 100, and the mends either move it to 0 or stretch
  // the frame to that layer's end.
  const findings = layers
    .filter(({ eid, path }) => path.length === 1 && (starts[eid] ?? 0) >= end)
    .map(
      (layer): Finding => ({
        key: `late ${layer.eid}`,
        issue: `${labelOf(layer)} is never seen: it begins at ${starts[layer.eid]! - from}, when the frame is over`,
        layer_id: layer.eid,
        mends: [
          [updateCall(layer.eid, { start: 0 })],
          [updateCall(sheet.eid, { duration: (ends[layer.eid] ?? end) - from })],
        ],
        advice: "let the frame last longer, or delete it",
      }),
    );
  // A panel as large as the frame is its ground.
  const isGround = (layer: FlatLayer) =>
    !layer.node.text &&
    !layer.node.media &&
    !layer.node.template &&
    gapsOf(layer, sheet).every((gap) => gap <= 1);
  // Nothing is seen longer than what it lies in.
  const shown = layers
    .filter((layer) => !isGround(layer))
    .map((layer) => ({
      layer,
      begin: Math.max(...layer.path.map((eid) => starts[eid] ?? 0)),
      leaves: Math.min(...layer.path.map((eid) => ends[eid] ?? end)),
    }))
    .filter(({ begin, leaves }) => begin < Math.min(end, leaves))
    .sort((a, b) => a.begin - b.begin);
  const rate = world.frameRate || 30;
  /** All that comes after a pause, so much earlier. */
  const closeUp = (begin: number, gap: number): Step[] => {
    // Works on the outermost layers, the first of each path; the set keeps one with many layers
    // inside from being moved twice. With a gap of 45, starts of 120 and 200 become 75 and 155,
    // and a frame of 300 becomes 255.
    const later = new Set(
      shown.flatMap(({ layer }) => layer.path[0]!).filter((eid) => starts[eid]! >= begin),
    );
    // For a single layer the other mend of the pause does the same move.
    if (later.size < 2) return [];
    return [
      ...[...later].map((eid) => updateCall(eid, { start: starts[eid]! - gap - from })),
      updateCall(sheet.eid, { duration: length - gap }),
    ];
  };
  // The latest frame up to which something was seen. This relies on the layers being sorted by
  // their begin, and it grows by the maximum because a long layer may outlast those that came
  // after it.
  let until = from;
  for (const { layer, begin, leaves } of shown) {
    if (begin - until >= PAUSE * rate)
      findings.push({
        key: `pause ${layer.eid}`,
        issue: `nothing is seen from frame ${until - from} to ${begin - from}`,
        layer_id: layer.eid,
        mends: [closeUp(begin, begin - until), [updateCall(layer.path[0]!, { start: until - from })]],
        advice: "let what comes before it last longer",
      });
    until = Math.max(until, leaves);
  }
  if (shown.length && end - until >= PAUSE * rate)
    findings.push({
      key: "pause at the end",
      issue: `nothing is seen from frame ${until - from} to its end at ${length}`,
      layer_id: sheet.eid,
      mends: [[updateCall(sheet.eid, { duration: until - from })]],
      advice: "let its layers last longer",
    });
  return findings;
}

/** Seconds for which a shot of a film may stand still. */
const STILL = 3;

/** Shots of a film in which nothing moves for too long. */
function checkStill(world: EditorWorld, { children = [] }: TreeOutlineNode, sheet: Sheet): Finding[] {
  const { start: starts, end: ends } = world.components.Computed;
  const rate = world.frameRate || 30;
  // A shot is a child that has children of its own and fills the frame, with a unit of slack. With
  // fewer than two of them nothing is judged.
  const shots = children.filter(
    ({ children: held, width = 0, height = 0 }) =>
      held?.length && width >= sheet.width - 1 && height >= sheet.height - 1,
  );
  if (shots.length < 2) return [];
  return shots.flatMap(({ eid, name, trim }) => {
    const [start, end] = [starts[eid] ?? 0, ends[eid] ?? 0];
    const layers = sheet.layers.filter(({ path }) => path[0] === eid);
    const isAlive = ({ node }: FlatLayer) =>
      node.template || (node.media && world.assets.get(node.media.id)?.type !== "IMAGE");
    if (layers.some(isAlive)) return [];
    const moves = layers.flatMap((layer) => motionsOf(world, layer.eid));
    // Cuts the shot wherever a motion or a layer starts or ends, so a layer that merely appears
    // breaks a still, too. As both ends of each motion are cuts, no motion covers only part of a
    // stretch, which the test below relies on.
    const moments = [
      ...moves.flatMap((move) => [move.start, move.end]),
      ...layers.flatMap((layer) => [starts[layer.eid] ?? 0, ends[layer.eid] ?? 0]),
    ].filter((time) => time > start && time < end);
    const times = [start, ...moments, end].sort((one, other) => one - other);
    const stills = times.slice(1).map((time, at) => {
      const isMoving = moves.some((move) => move.start <= times[at]! && move.end >= time);
      return isMoving ? 0 : time - times[at]!;
    });
    const longest = Math.max(...stills);
    // Half a second of grace: at 30 frames a second, up to 105 frames pass. A shot of 300 frames
    // whose one motion runs from 0 to 30 has a still of 270 and is reported with 9.0 s.
    if (longest <= (STILL + 0.5) * rate) return [];
    // The keyframes span the trimmed range where there is one, else the shot's length from 0.
    const [from, to] = Array.isArray(trim) ? trim : [0, end - start];
    const keyframes = [
      { frame: from, value: 1 },
      { frame: to, value: 1.08 },
    ];
    return [
      {
        key: `still ${eid}`,
        issue: `nothing moves in "${name}" for ${(longest / rate).toFixed(1)} s`,
        layer_id: eid,
        mends: [[["set_keyframes", { layer_id: eid, property: "scale", keyframes }]]],
        advice: "make the shot shorter",
      },
    ];
  });
}

/** Seconds for which somebody who reads fast needs to see so many words. */
const leastToRead = (words: number): number => 0.15 * words;
/** Seconds that everybody can read them in. */
const enoughToRead = (words: number): number => 1 + words / 3;
/** Words are read before they have quite come in, and many come one after the other. */
const COME_IN = 0.35;
/**
 * Caps the share above for slow motions: at 30 frames a second, a motion of 10 frames costs 3.5
 * unread ones, but one of 60 costs 7.5, not 21.
 */
const COME_IN_SECONDS = 0.25;

interface Shown {
  eid: number;
  from: number;
  to: number;
}

interface Seen {
  node: TreeOutlineNode;
  from: number;
  to: number;
}

/** When the layers of a frame are seen, those of the shots in it, too: nothing lasts longer than what it lies in. */
function seenLayers(world: EditorWorld, frame: TreeOutlineNode): Seen[] {
  const { Computed } = world.components;
  const visit = (node: TreeOutlineNode, around: { from: number; to: number }): Seen[] => {
    const from = Math.max(around.from, Computed.start[node.eid] ?? 0);
    const to = Math.min(around.to, Computed.end[node.eid] ?? Number.POSITIVE_INFINITY);
    // Dropping a node drops all that lies in it. A child from 100 to 200 in a shot from 60 to 150
    // is kept with 100 to 150.
    if (node.hidden || to <= from) return [];
    return [{ node, from, to }, ...(node.children ?? []).flatMap((child) => visit(child, { from, to }))];
  };
  // A duration of 0 counts as open-ended; taken as it is, it would drop the frame and all its
  // layers.
  return visit(frame, { from: 0, to: Computed.duration[frame.eid] || Number.POSITIVE_INFINITY });
}

/** Layers that would leave when what they lie in is over: they are cut off in place of it. */
const checkExits = (world: EditorWorld, layers: readonly Seen[]): Finding[] =>
  layers.flatMap(({ node: { eid, name, kind, text }, from, to }) => {
    const exits = motionsOf(world, eid).filter(({ isLeaving }) => isLeaving);
    // One exit that starts in time is enough to pass. With an end at 90, an Out from 88 is fine,
    // one from 89 on is reported.
    if (!exits.length || exits.some(({ start }) => start < to - 1)) return [];
    const said = text ? firstLetters(text.content.replace(/\s+/g, " "), 24) : (name ?? kind);
    return [
      {
        key: `exit ${eid}`,
        issue: `nobody sees how "${said}" leaves: its Out begins when what it lies in is over`,
        layer_id: eid,
        mends: [[updateCall(eid, { duration: to - from })]],
        advice: "let what it lies in last longer",
      },
    ];
  });

/** Words that are gone before they can be read. */
function checkReading(world: EditorWorld, frame: TreeOutlineNode, layers: readonly Seen[]): Finding[] {
  const { Computed } = world.components;
  const rate = world.frameRate || 30;
  /** By what they say: a text may have been cut into several clips. */
  const texts = new Map<string, Shown[]>();
  for (const { node, from, to } of layers) {
    const { eid, text } = node;
    if (!text?.content) continue;
    const unread = ({ start, end }: { start: number; end: number }) =>
      Math.min(COME_IN * (end - start), COME_IN_SECONDS * rate);
    const moves = motionsOf(world, eid);
    // A motion that begins more than two frames after the text appears doesn't put off reading:
    // the words are already there.
    const came = moves.filter(({ start, isLeaving }) => !isLeaving && start <= from + 2);
    const leaves = moves.filter(({ isLeaving }) => isLeaving);
    const shown = {
      eid,
      from: Math.max(from, ...came.map((motion) => motion.start + unread(motion))),
      to: Math.min(to, ...leaves.map((motion) => motion.end - unread(motion))),
    };
    texts.set(text.content, [...(texts.get(text.content) ?? []), shown]);
  }
  return [...texts].flatMap(([content, shown]) => {
    // Words without a letter, such as bare numbers or dashes, ask for no time; a text of those
    // alone isn't reported.
    const words = content.split(/\s+/).filter((word) => /\p{L}/u.test(word)).length;
    const seconds = shown.reduce((sum, { from, to }) => sum + Math.max(0, to - from), 0) / rate;
    // Twelve words pass with 1.8 s, but once reported they are given 5 s, so a mended text stays
    // well clear of the limit.
    if (!words || seconds >= leastToRead(words)) return [];
    const { eid } = shown[0]!;
    const parent = parentOf(world, eid) ?? frame.eid;
    const needed = Math.ceil(enoughToRead(words) * rate);
    const moves = motionsOf(world, eid).filter(({ isLeaving }) => !isLeaving);
    const all = needed + Math.max(0, ...moves.map(({ start, end }) => end - start));
    const room = Computed.duration[parent] ?? 0;
    const start = Math.max(0, (Computed.start[eid] ?? 0) - (Computed.delay[parent] ?? 0));
    // With a parent of 180, a start of 60 and 150 needed, lasting longer in place would end at 210
    // and is left out; starting at 30 fits, and the last two mends stretch the parent to 210.
    return [
      {
        key: `reading ${eid}`,
        issue: `"${firstLetters(content.replace(/\s+/g, " "), 30)}" can be read for ${seconds.toFixed(1)} s only — too short for ${words} word${words > 1 ? "s" : ""}`,
        layer_id: eid,
        isAlone: true,
        mends: [
          ...(start + all <= room ? [[updateCall(eid, { duration: all })]] : []),
          ...(all <= room ? [[updateCall(eid, { start: room - all, duration: all })]] : []),
          [updateCall(parent, { duration: start + all }), updateCall(eid, { duration: all })],
          [updateCall(parent, { duration: start + all })],
        ],
        advice: `they need ${(needed / rate).toFixed(1)} s after they came in: let them last longer, let them come in faster, or say less`,
      },
    ];
  });
}

const SHOTS = new Set(["scene", "frame"]);

/** Shots, pictures and templates that others cover for as long as they last. */
export async function checkUnseen(trial: Trial, sheet: Sheet): Promise<Finding[]> {
  const { world } = trial;
  const length = world.components.Computed.duration[sheet.eid] ?? 0;
  const { start: starts, end: ends } = world.components.Computed;
  const area = { x: 0, y: 0, w: sheet.width, h: sheet.height };
  const findings: Finding[] = [];
  for (const [at, layer] of sheet.layers.entries()) {
    const { eid, node, path } = layer;
    if (path.length > 1 || node.text || !(node.media || node.template || SHOTS.has(node.kind))) continue;
    const [from, to] = [Math.max(0, starts[eid] ?? 0), Math.min(length, ends[eid] ?? length)];
    const box = intersectionOf(layer, area);
    if (to <= from || !box.w || !box.h) continue;
    // Later layers lie in front. To count as a cover, one must contain the part of the box within
    // the frame, give or take a unit.
    const covers = sheet.layers
      .slice(at + 1)
      .filter(
        (other) =>
          !other.node.text && isSeenTogether(other, layer) && other.cover > 0.85 && contains(other, box, 1),
      );
    // The end is exclusive, so a span from 0 to 90 is probed at 0, 45 and 89. Each moment may have
    // a different cover.
    const moments = [from, Math.floor((from + to) / 2), to - 1];
    const isCovered = (moment: number) =>
      covers.some((other) => (starts[other.eid] ?? 0) <= moment && moment < (ends[other.eid] ?? length));
    if (!moments.every(isCovered)) continue;
    const middle = moments[1]!;
    // Boxes can't tell whether a cover lets something through, so the frame is looked at with and
    // without the layer. That takes two pictures, which is why the tests on times and boxes come
    // first.
    const [shown, without] = [await trial.look(middle), await trial.look(middle, [eid])];
    if (changedShare(shown, without, box) > 0.002) continue;
    const over = Math.max(...covers.map((other) => ends[other.eid] ?? length));
    // With a frame of 150, a layer of 90 and a cover until 120, the layer starts at 120, and the
    // last mend lengthens the frame to 210 to show it whole.
    const later = updateCall(eid, { start: Math.min(over, length) });
    findings.push({
      key: `unseen ${eid}`,
      issue: `${labelOf(layer)} is never seen: ${labelOf(covers.at(-1)!)} covers it for as long as it lasts`,
      layer_id: eid,
      mends: [
        [bringForward(layer, covers.at(-1)!)],
        ...(over < length - 1 ? [[later]] : []),
        [later, updateCall(sheet.eid, { duration: Math.min(over, length) + to - from })],
      ],
      advice: "move it in time or to the front, or delete it",
    });
  }
  return findings;
}

/**
 * The outline and the sheet must be of the same frame: checkStill matches children of the one with
 * layers of the other by their ids.
 */
export function checkTime(world: EditorWorld, frame: TreeOutlineNode, sheet: Sheet): Finding[] {
  const layers = seenLayers(world, frame);
  return [
    ...checkPauses(world, sheet),
    ...checkStill(world, frame, sheet),
    ...checkExits(world, layers),
    ...checkReading(world, frame, layers),
  ];
}
