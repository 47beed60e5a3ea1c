/*
 * Lays out the inspector of one template and decides which sections appear and in what order. The
 * sections work on one EditedTemplate made from the host, and the entry in FAMILY_PANELS for its
 * family can move, hide or add parts. The controls come in two groups, composition and animation,
 * with background, effects and pictures placed around them. All of it sits inside SlotOrSettings,
 * and a last row puts the values back to the template's base.
 */
import { isSameJson } from "@document/store";
import { parentOf } from "@document/world/core";
import { templates } from "@document/world/templates";
import { followTemplateCatalog } from "@templates/catalogue/arrivals";
import { restoreTemplateSurface } from "@templates/programs";
import { type ControlSection, missingSettings } from "@templates/registry/controls";
import { servesStaff } from "@templates/registry/offers";
import { isSampleCardPath } from "@templates/slots/sample-cards";
import { onDemand, PanelSection, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createComputed, createMemo, createSignal, For, type JSX, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { EffectsSection } from "../inspector/sections/effects";
import { FillsSection } from "../inspector/sections/fills/fills";
import { LayoutGuidesHost } from "../inspector/sections/layout-guides";
import { type EditedTemplate, useEditedTemplate } from "./edited-template";
import { FAMILY_PANELS } from "./family-panels";
import { renderTemplateParamControl } from "./param-control";
import { isPickerRequestedFor } from "./picker-request";
import { SizeSection } from "./size-section";
import { TemplateImagesSection } from "./slots/images-section";
import { SlotOrSettings } from "./slots/slot-or-settings";
import { TemplateUpdateNotice } from "./update-notice";

/**
 * Imported dynamically, since it is rendered only where servesStaff() holds.
 */
const PresetAuthoringPanel = onDemand(async () => (await import("./authoring/panel")).PresetAuthoringPanel);

/** All that can be set of a template. */
export function TemplateInspector(props: { host: number }) {
  // The host is read once, here and for the sets below, so another host needs a new instance of
  // this component.
  const edited = useEditedTemplate(props.host);
  // A family without an entry gives undefined. Uses of panel() must allow for that, and the
  // standard layout follows from it.
  const panel = () => FAMILY_PANELS[edited.family()?.id ?? ""];
  // Empty slots and sample cards don't count. A family that edits its film on the timeline shows
  // the pictures section only until a real image is in.
  const isFilled = () => edited.template()?.images.some((image) => image && !isSampleCardPath(image));
  const world = useWorld();
  const selection = new Set([props.host]);
  // A dock stands in a frame of its own, with a wallpaper behind it.
  const around = templates.isOwnClip(world, props.host) ? (parentOf(world, props.host) ?? props.host) : null;
  // Background and layout guides work on the surrounding frame, effects on the template itself.
  // With host 12 as its own clip inside parent 9, effects get 12 and the others 9. Without such a
  // parent both sets hold the host.
  const frame = new Set([around ?? props.host]);
  // A function, not an element, because the section has two possible places. Their conditions
  // exclude each other, so it is built in one place at a time; the same goes for images below.
  const background = () => <FillsSection selection={frame} title="Background" hideSurface />;
  const images = () => <TemplateImagesSection host={props.host} edited={edited} />;
  // Only an answer of exactly 0 means no slots. A family without a slots function gives undefined
  // and still gets the pictures section.
  const hasSlots = () => edited.family()?.slots?.(edited.params()) !== 0 && !panel()?.editsFilmOnTimeline;
  // For the way back to what it came with.
  followTemplateCatalog();
  restoreTemplateSurface(world, props.host);
  return (
    <Show when={edited.template()}>
      <SlotOrSettings host={props.host} edited={edited} isOff={panel()?.editsFilmOnTimeline}>
        <TemplateUpdateNotice edited={edited} />
        <SizeSection edited={edited} frame={around ?? props.host} />
        <Show when={panel()?.editsFilmOnTimeline && !isFilled()}>{images()}</Show>
        <Show when={panel()?.showsPicturesFirst && hasSlots()}>{images()}</Show>
        <Dynamic component={panel()?.first} edited={edited} />
        <Show when={panel()?.showsBackgroundFirst}>{background()}</Show>
        <FamilySections edited={edited} tab="composition" />
        <Show when={!panel()?.showsBackgroundFirst}>{background()}</Show>
        <EffectsSection selection={selection} />
        <Show when={!panel()?.showsPicturesFirst && hasSlots()}>{images()}</Show>
        <FamilySections edited={edited} tab="animation" />
        <LayoutGuidesHost selection={frame} />
        <Show when={!panel()?.keepsValues}>
          <ResetRow edited={edited} />
        </Show>
        <Show when={servesStaff()}>
          <PresetAuthoringPanel host={props.host} />
        </Show>
      </SlotOrSettings>
    </Show>
  );
}

/** The sections of a family that have something to set now. */
function FamilySections(props: { edited: EditedTemplate; tab: ControlSection["tab"] }) {
  const panel = () => FAMILY_PANELS[props.edited.family()?.id ?? ""];
  // Keeps a section if at least one of its controls applies to the current params, or if the
  // family puts a component of its own inside it. A control without a condition applies in any
  // case. Titles serve as keys into within and after, so renaming a section also detaches what is
  // tied to it there.
  const sections = () =>
    props.edited
      .contents()
      ?.controls.filter(
        ({ tab, title, controls }) =>
          tab === props.tab &&
          (panel()?.within?.[title] || controls.some(({ when }) => when?.(props.edited.params()) ?? true)),
      );
  return (
    <For each={sections()}>
      {(section) => (
        <>
          <TemplateSection section={section} host={props.edited.host}>
            <Show when={section.note}>
              <p class="pb-1 text-muted-foreground">{section.note}</p>
            </Show>
            <For each={section.controls}>
              {(control) => renderTemplateParamControl(control, props.edited)}
            </For>
            <Dynamic component={panel()?.within?.[section.title]} edited={props.edited} />
          </TemplateSection>
          <Dynamic component={panel()?.after?.[section.title]} edited={props.edited} />
        </>
      )}
    </For>
  );
}

function TemplateSection(props: { section: ControlSection; host: number; children: JSX.Element }) {
  // A section that can't be collapsed starts open and has no button to close it.
  const [isOpen, setOpen] = createSignal(!props.section.collapsible);
  // A closed section doesn't render its controls, so a picker requested for one of them would have
  // nowhere to appear. This only opens the section and doesn't close it when the request ends.
  // createComputed runs at once, so a request already made counts for the first render.
  createComputed(() => {
    if (props.section.controls.some((control) => isPickerRequestedFor(props.host, control))) setOpen(true);
  });
  return (
    <PanelSection
      title={
        <Show when={props.section.collapsible} fallback={props.section.title}>
          <button
            type="button"
            aria-expanded={isOpen()}
            class="flex h-7 items-center rounded-sm"
            onClick={() => setOpen((is) => !is)}
          >
            {props.section.title}
            <Icon name={isOpen() ? "chevron-down" : "chevron-right"} class="text-muted-foreground" />
          </button>
        </Show>
      }
    >
      <Show when={isOpen()}>{props.children}</Show>
    </PanelSection>
  );
}

function ResetRow(props: { edited: EditedTemplate }) {
  /** Most templates say nothing of shadows and the like. */
  const unnamed = createMemo(() =>
    missingSettings(props.edited.contents()?.controls ?? [], props.edited.base()),
  );
  /** Most templates come without keyframes. */
  const wanted = () => ({ paramTracks: undefined, ...props.edited.base() });
  // Checks two groups. A value the base names counts when it differs, and keyframes count as a
  // difference if the base has none. A setting the base doesn't name counts only when it is set
  // and differs from the value missingSettings gives for it.
  const isChanged = () => {
    const now = props.edited.params();
    return (
      Object.entries(wanted()).some(([key, value]) => !isSameJson(now[key], value)) ||
      [...unnamed()].some(([key, value]) => now[key] !== undefined && !isSameJson(now[key], value))
    );
  };
  // Settings the base doesn't name are cleared with undefined, not written out as defaults. The
  // base is spread last, so it wins where both have a key, and everything goes into one
  // applyTemplateParams call.
  const reset = () => {
    const without = Object.fromEntries([...unnamed().keys()].map((key) => [key, undefined]));
    props.edited.applyTemplateParams({ ...without, ...wanted() }, "Reset all values");
  };
  return (
    <div class="border-t py-3 pr-2 pl-3">
      <Button variant="secondary" class="w-full" disabled={!isChanged()} onClick={reset}>
        Reset all values
      </Button>
    </div>
  );
}
