import { isTextLayer } from "@canvas/edit/kinds";
import { appendFill, layerFillsOf, reorderFill } from "@document/paints";
import { FillEditorPanel, FillRow, ImageTintRow } from "@editor/paints";
import { isShaderPaint, shaderEffectDefinition } from "@picture/effects";
import { firstOf, PanelSection, useDocumentValue, useOpenEditor, useWorld } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For } from "solid-js";

/** The fills that `read` lists. Lists of numbers are told apart by their text, as they are made anew each time. */
export function useFillList(read: () => readonly number[]) {
  const text = useDocumentValue(() => read().join());
  return createMemo(() => (text() ? text().split(",").map(Number) : []));
}

/** What a layer is painted with, the topmost fill first. */
export function FillsSection(props: {
  selection: ReadonlySet<number>;
  title?: string;
  /** Leaves out what a template draws itself. */
  hideSurface?: boolean;
}) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const hideSurface = () => props.hideSurface ?? false;
  const fills = useFillList(() => layerFillsOf(world, layer, hideSurface()));
  // Shaders have a section of their own, where one finds their settings; beside a template there is none.
  const listed = () =>
    fills().filter(
      (fill) => hideSurface() || !isShaderPaint(world, fill) || !shaderEffectDefinition(world, fill),
    );
  const [open, setOpen] = useOpenEditor((fill) => fills().includes(fill));
  const [anchor, setAnchor] = createSignal<HTMLElement>();
  const move = (fill: number, delta: number) => reorderFill(world, fill, delta, hideSurface());
  return (
    <>
      <PanelSection
        title={props.title ?? "Fill"}
        ref={setAnchor}
        actions={
          <TooltipIconButton
            icon="plus-add"
            label="Add fill"
            onClick={() => appendFill(world, layer, hideSurface())}
          />
        }
      >
        <For each={listed().toReversed()}>
          {(fill) => (
            <FillRow
              nodeEid={layer}
              fillEid={fill}
              onSelect={() => setOpen(open() === fill ? null : fill)}
              onMoveUp={() => move(fill, 1)}
              onMoveDown={() => move(fill, -1)}
            />
          )}
        </For>
        <ImageTintRow fillEids={fills()} />
      </PanelSection>
      <FillEditorPanel
        nodeEid={layer}
        fillEid={open() ?? 0}
        open={open() !== null}
        anchorRef={anchor}
        tabs={isTextLayer(world, layer) ? ["solid", "gradient"] : undefined}
        onClose={() => setOpen(null)}
      />
    </>
  );
}
