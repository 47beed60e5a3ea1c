/*
 * Sets or removes the transition on the cut after a clip in a sequence. The words and the length
 * are checked before the edit begins; inside it, the clip must turn out to lie directly in a
 * sequence. The edit answers whether another clip follows, and if none does, the result carries a
 * note while the transition is still set.
 */
import { isSequence } from "@canvas/edit/kinds";
import { addTransition, clipAfterCut, removeTransition } from "@document/clips";
import { parentOf, setComponent, type TransitionType } from "@document/world/core";
import { requireLayerArg } from "../methods/entities";
import { TRANSITION_NAMES } from "../methods/transitions";
import { type Limits, optionalNumberArg, quoted, wordArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const SECONDS: Limits = [0, 60];
/**
 * "none" is added as a word of its own, so removing goes through the same argument and appears in
 * the list of choices.
 */
const WORDS: readonly (readonly [string, TransitionType | "none"])[] = [
  ...TRANSITION_NAMES,
  ["none", "none"],
];

export const setTransitionTool: Tool = {
  name: "set_transition",
  kind: "edits",
  description:
    "How a clip of a sequence turns into the next one. It is drawn on the cut AFTER this clip: a slideshow of 4 needs it on clips 1–3, not on the last.",
  inputSchema: objectSchema(
    {
      layer_id: number(),
      type: { type: "string", enum: WORDS.map(([word]) => word) },
      seconds: number("default 1"),
    },
    ["layer_id", "type"],
  ),
  async run(world, args, call) {
    const type = wordArg(args.type, "type", WORDS);
    if (type === undefined)
      throw new Error(`No transition ${quoted(args.type)} — ${WORDS.map(([word]) => word).join(", ")}`);
    // A length of 0 counts as not given and becomes 1 second.
    const seconds = optionalNumberArg(args.seconds, "seconds", SECONDS) || 1;
    const isFollowed = await call.edit("transition", () => {
      const layer = requireLayerArg(world, args.layer_id, "layer_id");
      const sequence = parentOf(world, layer);
      if (sequence === null || !isSequence(world, sequence))
        throw new Error(
          "Transitions are for clips inside a sequence — make one with group_layers {sequence: true}",
        );
      if (type === "none") {
        removeTransition(world, layer);
        // Answering true keeps the note about the last clip away, since nothing was added that
        // could fail to play.
        return true;
      }
      const next = clipAfterCut(world, layer);
      addTransition(world, layer, type);
      // Seconds are turned into whole frames: 0.5 s at 30 frames per second is 15. The length is
      // written after addTransition, which is not told it.
      const duration = Math.round(seconds * world.frameRate);
      setComponent(world, layer, world.components.Transition, { type, duration });
      return next !== null;
    });
    const note =
      "This is the last clip — nothing follows it, so this transition never plays. Transitions go on the clip BEFORE each cut.";
    return toolTextResult({ ok: true, ...(!isFollowed && { note }) });
  },
};
