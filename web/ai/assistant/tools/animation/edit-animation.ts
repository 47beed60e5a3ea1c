/*
 * Changes or takes off animations that a layer already has, with one tool for each. Both read the
 * side and the layer before they open an edit, check the layer again inside it, and answer with
 * what the world holds afterwards. They differ where the side has no animation: the change throws,
 * while the removal does nothing and still answers.
 */
import { findAnimationOfSide, removeAllAnimations, removeAnimation } from "@document/text-animator";
import { describeSide } from "../methods/animations";
import { requireLayerArg } from "../methods/entities";
import { taughtWords, type Words, wordArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";
import { ANIMATION_FIELDS, applyAnimationOptions, SIDE_WORDS } from "./fields";

export const editAnimationTool: Tool = {
  name: "edit_animation",
  kind: "edits",
  description: "Change a layer's In or Out animation as the panel's fields do. It stays the same preset.",
  inputSchema: objectSchema(
    { layer_id: number(), kind: { type: "string", enum: taughtWords(SIDE_WORDS) }, ...ANIMATION_FIELDS },
    ["layer_id", "kind"],
  ),
  async run(world, args, call) {
    const side = wordArg(args.kind, "kind", SIDE_WORDS) ?? "in";
    const layer = requireLayerArg(world, args.layer_id, "layer_id");
    await call.edit(`edit ${side} animation`, () => {
      // The layer is checked a second time here, so one that was gone by the time the callback
      // runs would be refused and not written to.
      const animation = findAnimationOfSide(world, requireLayerArg(world, layer, "layer_id"), side);
      if (animation === null)
        throw new Error(
          `Layer ${layer} has no ${side === "in" ? "In" : "Out"} animation — add_animation first`,
        );
      applyAnimationOptions(world, animation, side, args);
    });
    return toolTextResult({ layer_id: layer, [side]: describeSide(world, layer, side) });
  },
};

/**
 * Serves both as the enum in the schema and as the words that run accepts, so the two can't drift
 * apart.
 */
const REMOVED: Words<"in" | "out" | "both"> = [...SIDE_WORDS, ["both", "both"]];

export const removeAnimationTool: Tool = {
  name: "remove_animation",
  kind: "edits",
  description: "Take the In animation, the Out animation or all animations off a layer.",
  inputSchema: objectSchema(
    { layer_id: number(), kind: { type: "string", enum: taughtWords(REMOVED), description: "default both" } },
    ["layer_id"],
  ),
  async run(world, args, call) {
    const side = wordArg(args.kind, "kind", REMOVED) ?? "both";
    const layer = requireLayerArg(world, args.layer_id, "layer_id");
    await call.edit("remove animation", () => {
      requireLayerArg(world, layer, "layer_id");
      // Without a kind everything goes, in one step. For a single side, null means that there is
      // nothing to take off, and the callback ends without a change.
      if (side === "both") return removeAllAnimations(world, layer);
      const animation = findAnimationOfSide(world, layer, side);
      if (animation !== null) removeAnimation(world, animation);
    });
    return toolTextResult({
      layer_id: layer,
      in: describeSide(world, layer, "in"),
      out: describeSide(world, layer, "out"),
    });
  },
};
