import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { isPanMode } from "./pan-mode";
import { clampCamera } from "./view-rules";

/** The view follows the pointer while it is dragged with the hand tool, or with the space bar held down. */
export function createHandPan(world: EditorWorld, saveView: () => void) {
  let drag: { pointerId: number; x: number; y: number; e: number; f: number } | null = null;
  const end = (): void => {
    if (!drag) return;
    drag = null;
    saveView();
  };
  return {
    press({ pointerId }: PointerEvent, at: Point, canvas: HTMLCanvasElement): void {
      if (!isPanMode(world)) return;
      try {
        canvas.setPointerCapture(pointerId);
      } catch {
        // Without capture the drag still follows the pointer over the canvas.
      }
      const { e, f } = world.camera;
      drag = { pointerId, x: at.x, y: at.y, e, f };
    },
    move({ pointerId }: PointerEvent, at: Point): void {
      if (drag?.pointerId !== pointerId) return;
      world.camera.e = drag.e + at.x - drag.x;
      world.camera.f = drag.f + at.y - drag.y;
      clampCamera(world);
    },
    release({ pointerId }: PointerEvent): void {
      if (drag?.pointerId === pointerId) end();
    },
    end,
    /** Something else moves the view from now on. */
    leave(): void {
      drag = null;
    },
  };
}
