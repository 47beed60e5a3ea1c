import { isSameJson } from "@document/store";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { type TemplateParams, templates } from "@document/world/templates";
import { arrivedTemplates } from "@templates/catalogue/arrivals";
import { fitParams } from "@templates/catalogue/fit";
import { FAMILIES } from "@templates/families/index";
import { presentationCarousels } from "@templates/presentation/social-carousel";
import {
  editTemplate,
  loadedFamily,
  shownParams,
  shownTemplate,
  withKeyframes,
  withPictures,
} from "@templates/programs";
import { OWN_FRAMES } from "@templates/programs/connections";
import { useDocumentValue, useWorld } from "@ui/controls";
import { createMemo, onCleanup } from "solid-js";

export const EDIT_LABEL = "Edit template setting";

/** The template of an entity, and how a panel changes it. */
export function useEditedTemplate(host: number) {
  const world = useWorld();
  const template = useDocumentValue(() => shownTemplate(world, host));
  const family = createMemo(() => FAMILIES.get(template()?.template ?? ""));
  // A template that shows has its family loaded.
  const contents = createMemo(() => loadedFamily(template()?.template ?? ""));
  const params = createMemo((): TemplateParams => ({ ...family()?.defaults, ...template()?.params }));
  const presetParams = (): TemplateParams => {
    const { presets = [] } = contents() ?? {};
    const isItself = ({ name }: { name: string }) => name === template()?.name;
    const arrived = [...arrivedTemplates().presets.values()].find(
      (preset) => preset.family === family()?.id && isItself(preset),
    );
    if (arrived && contents()) return fitParams(family()!, contents()!, arrived.params);
    const key = (world.components.Key[host] ?? "").replace(/^velk:/, "");
    const carousels = family()?.id === "carousel01" ? presentationCarousels() : [];
    const known = [...presets, ...carousels];
    const fromKey = known
      .filter(({ slug }) => key === slug || key.startsWith(`${slug}-`))
      .sort((a, b) => b.slug.length - a.slug.length);
    // A template that took the place of another one kept that one's key. Two may have one name.
    const preset = fromKey.find(isItself) ?? known.find(isItself) ?? fromKey[0];
    const own = template()?.params[OWN_FRAMES];
    // It came with a frame for each of its cards.
    const count = carousels.some((one) => one === preset) && Array.isArray(own) && { count: own.length };
    return { ...family()?.defaults, ...preset?.params, ...count };
  };
  /** The settings that it came with, or that go with its pictures then. */
  const base = createMemo((): TemplateParams => {
    const [own, known, shown] = [presetParams(), family(), template()];
    if (!known || !shown) return own;
    const followed = withPictures(world, known, { ...shown.params, ...own }, shown.images);
    const entries = Object.entries(own).filter(
      ([key]) => !known.marks?.includes(key) || shown.params[key] !== undefined,
    );
    return Object.fromEntries(
      entries.map(([key, value]) => [key, isSameJson(shown.params[key], value) ? value : followed[key]]),
    );
  });
  /** The layer that the template draws into: keyframes of its settings stand there. */
  const layer = useDocumentValue(() => templates.getTemplateDrawingSurface(world, host));
  const drag = createDrag(world, host);
  onCleanup(drag.end);

  return {
    host,
    template,
    family,
    contents,
    params,
    /** The same with the keyframes as they stand on the timeline now. */
    keyedParams: (): TemplateParams => {
      const [shown, surface] = [template(), layer()];
      return shown && surface !== null ? { ...params(), ...withKeyframes(world, surface, shown) } : params();
    },
    base,
    layer,
    /** Sets some parameters; an undefined value takes one away. */
    applyTemplateParams: (values: TemplateParams, label = EDIT_LABEL) =>
      editTemplate(world, host, label, (shown) => ({ params: { ...shown.params, ...values } })),
    /** Changes the pictures, and the parameters with them: `params` are all there are. */
    commitTemplateImages: (label: string, next: { params?: TemplateParams; images?: readonly string[] }) =>
      editTemplate(world, host, label, () => next),
    /** All changes until its end are one undo step. */
    beginTemplateEdit: drag.begin,
    endTemplateEdit: drag.end,
  };
}

export type EditedTemplate = ReturnType<typeof useEditedTemplate>;

function createDrag(world: EditorWorld, host: number) {
  const { history, components } = world;
  let before: string | undefined;
  const state = () => JSON.stringify(shownParams(world, host));
  return {
    begin() {
      if (before !== undefined || hasComponent(world, host, components.Deleted)) return;
      before = state();
      history.startTransaction(EDIT_LABEL);
    },
    end() {
      if (before === undefined) return;
      // Back where it began, it is no step, and what could be redone still can.
      if (state() === before) history.rollbackTransaction();
      else history.commitTransaction();
      before = undefined;
    },
  };
}
