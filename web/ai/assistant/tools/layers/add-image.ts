/*
 * Places a picture or video from the project's media inside a parent layer. Sizes, corner radius,
 * place and time are read before the edit; inside it the layer is made, positioned, put into its
 * parent and only then resized and rounded, with endWithMedia last, once the timing has been
 * handed over.
 */
import { writeCornerRadius } from "@canvas/edit/appearance";
import { type EditorWorld, setComponent } from "@document/world/core";
import { createAssetLayer } from "@picture/media/import/insert";
import {
  PLACE_SCHEMA,
  placeArgs,
  putInto,
  requireParent,
  TIME_SCHEMA,
  timeArgs,
} from "../methods/create-layer";
import { resizeLayer } from "../methods/size";
import { endWithMedia } from "../methods/time";
import { optionalNumberArg, quoted, SIDE } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";
import { CORNER } from "./add-shape";

/**
 * A width or height that is missing or 0 counts as no picture, which also keeps out assets without
 * a size, whatever their type.
 */
function requirePicture(world: EditorWorld, id: unknown) {
  const asset = world.assets.get(String(id));
  if (!asset?.width || !asset.height) throw new Error(`No picture or video ${quoted(id)} — see list_media`);
  return asset;
}

export const addImageTool: Tool = {
  name: "add_image",
  kind: "edits",
  description:
    "Add a picture or video of the project's Media (list_media) to a frame. Give width OR height to keep its proportions; with both it fills that box.",
  inputSchema: objectSchema(
    {
      parent_id: number(),
      media_id: text(),
      ...PLACE_SCHEMA,
      width: number(),
      height: number(),
      corner_radius: number(),
      ...TIME_SCHEMA,
    },
    ["parent_id", "media_id"],
  ),
  async run(world, args, call) {
    // An early check, so that a wrong id is refused before an edit begins.
    requirePicture(world, args.media_id);
    const width = optionalNumberArg(args.width, "width", SIDE);
    const height = optionalNumberArg(args.height, "height", SIDE);
    const radius = optionalNumberArg(args.corner_radius, "corner_radius", CORNER);
    const place = placeArgs(args);
    const time = timeArgs(args);
    const made = await call.edit("add image", () => {
      const parent = requireParent(world, args.parent_id, "parent_id");
      const layer = createAssetLayer(world, requirePicture(world, args.media_id), null);
      setComponent(world, layer, world.components.Position, place);
      putInto(world, layer, parent, time);
      // A side that wasn't given goes on as undefined, which leaves the other to resizeLayer. With
      // neither, the layer keeps the size it was created with.
      if (width !== undefined || height !== undefined) resizeLayer(world, layer, { width, height });
      // A radius of 0 is written as well; only a missing one leaves the corners alone.
      if (radius !== undefined) writeCornerRadius(world, layer, radius);
      return { layer_id: layer, ...endWithMedia(world, layer, optionalNumberArg(args.duration)) };
    });
    return toolTextResult(made);
  },
};
