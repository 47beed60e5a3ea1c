/*
 * Builds the panel that edits one effect or shader paint. EffectParamEditor makes a single
 * `editing` object and hands it to each part, so the presets, the rows and the dial read and write
 * the same values. A definition with `transform3d` gets the rotation dial in place of the presets.
 * Below that come the plain parameters or the sections of the layout, and last the ones that say
 * how the picture is placed.
 */
import { chooseEffectPreset } from "@canvas/edit/effect-params";
import { setRotationDialShown } from "@canvas/rotate-ring";
import { owningLayerOf } from "@document/world/animation";
import {
  type EffectDefinition,
  type EffectParam,
  isSizingParam,
  representativeLayer,
} from "@picture/effects";
import { LabelledSelectRow, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createSignal, For, onCleanup, onMount, Show } from "solid-js";
import { EffectPanel } from "../effect-panel";
import { ShaderPreview } from "../previews/shader-preview";
import { PreviewsGrid, PreviewTile } from "../tiles";
import { ParamRow } from "./controls";
import { LayoutSection } from "./layout-rows";
import { RotationDial } from "./rotation-dial";
import { type EffectParamsEditing, useEffectParams } from "./use-params";

/**
 * Stands in the select while `presetName` gives null. `choose` looks names up among the presets,
 * so picking this entry changes nothing as long as no preset bears the name.
 */
const CUSTOM = "__custom";
/** One for all effects: whoever folds the previews away wants the values. */
const [showsPresets, setShowsPresets] = createSignal(true);

/** Edits the parameters of one effect or shader paint. */
export function EffectParamEditor(props: {
  effect: number;
  definition: EffectDefinition;
  anchor: () => HTMLElement | undefined;
  onClose: () => void;
}) {
  // Read once, so the panel stays with the effect it was made for; another effect needs a new
  // editor.
  const { definition, effect } = props;
  const editing = useEffectParams(effect, definition);
  const shown = definition.params.filter(({ hidden }) => !hidden);
  // A layout draws its own rows, so the plain list is empty then and nothing shows twice. Sizing
  // parameters are left out here because they go under Placement.
  const plain = definition.layout ? [] : shown.filter(({ sizing }) => !sizing);
  // An effect always fills its layer.
  const placement = shown.filter((param) => param.sizing && !(editing.isEffect && isSizingParam(param)));
  return (
    <EffectPanel
      effect={effect}
      title={definition.label}
      noun={editing.isEffect ? "effect" : "shader"}
      width={264}
      anchor={props.anchor}
      onClose={props.onClose}
    >
      <Show when={definition.transform3d} fallback={<Presets editing={editing} />}>
        <Turning editing={editing} />
      </Show>
      <ParamRows editing={editing} params={plain} />
      <For each={definition.layout}>{(section) => <LayoutSection editing={editing} section={section} />}</For>
      <Show when={placement.length}>
        <h3 class="-mx-3 mt-1 flex h-9 shrink-0 items-center border-t px-3 pt-1 font-semibold">Placement</h3>
        <ParamRows editing={editing} params={placement} />
      </Show>
    </EffectPanel>
  );
}

/**
 * `when` is asked inside Show, where it reads `values`, so a row comes and goes as other
 * parameters change. Hidden parameters are already gone from the lists passed in.
 */
const ParamRows = (props: { editing: EffectParamsEditing; params: readonly EffectParam[] }) => (
  <For each={props.params}>
    {(param) => (
      <Show when={!param.when || param.when(props.editing.values())}>
        <ParamRow editing={props.editing} param={param} />
      </Show>
    )}
  </For>
);

function Presets(props: { editing: EffectParamsEditing }) {
  const world = useWorld();
  const { definition, effect, presetName } = props.editing;
  // Without an owning layer the effect's own id takes its place, so the previews still have an
  // entity to start from.
  const layer = owningLayerOf(world, effect) ?? effect;
  const subject = { world, eid: representativeLayer(world, layer), without: effect };
  // Serves both the select and the tiles. The preset already in force is skipped, so clicking its
  // tile again makes no edit.
  const choose = (name: string) => {
    const preset = definition.presets.find((one) => one.name === name);
    if (preset && name !== presetName()) chooseEffectPreset(world, effect, definition, preset);
  };
  // "Custom" is in the list only while no preset name is known, and it goes away once one is
  // chosen.
  const choices = () => [
    ...(presetName() === null ? [{ value: CUSTOM, label: "Custom" }] : []),
    ...definition.presets.map(({ name }) => ({ value: name, label: name })),
  ];
  // The tiles are made only while the grid is unfolded and there are presets; folding it removes
  // their previews instead of hiding them.
  return (
    <>
      <LabelledSelectRow
        label="Preset"
        value={presetName() ?? CUSTOM}
        placeholder={presetName() ?? undefined}
        choices={choices()}
        onChange={choose}
      />
      <Button
        variant="link"
        class="-ml-1.5 justify-start"
        aria-expanded={showsPresets()}
        onClick={() => setShowsPresets((are) => !are)}
      >
        <Icon name="chevron-down" class={showsPresets() ? undefined : "-rotate-90"} />
        Previews
      </Button>
      <Show when={showsPresets() && definition.presets.length}>
        <PreviewsGrid>
          <For each={definition.presets}>
            {(preset) => (
              <PreviewTile
                label={preset.name}
                description={preset.name}
                selected={preset.name === presetName()}
                onPick={() => choose(preset.name)}
              >
                <ShaderPreview
                  class="size-full"
                  definition={definition}
                  preset={preset}
                  mode={props.editing.isEffect ? "effect" : "fill"}
                  subject={subject}
                />
              </PreviewTile>
            )}
          </For>
        </PreviewsGrid>
      </Show>
    </>
  );
}

/**
 * In the order that RotationDial takes its angles: x, y, z.
 */
const ANGLES = ["rotateX", "rotateY", "rotateZ"] as const;

/** Turns a layer in space by hand. */
function Turning(props: { editing: EffectParamsEditing }) {
  // These can be taken off the object because they close over their state and don't use `this`.
  const { beginDrag, changeNumbers, definition, effect, endDrag, number } = props.editing;
  const world = useWorld();
  onMount(() => setRotationDialShown(world, effect, true));
  // Takes back what onMount set; without it the dial would stay marked as shown after the panel is
  // gone.
  onCleanup(() => setRotationDialShown(world, effect, false));
  // One transaction for all angles of a call, so a reset of three angles is one step in the
  // history.
  const turn = (angles: Record<string, number>) => changeNumbers("Edit 3D transform", angles);
  // All three angles must be in the definition, since `number` would quietly give 0 for one that
  // is not. Dragging writes x and y only; z changes here just by the reset.
  return (
    <Show when={ANGLES.every((key) => definition.params.some((param) => param.key === key))}>
      <RotationDial
        angles={[number("rotateX"), number("rotateY"), number("rotateZ")]}
        onDragStart={() => beginDrag("rotateX")}
        onRotate={(rotateX, rotateY) => turn({ rotateX, rotateY })}
        onDragEnd={endDrag}
        onReset={() => turn({ rotateX: 0, rotateY: 0, rotateZ: 0 })}
      />
    </Show>
  );
}
