/*
 * Places a template, on the canvas or inside a frame, and changes one that is there. Both tools
 * read params, images and ground through changeArgs and leave the work to the template methods,
 * which get the call itself and not an edit that was already opened. Placing splits on
 * into_frame_id: with it the template becomes a timed shot in that frame, without it a frame of
 * its own.
 */
import { isRecord } from "@contracts/values";
import { placeShot, placeTemplate, referenceTo, requireTemplate, setTemplate } from "../methods/template";
import { LENGTH, optionalNumberArg, optionalStringArg, PLACE, SIDE, TIME } from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";

const IMAGES = {
  type: "array",
  items: { type: ["string", "number"] },
  description: 'one for each slot: a media id, a frame\'s id or its "frame:{key}" to show that frame live',
} as const;

const GROUND = text('hex colour behind its pictures, or "none"');

/**
 * Params that are no record and images that are no array become undefined, as if they had not been
 * given. The ground is passed on as it came.
 */
const changeArgs = ({ params, images, ground }: ToolArguments) => ({
  ground,
  params: isRecord(params) ? params : undefined,
  images: Array.isArray(images) ? images : undefined,
});

export const placeTemplateTool: Tool = {
  name: "place_template",
  kind: "edits",
  description:
    "Place a template (list_templates): as a NEW frame, or with into_frame_id INSIDE a frame as a timed shot, at the preset's own size in its middle and for one loop unless told otherwise, without a ground of its own.",
  inputSchema: objectSchema(
    {
      family: text(),
      preset: text("preset slug or name, default the first"),
      name: text(),
      into_frame_id: number("put it inside this frame as a layer"),
      start: number(),
      duration: number(),
      width: number(),
      height: number(),
      x: number(),
      y: number(),
      params: { type: "object", description: "settings to override (see get_template)" },
      images: IMAGES,
      ground: GROUND,
    },
    ["family"],
  ),
  async run(world, args, call) {
    const width = optionalNumberArg(args.width, "width", SIDE);
    const height = optionalNumberArg(args.height, "height", SIDE);
    const x = optionalNumberArg(args.x, "x", PLACE);
    const y = optionalNumberArg(args.y, "y", PLACE);
    // What both ways of placing have in common. Sides and coordinates that were not given stay
    // undefined, which leaves the defaults to the methods that place it.
    const wanted = {
      family: args.family,
      preset: optionalStringArg(args.preset),
      name: optionalStringArg(args.name),
      size: { width, height },
      position: { x, y },
      ...changeArgs(args),
    };
    // Null counts as not given, like undefined, so either one leads to a frame on the canvas.
    if (args.into_frame_id !== undefined && args.into_frame_id !== null) {
      const { layer, preset, ground } = await placeShot(world, call, {
        ...wanted,
        into: args.into_frame_id,
        start: optionalNumberArg(args.start, "start", TIME),
        duration: optionalNumberArg(args.duration, "duration", LENGTH),
      });
      // Here frame_id is the frame around the template and layer_id the template itself. For a
      // template on the canvas, frame_id below is the template.
      return toolTextResult({ layer_id: layer, frame_id: args.into_frame_id, preset, ground });
    }
    // Times would have no effect on this path, so they are refused with a hint instead of being
    // dropped unnoticed.
    if (args.start !== undefined || args.duration !== undefined)
      throw new Error(
        "start and duration are for a template inside a frame (into_frame_id). Alone it lasts a loop; update_layer changes that",
      );
    const { frame, preset, ground } = await placeTemplate(world, call, wanted);
    return toolTextResult({ frame_id: frame, preset, ground, image_ref: referenceTo(world, frame) });
  },
};

export const updateTemplateTool: Tool = {
  name: "update_template",
  kind: "edits",
  description:
    'Change the settings, the pictures or the ground of a template, which keeps its id. `images` are the content slots only; an account picture is set with params storyAvatar and storyAvatarMode "image".',
  inputSchema: objectSchema(
    { frame_id: number(), params: { type: "object" }, images: IMAGES, ground: GROUND },
    ["frame_id"],
  ),
  async run(world, args, call) {
    const host = requireTemplate(world, args.frame_id, "frame_id");
    const change = changeArgs(args);
    // Only absence is refused. An empty params object or an empty images array still counts as a
    // change and is passed on.
    if (!change.params && !change.images && change.ground === undefined)
      throw new Error("Nothing to change — give params, images or ground");
    await setTemplate(world, call, host, "template", change);
    return toolTextResult({ ok: true, eid: host });
  },
};
