import { remapTemplateImages, templateImageKeys, trackTemplateClone } from "@engine/world/commands";
import { type EditorWorld, parentOf } from "@engine/world/core";
import { FAMILIES } from "../registry/families";
import { liveTemplate } from "./live";
import { showTemplates, showUnsaved } from "./run";
import { editTemplate, scheduleTemplatePersist } from "./save";
import { moveShotOutOfFrame } from "./shots";
import { hostKind } from "./surfaces";
import { generateTemplateProgram, readStored } from "./text";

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
  const { Key, MountScript } = world.components;
  const originals = new Map([...keys].map(([original, copy]) => [copy, original]));
  for (const copy of copies) {
    const template = liveTemplate(
      world,
      originals.get(Key[copy] ?? "") ?? "",
      MountScript.scriptAssetId[copy] ?? "",
    );
    if (!template) continue;
    showUnsaved(world, copy, template);
    scheduleTemplatePersist(world, copy);
  }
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

/** The program for a template that another project describes; null for one that this version can't show. */
export function writeDescribed(description: unknown, key: string): string | null {
  const template = readStored(description);
  const family = FAMILIES.get(template?.template ?? "");
  if (!template || !family) return null;
  return generateTemplateProgram(template, { key, loopSec: family.loopSec(template.params) });
}
