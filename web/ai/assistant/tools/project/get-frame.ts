/*
 * Describes a layer and what lies inside it as an outline of limited depth. Any layer is accepted,
 * but only a real frame also gets a `connection` with the reference that lets a template show it.
 */
import { hasComponent } from "@document/world/core";
import { clamp } from "@ground/basics";
import { requireLayerArg } from "../methods/entities";
import { referenceTo } from "../methods/template";
import { buildTreeOutline } from "../methods/tree";
import { optionalNumberArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const USUAL_DEPTH = 3;
const DEEPEST = 20;

export const getFrameTool: Tool = {
  name: "get_frame",
  kind: "reads",
  description:
    "The layers of a frame, nested as deep as asked, with their template, In and Out animation, text, fill, media, effects and keyframes. A layer with delay 30 and trim [10, 70] is seen from frame 40 to 100 of what it lies in, one with trim [0, null] to its end, and one without trim for 150 frames or as long as its film or sound. Put the image_ref it returns into a template's images to show this frame inside the template.",
  inputSchema: objectSchema({ frame_id: number(), depth: number("default 3") }, ["frame_id"]),
  async run(world, args) {
    const eid = requireLayerArg(world, args.frame_id, "frame_id");
    // Keeps the depth a whole number from 0 to 20: 2.6 becomes 3, 50 becomes 20 and -1 becomes 0.
    // Without one it is 3.
    const depth = clamp(Math.round(optionalNumberArg(args.depth) ?? USUAL_DEPTH), 0, DEEPEST);
    const outline = await buildTreeOutline(world, eid, depth);
    // The order is explained only where there are children to order.
    const notes = outline.children?.length
      ? { layer_order: "children are listed BACK TO FRONT — the last child is drawn on top" }
      : {};
    // A layer that isn't a scene ends here, before a reference is made for it.
    if (!hasComponent(world, eid, world.components.Scene)) return toolTextResult({ ...outline, ...notes });
    const image_ref = referenceTo(world, eid);
    return toolTextResult({
      ...outline,
      ...notes,
      connection: { eid, key: world.components.Key[eid], image_ref },
    });
  },
};
