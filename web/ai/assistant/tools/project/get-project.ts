/*
 * Gathers the state of the open project into one answer: name, frames with their templates, and
 * the brand summary. Templates are looked up for all frames at once, and the order of the frames
 * is kept.
 */
import { getProjectName } from "@document/store";
import { childrenInOrder, type EditorWorld } from "@document/world/core";
import { describeState } from "../methods/state";
import { velkAiTemplateLabel } from "../methods/template";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";
import { brandSummary } from "./brand";

/** The template that fills a frame, else the first one in it. */
async function templateIn(world: EditorWorld, frame: number) {
  // The frame itself comes first, then its children that carry a script; the search stops at the
  // first label.
  for (const eid of [frame, ...childrenInOrder(world, frame, [world.components.MountScript])]) {
    const label = await velkAiTemplateLabel(world, eid);
    if (label) return label;
  }
  return undefined;
}

export const getProjectTool: Tool = {
  name: "get_project",
  kind: "reads",
  description:
    "The open project: its name, its frames (top-level scenes with id, name, position, size and length in frames, and `template` when a frame is or holds a template), what lies `loose` on the canvas outside of them, the frame rate, the selection, the playhead, and the colours and fonts it uses most. Start here.",
  inputSchema: objectSchema(),
  async run(world) {
    const state = describeState(world);
    const scenes = await Promise.all(
      state.scenes.map(async (scene) => ({ ...scene, template: await templateIn(world, scene.eid) })),
    );
    // A name that can't be read or is empty becomes undefined, so the rest of the project is still
    // told.
    const name = (await getProjectName(world.projectId).catch(() => "")) || undefined;
    return toolTextResult({ name, ...state, scenes, brand: brandSummary(world) });
  },
};
