/*
 * Shows the canvas colour in a field and a colour panel, both of which write it straight to the
 * world and save.
 */
import { saveWorldState } from "@document/world/core";
import { LabelledRow, PaintField, PanelSection, useDocumentValue, useWorld } from "@ui/controls";
import { createSignal } from "solid-js";
import { ColorPanel } from "../../layers";

/** The colour of the canvas behind all frames. It belongs to the view, so it is no step to undo. */
export function BackgroundSection() {
  const world = useWorld();
  const color = useDocumentValue(() => world.background);
  const [isPicking, setPicking] = createSignal(false);
  // Kept as a signal because the element exists only after rendering; the panel gets the accessor
  // and reads it when it needs its anchor.
  const [header, setHeader] = createSignal<HTMLElement>();
  const write = (value: number) => {
    world.background = value;
    // Must follow the assignment, so that the state being saved already holds the new colour.
    saveWorldState(world);
  };
  return (
    <PanelSection title="Background" ref={setHeader}>
      <LabelledRow label="Color">
        <PaintField color={color()} onChangeColor={write} onClick={() => setPicking((open) => !open)} />
        <ColorPanel
          anchor={header}
          open={isPicking()}
          onClose={() => setPicking(false)}
          color={color()}
          onColorChange={write}
        />
      </LabelledRow>
    </PanelSection>
  );
}
