/*
 * Translates between the times a program gives and the Delay and Trim that a clip stores, in both
 * directions. Each prop is first turned into frames, then the clip's rate relates its own frames
 * to those of its surroundings. Nothing is written until the times have passed their checks.
 */
import { clipRate } from "@document/world/animation";
import { type EditorWorld, hasComponent, setComponent } from "@document/world/core";
import { framesOf, wrongValue } from "./values";

export const TIME_PROPS: readonly string[] = ["start", "end", "sourceIn", "sourceOut"];

export type Props = Record<string, unknown>;

function frameOf(world: EditorWorld, props: Props, name: string): number | undefined {
  const value = props[name];
  if (value === undefined || value === null) return undefined;
  if (typeof value !== "string" && typeof value !== "number")
    throw wrongValue(name, "a string or number", value);
  const frames = framesOf(value, world.frameRate);
  if (frames === null) throw wrongValue(name, "a time value", value);
  return frames;
}

/**
 * Places a clip by its times: `start` and `end` count in what it lies in, `sourceIn` and `sourceOut` in the clip itself,
 * which may play at another speed.
 */
export function reconcileTiming(world: EditorWorld, eid: number, props: Props): void {
  const { Delay, Trim } = world.components;
  // The names' order in TIME_PROPS must match this destructuring.
  const [start = 0, end, sourceIn = 0, sourceOut] = TIME_PROPS.map((name) => frameOf(world, props, name));
  const rate = clipRate(world, eid);
  // Delay is where source frame 0 would fall. With start 60, sourceIn 30 and rate 2 it is 60 - 15
  // = 45; an end of 120 then trims at (120 - 45) * 2 = 150.
  const delay = Math.round(start - sourceIn / rate);
  const trimEnd = sourceOut ?? (end === undefined ? undefined : (end - delay) * rate);
  if (sourceOut === undefined && trimEnd !== undefined && trimEnd <= sourceIn)
    throw new Error(`\`end\` must be after \`start\`, got start=${start}, end=${end}`);
  setComponent(world, eid, Delay, delay);
  // With neither an end nor a `sourceIn`, an existing Trim stays untouched.
  if (trimEnd === undefined && props.sourceIn === undefined) return;
  setComponent(world, eid, Trim, {
    ...((trimEnd !== undefined || props.sourceIn !== undefined) && { start: sourceIn }),
    ...(trimEnd !== undefined && { end: trimEnd }),
  });
}

/** The times of a clip that is there already, as a program would give them. */
export function timePropsOf(world: EditorWorld, eid: number): Props {
  const { Delay, Trim } = world.components;
  const [from, to] = hasComponent(world, eid, Trim) ? [Trim.start[eid], Trim.end[eid]] : [];
  const delay = hasComponent(world, eid, Delay) ? (Delay[eid] ?? 0) : undefined;
  // The "f" suffix has the values read back as frames, not seconds. Delay 45 with a trim from 30
  // at rate 2 gives back start "60f".
  return {
    ...(from !== undefined && { sourceIn: `${from}f` }),
    ...(to !== undefined && { sourceOut: `${to}f` }),
    ...((delay !== undefined || from !== undefined) && {
      start: `${Math.round((delay ?? 0) + (from ?? 0) / clipRate(world, eid))}f`,
    }),
  };
}
