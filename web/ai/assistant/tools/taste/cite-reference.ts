import { citeTaste, TASTE_ID } from "@contracts/taste";
import { type EditorWorld, perWorld } from "@document/world/core";
import { currentUser, serviceTrouble } from "@service/session";
import { ask } from "@service/studio/ask";
import { requireNumberArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

export interface Citation {
  /** Ids of references; for an edit "frame:" and the id of the frame whose design stays. */
  refs: readonly string[];
  adapted: string;
}

/** What each frame took from where, as long as the page is open. */
const citations = perWorld(() => new Map<number, Citation>());

export const velkFrameCitation = (world: EditorWorld, frame: number): Citation | undefined =>
  citations(world).get(frame);

/** Whether the library can be asked at all: nobody can cite what they can't see. */
export const isTasteReachable = (): boolean => currentUser() !== null && serviceTrouble() === null;

export const citeReferenceTool: Tool = {
  name: "cite_reference",
  kind: "edits",
  description:
    "Required for every frame you make: record which references (ids from get_taste) it adapts and what you took from them (layout, scale, crop, spacing, palette proportion, motion). check_design reports a frame without one. When no reference fits a piece, don't make the piece. An edit of the user's own frame (a resize or reformat copy, a translation, a timeline clean-up) cites that frame instead with from_frame (itself when it was changed in place), without refs and without get_taste.",
  inputSchema: objectSchema(
    {
      frame_id: number("the frame the citation is for"),
      refs: { type: "array", items: text(), description: "ref-… ids from get_taste" },
      from_frame: number("for an edit: the user's frame this one keeps the design of"),
      adapted: text("what you took, in one line"),
    },
    ["frame_id", "adapted"],
  ),
  run(world, args) {
    const frame = requireNumberArg(args.frame_id, "frame_id");
    const adapted = typeof args.adapted === "string" ? args.adapted : "";
    const refs = (Array.isArray(args.refs) ? args.refs : []).map(String).filter((ref) => TASTE_ID.test(ref));
    if (refs.length) {
      const name = world.components.Name[frame] || String(frame);
      const told = { project: world.projectId, frame: name, refs, adapted: adapted.slice(0, 400) };
      // It is for the library's people; the citation holds without it.
      void ask(citeTaste, { body: told }).catch(() => {});
    } else if (!Number.isInteger(args.from_frame)) {
      throw new Error(
        "refs must be ref-… ids from get_taste (or, for an edit of the user's own frame, from_frame)",
      );
    }
    citations(world).set(frame, {
      refs: refs.length ? refs : [`frame:${args.from_frame}`],
      adapted: adapted.slice(0, 300),
    });
    return toolTextResult("recorded");
  },
};
