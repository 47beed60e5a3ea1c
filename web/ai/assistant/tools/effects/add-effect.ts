/*
 * Puts one effect on a layer, by one of three paths: a drop shadow, a simple filter with a single
 * amount, or a look with a preset and settings. The name that the model gives is normalised,
 * mapped through the other names and tried against the paths in that order, so the look path also
 * serves as the place where an unknown name is refused. Arguments of the chosen path are read
 * before call.edit is entered, so that reading them can't fail halfway through an edit.
 */
import { changeEffectParams } from "@canvas/edit/effect-params";
import { addFilterEffect, type FilterType } from "@canvas/edit/filters";
import { addShadow } from "@canvas/edit/shadows";
import { setComponent } from "@document/world/core";
import { addShaderEffect, findLayerEffect } from "@picture/effects";
import { SIMPLE_EFFECTS } from "../methods/effects";
import { requireLayerArg } from "../methods/entities";
import {
  type Limits,
  optionalNumberArg,
  optionalStringArg,
  quoted,
  velkParseColor,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";
import { toolLookEffects } from "./list-effects";
import { readEffectSettings } from "./settings";

/**
 * Keys must be in lower case with hyphens, as run looks them up after normalising: "Hue Rotation"
 * becomes "hue-rotation", then "hue".
 */
const OTHER_NAMES = new Map([
  ["blur", "layer-blur"],
  ["glass", "background-blur"],
  ["saturate", "saturation"],
  ["hue-rotation", "hue"],
  ["shadow", "drop-shadow"],
]);

/**
 * Shared by the amount of the simple filters and by the x and y of a shadow, so a change here
 * moves the limits of both.
 */
const AMOUNT: Limits = [-10_000, 10_000];
const SHARE: Limits = [0, 1];
const BLUR: Limits = [0, 1000];

/**
 * Keys that were not given are dropped instead of passed on as undefined, while the offset is
 * there in every case. A call with just blur 12 gives { blur: 12, offset: { x: 0, y: 4 } }.
 */
function readShadow(args: ToolArguments) {
  const look = {
    color: args.color === undefined ? undefined : velkParseColor(args.color),
    opacity: optionalNumberArg(args.opacity, "opacity", SHARE),
    blur: optionalNumberArg(args.blur, "blur", BLUR),
  };
  const offset = {
    x: optionalNumberArg(args.x, "x", AMOUNT) ?? 0,
    y: optionalNumberArg(args.y, "y", AMOUNT) ?? 4,
  };
  return { ...Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined)), offset };
}

/** The look that a model means, with its preset and settings. */
function readLook(args: ToolArguments, asked: string) {
  // Inner spaces stay here, unlike in the hyphenated name that run makes, because this text is
  // compared with labels.
  const said = String(args.effect).trim().toLowerCase();
  const definition =
    findLayerEffect(asked) ?? toolLookEffects.find(({ label }) => label.toLowerCase() === said);
  if (!definition) {
    const ids = [
      ...SIMPLE_EFFECTS.map(({ id }) => id),
      "drop-shadow",
      ...toolLookEffects.map(({ key }) => key),
    ];
    throw new Error(`No effect ${quoted(args.effect)}. Ids: ${ids.join(", ")}`);
  }
  const name = optionalStringArg(args.preset);
  // Without a preset argument the comparison is with undefined, which no name equals, so the
  // result is null. Only a name that was given and not found is an error.
  const preset = definition.presets.find((one) => one.name.toLowerCase() === name?.toLowerCase()) ?? null;
  if (name && !preset) {
    const names = definition.presets.map((one) => one.name).join(", ");
    throw new Error(`${quoted(definition.label)} has no preset ${quoted(name)}. Presets: ${names}`);
  }
  return { definition, preset, settings: readEffectSettings(definition, args.settings) };
}

export const addEffectTool: Tool = {
  name: "add_effect",
  kind: "edits",
  description:
    "Add an effect to a layer, frame or template. Blurs and adjustments take `amount`, drop-shadow takes color, opacity, blur, x and y, looks take a `preset` name and `settings` {key: value} (list_effects with `effect` shows them). Effects stack in the order added.",
  inputSchema: objectSchema(
    {
      layer_id: number(),
      effect: text(),
      amount: number(),
      preset: text(),
      settings: { type: "object" },
      color: text(),
      opacity: number(),
      blur: number(),
      x: number(),
      y: number(),
    },
    ["layer_id", "effect"],
  ),
  async run(world, args, call) {
    const said = String(args.effect ?? "")
      .toLowerCase()
      .trim()
      .replace(/\s+/g, "-");
    const asked = OTHER_NAMES.get(said) ?? said;
    // Called once at once, so that a wrong layer is refused before any other argument is read, and
    // again inside each edit, so that the check holds at the moment of the change.
    const layerOf = () => requireLayerArg(world, args.layer_id, "layer_id");
    layerOf();
    if (asked === "drop-shadow") {
      const shadow = readShadow(args);
      const effect = await call.edit("drop shadow", () => addShadow(world, layerOf(), shadow));
      return toolTextResult({ ok: true, effect_id: effect });
    }
    const simple = SIMPLE_EFFECTS.find(({ id }) => id === asked);
    if (simple) {
      const amount = optionalNumberArg(args.amount, "amount", AMOUNT);
      const effect = await call.edit(said, () => {
        const made = addFilterEffect(world, layerOf(), simple.type as FilterType);
        // An amount of 0 is written too; only a missing one leaves the value that addFilterEffect
        // set.
        if (amount !== undefined) setComponent(world, made, world.components.Effect, { value: amount });
        return made;
      });
      return toolTextResult({ ok: true, effect_id: effect });
    }
    const { definition, preset, settings } = readLook(args, asked);
    const effect = await call.edit(definition.label, () => {
      const made = addShaderEffect(world, layerOf(), definition, preset);
      // Comes after the effect is made with its preset, so the settings are changes on top of that
      // preset.
      if (Object.keys(settings).length) changeEffectParams(world, made, definition, settings);
      return made;
    });
    return toolTextResult({ ok: true, effect_id: effect, effect: definition.key });
  },
};
