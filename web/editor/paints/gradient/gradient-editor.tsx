/*
 * Binds the gradient form to one fill of the document. Kind, rotation and stops are read live, and
 * each call that the form makes becomes an edit of the world, mostly through the functions in
 * `stops`. The ids that the form passes around are the stops' entities, so a change or a keyframe
 * can go straight to them. While it is mounted, it also keeps the canvas's edit target on this
 * fill.
 */
import { clearGradientEditTarget, setGradientEditTarget } from "@canvas/gradient";
import { useLiveField } from "@document/live";
import { valueAtRest } from "@document/world/animation";
import { PaintKind, setComponent } from "@document/world/core";
import { toHundredths } from "@ground/basics";
import { KeyframeToggle, useWorld } from "@ui/controls";
import { createEffect, onCleanup } from "solid-js";
import { GRADIENT_NAMES } from "../fill/labels";
import { type EditedGradient, GradientForm } from "./gradient-form";
import { useStops } from "./live-stops";
import { GradientPresetsBlock } from "./presets";
import {
  addStop,
  applySavedGradient,
  deleteAllStops,
  deleteStop,
  duplicateStop,
  flipGradient,
  insertStop,
  moveStop,
  savedTypeOf,
  spreadStops,
  wrapAngle,
} from "./stops";

type GradientKind = (typeof GRADIENT_NAMES)[number]["value"];

/** Edits the gradient of a layer's fill. Its handles show on the canvas meanwhile. */
export function GradientEditor(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const { ColorStop, Computed, Paint, Rotation } = world.components;
  const kind = useLiveField(Paint, () => props.fillEid, PaintKind.LINEAR_GRADIENT);
  const stops = useStops(() => props.fillEid);

  createEffect(() => {
    // The canvas shows the handles of this kind.
    void kind();
    // Read once here, so that the cleanup clears the fill that was set. By the time it runs,
    // `props` may already name another.
    const { nodeEid, fillEid } = props;
    setGradientEditTarget(world, nodeEid, fillEid);
    onCleanup(() => clearGradientEditTarget(world, fillEid));
  });

  // Whatever the sum, the stored angle stays from 0 up to 360: -90 is kept as 270.
  const turnTo = (degrees: number) =>
    setComponent(world, props.fillEid, Rotation, toHundredths(wrapAngle(degrees)));
  const gradient: EditedGradient<GradientKind> = {
    kinds: GRADIENT_NAMES,
    kind: () => kind() as GradientKind,
    setKind: (next) => setComponent(world, props.fillEid, Paint, next),
    rotation: useLiveField(Computed.rotation, () => props.fillEid, 0),
    turnTo,
    // At 300°, a turn by 90 makes 390, which is kept as 30.
    turnBy: (degrees) => turnTo(valueAtRest(world, props.fillEid, "rotation") + degrees),
    flip: () => flipGradient(world, props.fillEid),
    stops,
    insert: (offset) => insertStop(world, props.fillEid, offset),
    add: () => addStop(world, props.fillEid),
    move: (stop, offset) => moveStop(world, props.fillEid, stop, offset),
    duplicate: (stop) => duplicateStop(world, props.fillEid, stop),
    remove: (stop) => void deleteStop(world, props.fillEid, stop),
    removeAll: () => deleteAllStops(world, props.fillEid),
    spread: () => spreadStops(world, props.fillEid),
    // An offset goes through `moveStop`, so that a place already taken is settled beside the other
    // stop. Only the offset is written then, so a change should carry either an offset or a look.
    change: (stop, { offset, ...look }) =>
      offset === undefined
        ? setComponent(world, stop, ColorStop, look)
        : moveStop(world, props.fillEid, stop, offset),
    keyframe: (stop, value) => <KeyframeToggle target={stop} property={`stop.${value}`} />,
    savedType: () => savedTypeOf(kind()),
    applySaved: (saved) => applySavedGradient(world, props.fillEid, saved),
  };
  return (
    <GradientForm gradient={gradient}>
      <GradientPresetsBlock fillEid={props.fillEid} stops={stops()} />
    </GradientForm>
  );
}
