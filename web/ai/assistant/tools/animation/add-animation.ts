/*
 * Gives one or more layers an In or Out animation from a preset, as a single edit step. The
 * preset, the side and the delays are read before the edit opens. Within it the layers are looked
 * up and checked against the preset, an exit trims those that run past their frame, and then the
 * animations are made and adjusted. All layers are checked before the first change, so one that
 * doesn't fit is found while the document is still as it was. The answer is put together after the
 * edit, from the animations as the world then holds them.
 */
import { takesKeyframes } from "@canvas/edit/animated-value";
import { canBeDrawn, isAudioLayer, isTextLayer } from "@canvas/edit/kinds";
import { setClipEnd } from "@document/clips";
import {
  type AnimationPhase,
  CUSTOM_TEXT_PRESET,
  findTextPreset,
  replaceAnimationOfSide,
  stackAnimation,
  TEXT_ANIMATION_PRESETS,
  type TextAnimationPreset,
} from "@document/text-animator";
import { lastsToEnd } from "@document/world/animation";
import { ancestorsOf, type EditorWorld, hasComponent } from "@document/world/core";
import { describeAnimation } from "../methods/animations";
import { requireLayerArg } from "../methods/entities";
import { optionalNumberArg, quoted, taughtWords, wordArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";
import { ANIMATION_FIELDS, applyAnimationOptions, SIDE_WORDS } from "./fields";

const ARROWS: Record<string, string> = { "↑": "up", "↓": "down", "←": "left", "→": "right" };
/**
 * Names are compared without case, blanks and signs: "Slide ↑ by word" becomes "slideupbyword".
 * The arrows have to be spelt out before the last step, which would strip them and leave "Slide ↑"
 * and "Slide ↓" with the same key.
 */
const keyOf = (name: string) =>
  name
    .toLowerCase()
    .replace(/[↑↓←→]/g, (arrow) => ARROWS[arrow]!)
    .replace(/[^a-z0-9]/g, "");

/** The preset that a model means by its id or by its name in the panel. */
function resolvePreset(value: unknown): TextAnimationPreset {
  const asked = String(value ?? "").trim();
  const key = keyOf(asked);
  if (key === "custom") return CUSTOM_TEXT_PRESET;
  // The text as it was given is tried first, then the looser key against ids and labels. An empty
  // key, as from "!!" or a missing value, skips the loose search, where it could match a label
  // without any plain letter or digit.
  const found =
    findTextPreset(asked) ??
    (key
      ? TEXT_ANIMATION_PRESETS.find(({ id, label }) => keyOf(id) === key || keyOf(label) === key)
      : undefined);
  if (found) return found;
  const some = TEXT_ANIMATION_PRESETS.slice(0, 8).map(({ id }) => id);
  throw new Error(
    `No animation preset ${quoted(asked)}. Call list_animation_presets — e.g. ${some.join(", ")} …`,
  );
}

/**
 * Throws at the first rule that the layer breaks and changes nothing, so it can run over the whole
 * list before the edit begins to write.
 */
function requireFitting(world: EditorWorld, layer: number, preset: TextAnimationPreset): void {
  const label = quoted(preset.label);
  if (preset.textOnly && !isTextLayer(world, layer))
    throw new Error(`${label} works on text layers only — layer ${layer} is not text`);
  // A layer counts as having sound when its volume can take keyframes, which lets videos pass as
  // well as plain sounds.
  if (preset.audioOnly && !takesKeyframes(world, layer, "volume"))
    throw new Error(`${label} works on sounds and videos only — layer ${layer} has no sound`);
  if (!preset.audioOnly && isAudioLayer(world, layer))
    throw new Error(
      `${label} would not be heard — for layer ${layer}, a sound, there is the preset "volume"`,
    );
  if (preset.drawOnly && !canBeDrawn(world, layer))
    throw new Error(`${label} draws the outline of a shape — give layer ${layer} one with set_stroke first`);
}

/** Ends a layer with its shot or film, where it runs on: nobody would see it go. Whether it was so. */
function trimToFrame(world: EditorWorld, layer: number): boolean {
  const { Computed, Trim } = world.components;
  // Ancestors that themselves last to the end of what holds them set no limit of their own, so
  // they are left out.
  const frames = ancestorsOf(world, layer).filter(
    (above) => hasComponent(world, above, Trim) && !lastsToEnd(world, above),
  );
  if (!frames.length) return false;
  // The earliest end counts: within a shot that ends at 200 and a film that ends at 300, the layer
  // can be seen until 200.
  const end = Math.min(...frames.map((frame) => Computed.end[frame] ?? 0));
  // With an end of 300, a layer from 0 to 400 is cut to 300. One that starts at 299 stays as it
  // is, since no more than one frame of it would be left.
  if (Computed.end[layer] <= end || end <= Computed.start[layer] + 1) return false;
  setClipEnd(world, layer, end);
  return true;
}

/**
 * A filled list wins over layer_id. Otherwise the single id is passed on even when it is missing,
 * so that the layer lookup is what deals with it.
 */
const idsOf = ({ layer_id, layer_ids }: ToolArguments): readonly unknown[] =>
  Array.isArray(layer_ids) && layer_ids.length ? layer_ids : [layer_id];

export const addAnimationTool: Tool = {
  name: "add_animation",
  kind: "edits",
  description:
    "Animate layers in or out. A layer can have any number of animations that play together: `stack` adds one on top, without it the layer's In (or Out) is replaced. Several layers take ONE call with layer_ids in order, and layer_delay_step for a cascade. get_frame shows what a layer has.",
  inputSchema: objectSchema(
    {
      layer_id: number(),
      layer_ids: { type: "array", items: number(), description: "several layers, in order" },
      layer_delay_step: number("seconds between the starts of two layers"),
      kind: { type: "string", enum: taughtWords(SIDE_WORDS), description: "in (entrance) or out (exit)" },
      stack: { type: "boolean" },
      preset: text('id or panel name, such as "rise", "Slide ↑ by word", "fade-char" or "counter"'),
      ...ANIMATION_FIELDS,
    },
    ["kind", "preset"],
  ),
  async run(world, args, call) {
    const preset = resolvePreset(args.preset);
    const side: AnimationPhase = wordArg(args.kind, "kind", SIDE_WORDS) ?? "in";
    const step = optionalNumberArg(args.layer_delay_step) ?? 0;
    const delay = optionalNumberArg(args.delay);
    const ids = idsOf(args);
    const several = ids.length > 1 ? ` ×${ids.length}` : "";
    const { animated, trimmed } = await call.edit(`${preset.label} ${side}${several}`, () => {
      const layers = ids.map((id) => requireLayerArg(world, id, ids.length > 1 ? "layer_ids" : "layer_id"));
      for (const layer of layers) requireFitting(world, layer, preset);
      // First, as an exit counts from the end.
      const cut = side === "out" ? layers.filter((layer) => trimToFrame(world, layer)).length : 0;
      const made = layers.map((layer, at) => {
        const add = args.stack === true ? stackAnimation : replaceAnimationOfSide;
        const animation = add(world, layer, preset, side);
        const isDelayed = delay !== undefined || (layers.length > 1 && step !== 0);
        // With a delay of 0.5 and a step of 0.2, three layers get 0.5, 0.7 and 0.9 seconds. A
        // negative step stops at 0. With neither, the arguments go through without a delay, and
        // applyAnimationOptions leaves that setting alone. The step has no effect on a single
        // layer.
        const options = isDelayed ? { ...args, delay: Math.max(0, (delay ?? 0) + at * step) } : args;
        applyAnimationOptions(world, animation, side, options);
        return { layer_id: layer, animation };
      });
      return { animated: made, trimmed: cut };
    });
    // The trim shortens layers, which the call didn't ask for in words, so the answer has to say
    // it.
    const note =
      trimmed > 0
        ? `trimmed ${trimmed} ${trimmed > 1 ? "layers" : "layer"} to the frame's end so the Out shows before the cut`
        : undefined;
    const list = animated.map(({ layer_id, animation }) => ({
      layer_id,
      [side]: describeAnimation(world, animation, side),
    }));
    // One layer is answered flat, with its animation under "in" or "out"; several come as a list
    // in the order of the ids.
    return toolTextResult(list.length > 1 ? { animated: list, note } : { ...list[0], note });
  },
};
