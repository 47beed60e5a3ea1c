/*
 * Moves a frame from the canvas into another frame, where it plays for a given stretch of time.
 * The times are read and rounded first; inside the edit the receiving frame is found, then the
 * moving one is checked against it, and nestShot does the move. The id that nestShot returns is
 * the one to use from then on.
 */
import { ancestorsOf, type EditorWorld, parentOf } from "@document/world/core";
import { requireFrame } from "../methods/entities";
import { nestShot } from "../methods/shots";
import { LENGTH, optionalNumberArg, requireNumberArg, TIME } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/** A frame that can become a shot: one on the canvas itself, and no part of the film. */
function requireShot(world: EditorWorld, value: unknown, film: number): number {
  const frame = requireFrame(world, value, "frame_id");
  // Looks at everything around the film as well as the film itself: if film 7 lies in frame 3,
  // moving 3 into 7 would close a loop in the tree.
  if (frame === film || ancestorsOf(world, film).includes(frame))
    throw new Error(`${frame} can't go into itself`);
  if (parentOf(world, frame) !== null) throw new Error(`${frame} is inside another frame already`);
  return frame;
}

export const addShotTool: Tool = {
  name: "add_shot",
  kind: "edits",
  description:
    "Put a frame into another one as a timed shot. The frame MOVES inside and becomes a layer with a new id (duplicate it first to keep the original).",
  inputSchema: objectSchema(
    { frame_id: number(), into_id: number(), start: number(), duration: number(), from: number("default 0") },
    ["frame_id", "into_id", "start", "duration"],
  ),
  async run(world, args, call) {
    // Limits are applied to the number as given, and rounding to whole frames follows: a start of
    // 12.4 becomes 12.
    const time = {
      start: Math.round(requireNumberArg(args.start, "start", TIME)),
      length: Math.round(requireNumberArg(args.duration, "duration", LENGTH)),
      from: Math.round(optionalNumberArg(args.from, "from", TIME) ?? 0),
    };
    const shot = await call.edit("add shot", () => {
      // The film is resolved first because requireShot compares the moving frame with it and its
      // ancestors.
      const film = requireFrame(world, args.into_id, "into_id");
      return nestShot(world, requireShot(world, args.frame_id, film), film, time);
    });
    return toolTextResult({ ok: true, layer_id: shot });
  },
};
