import type { TemplateParams } from "@engine/world/templates";
import { keepTemplate, previewTemplate, shownTemplate } from "@templates/programs";
import { FAMILIES } from "@templates/registry/families";
import { useDocumentValue, useWorld } from "@ui/controls";
import { createMemo, createResource, onCleanup } from "solid-js";

/** Changes that follow each other this fast, such as those of a curve that is dragged, are one undo step. */
const SETTLE_MS = 400;

/** The template of an entity, and how a panel changes it. */
export function useEditedTemplate(host: number) {
  const world = useWorld();
  const template = useDocumentValue(() => shownTemplate(world, host));
  const family = createMemo(() => FAMILIES.get(template()?.template ?? ""));
  const [contents] = createResource(family, (found) => found.load());
  const params = (): TemplateParams => ({ ...family()?.defaults, ...template()?.params });

  let timer: ReturnType<typeof setTimeout> | undefined;
  let isDragging = false;
  const keep = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    void keepTemplate(world, host, "Edit template");
  };
  const change = (next: Parameters<typeof previewTemplate>[2]) => {
    previewTemplate(world, host, next);
    clearTimeout(timer);
    timer = setTimeout(() => !isDragging && keep(), SETTLE_MS);
  };
  onCleanup(keep);

  return {
    template,
    contents,
    params,
    /** Shows other values at once and saves them when the person rests. */
    set: (values: TemplateParams) =>
      change({ params: { ...(shownTemplate(world, host)?.params ?? {}), ...values } }),
    setImages: (images: readonly string[]) => {
      change({ images });
      keep();
    },
    dragStart() {
      isDragging = true;
    },
    dragEnd() {
      isDragging = false;
      keep();
    },
  };
}

export type EditedTemplate = ReturnType<typeof useEditedTemplate>;
