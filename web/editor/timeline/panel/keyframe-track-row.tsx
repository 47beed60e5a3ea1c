/*
 * Lays out the rows with keyframes and fills the one for a property. Such a row joins its own
 * track with those merged into it: the navigator steps through the keyframes of them all and the
 * toggle gets all their properties, while label and value come from the first. The value is read
 * live, shown in display units, and turned back into stored units when a number is entered.
 */
import { type AnimatedValue, animatedValue } from "@canvas/edit/animated-value";
import type { PlacedRow } from "@canvas/edit/rows";
import { useLiveValue } from "@document/live";
import { propertyLabel, type ValueDisplay } from "@document/world/animation";
import { parentOf } from "@document/world/core";
import { KeyframeToggle, NumberField } from "@ui/controls";
import { cn, TooltipIconButton } from "@ui/kit";
import { type JSX, Show } from "solid-js";
import { KeyframeNavigator } from "./keyframe-navigator";
import { INDENT, TONE_CLASSES, useRowHover, useRowTone, useWorld } from "./list-state";

/** What is done to a value does nothing to its row. */
const apart = {
  onClick: (event: Event) => event.stopPropagation(),
  onPointerDown: (event: Event) => event.stopPropagation(),
  onDblClick: (event: Event) => event.stopPropagation(),
};

/** The layout of all rows with keyframes: steps, key, name, value. */
export function TrackRowFrame(props: {
  placed: PlacedRow;
  tracks: readonly number[];
  toggle: JSX.Element;
  label: string;
  children?: JSX.Element;
  onClick?: () => void;
  onDblClick?: () => void;
}) {
  // Handed over as a function, so that the tone can follow when the row's placement changes.
  const tone = useRowTone(() => props.placed);
  const hover = useRowHover(props.placed.row.eid);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its controls answer the keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: its controls answer the keyboard
    <div
      class={cn("flex size-full items-center gap-1 pr-2", TONE_CLASSES[tone()])}
      style={{ "padding-left": `${12 + Math.max(1, props.placed.depth) * INDENT}px` }}
      {...hover}
      onClick={() => props.onClick?.()}
      onDblClick={() => props.onDblClick?.()}
    >
      <KeyframeNavigator tracks={props.tracks}>{props.toggle}</KeyframeNavigator>
      <span class="min-w-0 flex-1 truncate">{props.label}</span>
      <div class="flex w-16 shrink-0 items-center justify-end gap-1" {...apart}>
        {props.children}
      </div>
    </div>
  );
}

/** The keyframes of one property, with its value at the playhead. */
export function KeyframeTrackRow(props: { placed: PlacedRow }) {
  const world = useWorld();
  // Read once, as the body of a Solid component runs once, so a row for another track needs a
  // component of its own.
  const { eid: track, velkMergedTracks = [] } = props.placed.row;
  const tracks = [track, ...velkMergedTracks.map((row) => row.eid)];
  const [property = "", ...merged] = tracks.map((eid) => world.components.KeyframeTrack.property[eid]);
  // A track without a parent stands in as its own target.
  const target = parentOf(world, track) ?? track;
  const value = animatedValue(world, target, property);
  return (
    <TrackRowFrame
      placed={props.placed}
      tracks={tracks}
      label={value?.label ?? propertyLabel(property)}
      toggle={<KeyframeToggle target={target} property={property} alsoProperties={merged} class="size-4" />}
    >
      <Show
        when={value?.openSettings}
        fallback={
          value?.display && <PropertyValueInput property={property} value={value} display={value.display} />
        }
      >
        {(open) => <TooltipIconButton icon="preferences-adjust" label="Settings" onClick={open()} />}
      </Show>
    </TrackRowFrame>
  );
}

/** The value at the playhead, written as a keyframe where the value is animated. */
function PropertyValueInput(props: { property: string; value: AnimatedValue; display: ValueDisplay }) {
  // Step, min and max go to the field without conversion, so they count in shown units.
  const { factor = 1, decimals = 0, step = 1, unit, min, max } = props.display;
  // Without a conversion of its own a value is only scaled: with factor 100, a stored 0.5 shows as
  // 50, and an entered 25 is written as 0.25.
  const { toUi, fromUi } = props.display.ui ?? {
    toUi: (stored: number) => stored * factor,
    fromUi: (entered: number) => entered / factor,
  };
  const shown = useLiveValue(
    () => {
      const stored = props.value.read();
      // Rounding is for show only: 33.333 with one decimal shows as 33.3. Number drops trailing
      // zeros, so 2.50 becomes 2.5. A value that reads as null stays null rather than becoming 0.
      return stored === null ? null : Number(toUi(stored).toFixed(decimals));
    },
    null as number | null,
  );
  // With decimals, the step is no coarser than the last digit shown: step 1 with 2 decimals gives
  // min(1, 0.01) = 0.01.
  return (
    <NumberField
      aria-label={props.value.label}
      autoSelect
      limitEvents
      skipEmpty
      value={shown()}
      unit={unit}
      step={decimals ? Math.min(step, 10 ** -decimals) : step}
      min={min}
      max={max}
      onNumber={(entered) => props.value.write(fromUi(entered))}
    />
  );
}
