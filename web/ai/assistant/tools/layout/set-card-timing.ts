/*
 * Sets from when, and with which part, single cards of a template play. The template is described
 * first, then its timings are read from the settings, changed card by card and written back
 * together in one edit. Afterwards it is described again, so the answer shows what is stored
 * rather than what was asked for.
 */
import { isRecord } from "@contracts/values";
import type { SlotTrim, TemplateParams } from "@document/world/templates";
import { editTemplate } from "@templates/programs";
import { readSlotTrims, writeSlotTrims } from "@templates/slots/edits";
import { describeTemplate, requireTemplate } from "../methods/template";
import { optionalNumberArg, requireNumberArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/**
 * The larger number wins: 3 images with a count of 5 make 5 cards, and without a count the images
 * decide.
 */
const cardsOf = ({ params, images }: { params: TemplateParams; images: readonly string[] }): number =>
  Math.max(images.length, optionalNumberArg(params.count) ?? 0);

/** A card's timing with what is given for it; the part of a film that plays stays unless another one is given. */
function changed(before: SlotTrim | null, given: Record<string, unknown>): SlotTrim {
  // The old from and startAt are taken out here, so a card named without them loses them. With in
  // 0, out 3 and from 1 before, giving just start_at 2 leaves in 0, out 3 and startAt 2.
  const { from: _from, startAt: _startAt, ...kept } = before ?? {};
  const [start, end] = [optionalNumberArg(given.in), optionalNumberArg(given.out)];
  const [from, startAt] = [optionalNumberArg(given.from), optionalNumberArg(given.start_at)];
  // A new part needs both ends, the second after the first; otherwise the earlier part stays. A
  // from or start_at of 0 is left out, which is the same as clearing it.
  return {
    ...kept,
    ...(start !== undefined && end !== undefined && end > start && { in: start, out: end }),
    ...(from !== undefined && from > 0 && { from }),
    ...(startAt !== undefined && startAt > 0 && { startAt }),
  };
}

export const setCardTimingTool: Tool = {
  name: "set_card_timing",
  kind: "edits",
  description:
    'When each card of a template (carousel, stack, grid …) plays its own animation. `in` and `out` choose the part of a video card ("only the first 3 s" = in 0, out 3); `from` starts a card that is on screen at 0 s this far in; `start_at` holds a card that arrives later until then; leave both out to clear a card. Use it so that each card\'s text animates when the card reaches the middle.',
  inputSchema: objectSchema(
    {
      frame_id: number(),
      cards: {
        type: "array",
        items: objectSchema(
          {
            card: number("1 = the first"),
            from: number("seconds"),
            start_at: number("seconds"),
            in: number("seconds"),
            out: number("seconds"),
          },
          ["card"],
        ),
      },
    },
    ["frame_id", "cards"],
  ),
  async run(world, args, call) {
    const { cards } = args;
    if (!Array.isArray(cards) || !cards.length || !cards.every(isRecord))
      throw new Error("Give cards: [{card, from | start_at}]");
    const host = requireTemplate(world, args.frame_id, "frame_id");
    // Its program may have to be read first.
    await describeTemplate(world, host);
    // The template is required again inside the edit, because it may have gone while its
    // description was awaited.
    await call.edit("card timing", () =>
      editTemplate(world, requireTemplate(world, host, "frame_id"), "card timing", (shown) => {
        const count = cardsOf(shown);
        const trims = readSlotTrims(shown.params, count);
        // Cards count from 1 and the list from 0. A card named twice is built up in turn, the
        // second entry starting from the result of the first. A wrong number throws before any
        // settings are returned, so the cards ahead of it are not written either.
        for (const given of cards) {
          const card = requireNumberArg(given.card, "card");
          if (!Number.isInteger(card) || card < 1 || card > count)
            throw new Error(`card ${card}: this template has ${count} cards`);
          trims[card - 1] = changed(trims[card - 1] ?? null, given);
        }
        return { params: writeSlotTrims(shown.params, trims) };
      }),
    );
    const now = await describeTemplate(world, host);
    // Cards without a timing of their own are left out; the others keep their number from the
    // position in the list.
    const card_timing = readSlotTrims(now.params, cardsOf(now)).flatMap((trim, at) =>
      trim ? [{ card: at + 1, ...trim }] : [],
    );
    return toolTextResult({ ok: true, frame_id: host, card_timing });
  },
};
