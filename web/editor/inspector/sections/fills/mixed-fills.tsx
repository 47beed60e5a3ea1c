/*
 * Shows the fills of several selected layers as one list, with the first layer of the selection
 * standing in for the others. A paced reader compares a text of each layer's fills. While the
 * texts agree, a row and the editor panel act on a fill together with the fills at the same index
 * in the other layers; once they differ, the rows go away and the plus button replaces everything.
 * Adding, removing and replacing each run in one history transaction.
 */
import { isTemplateMount } from "@canvas/edit/kinds";
import { appendFill, layerFillsOf, NEW_FILL_COLOR } from "@document/paints";
import { valueAtRest } from "@document/world/animation";
import { deleteEntity, type EditorWorld, hasComponent, PaintKind, setComponent } from "@document/world/core";
import { FillEditorPanel, FillRow } from "@editor/paints";
import { firstOf, PanelSection, pacedReader, useDocumentValue, useOpenEditor, useWorld } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { useFillList } from "./fills";

const panelFills = (world: EditorWorld, layer: number) =>
  layerFillsOf(world, layer, isTemplateMount(world, layer));

/** Layers with equal texts are painted alike. */
function fillSignature(world: EditorWorld, layer: number): string {
  const { Color, Paint } = world.components;
  // The number is written whole, in hex, so a difference in any stored bit makes two fills differ.
  // A fill without Color leaves the part after the colon empty.
  const text = (fill: number) =>
    `${Paint[fill]}:${hasComponent(world, fill, Color) ? Color[fill]!.toString(16) : ""}`;
  return panelFills(world, layer).map(text).join("|");
}

/** Whether layers are painted alike. Ends at the first difference: a selection may hold thousands. */
function fillStatus(world: EditorWorld, layers: Iterable<number>): "none" | "same" | "mixed" {
  let first: string | undefined;
  for (const layer of layers) {
    const signature = fillSignature(world, layer);
    // Only undefined is filled in here. A first layer without fills gives an empty text, which
    // stays as the reference, so a later layer that has fills makes the result "mixed".
    first ??= signature;
    if (signature !== first) return "mixed";
  }
  // An empty text means that no layer has a fill; undefined means that there was no layer. Both
  // answer "none".
  return first ? "same" : "none";
}

/** Gives every layer one solid fill, in the colour that the first layer has. */
function replaceFills(world: EditorWorld, layers: ReadonlySet<number>): void {
  const { Color, Paint } = world.components;
  // Looked up before the transaction, because the loop below deletes this very fill.
  const solid = panelFills(world, firstOf(layers)).find((fill) => Paint[fill] === PaintKind.SOLID);
  const color = solid === undefined ? NEW_FILL_COLOR : valueAtRest(world, solid, "color");
  world.history.transaction("Replace fills", () => {
    for (const layer of layers) {
      for (const fill of panelFills(world, layer)) deleteEntity(world, fill);
      setComponent(world, appendFill(world, layer, isTemplateMount(world, layer)), Color, color);
    }
  });
}

/** The fills of several layers: edited together while they are the same, else to be replaced. */
export function MixedFillsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  // A Solid component body runs once, so this stays the first layer of the selection at setup.
  // Another first layer needs a new instance.
  const reference = firstOf(props.selection);
  const status = useDocumentValue(pacedReader(world, () => fillStatus(world, props.selection)));
  const fills = useFillList(() => panelFills(world, reference));
  // A fill passes this test only while all layers agree and the reference layer still lists it.
  const [open, setOpen] = useOpenEditor((fill) => status() === "same" && fills().includes(fill));
  const [anchor, setAnchor] = createSignal<HTMLElement>();

  const addFill = () =>
    world.history.transaction("Add fill", () => {
      for (const layer of props.selection) appendFill(world, layer, isTemplateMount(world, layer));
    });
  /** The fills at the same place in the other layers. */
  const counterparts = (fill: number) => {
    // A fill at index 1 here is matched with index 1 in each other layer. Layers with no fill
    // there add nothing, and neither does a fill that the reference no longer has, as its index is
    // -1.
    const at = panelFills(world, reference).indexOf(fill);
    return [...props.selection].flatMap((layer) =>
      layer === reference ? [] : (panelFills(world, layer)[at] ?? []),
    );
  };
  // Read with each move of a drag, where a condition among the props would leave a computation behind.
  const openCounterparts = () => (open() === null ? [] : counterparts(open()!));
  const remove = (fill: number) => {
    // Collected before anything is deleted: once the reference loses the fill, its index is gone
    // and the others could not be found.
    const removed = [fill, ...counterparts(fill)];
    world.history.transaction("Remove fill", () => {
      for (const eid of removed) deleteEntity(world, eid);
    });
  };
  const isMixed = () => status() === "mixed";
  return (
    <>
      <PanelSection
        title="Fill"
        ref={setAnchor}
        actions={
          <TooltipIconButton
            icon="plus-add"
            label={isMixed() ? "Replace mixed content" : "Add fill"}
            onClick={() => (isMixed() ? replaceFills(world, props.selection) : addFill())}
          />
        }
      >
        <Show when={isMixed()}>
          <p class="flex min-h-7 items-center text-muted-foreground">Click + to replace mixed content</p>
        </Show>
        <For each={status() === "same" ? fills().toReversed() : []}>
          {(fill) => (
            <FillRow
              nodeEid={reference}
              fillEid={fill}
              alsoFills={counterparts(fill)}
              onSelect={() => setOpen(open() === fill ? null : fill)}
              onRemove={() => remove(fill)}
            />
          )}
        </For>
      </PanelSection>
      <FillEditorPanel
        nodeEid={reference}
        fillEid={open() ?? 0}
        alsoFills={openCounterparts()}
        open={open() !== null}
        anchorRef={anchor}
        tabs={["solid"]}
        onClose={() => setOpen(null)}
      />
    </>
  );
}
