import { useLiveValue } from "@engine/live";
import {
  ensureRowExpanded,
  findKeyframeTrack,
  layerLocalFrame,
  owningLayerOf,
  propertyLabel,
  toggleChannelKeyframe,
  trackKeyframes,
} from "@engine/world/animation";
import { type EditorWorld, hasComponent, parentOf, setComponent } from "@engine/world/core";
import { Show, untrack } from "solid-js";
import { cn } from "../kit/classes";
import { Tooltip, TooltipContent, TooltipTrigger } from "../kit/tooltip";
import { useDocument } from "./document";

export type KeyState = "none" | "free" | "keyed" | "active";

/** How a value stands to its keys at the playhead; "none" when it can't be keyed. */
function readKeyState(world: EditorWorld, target: number, property: string): KeyState {
  const owner = parentOf(world, target) === null ? null : owningLayerOf(world, target);
  if (owner === null) return "none";
  const track = findKeyframeTrack(world, target, property);
  if (track === null) return "free";
  const frame = Math.round(layerLocalFrame(world, owner));
  const { time } = world.components.Keyframe;
  return trackKeyframes(world, track).some((key) => Math.round(time[key]!) === frame) ? "active" : "keyed";
}

/** Whoever keys a value wants the frame on screen, so the scene stops first. That is no step to undo. */
function stopPlayback(world: EditorWorld, from: number) {
  const { Playback } = world.components;
  for (let eid: number | null = from; eid !== null; eid = parentOf(world, eid)) {
    if (!hasComponent(world, eid, Playback)) continue;
    if (Playback.playing[eid]) setComponent(world, eid, Playback, { playing: 0 }, false);
    return;
  }
}

/** The diamond beside a value that can be animated: hollow, outlined once keyed, filled at a key. */
export function KeyframeToggle(props: {
  target: number;
  property: string;
  /** Channels that are keyed together with this one. */
  alsoProperties?: readonly string[];
  beforeToggle?: () => void;
  disabled?: boolean;
  class?: string;
}) {
  const document = useDocument();
  const read = (world: EditorWorld) => readKeyState(world, props.target, props.property);
  const opened = document();
  const state = useLiveValue<KeyState>(read, opened ? untrack(() => read(opened)) : "none");
  const label = () => (state() === "active" ? "Remove keyframe" : "Add keyframe");

  const toggle = () => {
    const world = document();
    const owner = world ? owningLayerOf(world, props.target) : null;
    if (!world || owner === null) return;
    stopPlayback(world, owner);
    const before = readKeyState(world, props.target, props.property);
    const wasActive = before === "active";
    props.beforeToggle?.();
    // The first keyframe's row is to be seen.
    if (before === "free") ensureRowExpanded(world, props.target);
    const also = props.alsoProperties ?? [];
    if (!also.length) {
      toggleChannelKeyframe(world, props.target, props.property);
      return;
    }
    world.history.transaction(wasActive ? "Remove keyframe" : "Add keyframe", () => {
      toggleChannelKeyframe(world, props.target, props.property);
      for (const companion of also) {
        const isActive = readKeyState(world, props.target, companion) === "active";
        if (isActive === wasActive) toggleChannelKeyframe(world, props.target, companion);
      }
    });
  };

  return (
    <Show when={state() !== "none"}>
      <Tooltip disabled={props.disabled}>
        <TooltipTrigger
          type="button"
          aria-label={label()}
          aria-description={propertyLabel(props.property)}
          aria-pressed={state() === "active"}
          disabled={props.disabled}
          class={cn(
            "grid size-6 shrink-0 place-items-center rounded-sm focus-visible:-outline-offset-1 disabled:opacity-50",
            props.class,
          )}
          onClick={toggle}
        >
          <KeyMark state={state()} />
        </TooltipTrigger>
        <TooltipContent>{label()}</TooltipContent>
      </Tooltip>
    </Show>
  );
}

export const KeyMark = (props: { state: KeyState }) => (
  <i
    class={cn(
      "size-[7px] rotate-45 rounded-[1px] border border-border-input",
      props.state === "keyed" && "border-ring",
      props.state === "active" && "border-0 bg-ring",
    )}
  />
);
