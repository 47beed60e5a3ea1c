/*
 * Lists the shaders of the selected layer, lets the user add one through a picker, and edits the
 * open one in a panel beside the section. Which layer is being picked for and which shader is open
 * live in state shared through the effects module, so this section checks that state against its
 * own layer before it shows either panel. Rows write to the document, and the list is then derived
 * from it again.
 */
import { isEllipseLayer, isRectangleLayer, isVectorPathLayer } from "@canvas/edit/kinds";
import { type EditorWorld, entityExists, hasComponent, paintTraits } from "@document/world/core";
import {
  closeShaderPanels,
  EffectParamEditor,
  openShader,
  pickingFor,
  pickShaderFor,
  ShaderPicker,
  showShader,
} from "@editor/effects";
import {
  addShaderEffect,
  addShaderPaint,
  isLayerEffectDefinition,
  listLayerEffects,
  listShaderPaints,
  moveShaderEffect,
  moveShaderPaint,
  removeShaderEffect,
  removeShaderPaint,
  shaderEffectDefinition,
} from "@picture/effects";
import { firstOf, PanelSection, useDocumentValue, useWorld } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, For, Show } from "solid-js";
import { StackRow } from "./stack-row";

/**
 * A layer without a cached fill list counts as having no media.
 */
const hasMediaFill = (world: EditorWorld, layer: number): boolean => {
  const { Cache, Paint } = world.components;
  return !!Cache.fills[layer]?.some((fill) => paintTraits(Paint[fill]).isPicture);
};

/** The shader paints of a layer, the frontmost first: those on its pixels, then those that fill its shape. */
function shadersOf(world: EditorWorld, layer: number): number[] {
  // Leaves out effects whose definition can't be found and those that isLayerEffectDefinition
  // claims, so neither kind gets a row here.
  const effects = listLayerEffects(world, layer).filter((effect) => {
    const definition = shaderEffectDefinition(world, effect);
    return definition && !isLayerEffectDefinition(definition);
  });
  const fills = listShaderPaints(world, world.components.Cache.fills[layer] ?? []).filter((fill) =>
    shaderEffectDefinition(world, fill),
  );
  // Both lists are turned round within their group, and effects stay ahead of fills: effects 1, 2
  // and fills 3, 4 come out as 2, 1, 4, 3. Copies are reversed, so the source arrays keep their
  // order.
  return [...effects.toReversed(), ...fills.toReversed()];
}

export function ShadersSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  // Taken once, so the section works on this layer for as long as it is mounted.
  const layer = firstOf(props.selection);
  const canFill =
    isRectangleLayer(world, layer) || isEllipseLayer(world, layer) || isVectorPathLayer(world, layer);
  const hasMedia = useDocumentValue(() => hasMediaFill(world, layer));
  // The ids are joined into text because strings compare by content, while a freshly built array
  // never equals the one before it.
  const listed = useDocumentValue(() => shadersOf(world, layer).join());
  // The empty case needs its own branch: splitting an empty string gives one empty item, which
  // Number turns into 0, and the list would show a shader with id 0.
  const shaders = createMemo(() => (listed() ? listed().split(",").map(Number) : []));
  const isPicking = () => pickingFor() === layer;
  // The open shader may belong to another layer, so it is edited here just when this layer lists
  // it.
  const edited = () => {
    const shader = openShader();
    return shader !== null && shaders().includes(shader) ? shader : null;
  };
  // Filled in when the section mounts. The panels get a function, so they read the element when
  // they need it.
  let section: HTMLElement | undefined;
  const anchor = () => section;

  // One that is gone must not open by itself when another takes its id.
  const isGone = useDocumentValue(() => {
    // An id also counts as gone when its entity exists but has no Shader component, as when the id
    // was taken over by something else.
    const shader = openShader();
    return (
      shader !== null &&
      (!entityExists(world, shader) || !hasComponent(world, shader, world.components.Shader))
    );
  });
  // Closing clears the shared state, which makes isGone false again, so the effect settles after
  // one run.
  createEffect(() => isGone() && closeShaderPanels());

  return (
    <>
      <PanelSection
        ref={(element) => {
          section = element;
        }}
        title="Shaders"
        actions={
          <TooltipIconButton
            icon="plus-add"
            label="Add shader"
            aria-haspopup="dialog"
            aria-expanded={isPicking()}
            onClick={() => (isPicking() ? closeShaderPanels() : pickShaderFor(layer))}
          />
        }
      >
        <For each={shaders()}>
          {(shader) => <ShaderRow shader={shader} onInspect={() => showShader(shader)} />}
        </For>
      </PanelSection>
      <Show when={isPicking()}>
        <ShaderPicker
          anchor={anchor}
          subject={{ world, eid: layer }}
          canFill={canFill}
          hasMedia={hasMedia()}
          onPick={(definition, mode) =>
            showShader((mode === "effect" ? addShaderEffect : addShaderPaint)(world, layer, definition))
          }
          onClose={closeShaderPanels}
        />
      </Show>
      <Show when={edited()} keyed>
        {(shader) => (
          <EffectParamEditor
            effect={shader}
            definition={shaderEffectDefinition(world, shader)!}
            anchor={anchor}
            onClose={closeShaderPanels}
          />
        )}
      </Show>
    </>
  );
}

/**
 * The id and its kind are read once. That holds because For ties a row to its id, so a different
 * shader gets a new row.
 */
function ShaderRow(props: { shader: number; onInspect: () => void }) {
  const world = useWorld();
  const { shader } = props;
  const isEffect = hasComponent(world, shader, world.components.Effect);
  const name = useDocumentValue(() => shaderEffectDefinition(world, shader)?.label ?? "");
  return (
    <StackRow
      eid={shader}
      label={isEffect ? "Effect" : "Fill"}
      icon="shader"
      value={name()}
      removeLabel="Remove shader"
      onOpen={props.onInspect}
      onMove={(by) => (isEffect ? moveShaderEffect : moveShaderPaint)(world, shader, by)}
      onRemove={() => {
        // Closes the editor before the shader goes, because the editor is handed the shader's
        // definition as one that must exist.
        if (openShader() === shader) closeShaderPanels();
        // Effects and paints have separate functions for removing and moving, so the kind found
        // above picks the matching one.
        (isEffect ? removeShaderEffect : removeShaderPaint)(world, shader);
      }}
    />
  );
}
