/*
 * Draws a grid of three by three buttons for picking an anchor in a layer's box, with x and y
 * running from 0 at the left and top to 1 at the right and bottom. It keeps no state: the current
 * anchor comes in through the props, and a press only reports the new one.
 */
import { Icon, type IconName } from "@ui/icons";
import { cn } from "@ui/kit";
import { For } from "solid-js";

/**
 * Built row by row, the order in which the grid fills its cells. The third row's second column
 * gives x 0.5, y 1 and "bottom center", with the icon "anchor-align-bottom-center".
 */
const POINTS = (["top", "", "bottom"] as const).flatMap((row, down) =>
  (["left", "center", "right"] as const).map((column, across) => {
    // The middle row is named by its column alone.
    const place = [row, column].filter(Boolean).join(" ");
    return {
      x: across / 2,
      y: down / 2,
      label: `Align ${place}`,
      icon: `anchor-align-${place.replace(" ", "-")}` as IconName,
    };
  }),
);
/**
 * Lets an anchor of 0.495 count as 0.5. The points lie 0.5 apart, so no anchor is near two of
 * them, and one far from all leaves every button unpressed.
 */
const REACH = 0.01;

/** Nine places in a layer's box, of which one may be the anchor. */
export function AnchorGrid(props: { x: number; y: number; onChoose: (x: number, y: number) => void }) {
  const isCurrent = (point: { x: number; y: number }) =>
    Math.abs(props.x - point.x) <= REACH && Math.abs(props.y - point.y) <= REACH;
  // A cell holds both an icon and a dot, and classes decide which is seen: the current point
  // always shows its icon, the others show a dot that gives way to the icon under the pointer.
  return (
    <div class="grid size-[57px] shrink-0 grid-cols-3 rounded-md bg-input p-px">
      <For each={POINTS}>
        {(point) => (
          <button
            type="button"
            title={point.label}
            aria-label={point.label}
            aria-pressed={isCurrent(point)}
            class={cn(
              "group/cell grid place-items-center rounded-sm focus-visible:-outline-offset-1",
              isCurrent(point) ? "text-ring" : "text-muted-foreground",
            )}
            onClick={() => props.onChoose(point.x, point.y)}
          >
            <Icon
              name={point.icon}
              class={cn("size-4 p-0", !isCurrent(point) && "hidden group-hover/cell:block")}
            />
            <i
              class={cn(
                "size-[3px] rounded-full bg-current opacity-60 group-hover/cell:hidden",
                isCurrent(point) && "hidden",
              )}
            />
          </button>
        )}
      </For>
    </div>
  );
}
