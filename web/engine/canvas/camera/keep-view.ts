import type { EditorWorld } from "@engine/world/core";
import { activeSceneRect, type Rect } from "./framing";

interface Size {
  width: number;
  height: number;
}

/** What floats over the lower edge of the canvas, in CSS pixels. As much stays free on the other sides. */
const TOOLBAR_PX = 52;
/** A person who sees less of a scene looks at a part of it. */
const WHOLE = 0.8;

/** Which share of a scene the view shows. */
function seenShare({ camera }: EditorWorld, rect: Rect, size: Size): number {
  const seen = (from: number, length: number, room: number) =>
    Math.max(0, Math.min(room, from + length) - Math.max(0, from)) / length;
  return (
    seen(rect.x * camera.a + camera.e, rect.width * camera.a, size.width) *
    seen(rect.y * camera.d + camera.f, rect.height * camera.d, size.height)
  );
}

const fittingZoom = (rect: Rect, { width, height }: Size): number =>
  Math.max(0.01, Math.min((width - 2 * TOOLBAR_PX) / rect.width, (height - 2 * TOOLBAR_PX) / rect.height));

/**
 * Keeps the view when the canvas gets another size. An open scene that is in view keeps its place and its share of the
 * canvas; else what is in the middle stays there.
 */
export function createViewKeeper(world: EditorWorld) {
  /** Nothing is enlarged beyond its pixels; `wanted` is what the next size goes by. */
  let bounded = { zoom: 0, wanted: 0 };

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
    const x = ((middle.x * camera.a + camera.e) / before.width) * now.width;
    const y = ((middle.y * camera.d + camera.f) / before.height) * now.height;
    const from = camera.a === bounded.zoom ? bounded.wanted : camera.a;
    const wanted = (from * fittingZoom(rect, now)) / fittingZoom(rect, before);
    const zoom = Math.min(wanted, Math.max(1, camera.a));
    bounded = { zoom, wanted };
    camera.a = camera.d = zoom;
    camera.b = camera.c = 0;
    camera.e = x - middle.x * zoom;
    camera.f = y - middle.y * zoom;
  };
}
