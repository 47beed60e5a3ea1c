import type { Point } from "@document/world/geometry";

/** Two fingers take hold of the view: it follows them, and comes nearer as they part. One works like the mouse. */

interface ViewMover {
  pan(dx: number, dy: number): void;
  zoom(x: number, y: number, factor: number): void;
  saveView(): void;
}

let held = false;
export const isHeldByFingers = (): boolean => held;

/** The middle of the fingers, and how far they are from it. */
function measure(fingers: Iterable<Point>): Point & { reach: number } {
  const points = [...fingers];
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  const x = mean(points.map((point) => point.x));
  const y = mean(points.map((point) => point.y));
  return { x, y, reach: mean(points.map((point) => Math.hypot(point.x - x, point.y - y))) };
}

export function createTouchView(view: ViewMover) {
  const fingers = new Map<number, Point>();
  const end = (): void => {
    if (fingers.size) held = false;
    fingers.clear();
  };
  return {
    /** Answers whether the fingers hold the view now; nobody else may then use their presses. */
    press({ pointerId, pointerType, isPrimary }: PointerEvent, at: Point): boolean {
      if (pointerType !== "touch") return false;
      // Before a first finger there was none, though one may have been lifted unheard where a tool went away.
      if (isPrimary) end();
      fingers.set(pointerId, at);
      held ||= fingers.size > 1;
      return held;
    },
    move({ pointerId }: PointerEvent, at: Point): void {
      if (!fingers.has(pointerId)) return;
      const before = measure(fingers.values());
      fingers.set(pointerId, at);
      if (!held) return;
      const now = measure(fingers.values());
      view.pan(before.x - now.x, before.y - now.y);
      if (before.reach > 0) view.zoom(now.x, now.y, now.reach / before.reach);
    },
    release({ pointerId }: PointerEvent): void {
      if (fingers.delete(pointerId) && held && fingers.size === 0) {
        held = false;
        view.saveView();
      }
    },
    end,
  };
}
