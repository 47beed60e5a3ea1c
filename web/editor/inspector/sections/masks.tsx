/*
 * Lists the masks of the first selected layer and lets them be added, selected, released or
 * deleted. The rows follow the mask list in Cache, which is only read here: the actions change the
 * world through the mask and entity functions, and the list is expected to follow. Whether a row
 * offers a choice of mask type depends on the geometry of the mask.
 */
import { MASK_MODE_ALPHA, MASK_MODE_CLIP, releaseMask, startClipPathPicking } from "@canvas/mask";
import { deleteEntity, GeometryKind, selectOnly, setComponent } from "@document/world/core";
import { firstOf, PanelSection, PickerRow, useDocumentValue, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { type Choice, ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { For, Show } from "solid-js";

/**
 * One shared array, so a layer without masks gives the same value at each read.
 */
const NO_MASKS: readonly number[] = [];
const MODES: readonly Choice<number>[] = [
  { value: MASK_MODE_ALPHA, label: "Alpha" },
  { value: MASK_MODE_CLIP, label: "Outline" },
];
/** Only these have an outline to cut by; of others the pixels count. */
const SHAPES: readonly (number | undefined)[] = [GeometryKind.RECT, GeometryKind.ELLIPSE, GeometryKind.PATH];

/** What cuts a layer to a shape. */
export function MasksSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  // Fixed at setup, for the list and for the plus button; another layer needs a new instance.
  const layer = firstOf(props.selection);
  const masks = useDocumentValue((): readonly number[] => world.components.Cache.masks[layer] ?? NO_MASKS);
  return (
    <PanelSection
      title="Masks"
      actions={
        <TooltipIconButton
          icon="plus-add"
          label="Add mask — pick shapes on the canvas"
          onClick={() => startClipPathPicking(world, layer)}
        />
      }
    >
      <For each={masks()}>{(mask) => <MaskRow mask={mask} />}</For>
    </PanelSection>
  );
}

function MaskRow(props: { mask: number }) {
  const world = useWorld();
  // Taking the prop apart reads it once. That holds because For ties each row to its value: a
  // different mask gets a row of its own.
  const { mask } = props;
  const { Geometry, MaskMode, Name } = world.components;
  const name = useDocumentValue(() => Name[mask] ?? "");
  // A mask with no stored geometry counts as a rectangle, so it gets the choice of type too.
  const isShape = useDocumentValue(() => SHAPES.includes(Geometry[mask] ?? GeometryKind.RECT));
  // A mask without a stored mode is shown as "Outline". Nothing is stored until a choice is made.
  const mode = useDocumentValue(() => MaskMode[mask] ?? MASK_MODE_CLIP);
  return (
    <PickerRow
      icon={<Icon name="mask-small" />}
      value={name()}
      title={name()}
      onClick={() => selectOnly(world, mask)}
    >
      <Show when={isShape()}>
        <ChoiceSelect
          label="Mask type"
          class="flex-none"
          value={mode()}
          choices={MODES}
          onChange={(value) =>
            world.history.transaction("Mask type", () => setComponent(world, mask, MaskMode, value))
          }
        />
      </Show>
      <TooltipIconButton
        icon="mask-small"
        aria-label="Release mask"
        label="Release mask (keep the layer)"
        onClick={() => releaseMask(world, mask)}
      />
      <TooltipIconButton
        icon="close-remove-small"
        label="Remove mask"
        onClick={() => deleteEntity(world, mask)}
      />
    </PickerRow>
  );
}
