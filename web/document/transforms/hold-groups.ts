import { fontLoadGeneration } from "@document/fonts";
import { runFrameSystem } from "@document/loop/registry";
import { findKeyframeTrack, shownRootFrame } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entityExists,
  hasComponent,
  noneOf,
  parentOf,
  perWorld,
  queryEntities,
  type StepUpkeep,
  setComponent,
  setFollowing,
} from "@document/world/core";
import { type Affine, applyAffine, type Point, twoDecimals } from "@document/world/geometry";
import { matrixAtRest, positionForAnchor } from "./at-rest";
import { fillsParent, updateContainerSize } from "./container";
import { readMatrix, transformOrigin, updateLocalTransform } from "./local";
import { keepPivot, movesItself, needsPivot, standsByMiddle } from "./pivots";
import { positionAtRest, shiftPosition } from "./place";
import { settleSubtree } from "./tree";

type WritePosition = (eid: number, component: EditorWorld["components"]["Position"], at: Point) => void;

/** Puts the pivot of a group at a point of its parent's space. One that flies is moved with its whole path. */
function holdAt(world: EditorWorld, eid: number, { x, y }: Point, place: WritePosition): void {
  const { Position } = world.components;
  const exact = positionForAnchor(world, eid, { x, y }, transformOrigin(world, eid));
  if (["position.x", "position.y"].some((name) => findKeyframeTrack(world, eid, name) !== null)) {
    const now = positionAtRest(world, eid);
    const by = { x: exact.x - now.x, y: exact.y - now.y };
    shiftPosition(world, eid, { x: twoDecimals(by.x), y: twoDecimals(by.y) });
  } else {
    const at = { x: twoDecimals(exact.x), y: twoDecimals(exact.y) };
    if (at.x !== Position.x[eid] || at.y !== Position.y[eid]) place(eid, Position, at);
  }
  updateLocalTransform(world, eid);
}

/** The groups around an entity, the nearest first. */
const groupsAround = (world: EditorWorld, eid: number): number[] =>
  ancestorsOf(world, eid).filter((above) => hasComponent(world, above, world.components.Group));

/**
 * A group without a pivot turns and scales about the middle of what it holds. When members are changed that middle moves,
 * and all the others would move with it. Call this before such a change, and what it returns after each step of it:
 * the group's position then makes up for its new middle. One that moves itself gets the pivot that it needs for that.
 */
export function holdGroups(world: EditorWorld, members: Iterable<number>, write?: WritePosition): () => void {
  const { Deleted, Pivot } = world.components;
  const place: WritePosition = write ?? ((eid, component, at) => setComponent(world, eid, component, at));
  const groups = new Set([...members].flatMap((eid) => groupsAround(world, eid)));
  const held = [...groups].map((eid) => ({
    eid,
    depth: groupsAround(world, eid).length,
    matrix: matrixAtRest(world, eid),
    point: needsPivot(world, eid) ? transformOrigin(world, eid) : null,
  }));
  if (held.every(({ eid, matrix, point }) => !standsByMiddle(world, eid, matrix) && !point)) return () => {};
  held.sort((a, b) => b.depth - a.depth);

  return () => {
    for (const { eid, matrix, point } of held) {
      if (!entityExists(world, eid) || hasComponent(world, eid, Deleted)) continue;
      updateContainerSize(world, eid);
      if (point && !hasComponent(world, eid, Pivot)) keepPivot(world, eid, point);
      const pivot = transformOrigin(world, eid);
      if (!standsByMiddle(world, eid, matrix) || hasComponent(world, eid, Pivot))
        updateLocalTransform(world, eid);
      else holdAt(world, eid, applyAffine(matrix, pivot.x, pivot.y), place);
    }
  };
}

// Without being asked

interface HeldGroup {
  /** All that places the group besides the size of its content, and when that was. */
  own: readonly unknown[];
  matrix: Affine;
  /** The point about which it turns. */
  point: Point;
}
const heldGroups = perWorld(() => new Map<number, HeldGroup>());

