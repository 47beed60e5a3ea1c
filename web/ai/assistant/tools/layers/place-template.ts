import { isRecord } from "@contracts/values";
import { placeShot, placeTemplate, referenceTo, requireTemplate, setTemplate } from "../methods/template";
import { LENGTH, optionalNumberArg, optionalStringArg, PLACE, SIDE, TIME } from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";

const IMAGES = {
  type: "array",
  items: { type: ["string", "number"] },
  description: 'one for each slot: a media id, a frame\'s id or its "frame:{key}" to show that frame live',
} as const;

const changeArgs = ({ params, images }: ToolArguments) => ({
  params: isRecord(params) ? params : undefined,
  images: Array.isArray(images) ? images : undefined,
});

export const placeTemplateTool: Tool = {
  name: "place_template",
  description:
    "Place a template (list_templates): as a NEW frame, or with into_frame_id INSIDE a frame as a timed shot, at the preset's own size in its middle and for one loop unless told otherwise.",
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
    },
    ["family"],
  ),
  async run(world, args, call) {
    const width = optionalNumberArg(args.width, "width", SIDE);
    const height = optionalNumberArg(args.height, "height", SIDE);
    const x = optionalNumberArg(args.x, "x", PLACE);
    const y = optionalNumberArg(args.y, "y", PLACE);
    const wanted = {
      family: args.family,
      preset: optionalStringArg(args.preset),
      name: optionalStringArg(args.name),
      size: width !== undefined && height !== undefined ? { width, height } : undefined,
      position: x !== undefined && y !== undefined ? { x, y } : undefined,
      ...changeArgs(args),
    };
    if (args.into_frame_id !== undefined && args.into_frame_id !== null) {
      const { layer, preset } = await placeShot(world, call, {
        ...wanted,
        into: args.into_frame_id,
        start: optionalNumberArg(args.start, "start", TIME),
        duration: optionalNumberArg(args.duration, "duration", LENGTH),
      });
      return toolTextResult({ layer_id: layer, frame_id: args.into_frame_id, preset });
    }
    const { frame, preset } = await placeTemplate(world, call, wanted);
    return toolTextResult({ frame_id: frame, preset, image_ref: referenceTo(world, frame) });
  },
};

export const updateTemplateTool: Tool = {
  name: "update_template",
  description:
    'Change the settings or the pictures of a template, which keeps its id. `images` are the content slots only; an account picture is set with params storyAvatar and storyAvatarMode "image".',
  inputSchema: objectSchema({ frame_id: number(), params: { type: "object" }, images: IMAGES }, ["frame_id"]),
  async run(world, args, call) {
    const host = requireTemplate(world, args.frame_id, "frame_id");
    const change = changeArgs(args);
    if (!change.params && !change.images) throw new Error("Nothing to change — give params or images");
    await setTemplate(world, call, host, "template", change);
    return toolTextResult({ ok: true, eid: host });
  },
};
