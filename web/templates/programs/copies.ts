import { remapTemplateImages, templateImageKeys, trackTemplateClone } from "@document/commands";
import { type ComponentData, type EditorWorld, parentOf } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { FAMILIES } from "../families/index";
import { editTemplate } from "./edit";
import { readProgramTemplate } from "./read";
import { showTemplates } from "./run";
import { moveShotOutOfFrame } from "./shots";
import { hostKind } from "./surfaces";
import { generateTemplateProgram, readStored, settingsIn, type TemplateHeader } from "./text";

/**
 * Shows copied templates. Where frames that they show were copied with them, they show those copies, as part of the
 * step that copied them.
 */
export function showCopies(
  world: EditorWorld,
  copies: readonly number[],
  keys: ReadonlyMap<string, string>,
): Promise<void> {
  const { history } = world;
  const follow = async () => {
    await history.whenFree();
    const step = history.newestSerial;
    await showTemplates(world);
    // What someone did meanwhile stays a step of its own.
    const addToStep = () => history.velkUndoTop(2)[0]?.serial === step && history.velkFoldInto(step);
    for (const copy of copies) {
      const isDone = editTemplate(world, copy, "Show copied frames", (shown) =>
        templateImageKeys(shown).some((key) => keys.has(key)) ? remapTemplateImages(shown, keys) : null,
      );
      if (isDone) addToStep();
      // Without a frame it has no clock.
      if (hostKind(world, copy) !== "layer" || parentOf(world, copy) !== null) continue;
      moveShotOutOfFrame(world, copy);
      addToStep();
    }
  };
  return trackTemplateClone(follow());
}

/** What describes a copied template to other projects. */
export async function describeCopied(world: EditorWorld, row: EntityRow): Promise<TemplateHeader> {
  const { scriptAssetId } = row.MountScript as { scriptAssetId: string };
  const settings = row.Template as ComponentData<EditorWorld["components"]["Template"]> | undefined;
  const size = row.Size as { width: number; height: number } | undefined;
  if (!settings?.family || !size || settings.program !== scriptAssetId)
    return readProgramTemplate(world, scriptAssetId);
  const { family: template, name = "", params = {}, version } = settings;
  const { width, height } = size;
  const host = row.Scene ? "scene" : "layer";
  return { template, name, ...settingsIn(params), width, height, host, ...(version && { version }) };
}

/** The program for a template that another project describes; null for one that this version can't show. */
export function writeDescribed(description: unknown, key: string): string | null {
  const template = readStored(description);
  const family = FAMILIES.get(template?.template ?? "");
  if (!template || !family) return null;
  return generateTemplateProgram(template, { key, loopSec: family.loopSec(template.params) });
}
