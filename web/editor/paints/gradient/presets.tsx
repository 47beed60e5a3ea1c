/*
 * Offers the gradients among the recording backgrounds as buttons, for a fill whose layer can take
 * them. `mount` finds that layer, or null, which hides the whole block. `current` compares the
 * fill with the presets to mark the one in use, and a click hands the layer, the fill and its
 * present stops to `applyGradientPreset`.
 */
import { isTemplateMount } from "@canvas/edit/kinds";
import {
  applyGradientPreset,
  backgroundCss,
  fillMatchesBackground,
  RECORDING_BACKGROUNDS,
} from "@document/paints";
import { parentOf } from "@document/world/core";
import { type GradientSpec, templates } from "@document/world/templates";
import { useDocumentValue, useWorld } from "@ui/controls";
import { Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { For, Show } from "solid-js";
import type { BarStop } from "./gradient-bar";

/**
 * Built with `flatMap` and not `filter`, so that the type of `background` is narrowed to a
 * gradient as well.
 */
const PRESETS = RECORDING_BACKGROUNDS.flatMap(({ id, label, background }) =>
  background.kind === "gradient" ? [{ id, label, background }] : [],
);

/** Ready-made gradients, for layers that are the background of a recording. */
export function GradientPresetsBlock(props: { fillEid: number; stops: readonly BarStop[] }) {
  const world = useWorld();
  // Null without a parent layer. `takesBackgrounds` is asked only about a layer that is a template
  // mount.
  const mount = useDocumentValue(() => {
    const layer = parentOf(world, props.fillEid);
    return layer !== null && isTemplateMount(world, layer) && templates.takesBackgrounds(world, layer)
      ? layer
      : null;
  });
  // The first match counts. Once the fill agrees with no preset, this is undefined and no button
  // shows as pressed.
  const current = useDocumentValue(() => {
    const layer = mount();
    if (layer === null) return undefined;
    return PRESETS.find(({ background }) => fillMatchesBackground(world, layer, props.fillEid, background))
      ?.id;
  });
  // Buttons exist only while `mount` has a layer, so the `!` at the click holds. The stops' ids
  // are read at that moment too.
  const apply = (layer: number, label: string, background: GradientSpec) =>
    applyGradientPreset(
      world,
      layer,
      props.fillEid,
      props.stops.map(({ id }) => id),
      background,
      label,
    );
  return (
    <Show when={mount() !== null}>
      <span class="text-muted-foreground">Presets</span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way */}
      <div role="group" aria-label="Background presets" class="grid grid-cols-5 gap-1.5">
        <For each={PRESETS}>
          {({ id, label, background }) => (
            <Tooltip>
              <TooltipTrigger
                type="button"
                aria-label={label}
                aria-pressed={current() === id}
                class="aspect-square rounded-md inset-ring inset-ring-white/16 aria-pressed:outline-2 aria-pressed:outline-ring"
                style={{ background: backgroundCss(background) }}
                onClick={() => apply(mount()!, label, background)}
              />
              <TooltipContent>{label}</TooltipContent>
            </Tooltip>
          )}
        </For>
      </div>
    </Show>
  );
}
