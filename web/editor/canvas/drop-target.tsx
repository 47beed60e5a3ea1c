/*
 * Draws a labelled frame around the layer, or the part of it, that would take what is being moved
 * or dragged. Two sources feed it: a layer being moved over a frame, and a drag from outside the
 * canvas content, with the move winning. Bounds arrive in device pixels and are turned into CSS
 * pixels for the overlay.
 */
import { entityDisplayName } from "@document/commands";
import { useLiveValue } from "@document/live";
import { useEngine } from "@ui/controls";
import { Show } from "solid-js";
import { frameUnderMove } from "../templates/canvas/shot-drops";
import { type DropTarget, dropTarget } from "./drops";

/** Frames what would take the drag that is over the canvas, and says what happens then. */
export function TemplateDropTargetOverlay() {
  const { world } = useEngine();
  const boxOf = ({ layer, part }: DropTarget) => {
    const { WorldBounds: bounds } = world.components;
    // The corners of a part may be turned, so their smallest and largest coordinates give an
    // upright box around it.
    const [xs, ys] = part
      ? [part.map(({ x }) => x), part.map(({ y }) => y)]
      : [
          [bounds.minX[layer], bounds.maxX[layer]],
          [bounds.minY[layer], bounds.maxY[layer]],
        ];
    const [left, top] = [Math.min(...xs), Math.min(...ys)];
    // At a resolution of 2, 300 device pixels become 150px. A resolution of 0 counts as 1.
    const px = (devicePixels: number) => `${devicePixels / (world.resolution || 1)}px`;
    return {
      left: px(left),
      top: px(top),
      width: px(Math.max(...xs) - left),
      height: px(Math.max(...ys) - top),
    };
  };
  const moveTarget = useLiveValue(frameUnderMove, null);
  const target = (): DropTarget | null => {
    const layer = moveTarget();
    return layer === null ? dropTarget() : { layer, label: `Add to ${entityDisplayName(world, layer)}` };
  };
  return (
    <Show when={target()} keyed>
      {(shown) => (
        <div class="pointer-events-none absolute z-10 outline-2 outline-ring" style={boxOf(shown)}>
          <span class="absolute top-2 left-2 whitespace-nowrap rounded-md bg-primary px-2 py-1 text-primary-foreground text-xs">
            {shown.label}
          </span>
        </div>
      )}
    </Show>
  );
}
