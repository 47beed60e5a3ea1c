/*
 * Answers in two forms without touching the world. With an effect named, it gives that look's full
 * presets and the settings that can be changed; with none, it gives a short catalogue of simple
 * effects, the drop shadow and the looks. The filtered list of looks is also what add_effect uses
 * for its matching by label and for the ids in its error.
 */
import { FILTER_EFFECT_DEFAULTS, type FilterType } from "@canvas/edit/filters";
import { findLayerEffect, isSpecialEffect, LAYER_EFFECTS } from "@picture/effects";
import { SIMPLE_EFFECTS } from "../methods/effects";
import { optionalStringArg, quoted } from "../protocol/arguments";
import { objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

/**
 * Shortens each look's presets in the catalogue only; asking for one effect by name gives them
 * all.
 */
const MOST_PRESETS = 8;

/** The effects that lists offer. Those that change how a layer stands in space are known by their keys alone. */
export const toolLookEffects = LAYER_EFFECTS.filter((definition) => !isSpecialEffect(definition));

export const listEffectsTool: Tool = {
  name: "list_effects",
  kind: "reads",
  description:
    "The Effects panel's list: blurs, glass (background-blur), adjustments, drop-shadow and the looks (Refraction, Glow, Dither, Mosaic, Scanlines, Grain …) with their presets. Pass `effect` for one look's settings.",
  inputSchema: objectSchema({ effect: text() }),
  run(_world, args) {
    const asked = optionalStringArg(args.effect);
    if (asked) {
      const definition = findLayerEffect(asked);
      if (!definition) throw new Error(`No effect ${quoted(asked)} with settings — list_effects for the ids`);
      // Hidden settings are left out, in step with readEffectSettings, which refuses their keys as
      // unknown.
      return toolTextResult({
        effect: definition.key,
        name: definition.label,
        description: definition.description,
        presets: definition.presets.map(({ name }) => name),
        settings: definition.params
          .filter(({ hidden }) => !hidden)
          .map(({ key, label, kind, min, max, options }) => ({ key, label, kind, min, max, options })),
      });
    }
    // The id is what add_effect matches, while the type is the key to the label, so both are
    // needed from the same entry.
    const simple = SIMPLE_EFFECTS.map(({ id, type, amount }) => ({
      effect: id,
      name: FILTER_EFFECT_DEFAULTS[type as FilterType].label,
      amount,
    }));
    // The drop shadow is written in by hand, and its settings text has to follow what readShadow
    // accepts.
    return toolTextResult({
      simple: [
        ...simple,
        {
          effect: "drop-shadow",
          name: "Drop Shadow",
          settings: "color, opacity 0–1, blur (Figma's number), x, y",
        },
      ],
      looks: toolLookEffects.map(({ key, label, group, description, presets }) => ({
        effect: key,
        name: label,
        group,
        does: description,
        presets: presets.slice(0, MOST_PRESETS).map(({ name }) => name),
      })),
    });
  },
};
