/*
 * Collects what is wrong with one frame into a single list of issues, or answers that it is clean.
 * The run method outlines the frame, reads the brand and joins four sources in a fixed order: a
 * missing citation, past brand issues, advice from a trial of the frame, and template issues. The
 * trial gets the tools in MENDING and is disposed of after use. If it fails, the failure becomes
 * an issue itself, so the other sources are still heard.
 */
import type { EditorWorld } from "@document/world/core";
import { adviseOnFrame } from "../../../check/advise";
import { type BrandSummary, pastBrandIssue } from "../../../check/brand";
import type { CheckIssue } from "../../../check/finding";
import { velkTemplateIssues } from "../../../check/templates";
import { openTrial } from "../../../check/trial";
import { addEffectTool } from "../effects/add-effect";
import { editRecordsTool } from "../layers/edit-records";
import { setKeyframesTool } from "../layers/set-keyframes";
import { setStrokeTool } from "../layers/set-stroke";
import { updateLayerTool } from "../layers/update-layer";
import { recolorTool } from "../layout/recolor";
import { reorderLayersTool } from "../layout/reorder-layers";
import { requireLayerArg } from "../methods/entities";
import { buildTreeOutline, type TreeOutlineNode } from "../methods/tree";
import { brandSummary } from "../project/brand";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";
import { isTasteReachable, velkFrameCitation } from "../taste/cite-reference";
import { styleTextTool } from "../text/style-text";

/**
 * Limits the outline that velkTemplateIssues receives; adviseOn takes only the id and size of its
 * top node.
 */
const DEPTH = 6;

/** What a mend may be made of. */
const MENDING = [
  updateLayerTool,
  styleTextTool,
  reorderLayersTool,
  addEffectTool,
  setStrokeTool,
  setKeyframesTool,
  recolorTool,
  editRecordsTool,
];

/**
 * Only words the issue; whether it applies is decided in run.
 */
const uncited = (frame: number): CheckIssue => ({
  issue: "no reference cited for this frame",
  layer_id: frame,
  fix: "get_taste for this kind of piece, adapt one or two references, then cite_reference — or drop the piece if the library has nothing like it. An edit of the user's own frame (resize copy, translation, clean-up): cite_reference with from_frame instead, no get_taste",
});

async function adviseOn(
  world: EditorWorld,
  { eid, width, height }: TreeOutlineNode,
  brand: BrandSummary | null,
): Promise<CheckIssue[]> {
  // A width or height of 0 counts as missing, and no trial is opened for it.
  if (!width || !height) return [{ issue: "not a frame with a size", fix: "check_design takes a frame id" }];
  try {
    const trial = await openTrial(world, eid, MENDING);
    try {
      // The await is needed: without it the trial would be disposed of while the advice is still
      // being worked out, and a rejection would slip past the catch below.
      return await adviseOnFrame(trial, brand);
    } finally {
      trial.dispose();
    }
  } catch (error) {
    const { message } = error as Error;
    // Since this is an issue too, a frame that couldn't be looked at doesn't get the verdict
    // "clean".
    return [
      { issue: `the picture could not be looked at: ${message}`, fix: "look at it with render_frames" },
    ];
  }
}

export const checkDesignTool: Tool = {
  name: "check_design",
  kind: "reads",
  description:
    "The taste check. Run it on every frame you made or changed before you say it is done, make the calls that it names, in their order, and run it again: text off or crowding the edge, pictures cut off, strips and stretches that are empty, lines drawn as shapes, near-same sizes, ink that almost lines up with an edge, type too small for a phone, low contrast, overlapping text, near-miss alignment, words gone before they can be read, shots that nobody sees, too many typefaces, off-brand type or colours, default names. An empty list means clean.",
  inputSchema: objectSchema({ frame_id: number() }, ["frame_id"]),
  async run(world, args, { isFromChat }) {
    const frame = await buildTreeOutline(world, requireLayerArg(world, args.frame_id, "frame_id"), DEPTH);
    const brand = brandSummary(world);
    // Asked of the chat alone, because get_taste and cite_reference, which the fix calls for, are
    // refused to other clients in velkAiCallTool.
    const isUncited = isFromChat && isTasteReachable() && !velkFrameCitation(world, frame.eid);
    const issues = [
      ...(isUncited ? [uncited(frame.eid)] : []),
      ...pastBrandIssue(world.projectId, brand),
      ...(await adviseOn(world, frame, brand)),
      ...(await velkTemplateIssues(world, frame)),
    ];
    // The order of the list matters, as the answer tells the assistant to make the calls in it.
    return toolTextResult(
      issues.length
        ? { issues, next: "make these calls in their order, then check_design again" }
        : { issues, verdict: "clean" },
    );
  },
};
