/*
 * Offers colours as small buttons: one row for the project, one for what the person saved. Both
 * rows share a chip that only hands its number to `onPick`, so the caller decides what a pick
 * changes. Saved colours are kept in the store as text: the current number becomes hex on saving,
 * is parsed again for its chip, and is removed by that same text.
 */
import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { For, Show } from "solid-js";
import { TooltipIconButton } from "../kit/button";
import { ColorSwatch } from "./color-swatch";
import { useDocumentColors } from "./document-colors";
import { RemoveBadge } from "./remove-badge";
import { savedPaintsStore } from "./saved-paints";

const Chip = (props: { color: number; onPick: (color: number) => void }) => (
  <button
    type="button"
    aria-label={colorIntToHex(props.color)}
    title={colorIntToHex(props.color)}
    class="rounded-sm"
    onClick={() => props.onPick(props.color)}
  >
    <ColorSwatch color={props.color} class="size-5 rounded-sm" />
  </button>
);

export function DocumentColors(props: {
  /**
   * Undefined asks for the document's own colours; null, like an empty list, hides the whole row.
   */
  colors: readonly number[] | null | undefined;
  onPick: (color: number) => void;
}) {
  const own = useDocumentColors(() => props.colors === undefined);
  // The test is for undefined alone, as `??` on its own would treat null as a request for the
  // document's colours.
  const colors = () => (props.colors === undefined ? own() : (props.colors ?? []));
  return (
    <Show when={colors().length}>
      <span class="text-muted-foreground">In this project</span>
      <div class="flex flex-wrap gap-1.5">
        <For each={colors()}>{(color) => <Chip color={color} onPick={props.onPick} />}</For>
      </div>
    </Show>
  );
}

/**
 * A saved text that does not parse is shown as 0, black, and can still be removed, because removal
 * uses the text and not the number.
 */
export function SavedColorsRow(props: { color: number; onPick: (color: number) => void }) {
  return (
    <>
      <div class="flex h-6 items-center justify-between text-muted-foreground">
        Saved
        <TooltipIconButton
          icon="plus-add"
          label="Save current color"
          class="-mr-1 h-6"
          onClick={() => savedPaintsStore.addColor(colorIntToHex(props.color))}
        />
      </div>
      <Show
        when={savedPaintsStore.colors().length}
        fallback={<p class="text-muted-foreground">Colors you save are here in every project.</p>}
      >
        <div class="flex flex-wrap gap-1.5">
          <For each={savedPaintsStore.colors()}>
            {(text) => (
              <span class="group/saved relative flex">
                <Chip color={parseColorValue(text) ?? 0} onPick={props.onPick} />
                <RemoveBadge label={`Remove ${text}`} onClick={() => savedPaintsStore.removeColor(text)} />
              </span>
            )}
          </For>
        </div>
      </Show>
    </>
  );
}
