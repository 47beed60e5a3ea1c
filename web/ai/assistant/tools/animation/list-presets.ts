/*
 * Answers with the shared table of presets, one entry for each, and adds in words which layers it
 * suits. It takes no arguments and changes nothing.
 */
import { TEXT_ANIMATION_PRESETS, type TextAnimationPreset } from "@document/text-animator";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/**
 * The first flag that is set decides, so text goes before audio and audio before drawing. These
 * are the flags by which requireFitting refuses a layer.
 */
function fitting({ textOnly, audioOnly, drawOnly }: TextAnimationPreset): string {
  if (textOnly) return "text";
  if (audioOnly) return "audio";
  return drawOnly ? "vector with a stroke" : "any layer";
}

export const listAnimationPresetsTool: Tool = {
  name: "list_animation_presets",
  kind: "reads",
  description:
    'The In and Out animations of the Animations panel, by the names that the user sees. Most work on any layer; those for "text" need a text layer.',
  inputSchema: objectSchema(),
  run: () =>
    toolTextResult(
      TEXT_ANIMATION_PRESETS.map((preset) => ({
        id: preset.id,
        name: preset.label,
        group: preset.group,
        for: fitting(preset),
        seconds: preset.seconds,
      })),
    ),
};
