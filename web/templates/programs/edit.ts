import { type EditorWorld, setComponent } from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import { FAMILIES } from "../registry/families";
import { followLabels } from "../slots/slots";
import { withMedia } from "./media-params";
import { finishSaving, scheduleTemplatePersist } from "./save";
import { changedParams, currentTemplate, loopSeconds } from "./settings";
import { followTemplate, lengthOf, setTemplateLength } from "./surroundings";
import type { TemplateSettings } from "./text";

type TemplateChange = Partial<Pick<TemplateSettings, "params" | "images">>;

/**
 * Changes what a template shows. It belongs to the undo step that is open, or is one. Answers whether anything is
 * different now.
 */
export function editTemplate(
  world: EditorWorld,
  host: number,
  label: string,
  edit: (shown: TemplateSettings) => TemplateChange | null,
): boolean {
  const shown = currentTemplate(world, host);
  const family = FAMILIES.get(shown?.template ?? "");
  const change = shown && family && edit(shown);
  if (!change) return false;
  const labels = (params: TemplateParams) => family.slotLabels?.(params) ?? [];
  const changed = { ...shown, ...change };
  const { images, params: wanted } = change.images
    ? changed
    : followLabels(changed, labels(shown.params), labels(changed.params));
  const all = withMedia(world, family, wanted, images, shown.images);
  const isChanged = Object.keys(changedParams(shown.params, all)).length > 0;
  if (!isChanged && JSON.stringify(images) === JSON.stringify(shown.images)) return false;
  const params = Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined));
  world.history.transaction(label, () => {
    setComponent(world, host, world.components.Template, { params, images });
    followTemplate(world, host, { ...shown, params, images }, shown);
  });
  scheduleTemplatePersist(world);
  return true;
}

export function setTemplateDuration(world: EditorWorld, host: number, duration: number): void {
  const params = currentTemplate(world, host)?.params;
  if (!params) return;
  const seconds = loopSeconds(world, host, params);
  if (lengthOf(seconds) === lengthOf(duration)) return;
  if (Math.abs(loopSeconds(world, host, { ...params, duration }) - duration) > 0.01) {
    setTemplateLength(world, host, seconds);
  } else editTemplate(world, host, "Edit template setting", () => ({ params: { ...params, duration } }));
}

/** Gives a template other parameters, outside the history. */
export async function saveTemplateParams(
  world: EditorWorld,
  host: number,
  params: TemplateParams,
): Promise<void> {
  const { __velkOrder: _live, ...kept } = params;
  world.history.untrack(() => editTemplate(world, host, "Edit template setting", () => ({ params: kept })));
  await finishSaving(world);
}
