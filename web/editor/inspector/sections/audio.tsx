/*
 * Builds the volume part of the inspector for one layer: a number field, mute and solo buttons, a
 * knob and a pair of level meters. For a template, the drawing surface is looked up first and the
 * same section is shown for that surface, or nothing at all when it carries no sound. Field and
 * knob read one clamped volume and write through one setter, so they stay in step. The meters
 * follow the layer's gain node and appear only while there is one.
 */
import {
  attachComponent,
  type Component,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { type EntityAudioNode, surfaceSoundOf } from "@picture/media/shown";
import { firstOf, LabelledRow, PanelSection, useDocumentValue, useValueAtRest, useWorld } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createEffect, Show } from "solid-js";
import { LayerField } from "../../layers";
import { HorizontalLevelMeter } from "../audio/level-meters";
import { AUDIO_SECTION_MAX_DB, AUDIO_SECTION_MIN_DB, clampSectionVolume } from "../audio/levels";
import { VolumeKnob } from "../audio/volume-controls";
import { createVolumeMeter } from "../audio/volume-meter";

/** The layer through which a template shows, when a film is heard with it. */
export function soundingSurfaceOf(world: EditorWorld, host: number): number | null {
  const surface = templates.getTemplateDrawingSurface(world, host);
  // The null test has to stand first, since a surface must exist before its sound can be asked
  // for.
  return surface !== null && surfaceSoundOf(world, surface) ? surface : null;
}

/** How loud the film in a template plays. */
export function TemplateAudioSection(props: { host: number }) {
  const world = useWorld();
  const surface = useDocumentValue(() => soundingSurfaceOf(world, props.host));
  // With `keyed`, the section is built anew when the surface becomes another entity. AudioSection
  // picks its layer once at set-up, so without it the controls would stay tied to the old surface.
  return (
    <Show when={surface()} keyed>
      {(layer) => <AudioSection selection={new Set([layer])} />}
    </Show>
  );
}

/** How loud a layer plays. */
export function AudioSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { AudioBus, Muted, Soloed, Volume } = world.components;
  // Taken once, outside any tracked scope, so a later change of `props.selection` doesn't reach
  // this instance. Only this one entity is read and written, even when the set holds more.
  const eid = firstOf(props.selection);
  const atRest = useValueAtRest(eid, "volume");
  // Clamped on reading as well as on writing, so a stored volume outside the section's range shows
  // at its limit without the document being changed.
  const volume = () => clampSectionVolume(atRest());
  const write = (decibels: number) => setComponent(world, eid, Volume, clampSectionVolume(decibels));
  // There may be no audio node for the layer; the optional chain then ends in null, which hides
  // the meters and makes the effect below disconnect.
  const gain = useDocumentValue(() => (AudioBus[eid] as EntityAudioNode | undefined)?.getGain() ?? null);
  const meter = createVolumeMeter();
  // Runs again when the gain node is replaced, so the meter listens to the current one. The
  // promise of `connect` is dropped on purpose, as nothing here waits for it.
  createEffect(() => {
    const node = gain();
    if (node) void meter.connect(node);
    else meter.disconnect();
  });

  // Mute and solo have no stored value: the presence of the component is the state. The click asks
  // the world again and then attaches or detaches, so it acts on the document as it is at that
  // moment.
  const tagButton = (label: string, icon: "prop-mute" | "prop-solo", tag: Component) => {
    const isOn = useDocumentValue(() => hasComponent(world, eid, tag));
    return (
      <TooltipIconButton
        icon={icon}
        label={label}
        pressed={isOn()}
        variant={isOn() ? "on" : "secondary"}
        class="flex-1 first:rounded-r-none last:rounded-l-none"
        onClick={() => (hasComponent(world, eid, tag) ? detachComponent : attachComponent)(world, eid, tag)}
      />
    );
  };

  return (
    <PanelSection title="Audio">
      <LabelledRow label="Volume" class="items-start" labelClass="leading-7">
        <div class="flex min-w-0 flex-1 flex-col gap-1">
          <LayerField
            class="flex-none"
            aria-label="Volume"
            showSign
            sliderEnabled={false}
            step={1}
            min={AUDIO_SECTION_MIN_DB}
            max={AUDIO_SECTION_MAX_DB}
            value={Math.round(volume())}
            onNumber={write}
            layer={eid}
            channel="volume"
          />
          <div class="flex gap-px">
            {tagButton("Mute", "prop-mute", Muted)}
            {tagButton("Solo", "prop-solo", Soloed)}
          </div>
        </div>
        <VolumeKnob
          volume={volume()}
          minDb={AUDIO_SECTION_MIN_DB}
          maxDb={AUDIO_SECTION_MAX_DB}
          onVolumeChange={write}
        />
      </LabelledRow>
      <Show when={gain()}>
        <div class="flex flex-col gap-1 py-1">
          <HorizontalLevelMeter levels={meter.levels()} channel={0} />
          <HorizontalLevelMeter levels={meter.levels()} channel={1} />
        </div>
      </Show>
    </PanelSection>
  );
}
