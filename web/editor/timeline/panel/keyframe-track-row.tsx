import type { PlacedRow } from "@engine/edit/rows";
import { useLiveValue } from "@engine/live";
import { propertyLabel } from "@engine/world/animation";
import { parentOf } from "@engine/world/core";
import { KeyframeToggle, KeyMark, type KeyState, NumberField } from "@ui/controls";
import { cn, Tooltip, TooltipContent, TooltipIconButton, TooltipTrigger } from "@ui/kit";
import { type JSX, Show } from "solid-js";
import {
  evaluateTrackAt,
  hasKeyAtPlayhead,
  setTrackValue,
  toggleTrackKeyframes,
  trackControls,
} from "../track-controls";
import { KeyframeNavigator } from "./keyframe-navigator";
import { INDENT, TONE_CLASSES, useRowHover, useRowTone, useWorld } from "./list-state";
import { propertyDisplay, readPropertyValue, setAnimatablePropertyValue } from "./properties";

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
  const { eid: track, velkMergedTracks } = props.placed.row;
  const tracks = [track, ...(velkMergedTracks ?? []).map((row) => row.eid)];
  const property = world.components.KeyframeTrack.property[track] ?? "";
  const holder = parentOf(world, track);
  const isPlain = holder !== null && !property.startsWith("velk:");
  const controls = isPlain ? {} : trackControls(world, track);
  return (
    <TrackRowFrame
      placed={props.placed}
      tracks={tracks}
      label={controls.label ?? propertyLabel(property)}
      toggle={
        isPlain ? (
          <KeyframeToggle target={holder} property={property} class="size-4" />
        ) : (
          <TrackKeyToggle tracks={tracks} />
        )
      }
    >
      <Show
        when={!controls.openSettings}
        fallback={
          <TooltipIconButton
            icon="preferences-adjust"
            label="Settings"
            onClick={() => controls.openSettings?.()}
          />
        }
      >
        {isPlain ? (
          <PropertyValueInput eid={holder} property={property} />
        ) : (
          <TrackValueInput track={track} />
        )}
      </Show>
    </TrackRowFrame>
  );
}

/** The diamond of a value that its own controls, or else the track alone, can key. */
function TrackKeyToggle(props: { tracks: readonly number[] }) {
  const world = useWorld();
  const [track] = props.tracks;
  const state = useLiveValue<KeyState>((current) => {
    const { isActive, isKeyed } = trackControls(current, track);
    if (isActive ? isActive() : hasKeyAtPlayhead(current, track)) return "active";
    return (isKeyed?.() ?? true) ? "keyed" : "free";
  }, "keyed");
  const toggle = () => {
    const controls = trackControls(world, track);
    if (controls.toggle) controls.toggle();
    else toggleTrackKeyframes(world, props.tracks);
  };
  return <TimelineKeyframeToggle state={state()} onToggle={toggle} />;
}

export function TimelineKeyframeToggle(props: { state: KeyState; onToggle: () => void }) {
  const label = () => (props.state === "active" ? "Remove keyframe" : "Add keyframe");
  return (
    <Tooltip>
      <TooltipTrigger
        type="button"
        aria-label={label()}
        aria-pressed={props.state === "active"}
        class="grid size-4 place-items-center rounded-xs"
        onClick={(event: MouseEvent) => {
          event.stopPropagation();
          props.onToggle();
        }}
        onDblClick={(event: MouseEvent) => event.stopPropagation()}
      >
        <KeyMark state={props.state} />
      </TooltipTrigger>
      <TooltipContent>{label()}</TooltipContent>
    </Tooltip>
  );
}

function PropertyValueInput(props: { eid: number; property: string }) {
  const world = useWorld();
  const display = propertyDisplay(props.property);
  if (!display) return null;
  const { scale = 1, decimals = 0, step = 1, unit, min, max } = display;
  const value = useLiveValue(
    (current) => {
      const stored = readPropertyValue(current, props.eid, props.property);
      return stored === null ? null : Number((stored * scale).toFixed(decimals));
    },
    null as number | null,
  );
  return (
    <NumberField
      aria-label={propertyLabel(props.property)}
      autoSelect
      limitEvents
      skipEmpty
      value={value()}
      unit={unit}
      step={decimals ? Math.min(step, 10 ** -decimals) : step}
      min={min}
      max={max}
      onNumber={(entered) =>
        world.history.transaction(`Edit ${props.property}`, () =>
          setAnimatablePropertyValue(world, props.eid, props.property, entered / scale),
        )
      }
    />
  );
}

function TrackValueInput(props: { track: number }) {
  const world = useWorld();
  const step = trackControls(world, props.track).step ?? 1;
  const decimals = Math.min(3, String(step).split(".")[1]?.length ?? 0);
  const value = useLiveValue(
    (current) => {
      const known = trackControls(current, props.track).value?.() ?? evaluateTrackAt(current, props.track);
      return typeof known === "number" && Number.isFinite(known) ? Number(known.toFixed(decimals)) : null;
    },
    null as number | null,
  );
  const write = (entered: number) => {
    const { setValue } = trackControls(world, props.track);
    if (setValue) setValue(entered);
    else setTrackValue(world, props.track, entered);
  };
  return <NumberField autoSelect limitEvents skipEmpty value={value()} step={step} onNumber={write} />;
}
