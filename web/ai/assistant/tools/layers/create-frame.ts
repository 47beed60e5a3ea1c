/*
 * Makes a new frame on the canvas, at the corner asked for or at a free one. Arguments are read
 * before the edit; the edit picks the corner, creates the scene, colours its fill and sets its
 * length if one was given. The frame's id then goes to openFirstFrame and into the answer.
 */
import { createScene } from "@canvas/tools";
import { setComponent } from "@document/world/core";
import { openFirstFrame } from "../methods/entities";
import { freeCorner } from "../methods/place";
import {
  LENGTH,
  optionalNumberArg,
  optionalStringArg,
  PLACE,
  requireNumberArg,
  SIDE,
  velkParseColor,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

export const createFrameTool: Tool = {
  name: "create_frame",
  kind: "edits",
  description:
    "Make a new frame on the canvas, for example 1920×1080 for a 16:9 video. Without x and y it finds a free place.",
  inputSchema: objectSchema(
    {
      width: number(),
      height: number(),
      name: text(),
      x: number(),
      y: number(),
      background: text("hex colour, default #000000"),
      duration: number("frames it lasts; default as long as its layers"),
    },
    ["width", "height"],
  ),
  async run(world, args, call) {
    const size = {
      width: requireNumberArg(args.width, "width", SIDE),
      height: requireNumberArg(args.height, "height", SIDE),
    };
    const x = optionalNumberArg(args.x, "x", PLACE);
    const y = optionalNumberArg(args.y, "y", PLACE);
    const duration = optionalNumberArg(args.duration, "duration", LENGTH);
    const color = velkParseColor(args.background ?? "#000000");
    const frame = await call.edit("new frame", () => {
      const corner = { x: x ?? 0, y: y ?? 0 };
      // One coordinate is enough to count as placed: x 100 without y gives the corner 100, 0. Only
      // when both are missing does freeCorner choose, starting from 0, 0 and the new frame's size.
      const isPlaced = x !== undefined || y !== undefined;
      const place = isPlaced ? corner : freeCorner(world, { ...corner, ...size });
      const made = createScene(world, { ...place, ...size, name: optionalStringArg(args.name) ?? "Frame" });
      // The background colour goes onto the fill that the new scene already has, so no second
      // paint is added. Without a fill the colour is left out.
      const [fill] = world.components.Cache.fills[made] ?? [];
      if (fill !== undefined) setComponent(world, fill, world.components.Color, color);
      // Written only for a given duration, and rounded to whole frames: 90.6 ends at 91. Otherwise
      // no Trim is set here.
      if (duration !== undefined)
        setComponent(world, made, world.components.Trim, { start: 0, end: Math.round(duration) });
      return made;
    });
    openFirstFrame(world, frame);
    return toolTextResult({ frame_id: frame });
  },
};
