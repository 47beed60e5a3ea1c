/*
 * Lists the typography reels or places one of them as a new frame in free space. Placing remembers
 * the person's state first, adds the reel as a named step through call.adopt, and hands the state
 * back with the new frame.
 */
import { findFreePlacement } from "@canvas/tools";
import { TYPE_REEL_CATALOGUE } from "@templates/reels/catalogue";
import { openFirstFrame } from "../methods/entities";
import { rememberPerson } from "../methods/selection";
import { optionalStringArg, quoted } from "../protocol/arguments";
import { objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

const GAP = 200;

export const placeTypographyTool: Tool = {
  name: "place_typography",
  kind: "edits",
  description:
    "Add one of the Templates panel's typography reels, animated compositions of type, as a new frame. Without a slug it lists them.",
  inputSchema: objectSchema({ slug: text('such as "typography-kerb"') }),
  async run(world, args, call) {
    const asked = optionalStringArg(args.slug)?.trim().toLowerCase();
    // Seconds are frames / 30 to one decimal: 100 frames give 33 after rounding, so 3.3.
    if (!asked)
      return toolTextResult(
        TYPE_REEL_CATALOGUE.map(({ slug, name, width, height, frames }) => ({
          slug,
          name,
          size: `${width}×${height}`,
          seconds: Math.round(frames / 3) / 10,
        })),
      );
    // The asked text is already in lower case, so the name has to be lowered too, while slug and
    // id are compared as they stand.
    const reel = TYPE_REEL_CATALOGUE.find(({ slug, id, name }) =>
      [slug, id, name.toLowerCase()].includes(asked),
    );
    if (!reel)
      throw new Error(
        `No typography reel ${quoted(args.slug)} — call place_typography without a slug for the list`,
      );
    const { width, height } = reel;
    // Loaded only when a reel is placed; the list does without it.
    const { pinTypeReel } = await import("@templates/reels/pin");
    const giveBack = rememberPerson(world);
    const corner = findFreePlacement(world, width, height, GAP);
    // The free place is a corner, but the reel is pinned by its middle: a corner at 200, 0 and a
    // size of 1000×500 give 700, 250.
    const middle = { x: corner.x + width / 2, y: corner.y + height / 2 };
    const frame = await call.adopt(`Add ${reel.name}`, () => pinTypeReel(world, reel.slug, middle));
    if (frame === null) throw new Error(`Could not place ${quoted(reel.name)}`);
    giveBack(frame);
    openFirstFrame(world, frame);
    return toolTextResult({ frame_id: frame, name: reel.name });
  },
};
