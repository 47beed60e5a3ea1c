/*
 * Replaces all keyframes of one property of a layer. The list is turned into keys first, with
 * colours and easings parsed, so a value that fails there leaves the old motion alone. The edit
 * then finds what holds the property, removes its keys and sets the new ones. For colour the
 * holder is the layer's solid fill, for the rest the layer itself.
 */
import { parseEasingText } from "@document/keyframes";
import { layerFillsOf } from "@document/paints";
import { type EditorWorld, PaintKind } from "@document/world/core";
import { requireLayerArg } from "../methods/entities";
import { removePropertyKeys, setPropertyKey } from "../methods/records";
import { type Limits, requireNumberArg, velkParseColor } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

/**
 * Scale is a factor: 0.5 is half the size and 50 fifty times it. Negative factors are within the
 * range too.
 */
const SCALE: Limits = [-50, 50];

/** What holds a property's keyframes: a layer has its colour from its fill. */
function holderOf(world: EditorWorld, layer: number, property: unknown): number {
  // Only colour is redirected. Where a layer has several solid fills, the first that layerFillsOf
  // lists is the one animated.
  if (property !== "color") return layer;
  const fill = layerFillsOf(world, layer).find((one) => world.components.Paint[one] === PaintKind.SOLID);
  if (fill === undefined) throw new Error(`${layer} has no solid colour that could be animated`);
  return fill;
}

export const setKeyframesTool: Tool = {
  name: "set_keyframes",
  kind: "edits",
  description:
    'Animate one property of a layer: its keyframes become these. Properties: position.x, position.y, scale (1 is its own size), rotation (degrees), opacity (0–1) and color (a hex text). Easing: a preset name as in the easing picker, "cubicBezier(x1,y1,x2,y2)", "linear", or "steps(1)" to hold. Times are the layer\'s own frames: 0 is its beginning, or trim[0] where get_frame shows that it was cut.',
  inputSchema: objectSchema(
    {
      layer_id: number(),
      property: text(),
      keyframes: {
        type: "array",
        items: objectSchema({ frame: number(), value: { type: ["number", "string"] }, easing: text() }, [
          "frame",
          "value",
        ]),
      },
    },
    ["layer_id", "property", "keyframes"],
  ),
  async run(world, { layer_id, property, keyframes }, call) {
    // An empty list does not clear the motion. The error spells out the call that does, with the
    // holder already resolved, so for colour it names the fill's id and not the layer's.
    if (!Array.isArray(keyframes) || !keyframes.length) {
      const eid = holderOf(world, requireLayerArg(world, layer_id, "layer_id"), property);
      const takeOff = JSON.stringify({ ops: [{ op: "unkey", eid, property }] });
      throw new Error(`Give at least one keyframe, or take them off with edit_records ${takeOff}`);
    }
    const keys = keyframes.map((given) => {
      // Object() turns null or a bare number into an object, so taking it apart gives undefined
      // fields and does not throw here.
      const { frame, value, easing } = Object(given) as Record<string, unknown>;
      // Meant as percent it would be a hundred times as large.
      if (property === "scale") requireNumberArg(value, "value", SCALE);
      return {
        property,
        time: frame,
        value: property === "color" ? velkParseColor(value) : value,
        easing: easing === undefined ? undefined : parseEasingText(easing),
      };
    });
    await call.edit(`keyframes ${String(property)}`, () => {
      // The layer is looked up within the edit, so that the keys go to what is there when the
      // change is made.
      const eid = holderOf(world, requireLayerArg(world, layer_id, "layer_id"), property);
      // Setting keys alone would leave old ones at other times in place. With old keys at 0, 10
      // and 20 and new ones at 0 and 30, only 0 and 30 remain.
      removePropertyKeys(world, eid, property);
      for (const key of keys) setPropertyKey(world, eid, key);
    });
    return toolTextResult({ ok: true, property, keyframes: keys.length });
  },
};
