/*
 * Puts a back and a forward button around a keyframe control and moves the playhead to the nearest
 * keyframe on that side. Keyframe times are turned into whole scene frames and compared with the
 * playhead. This runs live to enable the buttons and once more on a click, so a click goes by the
 * state at that moment.
 */
import { clipRate, setTimelinePlayhead, timelinePlayhead } from "@document/clips";
import { useLiveValue } from "@document/live";
import { keyframesOf, owningLayerOf } from "@document/world/animation";
import { type EditorWorld, hasComponent, setComponent } from "@document/world/core";
import { Icon } from "@ui/icons";
import { Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import type { JSX } from "solid-js";
import { useWorld } from "./list-state";

/** The frames of the scene at which the tracks have keyframes, in time order. */
function keyedFrames(world: EditorWorld, tracks: readonly number[]): number[] {
  const { Computed, Keyframe, Cache } = world.components;
  // The first track's layer gives delay and rate for all of them, so the tracks must belong to one
  // layer.
  const clip = tracks.length ? owningLayerOf(world, tracks[0]) : null;
  const delay = clip === null ? 0 : (Computed.delay[clip] ?? 0);
  const rate = clip === null ? 1 : clipRate(world, clip);
  // A keyframe at 50 in a layer with delay 30 and rate 2 comes at 30 + 50 / 2 = 55.
  const times = tracks.flatMap((track) => Cache.keyframes[track] ?? keyframesOf(world, track));
  // The playhead stands on whole frames.
  const frames = times.map((keyframe) => Math.round(delay + Keyframe.time[keyframe] / rate));
  // Keyframes that fall on the same frame give one stop. The comparer is needed, as the default
  // sort would put 100 before 20.
  return [...new Set(frames)].sort((a, b) => a - b);
}

/**
 * Both sides leave out the present frame: with 10, 20, 30 and the playhead at 20.3, they are 10
 * and 30.
 */
function neighbours(world: EditorWorld, tracks: readonly number[]) {
  const frames = keyedFrames(world, tracks);
  const now = timelinePlayhead(world);
  return {
    previous: frames.findLast((frame) => frame < Math.round(now)),
    next: frames.find((frame) => frame > Math.round(now)),
  };
}

/** Steps from keyframe to keyframe, with the key of the present frame in the middle. */
export function KeyframeNavigator(props: { tracks: readonly number[]; children: JSX.Element }) {
  const world = useWorld();
  // One text, so that only a change of what is enabled is told.
  const sides = useLiveValue((current) => {
    const { previous, next } = neighbours(current, props.tracks);
    // The buttons look for their own word in this text, which works because neither word contains
    // the other.
    return `${previous === undefined ? "" : "previous"} ${next === undefined ? "" : "next"}`;
  }, "");
  const go = (side: "previous" | "next") => {
    const frame = neighbours(world, props.tracks)[side];
    const { scene } = world.selection;
    if (frame === undefined || scene === null) return;
    const { Playback } = world.components;
    // Playback is stopped first, or it would carry the playhead on from the keyframe.
    if (hasComponent(world, scene, Playback) && Playback.playing[scene]) {
      setComponent(world, scene, Playback, { playing: 0 }, false);
    }
    setTimelinePlayhead(world, frame);
  };
  const step = (side: "previous" | "next") => {
    const label = side === "previous" ? "Previous keyframe" : "Next keyframe";
    return (
      <Tooltip>
        <TooltipTrigger
          type="button"
          aria-label={label}
          disabled={!sides().includes(side)}
          class="grid size-4 shrink-0 place-items-center text-muted-foreground hover:text-foreground disabled:opacity-40"
          onClick={() => go(side)}
        >
          <Icon name={side === "previous" ? "caret-left" : "caret-right"} class="size-4 p-0" />
        </TooltipTrigger>
        <TooltipContent>{label}</TooltipContent>
      </Tooltip>
    );
  };
  return (
    <span class="flex shrink-0 items-center">
      {step("previous")}
      <span class="grid size-4 place-items-center">{props.children}</span>
      {step("next")}
    </span>
  );
}
