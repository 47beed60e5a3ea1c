import { isTemplateMount } from "@canvas/edit/kinds";
import { settleEdits } from "@canvas/gestures";
import {
  ancestorsOf,
  createOwnSteps,
  type EditorWorld,
  selectedLayers,
  selectInStep,
  stackingOrderOf,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { type CatalogueEntry, loadPreset } from "@templates/catalogue";
import { placeTemplate } from "@templates/catalogue/place";
import { replaceTemplate } from "@templates/programs";

/** The template of a selected layer. */
function templateOf(world: EditorWorld, layer: number): number | null {
  const around = [layer, ...ancestorsOf(world, layer)].find((eid) => isTemplateMount(world, eid));
  // A dock's frame is selected for the dock that brought it.
  return around ?? stackingOrderOf(world, layer).find((eid) => templates.isOwnClip(world, eid)) ?? null;
}

/** The templates that are selected, as long as nothing else is. */
export function selectedTemplates(world: EditorWorld): number[] {
  const hosts = selectedLayers(world).map((layer) => templateOf(world, layer));
  return hosts.every((host) => host !== null) ? [...new Set(hosts)] : [];
}

/** Places a template, or makes it of the selected ones, which keep their pictures. */
export async function placeOrReplace(world: EditorWorld, entry: CatalogueEntry): Promise<void> {
  settleEdits(world);
  const hosts = selectedTemplates(world);
  if (!hosts.length || entry.frame) {
    await placeTemplate(world, entry);
    return;
  }
  const selected = [...selectedLayers(world)];
  const preset = await loadPreset(entry);
  const { history } = world;
  const own = createOwnSteps(history);
  const label = "Change template";
  for (const host of hosts) await own.during(label, () => replaceTemplate(world, host, entry.family, preset));
  // What was done since is nobody's to select away.
  if (hosts.length < 2 || history.velkUndoTop(1)[0]?.serial !== own.serials.at(-1)) return;
  // Each of them selected its own frame alone, and the next press is for all of them again.
  await own.during(label, async () => history.transaction(label, () => selectInStep(world, selected)));
}
