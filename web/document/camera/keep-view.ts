import type { EditorWorld } from "@document/world/core";
import { type Box, clamp, type Size } from "@ground/basics";
import { activeSceneRect } from "./framing";

/** What floats over the lower edge of the canvas, in CSS pixels. As much stays free on the other sides. */
const TOOLBAR_PX = 52;
/** A person who sees less of a scene looks at a part of it. */
const WHOLE = 0.8;

/** Which share of a scene the view shows. */
function seenShare({ camera }: EditorWorld, rect: Box, size: Size): number {
  const seen = (from: number, length: number, room: number) =>
    Math.max(0, Math.min(room, from + length) - Math.max(0, from)) / length;
  return (
    seen(rect.x * camera.a + camera.e, rect.width * camera.a, size.width) *
    seen(rect.y * camera.d + camera.f, rect.height * camera.d, size.height)
  );
}

/** Whether a view of this size shows all of the open scene, and not a part of it or a place beside it. */
export function isSceneInView(world: EditorWorld, size: Size): boolean {
  const rect = activeSceneRect(world);
  // A large window's view would have a small one cut the scene off at its edge.
  return !rect || seenShare(world, rect, size) > 0.999;
}

/** What a margin leaves of a length: it takes no more than a part. */
export const withoutMargin = (length: number, margin: number): number =>
  length - Math.min(margin, 0.4 * length);

/** The zoom at which a scene leaves so many pixels free, of a small canvas a part. */
const fittingZoom = (rect: Box, { width, height }: Size, free: number): number =>
  Math.max(
    0.01,
    Math.min(withoutMargin(width, free) / rect.width, withoutMargin(height, free) / rect.height),
  );

interface Stretch {
  middle: number;
  length: number;
  /** Of the canvas. */
  room: number;
}

/** Where the middle comes to lie along one side: in proportion, but as free at both ends as the toolbar asks or it was. */
function keepMiddle(before: Stretch, { length, room }: Omit<Stretch, "middle">): number {
  const ahead = before.middle - before.length / 2;
  const behind = before.room - before.middle - before.length / 2;
  const first = Math.min(TOOLBAR_PX, ahead) + length / 2;
  const last = room - Math.min(TOOLBAR_PX, behind) - length / 2;
  return first > last ? (first + last) / 2 : clamp((before.middle / before.room) * room, first, last);
}

/**
 * Keeps the view when the canvas gets another size. An open scene that is in view keeps its place and its share of the
 * canvas; else what is in the middle stays there.
 */
export function createViewKeeper(world: EditorWorld) {
  /** Nothing is enlarged beyond its pixels; the next size goes by what was `wanted`, and by what was left `free`. */
  let bounded = { zoom: 0, wanted: 0, free: 0 };

  return (before: Size, now: Size): void => {
    const { camera } = world;
    if (!(before.width > 0 && before.height > 0 && now.width > 0 && now.height > 0)) return;
    const rect = activeSceneRect(world);
    if (!rect || seenShare(world, rect, before) < WHOLE) {
      camera.e += (now.width - before.width) / 2;
      camera.f += (now.height - before.height) / 2;
      return;
    }
    const middle = { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 };
    const isBounded = camera.a === bounded.zoom;
    const from = isBounded ? bounded.wanted : camera.a;
    // A scene that fills the canvas but for a narrow edge does so in the other size, too.
    const edges = Math.min(before.width - rect.width * from, before.height - rect.height * from);
    const free = isBounded ? bounded.free : clamp(edges, 0, 2 * TOOLBAR_PX);
    const wanted = (from * fittingZoom(rect, now, free)) / fittingZoom(rect, before, free);
    const zoom = Math.min(wanted, Math.max(1, camera.a));
    bounded = { zoom, wanted, free };
    const x = keepMiddle(
      { middle: middle.x * camera.a + camera.e, length: rect.width * camera.a, room: before.width },
      { length: rect.width * zoom, room: now.width },
    );
    const y = keepMiddle(
      { middle: middle.y * camera.d + camera.f, length: rect.height * camera.d, room: before.height },
      { length: rect.height * zoom, room: now.height },
    );
    camera.a = camera.d = zoom;
    camera.b = camera.c = 0;
    camera.e = x - middle.x * zoom;
    camera.f = y - middle.y * zoom;
  };
}
