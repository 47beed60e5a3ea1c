import { useEngine } from "@ui/controls";
import { Show } from "solid-js";
import { dropTarget } from "./drops";

/** Frames what would take the drag that is over the canvas, and says what happens then. */
export function DropTargetOverlay() {
  const { world } = useEngine();
  const boxOf = (layer: number) => {
    const { minX, minY, maxX, maxY } = world.components.WorldBounds;
    const px = (devicePixels: number) => `${devicePixels / (world.resolution || 1)}px`;
    return {
      left: px(minX[layer]),
      top: px(minY[layer]),
      width: px(maxX[layer] - minX[layer]),
      height: px(maxY[layer] - minY[layer]),
    };
  };
  return (
    <Show when={dropTarget()} keyed>
      {({ layer, label }) => (
        <div class="pointer-events-none absolute z-10 outline-2 outline-ring" style={boxOf(layer)}>
          <span class="absolute top-2 left-2 rounded-md bg-primary px-2 py-1 text-primary-foreground text-xs">
            {label}
          </span>
        </div>
      )}
    </Show>
  );
}
