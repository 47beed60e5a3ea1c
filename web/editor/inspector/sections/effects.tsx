/*
 * Lists the effects of a layer and lets one add, order, copy, paste, remove and tune them. The
 * list comes from the world's cache, less those that belong to paints, and each row reports back
 * to the section when it is opened. Native filters and shader effects share the list but are added
 * by different functions and edited in different panels. The picker and the editor both hang on
 * the section's element, and opening either closes the other.
 */
import { copyEffect, copyLayerEffects, hasCopiedEffects, pasteEffects } from "@canvas/edit/effect-clipboard";
import { addFilterEffect, filterEffectOf } from "@canvas/edit/filters";
import { isAdjustmentLayer } from "@canvas/edit/kinds";
import { deleteEntity } from "@document/world/core";
import {
  type CatalogueItem,
  EffectParamEditor,
  EffectsPicker,
  effectToInspect,
  FilterEffectPanel,
  requestEffectInspect,
} from "@editor/effects";
import { takesEffect } from "@editor/effects/catalogue";
import {
  addShaderEffect,
  moveShaderEffect,
  representativeLayer,
  shaderEffectDefinition,
  withoutPaintEffects,
} from "@picture/effects";
import { firstOf, PanelSection, useDocumentValue, useOpenEditor, useWorld } from "@ui/controls";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, For, Show } from "solid-js";
import { StackRow } from "./stack-row";

/**
 * Shared by all reads of a layer without effects, so that an empty list is the same object each
 * time.
 */
const NONE: readonly number[] = [];

/** What changes the picture of a layer, the last change on top. */
export function EffectsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const all = useDocumentValue((): readonly number[] => world.components.Cache.effects[layer] ?? NONE);
  const effects = createMemo(() => withoutPaintEffects(world, all()));
  // An effect may stay open only while it is in this layer's list, so the editor doesn't outlive
  // an effect that was deleted.
  const [open, setOpen] = useOpenEditor((effect) => effects().includes(effect));
  const [isPicking, setPicking] = createSignal(false);
  let section: HTMLElement | undefined;
  // A function, because `section` is set only when the panel has rendered.
  const anchor = () => section;

  const inspect = (effect: number) => {
    setPicking(false);
    setOpen(effect);
  };
  // Answers a request, made elsewhere, to open an effect. A request for an effect not in this list
  // is left standing; as `effects()` is tracked here, it is tried again when the list changes.
  createEffect(() => {
    const effect = effectToInspect();
    if (effect === null || !effects().includes(effect)) return;
    // Cleared so that the request is served once. Otherwise a later change to the list would open
    // the same effect again after the user had closed it.
    requestEffectInspect(null);
    inspect(effect);
  });
  const togglePicker = () => {
    setOpen(null);
    setPicking((is) => !is);
  };
  // Both functions give back the new effect, so its settings open right after it is picked and the
  // picker closes.
  const add = (item: CatalogueItem) =>
    inspect(
      item.kind === "native"
        ? addFilterEffect(world, layer, item.type)
        : addShaderEffect(world, layer, item.definition),
    );
  // Worked out at each call, so the picker and the paste check see the layer as it is then. For an
  // adjustment layer `isLent` is set, and `eid` is the layer chosen to represent it, which need
  // not be the one selected.
  const subject = () => ({
    world,
    eid: representativeLayer(world, layer),
    isLent: isAdjustmentLayer(world, layer),
  });
  // Copied effects may come from another kind of layer, so each is tested against this one before
  // it is pasted.
  const paste = () => pasteEffects(world, layer, (effect) => takesEffect(subject(), effect));

  // The rows run backwards through the list: stored as a, b, c, they show as c, b, a. `toReversed`
  // makes a copy; reversing in place would alter the memo's own array.
  return (
    <>
      <ContextMenu>
        <ContextMenuTrigger as="div">
          <PanelSection
            ref={(element) => {
              section = element;
            }}
            title="Effects"
            actions={
              <TooltipIconButton
                icon="plus-add"
                label="Add effect"
                aria-haspopup="dialog"
                aria-expanded={isPicking()}
                onClick={togglePicker}
              />
            }
          >
            <For each={effects().toReversed()}>
              {(effect) => <EffectRow effect={effect} onInspect={() => inspect(effect)} onPaste={paste} />}
            </For>
          </PanelSection>
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem disabled={!effects().length} onSelect={() => copyLayerEffects(world, layer)}>
            Copy
          </ContextMenuItem>
          <ContextMenuItem disabled={!hasCopiedEffects()} onSelect={paste}>
            Paste
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
      <Show when={isPicking()}>
        <EffectsPicker anchor={anchor} subject={subject()} onPick={add} onClose={() => setPicking(false)} />
      </Show>
      <Show when={open()} keyed>
        {(effect) => {
          // Found once per opened effect, which is enough because `keyed` builds this part anew
          // for another one. An effect without a shader definition gets the filter panel.
          const definition = shaderEffectDefinition(world, effect);
          const panel = { effect, anchor, onClose: () => setOpen(null) };
          return definition ? (
            <EffectParamEditor {...panel} definition={definition} />
          ) : (
            <FilterEffectPanel {...panel} />
          );
        }}
      </Show>
    </>
  );
}

/**
 * One effect's row. Opening and pasting are handed up to the section, which knows the layer and
 * the open panel, while moving, copying and removing need only the effect itself.
 */
function EffectRow(props: { effect: number; onInspect: () => void; onPaste: () => void }) {
  const world = useWorld();
  // `For` ties each row to its value, so a row keeps the same effect even when the order changes.
  const { effect } = props;
  const { Effect } = world.components;
  // The shader definition is tried first, then the native filter of that type; if neither is found
  // the row shows an empty name instead of failing.
  const name = useDocumentValue(
    () => (shaderEffectDefinition(world, effect) ?? filterEffectOf(Effect.type[effect]))?.label ?? "",
  );
  return (
    <StackRow
      eid={effect}
      label="FX"
      icon="fx"
      value={name()}
      removeLabel="Remove effect"
      onOpen={props.onInspect}
      onMove={(by) => moveShaderEffect(world, effect, by)}
      onRemove={() => deleteEntity(world, effect)}
      menu={
        <>
          <ContextMenuItem onSelect={() => copyEffect(world, effect)}>Copy</ContextMenuItem>
          <ContextMenuItem disabled={!hasCopiedEffects()} onSelect={() => props.onPaste()}>
            Paste
          </ContextMenuItem>
        </>
      }
    />
  );
}
