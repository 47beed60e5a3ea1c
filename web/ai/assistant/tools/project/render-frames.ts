/*
 * Draws stills of one layer at the requested times and hands them to the model as captioned PNG
 * images. The arguments are checked before the drawing starts, and the answer is then built from
 * the pictures that come back, with a caption before each image. Nothing in the project is edited.
 */
import { hasComponent } from "@document/world/core";
import { clamp } from "@ground/basics";
import { requireLayerArg } from "../methods/entities";
import { renderFrames } from "../methods/render";
import { optionalNumberArg, requireNumberArg, TIME } from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolContent } from "../protocol/tool";

const MOST_FRAMES = 6;
const USUAL_WIDTH = 960;

export const renderFramesTool: Tool = {
  name: "render_frames",
  kind: "reads",
  description:
    "Look at your work: pictures of a frame or layer at chosen times. Use it after edits to see how they came out.",
  inputSchema: objectSchema(
    {
      frame_id: number(),
      frames: {
        type: "array",
        items: number(),
        description: "times in frames, 1–6 of them; default the playhead",
      },
      max_width: number("returned image width, default 960"),
    },
    ["frame_id"],
  ),
  async run(world, args) {
    const eid = requireLayerArg(world, args.frame_id, "frame_id");
    const given = Array.isArray(args.frames) ? args.frames : undefined;
    // Cutting comes before checking, so a bad value in seventh place or later raises no error.
    // Without a list this stays undefined and renderFrames chooses the time; an empty list is
    // refused.
    const asked = given?.slice(0, MOST_FRAMES);
    if (asked?.length === 0) throw new Error("Ask for 1–6 frames at a time");
    const frames = asked?.map((frame) => requireNumberArg(frame, "frames", TIME));
    const maxWidth = clamp(optionalNumberArg(args.max_width) ?? USUAL_WIDTH, 160, 1920);
    const pictures = await renderFrames(world, eid, { frames, maxWidth });
    const { Computed, Scene } = world.components;
    // A layer without Scene counts as endless, so its captions never get the warning. With a
    // duration of 60, frame 59 is the last one and frame 60 is marked as late.
    const length = hasComponent(world, eid, Scene) ? (Computed.duration[eid] ?? Infinity) : Infinity;
    const late = ` — after the end: the last one is ${length - 1}`;
    const content = pictures.flatMap(({ frame, png }): ToolContent[] => [
      { type: "text", text: `frame ${frame}${frame < length ? "" : late}` },
      { type: "image", data: png, mimeType: "image/png" },
    ]);
    if (given && given.length > MOST_FRAMES)
      content.unshift({
        type: "text",
        text: `These are the first ${MOST_FRAMES} of ${given.length} — ask for the others in another call.`,
      });
    return { content };
  },
};
