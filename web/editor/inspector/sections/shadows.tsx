import { moveInStack } from "@engine/edit/stack";
import { useLiveField } from "@engine/live";
import { colorIntToHex } from "@engine/world/colour";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@engine/world/core";
import { firstOf, PanelSection, PickerRow, useDocumentValue, useOpenEditor, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { ShadowEditor } from "./shadow-editor";

const NO_SHADOWS: readonly number[] = [];

function addShadow(world: EditorWorld, layer: number): void {
  const { Appearance, Blur, Color, Offset, Shadow } = world.components;
  world.history.transaction("Add shadow", () => {
    const shadow = createEntity(world);
    attachComponent(world, shadow, Shadow);
    setComponent(world, shadow, Color, 0);
    setComponent(world, shadow, Appearance, { opacity: 0.25 });
    setComponent(world, shadow, Blur, 4);
    setComponent(world, shadow, Offset, { x: 0, y: 4 });
    appendChild(world, shadow, layer);
  });
}

/** The shadows of a layer, the frontmost first. */
export function ShadowsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const shadows = useDocumentValue(
    (): readonly number[] => world.components.Cache.shadows[layer] ?? NO_SHADOWS,
  );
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
          {(shadow) => <ShadowRow shadow={shadow} layer={layer} onOpen={() => setOpen(shadow)} />}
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

export function ShadowRow(props: { shadow: number; layer: number; onOpen: () => void }) {
  const world = useWorld();
  const { Computed, Hidden, InnerShadow, Shadow } = world.components;
  const color = useLiveField(Computed.color, () => props.shadow, 0);
  const isInner = useDocumentValue(() => hasComponent(world, props.shadow, InnerShadow));
  const isHidden = useDocumentValue(() => hasComponent(world, props.shadow, Hidden));
  const move = (by: 1 | -1) => moveInStack(world, props.shadow, Shadow, by, "Reorder shadow");
  const remove = () => deleteEntity(world, props.shadow);
  return (
    <ContextMenu>
      <ContextMenuTrigger
        as={PickerRow}
        label={isInner() ? "Inner" : "Shadow"}
        icon={<Icon name="color-grade" />}
        value={colorIntToHex(color()).slice(1)}
        class={isHidden() ? "opacity-50" : undefined}
        onClick={() => props.onOpen()}
      >
        <TooltipIconButton icon="close-remove-small" label="Remove shadow" onClick={remove} />
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem onSelect={() => move(1)}>Move Up</ContextMenuItem>
        <ContextMenuItem onSelect={() => move(-1)}>Move Down</ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem
          onSelect={() => (isHidden() ? detachComponent : attachComponent)(world, props.shadow, Hidden)}
        >
          {isHidden() ? "Unhide" : "Hide"}
        </ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={remove}>Remove</ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}
