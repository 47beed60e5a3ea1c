import { pastBrandIssue } from "../../../check/brand";
import { velkCraftIssues } from "../../../check/craft";
import { checkEdges } from "../../../check/edges";
import type { CheckIssue } from "../../../check/finding";
import { checkFrameDesign, readSheet } from "../../../check/frame-rules";
import { velkInkIssues } from "../../../check/ink";
import { checkPictures } from "../../../check/picture";
import { velkTemplateIssues } from "../../../check/templates";
import { requireLayerArg } from "../methods/entities";
import { buildTreeOutline } from "../methods/tree";
import { brandSummary } from "../project/brand";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";
import { isTasteReachable, velkFrameCitation } from "../taste/cite-reference";

const DEPTH = 6;

const uncited = (frame: number): CheckIssue => ({
  issue: "no reference cited for this frame",
  layer_id: frame,
  fix: "get_taste for this kind of piece, adapt one or two references, then cite_reference — or drop the piece if the library has nothing like it. An edit of the user's own frame (resize copy, translation, clean-up): cite_reference with from_frame instead, no get_taste",
});

const unseen = (error: Error): CheckIssue[] => [
  { issue: `the picture could not be looked at: ${error.message}`, fix: "look at it with render_frames" },
];

export const checkDesignTool: Tool = {
  name: "check_design",
  kind: "reads",
  description:
    "The taste check. Run it on every frame you made or changed before you say it is done, make the calls that it names, and run it again: text off or crowding the edge, pictures cut off, strips and stretches that are empty, lines drawn as shapes, near-same sizes, ink that almost lines up with an edge, type too small for a phone, low contrast, overlapping text, near-miss alignment, too many typefaces, off-brand type or colours, default names. An empty list means clean.",
  inputSchema: objectSchema({ frame_id: number() }, ["frame_id"]),
  async run(world, args, { isFromChat }) {
    const frame = await buildTreeOutline(world, requireLayerArg(world, args.frame_id, "frame_id"), DEPTH);
    const brand = brandSummary(world);
    const isUncited = isFromChat && isTasteReachable() && !velkFrameCitation(world, frame.eid);
    const sheet = readSheet(world, frame, brand);
    const issues = [
      ...(isUncited ? [uncited(frame.eid)] : []),
      ...pastBrandIssue(world.projectId, brand),
      ...checkFrameDesign(world, frame, sheet, brand),
      ...(sheet
        ? [
            ...checkEdges(world, frame, sheet),
            ...velkCraftIssues(sheet),
            ...velkInkIssues(world, sheet),
            ...(await checkPictures(world, sheet).catch(unseen)),
          ]
        : []),
      ...(await velkTemplateIssues(world, frame)),
    ];
    return toolTextResult(
      issues.length ? { issues, next: "fix these, then check_design again" } : { issues, verdict: "clean" },
    );
  },
};
