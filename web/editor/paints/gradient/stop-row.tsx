/*
 * Shows the three values of one stop and reports each edit through `onChange`, keeping nothing
 * itself. Offsets and opacities are fractions outside and whole percents in the fields. Focus
 * anywhere in the row selects its stop, and the swatch asks the parent to open the picker.
 */
import { colorIntToHex } from "@document/world/colour";
import { ColorSwatch, NumberField } from "@ui/controls";
import { cn } from "@ui/kit";
import type { JSX } from "solid-js";
import { HexInput } from "../hex-input";

/** One colour stop: where it stands, its colour and its opacity. */
export function GradientStopRow(props: {
  id: number;
  offset: number;
  color: number;
  opacity: number;
  selected: boolean;
  onSelect: () => void;
  /**
   * Each control sends only its own value, so the other two stay untouched.
   */
  onChange: (change: { offset?: number; color?: number; opacity?: number }) => void;
  onOpenPicker: () => void;
  /** The key beside a value. */
  keyframe?: (value: "offset" | "color" | "opacity") => JSX.Element;
}) {
  const write = (change: Parameters<typeof props.onChange>[0]) => props.onChange(change);
  // A position has no upper limit: 150 is written as 1.5, which `placeAnew` shows at half of the
  // bar. Opacity is held to 100, so 150 becomes 1. The fields also round what they show: an offset
  // of 0.333 reads 33% but stays 0.333 until a number is entered.
  return (
    <div
      data-gradient-stop={props.id}
      class={cn(
        "flex gap-px rounded-md *:rounded-none *:first:rounded-l-md *:last:rounded-r-md",
        props.selected && "outline outline-ring",
      )}
      onFocusIn={() => props.onSelect()}
    >
      <NumberField
        aria-label="Stop position"
        class="flex-none basis-17"
        value={Math.round(props.offset * 100)}
        unit="%"
        min={0}
        step={1}
        limitEvents
        skipEmpty
        autoSelect
        onNumber={(value) => write({ offset: Math.max(0, Math.round(value)) / 100 })}
        keyframe={props.keyframe?.("offset")}
      />
      <div class="flex h-7 min-w-0 flex-1 items-center bg-input hover:bg-input-hover has-[input:focus]:outline has-[input:focus]:-outline-offset-1 has-[input:focus]:outline-ring">
        <button
          type="button"
          aria-label="Edit stop color"
          class="mx-1.5 rounded-xs"
          onClick={(event) => {
            // Ends the click here, so that no handler around the row takes the press that opens
            // the picker.
            event.stopPropagation();
            props.onOpenPicker();
          }}
        >
          <ColorSwatch color={props.color} opacity={props.opacity} />
        </button>
        <HexInput
          label="Stop color"
          color={props.color}
          class="flex-1"
          onChange={(color) => write({ color })}
        />
        {props.keyframe?.("color")}
      </div>
      <NumberField
        aria-label="Stop opacity"
        class="flex-none basis-17"
        value={Math.round(props.opacity * 100)}
        unit="%"
        min={0}
        max={100}
        step={1}
        limitEvents
        skipEmpty
        autoSelect
        onNumber={(value) => write({ opacity: Math.min(100, Math.max(0, Math.round(value))) / 100 })}
        keyframe={props.keyframe?.("opacity")}
      />
    </div>
  );
}

/**
 * Names the offset as it is stored: 1.5 reads 150%, even where its handle stands at 50%.
 */
export const stopName = (color: number, offset: number): string =>
  `Stop ${colorIntToHex(color)} at ${Math.round(offset * 100)}%`;
