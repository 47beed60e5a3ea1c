/*
 * Copies layers or frames by way of the editor's selection and answers with the id and name of
 * each copy. The edit selects the originals, duplicates, and reads the copies back from the
 * selection; the answer waits for the templates among them.
 */
import { duplicateSelection } from "@document/clips";
import { afterTemplateClones } from "@document/commands";
import { noneOf, queryEntities, selectEntitiesOnly } from "@document/world/core";
import { requireLayerArg } from "../methods/entities";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

export const duplicateTool: Tool = {
  name: "duplicate",
  kind: "edits",
  description:
    "Copy layers or frames. Frames stand beside their originals, layers lie where they do. The copies end up selected, and templates in them work.",
  inputSchema: objectSchema({ ids: { type: "array", items: number() } }, ["ids"]),
  async run(world, args, call) {
    const ids = Array.isArray(args.ids) ? args.ids : [];
    if (!ids.length) throw new Error("duplicate needs ids");
    const copies = await call.edit("duplicate", () => {
      const originals = ids.map((id) => requireLayerArg(world, id, "ids"));
      // duplicateSelection is given no ids and works on what is selected, so the originals must be
      // selected first. This replaces the selection that was there before.
      selectEntitiesOnly(world, originals);
      duplicateSelection(world);
      const { Deleted, Name, Selected } = world.components;
      return queryEntities(world, [Selected, noneOf(Deleted)]).map((eid) => ({
        eid,
        name: Name[eid] ?? null,
      }));
    });
    await new Promise<void>(afterTemplateClones);
    return toolTextResult({ copies });
  },
};
