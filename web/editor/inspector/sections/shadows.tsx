/*
 * Lists the shadows of the selected layer, adds new ones and opens an editor for the one that is
 * pressed. The order comes from the layer's cached list, which runs from back to front and is
 * reversed for display. The section remembers which shadow is open, and each row reads its own
 * colour and type from the world.
 */
import { addShadow } from "@canvas/edit/shadows";
import { moveInStack } from "@canvas/edit/stack";
import { useLiveField } from "@document/live";
import { colorIntToHex } from "@document/world/colour";
import { deleteEntity, hasComponent } from "@document/world/core";
import { firstOf, PanelSection, useDocumentValue, useOpenEditor, useWorld } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { For, Show } from "solid-js";
import { ShadowEditor } from "./shadow-editor";
import { StackRow } from "./stack-row";

/**
 * One shared array for a layer without shadows, so that each read gives the same object and not a
 * new empty list that would look like a change.
 */
const NO_SHADOWS: readonly number[] = [];

/** The shadows of a layer, the frontmost first. */
export function ShadowsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const shadows = useDocumentValue(
    (): readonly number[] => world.components.Cache.shadows[layer] ?? NO_SHADOWS,
  );
  // The test ties the open editor to the list, so a shadow this layer no longer has doesn't
  // qualify. The editor is shown with a keyed Show, which builds a new one for each shadow, as
  // ShadowEditor reads its id just once.
  const [open, setOpen] = useOpenEditor((shadow) => shadows().includes(shadow));
  let header: HTMLElement | undefined;
  return (
    <>
      <PanelSection
        ref={(element) => {
          header = element;
        }}
        title="Shadow"
        actions={
          <TooltipIconButton icon="plus-add" label="Add shadow" onClick={() => addShadow(world, layer)} />
        }
      >
        <For each={shadows().toReversed()}>
          {(shadow) => <ShadowRow shadow={shadow} onOpen={() => setOpen(shadow)} />}
        </For>
      </PanelSection>
      <Show when={open()} keyed>
        {(shadow) => (
          <ShadowEditor shadow={shadow} layer={layer} anchor={() => header} onClose={() => setOpen(null)} />
        )}
      </Show>
    </>
  );
}

/**
 * Moves go through moveInStack with the Shadow component, which sets them apart from other things
 * stacked on the layer.
 */
function ShadowRow(props: { shadow: number; onOpen: () => void }) {
  const world = useWorld();
  const { Computed, InnerShadow, Shadow } = world.components;
  // The id is passed as a function, so the colour follows the prop. The row shows it as hex text
  // without its first character.
  const color = useLiveField(Computed.color, () => props.shadow, 0);
  const isInner = useDocumentValue(() => hasComponent(world, props.shadow, InnerShadow));
  return (
    <StackRow
      eid={props.shadow}
      label={isInner() ? "Inner" : "Shadow"}
      icon="color-grade"
      value={colorIntToHex(color()).slice(1)}
      removeLabel="Remove shadow"
      onOpen={props.onOpen}
      onMove={(by) => moveInStack(world, props.shadow, Shadow, by, "Reorder shadow")}
      onRemove={() => deleteEntity(world, props.shadow)}
    />
  );
}
