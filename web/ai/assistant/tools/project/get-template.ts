/*
 * Returns the description of one template as text; `requireTemplate` turns the given id into the
 * template first, so `describeTemplate` works on what it found.
 */
import { describeTemplate, requireTemplate } from "../methods/template";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

export const getTemplateTool: Tool = {
  name: "get_template",
  kind: "reads",
  description:
    'The settings of a template (the numbers in its panel) and its picture slots (media ids, or "frame:{key}" for a frame that shows live).',
  inputSchema: objectSchema({ frame_id: number() }, ["frame_id"]),
  run: async (world, args) =>
    toolTextResult(await describeTemplate(world, requireTemplate(world, args.frame_id, "frame_id"))),
};
