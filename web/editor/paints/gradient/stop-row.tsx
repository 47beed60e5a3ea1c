import { colorIntToHex } from "@engine/world/colour";
import { setComponent } from "@engine/world/core";
import { ColorSwatch, KeyframeToggle, NumberField, useWorld } from "@ui/controls";
import { cn } from "@ui/kit";
import { HexInput } from "../hex-input";

/** One colour stop: where it stands, its colour and its opacity. */
export function GradientStopRow(props: {
  eid: number;
  offset: number;
  color: number;
  opacity: number;
  selected: boolean;
  onSelect: () => void;
  spawnColorPicker: () => void;
}) {
  const world = useWorld();
  const { ColorStop } = world.components;
  const write = (data: { offset?: number; color?: number; opacity?: number }) =>
    setComponent(world, props.eid, ColorStop, data);
  return (
    <div
      data-gradient-stop={props.eid}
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
        keyframe={<KeyframeToggle target={props.eid} property="stop.offset" />}
      />
      <div class="flex h-7 min-w-0 flex-1 items-center bg-input hover:bg-input-hover has-[input:focus]:outline has-[input:focus]:-outline-offset-1 has-[input:focus]:outline-ring">
        <button
          type="button"
          aria-label="Edit stop color"
          class="mx-1.5 rounded-xs"
          onClick={(event) => {
            event.stopPropagation();
            props.spawnColorPicker();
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
        <KeyframeToggle target={props.eid} property="stop.color" />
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
        keyframe={<KeyframeToggle target={props.eid} property="stop.opacity" />}
      />
    </div>
  );
}

export const stopName = (color: number, offset: number): string =>
  `Stop ${colorIntToHex(color)} at ${Math.round(offset * 100)}%`;
