/*
 * Shows a model curated references before it designs something. A call without a kind, subject,
 * role or style answers with the list of folders; otherwise the library is searched and each
 * reference found comes back as a line of text followed by its picture. Nothing is remembered
 * between calls: the ids in the text are what the model later hands to cite_reference.
 */
import { listTasteKinds, searchTaste, TASTE_ROLES, TASTE_SUBJECTS, type TasteItem } from "@contracts/taste";
import { clamp } from "@ground/basics";
import { currentUser } from "@service/session";
import { ask } from "@service/studio/ask";
import {
  optionalNumberArg,
  optionalStringArg,
  taughtWords,
  type Words,
  wordArg,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";
import { showReference } from "./pictures";

const asWords = (words: readonly string[]): Words<string> => words.map((word) => [word, word]);
/**
 * Each pair holds a word that is accepted and the value it stands for. The extra pair turns
 * "color" into "colour", the spelling that the palette check below compares with.
 */
const SUBJECTS: Words<string> = [...asWords(TASTE_SUBJECTS), ["color", "colour"]];
const ROLES = asWords(TASTE_ROLES);
const USUAL_COUNT = 5;

/**
 * A role that is missing here is shown under its own name.
 */
const ROLE_WORDS: Readonly<Record<string, string>> = {
  design: "DESIGN it",
  presentation: "PRESENT it",
  motion: "ANIMATE it",
};

async function describeFolders(): Promise<string> {
  const lines = (await ask(listTasteKinds)).map(({ name, count, roles, subjects }) => {
    // Several roles are joined, as in "DESIGN it + ANIMATE it". A folder without roles joins to an
    // empty text, which || replaces with "mixed" and ?? would not.
    const purpose = roles.map((role) => ROLE_WORDS[role] ?? role).join(" + ") || "mixed";
    return `- ${name} | ${count} | ${purpose} | ${subjects.join(", ")}`;
  });
  return [
    "The team's reference folders — name | count | what for | subject:",
    ...lines,
    "Pick by the JOB: to DESIGN a piece (the poster itself) use a DESIGN folder; to PRESENT it (posters shown in a carousel / on a wall) use a PRESENT folder; to animate, an ANIMATE folder. When a folder matches, call get_taste with kind = that folder and use only those references.",
  ].join("\n");
}

function describeReference(
  { id, kind, width, height, duration_ms, tags, measures, why }: TasteItem,
  at: number,
  showsPalette: boolean,
): string {
  // A width of null or 0 leaves the size out altogether; a duration of 12500 ms reads "12.5 s".
  const size = width ? ` ${width}×${height}` : "";
  const length = duration_ms ? ` | ${(duration_ms / 1000).toFixed(1)} s` : "";
  // Parts that don't apply end up as false, 0, null or an empty text, and the filter drops them
  // before joining, so no separator stands beside a gap.
  return [
    `${at + 1}. ${id} | ${kind}${size}${length}`,
    tags.map(({ slug }) => slug).join(", "),
    showsPalette && measures.palette?.length && `palette ${measures.palette.join(" ")}`,
    why && `why: ${why}`,
  ]
    .filter(Boolean)
    .join(" | ");
}

export const getTasteTool: Tool = {
  name: "get_taste",
  kind: "reads",
  description:
    "Look at curated references for the part you are about to make, BEFORE you make it. First call it without arguments to see the curators' reference folders; when one matches, ask with kind = that folder and use only those references, otherwise ask by subject, role and style. Videos come back as a sheet of timed moments (about 2.5 a second) to read the motion from. Returns pictures with what they are good for. Take the principles (scale, cropping, restraint, rhythm, what is left out); never copy a mark, a layout or a line, and never take a reference's colours or typefaces into a new brand. Call again with page 1, 2… for more.",
  inputSchema: objectSchema({
    kind: text("one of the reference folders; when it matches the piece, it is the reference set"),
    subject: { type: "string", enum: TASTE_SUBJECTS },
    role: {
      type: "string",
      enum: taughtWords(ROLES),
      description: "the thing itself, how it is shown off, or how it moves",
    },
    style: text("optional style slug, for example minimal, editorial, swiss"),
    count: number("how many, 1 to 8 (default 5)"),
    page: number("0 for the first set, 1 for the next and so on"),
  }),
  async run(_world, args) {
    if (!currentUser())
      throw new Error(
        "The taste library needs the user to be signed in to Velk — design without references, and cite none.",
      );
    const subject = wordArg(args.subject, "subject", SUBJECTS);
    const role = wordArg(args.role, "role", ROLES);
    const [kind, style] = [optionalStringArg(args.kind), optionalStringArg(args.style)];
    // Count and page are no part of the label, so a call with a count alone still gets the
    // folders.
    const label = [kind, subject, role, style].filter(Boolean).join(" + ");
    if (!label) return toolTextResult(await describeFolders());
    // A count of 20 becomes 8 and a page of -3 becomes 0, so numbers out of range are corrected
    // instead of refused.
    const count = clamp(Math.round(optionalNumberArg(args.count) ?? USUAL_COUNT), 1, 8);
    const page = clamp(Math.round(optionalNumberArg(args.page) ?? 0), 0, 10_000);
    // The service knows the subject as "discipline". Filters that were not given stay undefined
    // and are left out of the request.
    const query = { discipline: subject, role, style, kind, count, page };
    const { refs, total } = await ask(searchTaste, { query });
    if (!refs.length) {
      return toolTextResult(
        total > 0
          ? `No more — ${total} in total for this.`
          : `No references for ${label} yet. Try a wider ask (drop the role or style), or skip this piece.`,
      );
    }
    const result = toolTextResult(
      `${refs.length} of ${total} references for ${label} (page ${page}). Pick the one or two you will ADAPT for this piece (layout, scale, crop, spacing, restraint) and record it with cite_reference(frame_id, refs, adapted). Do not copy marks, words or images.`,
    );
    // Palettes are told only when colour is what was asked for, by subject or by a folder whose
    // name contains "color" or "colour" in either case.
    const showsPalette = subject === "colour" || /colou?r/i.test(kind ?? "");
    // Pictures load side by side, but Promise.all keeps the order of refs, so pictures[at] belongs
    // to refs[at]. showReference turns its failures into text; a rejection here would lose the
    // whole answer.
    const pictures = await Promise.all(refs.map(showReference));
    for (const [at, reference] of refs.entries())
      result.content.push(
        { type: "text", text: describeReference(reference, at, showsPalette) },
        pictures[at]!,
      );
    return result;
  },
};
