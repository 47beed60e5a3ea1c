/*
 * Mixes sound with three strips: two for layers of the open timeline, one for the timeline's root.
 * Mixer keeps a live list of the layers that sound and fills its two slots from it. Each Strip
 * reads the volume and the gain node of its layer and writes fader moves back to Volume, from
 * where they return to the fader. AudioMixerPanel puts the engine's world into the document
 * context around them.
 */
import { entityDisplayName } from "@document/commands";
import { useLiveQuery } from "@document/live";
import { assetsRevision } from "@document/sources";
import { valueAtRest } from "@document/world/animation";
import { anyOf, noneOf, setComponent } from "@document/world/core";
import { type EntityAudioNode, getEntityAudioBus, heardClips } from "@picture/media/shown";
import { DocumentContext, useDocumentValue, useEngine, useWorld } from "@ui/controls";
import { ChoiceSelect } from "@ui/kit";
import { createComputed, createEffect, createMemo, createSignal, type JSX, Show } from "solid-js";
import { StereoMeterPair } from "./level-meters";
import { FaderScale, MeterScale, VolumeFader } from "./volume-controls";

type Slots = readonly [a: number | null, b: number | null];

/** Two slots keep their layers as long as these can be mixed; an empty one takes the first that is free. */
function fillSlots(slots: Slots, candidates: readonly number[]): Slots {
  // A layer that is no longer a candidate leaves its slot empty. Slots [4, 9] with candidates [2,
  // 4, 7] become [4, null] here and [4, 2] in the end.
  const kept = slots.map((layer) => (layer !== null && candidates.includes(layer) ? layer : null));
  // An empty first slot passes over what the second keeps, and the second is filled after it, so
  // that no layer lands in both. With a single candidate one slot stays null.
  const a = kept[0] ?? candidates.find((layer) => layer !== kept[1]) ?? null;
  const b = kept[1] ?? candidates.find((layer) => layer !== a) ?? null;
  return [a, b];
}

/** Faders and meters for two layers and the whole timeline. */
export function AudioMixerPanel() {
  const engine = useEngine();
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <Mixer />
    </DocumentContext.Provider>
  );
}

function Mixer() {
  const world = useWorld();
  const { AudioBus, Volume, Deleted } = world.components;
  // Layers get their buses when they are first heard, and here before that.
  createEffect(() => {
    // The result is not used: reading it makes the effect run again when the assets change, as
    // clips may then be heard that were not before.
    assetsRevision(world);
    const { root: film } = world.timelineIndex();
    if (film !== null) for (const { layer } of heardClips(world, film)) getEntityAudioBus(world, layer);
  });
  const sounding = useLiveQuery([anyOf(AudioBus, Volume), noneOf(Deleted)]);
  /** The layers of the open timeline that sound. */
  const candidates = createMemo(() => {
    // The query tells which layers sound, the timeline's rows in which order they come; slots are
    // filled in that order.
    const heard = new Set(sounding());
    return world
      .timelineIndex()
      .layers.map((row) => row.eid)
      .filter((eid) => heard.has(eid));
  });
  const [slots, setSlots] = createSignal<Slots>([null, null]);
  // Runs ahead of rendering, so the strips find their slots filled. The updater receives the
  // current slots without tracking them, so a choice made by hand does not start it again.
  createComputed(() => {
    const now = candidates();
    setSlots((current) => fillSlots(current, now));
  });
  const root = () => world.timelineIndex().root;

  const slotStrip = (slot: 0 | 1) => {
    // What the other slot holds is left out, so that one layer cannot be chosen twice. With slots
    // [4, 2] and candidates [2, 4, 7], the first slot offers 4 and 7.
    const choices = () =>
      candidates()
        .filter((layer) => layer !== slots()[1 - slot])
        .map((layer) => ({ value: layer, label: entityDisplayName(world, layer) }));
    return (
      <Strip layer={slots()[slot]} label={slot === 0 ? "Layer A volume" : "Layer B volume"}>
        <Show
          when={slots()[slot] !== null}
          fallback={<span class="flex-1 text-center text-muted-foreground">No layer</span>}
        >
          <ChoiceSelect
            label={slot === 0 ? "Layer A" : "Layer B"}
            choices={choices()}
            value={slots()[slot]}
            disabled={choices().length <= 1}
            // An arrow that opens nothing takes the room of the name.
            class={choices().length <= 1 ? "[&_svg]:hidden" : undefined}
            onChange={(layer) => setSlots(([a, b]) => (slot === 0 ? [layer, b] : [a, layer]))}
          />
        </Show>
      </Strip>
    );
  };

  return (
    <section aria-label="Audio mixer" class="flex h-full gap-2 bg-background p-3 text-xs">
      {slotStrip(1)}
      {slotStrip(0)}
      <Strip layer={root()} label="Master volume">
        <span class="flex-1 text-center text-muted-foreground">Master</span>
      </Strip>
    </section>
  );
}

function Strip(props: { layer: number | null; label: string; children: JSX.Element }) {
  const world = useWorld();
  const { AudioBus, Volume } = world.components;
  const volume = useDocumentValue(() =>
    props.layer === null ? 0 : valueAtRest(world, props.layer, "volume"),
  );
  // Null without a layer, and also while the layer has no bus yet. It disables the fader and
  // leaves the meters without a source.
  const gain = useDocumentValue(() =>
    props.layer === null ? null : ((AudioBus[props.layer] as EntityAudioNode | undefined)?.getGain() ?? null),
  );
  return (
    <div class="flex min-w-0 flex-1 flex-col gap-2">
      <div class="flex min-h-0 flex-1 justify-center gap-0.5 py-1">
        <FaderScale />
        <VolumeFader
          label={props.label}
          volume={volume()}
          disabled={!gain()}
          onVolumeChange={(decibels) => {
            // Checked at the time of the move, since the slot may be empty by then.
            if (props.layer !== null) setComponent(world, props.layer, Volume, decibels);
          }}
        />
        <StereoMeterPair node={gain()} />
        <MeterScale />
      </div>
      <div class="flex h-7 items-center">{props.children}</div>
    </div>
  );
}