/** Differences that come of rounding positions. */
const SAME_PLACE = 0.02;
const isSamePlace = (a: Affine, b: Affine): boolean =>
  Math.abs(a.e - b.e) < SAME_PLACE && Math.abs(a.f - b.f) < SAME_PLACE;

const isSamePoint = (a: Point, b: Point): boolean =>
  Math.abs(a.x - b.x) < 0.001 && Math.abs(a.y - b.y) < 0.001;

function placedBy(world: EditorWorld, eid: number): unknown[] {
  const { Anchor, AnchorPosition, Computed, Flip } = world.components;
  const flips = hasComponent(world, eid, Flip);
  return [
    // The words in it get another size with their font, which nobody has changed.
    fontLoadGeneration(),
    shownRootFrame(world, eid),
    parentOf(world, eid),
    Computed.positionX[eid],
    Computed.positionY[eid],
    Computed.offsetX[eid],
    Computed.offsetY[eid],
    Computed.rotation[eid],
    Computed.scaleX[eid],
    Computed.scaleY[eid],
    Computed.skewX[eid],
    Computed.skewY[eid],
    flips && Flip.x[eid],
    flips && Flip.y[eid],
    hasComponent(world, eid, Anchor) && Anchor.x[eid],
    hasComponent(world, eid, Anchor) && Anchor.y[eid],
    hasComponent(world, eid, AnchorPosition),
  ];
}

/**
 * Those that turn about the middle of what they hold, the innermost first: a group's own place counts in the size of the
 * one around it.
 */
const turnedGroups = (world: EditorWorld): number[] =>
  queryEntities(world, [world.components.Group, noneOf(world.components.Deleted, world.components.Pivot)])
    .filter((eid) => {
      // Whether it matters about which point it turns, now or at other moments.
      const matrix = readMatrix(world.components.LocalTransform, eid);
      return (standsByMiddle(world, eid, matrix) || movesItself(world, eid)) && !fillsParent(world, eid);
    })
    .sort((a, b) => ancestorsOf(world, b).length - ancestorsOf(world, a).length);

/**
 * Keeps turned and scaled groups where they are when an open step makes their content larger or smaller: a member that
 * is hidden, or a text with another size. Between steps it notes where they are.
 */
export function keepTurnedGroups(world: EditorWorld, turned = turnedGroups(world)): void {
  const follow: WritePosition = (eid, component, at) => setFollowing(world, eid, component, at);
  const known = heldGroups(world);
  for (const eid of known.keys()) if (!turned.includes(eid)) known.delete(eid);
  for (const eid of turned) {
    settleSubtree(world, eid);
    let own = placedBy(world, eid);
    const before = known.get(eid);
    let matrix = matrixAtRest(world, eid);
    const point = transformOrigin(world, eid);
    const isSame = before?.own.every((value, at) => Object.is(value, own[at]));
    if (before && isSame && world.history.isTransacting && !isSamePoint(point, before.point)) {
      if (needsPivot(world, eid)) {
        keepPivot(world, eid, before.point);
        continue;
      }
      if (!isSamePlace(matrix, before.matrix)) {
        holdAt(world, eid, applyAffine(before.matrix, point.x, point.y), follow);
        own = placedBy(world, eid);
        matrix = before.matrix;
      }
    }
    known.set(eid, { own, matrix, point });
  }
}

/** For whoever scales groups with all that they hold: their new places are meant, though none of their own values changed. */
export const acceptGroupPlaces = (world: EditorWorld): void => void heldGroups(world).clear();

export const turnedGroupUpkeep: StepUpkeep = {
  follow(world) {
    const turned = turnedGroups(world);
    // A text that was changed in this step has its old size still.
    if (turned.length) runFrameSystem(world, "velkTextMeasure");
    keepTurnedGroups(world, turned);
  },
  accept: acceptGroupPlaces,
};
