import type { TemplateParams } from "@engine/world/templates";
import { editTemplate, shownTemplate } from "@templates/programs";
import { FAMILIES } from "@templates/registry/families";
import { useDocumentValue, useSliderTransaction, useWorld } from "@ui/controls";
import { createMemo, createResource } from "solid-js";

const LABEL = "Edit template setting";

/** The template of an entity, and how a panel changes it. */
export function useEditedTemplate(host: number) {
  const world = useWorld();
  const template = useDocumentValue(() => shownTemplate(world, host));
  const family = createMemo(() => FAMILIES.get(template()?.template ?? ""));
  const [contents] = createResource(family, (found) => found.load());
  const params = (): TemplateParams => ({ ...family()?.defaults, ...template()?.params });
  const drag = useSliderTransaction(LABEL);

  return {
    template,
    contents,
    params,
    /** Sets some parameters; an undefined value takes one away. */
    set: (values: TemplateParams, label = LABEL) =>
      editTemplate(world, host, label, (shown) => ({ params: { ...shown.params, ...values } })),
    /** Changes the pictures, and the parameters with them: `params` are all there are. */
    change: (label: string, next: { params?: TemplateParams; images?: readonly string[] }) =>
      editTemplate(world, host, label, () => next),
    /** All changes until its end are one undo step. */
    dragStart: () => drag.begin(),
    dragEnd: () => drag.end(),
  };
}

export type EditedTemplate = ReturnType<typeof useEditedTemplate>;
