/*
 * Draws a small box with a button on each edge and one in the middle, which show and change how a
 * layer is pinned on two axes. It holds no state: the modes come in as props, and a press goes out
 * through onChange, after which the buttons follow the new props.
 */
import { ConstraintMode } from "@document/world/core";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";

const { MIN, MAX, CENTER, STRETCH } = ConstraintMode;
/**
 * An axis left out is not part of the change: an edge button names one axis, the center button
 * names both.
 */
type Change = { horizontal?: ConstraintMode; vertical?: ConstraintMode };

/** A box whose edges and middle are pressed to pin a layer there. */
export function PinDiagram(props: {
  horizontal: ConstraintMode;
  vertical: ConstraintMode;
  onChange: (change: Change) => void;
}) {
  // isLit is a function so that the pressed state and colour are worked out again whenever the
  // modes change. The change is a fixed object, sent as it is even when the pin is already lit.
  const bar = (label: string, place: string, line: string, isLit: () => boolean, change: Change) => (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={isLit()}
      class={cn(
        "group/pin absolute grid place-items-center rounded-sm focus-visible:-outline-offset-1",
        place,
      )}
      onClick={() => props.onChange(change)}
    >
      <i
        class={cn(
          "rounded-full",
          line,
          isLit() ? "bg-ring" : "bg-muted-foreground/50 group-hover/pin:bg-muted-foreground",
        )}
      />
    </button>
  );
  // A stretched axis lights both of its edges: with STRETCH as the horizontal mode, left and right
  // are lit together. Pressing one of them then reports MIN or MAX alone, as no button here sends
  // STRETCH.
  const pins = (mode: ConstraintMode, side: ConstraintMode) => mode === side || mode === STRETCH;
  return (
    <div class="relative size-[57px] shrink-0 rounded-md bg-input">
      {bar("Pin left", "inset-y-3 left-0 w-3", "h-3 w-0.5", () => pins(props.horizontal, MIN), {
        horizontal: MIN,
      })}
      {bar("Pin right", "inset-y-3 right-0 w-3", "h-3 w-0.5", () => pins(props.horizontal, MAX), {
        horizontal: MAX,
      })}
      {bar("Pin top", "inset-x-3 top-0 h-3", "h-0.5 w-3", () => pins(props.vertical, MIN), { vertical: MIN })}
      {bar("Pin bottom", "inset-x-3 bottom-0 h-3", "h-0.5 w-3", () => pins(props.vertical, MAX), {
        vertical: MAX,
      })}
      <button
        type="button"
        title="Pin center"
        aria-label="Pin center"
        class="absolute inset-3 grid place-items-center rounded-sm border border-border-input text-muted-foreground focus-visible:-outline-offset-1"
        onClick={() => props.onChange({ horizontal: CENTER, vertical: CENTER })}
      >
        <Icon name="plus-add" class="col-start-1 row-start-1 opacity-40" />
        <i class={cn("col-start-1 row-start-1 h-0.5 w-3 bg-ring", props.horizontal !== CENTER && "hidden")} />
        <i class={cn("col-start-1 row-start-1 h-3 w-0.5 bg-ring", props.vertical !== CENTER && "hidden")} />
      </button>
    </div>
  );
}
