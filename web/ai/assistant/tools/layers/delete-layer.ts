/*
 * Deletes one layer or frame and tells which templates lost a picture by it. The frames that each
 * template shows are read before the deletion and compared with what is still live afterwards; the
 * difference becomes the note in the answer.
 */
import { deleteLayers } from "@document/commands";
import { type EditorWorld, isLive } from "@document/world/core";
import { listTemplateMounts } from "@templates/programs";
import { requireLayerArg } from "../methods/entities";
import { describeTemplate, framesShownIn } from "../methods/template";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/** The templates that show frames of the project, such as a phone with its screen, with these frames. */
async function readScreens(world: EditorWorld): Promise<{ host: number; frames: number[] }[]> {
  const screens = listTemplateMounts(world).map(async (host) => {
    // A template that can't be described counts as showing nothing. Otherwise its failure would
    // reject the Promise.all below and stop the whole deletion.
    const { images } = await describeTemplate(world, host).catch(() => ({ images: [] }));
    return { host, frames: framesShownIn(world, images) };
  });
  return Promise.all(screens);
}

export const deleteLayerTool: Tool = {
  name: "delete_layer",
  kind: "deletes",
  description:
    "Delete a layer or frame with everything inside it. Out of a film that was cut into pieces, it leaves no gap: what follows moves up, with its captions, so make all cuts first.",
  inputSchema: objectSchema({ layer_id: number() }, ["layer_id"]),
  async run(world, args, call) {
    // Has to come before the edit, while the templates can still be asked about the frame that is
    // about to go.
    const screens = await readScreens(world);
    await call.edit("delete", () => deleteLayers(world, [requireLayerArg(world, args.layer_id, "layer_id")]));
    // Keeps templates that are still there but show a frame that is not. One that was deleted
    // along with the layer needs no new images.
    const emptied = screens.filter(
      ({ host, frames }) => isLive(world, host) && frames.some((frame) => !isLive(world, frame)),
    );
    const named = emptied.map(({ host }) => `${host} ("${world.components.Name[host] ?? ""}")`);
    const note = `It was seen live in ${named.join(" and ")}, where nothing is shown in its place now: give update_template other images, or undo`;
    // With no names the spread adds nothing, so the note built above stays out of the answer.
    return toolTextResult({ ok: true, ...(named.length && { note }) });
  },
};
