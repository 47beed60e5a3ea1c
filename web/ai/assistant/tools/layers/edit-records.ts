/*
 * Applies a list of raw record operations to the world within a single edit. The list is copied
 * and its easings are normalised before the edit starts.
 */
import { normalizeEasingFields } from "@document/keyframes";
import { applyRecordOp } from "../methods/records";
import { optionalStringArg } from "../protocol/arguments";
import { objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

export const editRecordsTool: Tool = {
  name: "edit_records",
  kind: "deletes",
  description: `Advanced: change the raw records, all of it as one undo step or nothing. Each op is one of
{op: "record", eid, record: {Component: value}} to set components,
{op: "remove", eid, component},
{op: "key", eid, property, time, value, easing?} and {op: "unkey", eid, property},
{op: "create", records, root, parent?} with records as get_layer_records returns them,
{op: "reparent", eid, parent, x?, y?},
{op: "delete", eid}.`,
  inputSchema: objectSchema({ ops: { type: "array", items: { type: "object" } }, label: text() }, ["ops"]),
  async run(world, args, call) {
    const ops = Array.isArray(args.ops) ? structuredClone(args.ops) : [];
    if (!ops.length) throw new Error("No ops");
    // The return value is not used, so the easings are changed in the list itself. The clone above
    // keeps that away from the caller's arguments.
    normalizeEasingFields(ops);
    const label = optionalStringArg(args.label) ?? "edit";
    // Ops run in the order given, so a later one can build on an earlier one, and the results come
    // back in that same order.
    return toolTextResult(await call.edit(label, () => ops.map((op) => applyRecordOp(world, op))));
  },
};
