/*
 * Shows nothing while edited.template() has no value. One edited object goes to SlotOrSettings, to
 * the images section and to each control, so they all work on the same template. The panels follow
 * the order of contents(), and as long as it has no value the loop draws none.
 */
import { PanelSection } from "@ui/controls";
import { For, Show } from "solid-js";
import { ControlField } from "./control-field";
import { useEditedTemplate } from "./edited-template";
import { TemplateImagesSection } from "./slots/images-section";
import { SlotOrSettings } from "./slots/slot-or-settings";

/** The pictures of a template and the settings of its family. */
export function TemplateSections(props: { host: number }) {
  const edited = useEditedTemplate(props.host);
  return (
    <Show when={edited.template()}>
      <SlotOrSettings host={props.host} edited={edited}>
        <TemplateImagesSection host={props.host} edited={edited} />
        <For each={edited.contents()?.controls}>
          {(section) => (
            <PanelSection title={section.title}>
              <For each={section.controls}>
                {(control) => <ControlField control={control} edited={edited} />}
              </For>
            </PanelSection>
          )}
        </For>
      </SlotOrSettings>
    </Show>
  );
}
