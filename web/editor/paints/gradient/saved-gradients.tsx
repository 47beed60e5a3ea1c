/*
 * Shows the gradients in `savedPaintsStore`, and adds the one being edited to them. Saving turns
 * the numeric colours of the stops into hex text; applying hands the saved gradient whole to the
 * caller, who writes it into whatever is being edited. The list is read from the store, so what is
 * added or removed there shows here.
 */
import { colorIntToHex } from "@document/world/colour";
import { RemoveBadge, type SavedGradient, savedPaintsStore } from "@ui/controls";
import { TooltipIconButton, toast } from "@ui/kit";
import { For, Show } from "solid-js";
import { savedGradientCss } from "./css";

/** The gradients that a person keeps for every project. */
export function SavedGradientsBlock(props: {
  type: SavedGradient["type"];
  rotation: number;
  stops: readonly { offset: number; color: number; opacity: number }[];
  onApply: (saved: SavedGradient) => void;
}) {
  const save = () => {
    // The stops are copied field by field, which leaves out the ids that the caller's stops carry:
    // those mean something only in the gradient at hand. A refusal by the store is told by the
    // toast alone.
    const isAdded = savedPaintsStore.addGradient({
      type: props.type,
      rotation: props.rotation,
      stops: props.stops.map(({ offset, color, opacity }) => ({
        offset,
        color: colorIntToHex(color),
        opacity,
      })),
    });
    if (!isAdded) toast.error("Couldn’t save this gradient");
  };
  return (
    <>
      <div class="flex h-6 items-center justify-between text-muted-foreground">
        Saved gradients
        <TooltipIconButton icon="plus-add" label="Save current gradient" class="-mr-1 h-6" onClick={save} />
      </div>
      <Show
        when={savedPaintsStore.gradients().length}
        fallback={<p class="text-muted-foreground">Tap + to save the current gradient.</p>}
      >
        <div class="grid grid-cols-5 gap-1.5">
          <For each={savedPaintsStore.gradients()}>
            {(saved) => (
              <span class="group/saved relative">
                <button
                  type="button"
                  aria-label={`Apply saved ${saved.type} gradient`}
                  class="block aspect-square w-full rounded-md inset-ring inset-ring-white/16"
                  style={{ background: savedGradientCss(saved) }}
                  onClick={() => props.onApply(saved)}
                />
                <RemoveBadge
                  tabIndex={-1}
                  label="Remove saved gradient"
                  onClick={() => savedPaintsStore.removeGradient(saved.id)}
                />
              </span>
            )}
          </For>
        </div>
      </Show>
    </>
  );
}
