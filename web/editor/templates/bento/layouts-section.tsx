/*
 * The panel section in which the layouts of a bento are chosen, added, removed and changed. The
 * playhead is what selects a layout: choosing a tab moves it, and the section then shows the
 * layout found at its new frame. Two local signals override this, one during a drag and one for a
 * layout the clip never reaches. Changes go through `edit`, which applies them to the active
 * layout and answers whether anything changed. Pointing at a preset only lays it over the grid as
 * a ghost; clicking applies it.
 */
import { getEntityPixelSize } from "@document/commands";
import { layerLocalFrame } from "@document/world/animation";
import {
  addBentoLayout,
  applyBentoCellPreset,
  matchesCellPreset,
  removeBentoLayout,
  resizeBentoGrid,
} from "@templates/families/bento01/edits";
import { BENTO_LAYOUT_PRESETS, type BentoLayoutPreset } from "@templates/families/bento01/grids";
import { readBento } from "@templates/families/bento01/settings";
import {
  BENTO_MAX_LAYOUTS,
  BENTO_MAX_TRACKS,
  BENTO_MIN_TRACKS,
  type BentoParams,
  type Tracks,
} from "@templates/families/bento01/state";
import { bentoLayoutAt } from "@templates/families/bento01/timing";
import type { BentoLayoutsControl } from "@templates/registry/controls";
import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  LabelledRow,
  PickerRow,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { editBento, seekToLayout, shownPictures } from "./blocks";
import { BentoGridEditor } from "./grid-editor";
import { BentoPresetIcon, BentoPresetThumb } from "./grid-look";

/** So many tabs have room for the word beside the number. */
const WORDED_TABS = 3;

/** The layouts of a bento. The one under the playhead is edited. */
export function BentoLayoutsSection(props: { control: BentoLayoutsControl; edited: EditedTemplate }) {
  const world = useWorld();
  // Taken from the props once, so the section stays with the template it was created for.
  const { edited } = props;
  const { host } = edited;
  const state = createMemo(() => readBento(edited.params()));
  // The playhead in the layer's own frames, or 0 while there is no layer.
  const frame = useDocumentValue(() => {
    const layer = edited.layer();
    return layer === null ? 0 : layerLocalFrame(world, layer);
  });
  // The timing works in seconds, hence the division by the frame rate.
  const seen = createMemo(() => bentoLayoutAt(state(), frame() / world.frameRate));
  /** During a drag the playhead may leave the layout. */
  const [held, setHeld] = createSignal<number | null>(null);
  /** A layout that a short clip never shows can be edited until the playhead moves. */
  const [unseen, setUnseen] = createSignal<{ layout: number; frame: number } | null>(null);
  // The remembered layout counts only at the frame where it was opened, so moving the playhead
  // ends it without a further write.
  const opened = () => (unseen()?.frame === frame() ? unseen()!.layout : seen());
  // A held layout comes before an opened one. The limit matters after a removal: index 3 with only
  // 3 layouts left becomes 2, where reading `layouts[3]` would give undefined.
  const active = () => Math.min(held() ?? opened(), state().layouts.length - 1);
  // When seeking succeeds, the moved playhead selects the layout and nothing needs remembering.
  // When it fails, the playhead hasn't moved, so the current frame is the right one to store.
  const open = (index: number) =>
    setUnseen(seekToLayout(world, host, index) ? null : { layout: index, frame: frame() });
  const layout = () => state().layouts[active()];
  // Undefined when no preset has these cells, which the picker row shows as "Custom". Otherwise it
  // is the preset object itself, so the list below can compare by identity.
  const grid = createMemo(() => BENTO_LAYOUT_PRESETS.find((preset) => matchesCellPreset(layout(), preset)));
  const [isPicking, setPicking] = createSignal(false);
  const [ghost, setGhost] = createSignal<BentoLayoutPreset | null>(null);
  // Empty without a template, and then blocks are picked and labelled by their own numbers.
  const pictures = createMemo(() => {
    const template = edited.template();
    return template ? shownPictures(template) : [];
  });
  // Measured on the drawing layer, or on the host while there is none. A height of 0 would give no
  // usable ratio, so 0.75 stands in.
  const aspect = useDocumentValue(() => {
    const { width, height } = getEntityPixelSize(world, edited.layer() ?? host);
    return height > 0 ? width / height : 0.75;
  });

  // The index is fixed before the edit starts, since `active` depends on the state that the edit
  // changes.
  const edit = (change: (now: BentoParams, index: number) => BentoParams | null) => {
    const index = active();
    return editBento(world, host, (now) => change(now, index));
  };
  // The target is worked out before the edit, for the same reason. With layout 1 active, index 2
  // is opened, and nothing is opened if the edit was refused.
  const add = () => {
    const next = active() + 1;
    if (edit(addBentoLayout)) open(next);
  };
  // `last` is the highest index once one layout is gone. Of 3 layouts, removing index 2 opens 1,
  // while removing index 0 opens 0 again.
  const remove = () => {
    const last = state().layouts.length - 2;
    const index = active();
    if (edit(removeBentoLayout)) open(Math.min(index, last));
  };
  // The ghost has to go as well, or the grid would stay faded beneath it with the picker closed.
  const closePicker = () => {
    setGhost(null);
    setPicking(false);
  };
  // The element that the floating picker is anchored to; it is read through a function because it
  // exists only after rendering.
  let section!: HTMLDivElement;
  // From 4 layouts on, a tab shows just its number, and its title still has the full name.
  const tabs = () =>
    state().layouts.map((_layout, value) => ({
      value,
      label: state().layouts.length > WORDED_TABS ? String(value + 1) : `Bento ${value + 1}`,
      title: `Bento ${value + 1}`,
    }));
  const removeLabel = () => `Remove bento ${active() + 1}`;

  // When a drag starts, the grid's `onDrag` holds the index that is active then, so the editor
  // can't switch layouts under the pointer. Both the add and remove buttons are disabled at their
  // limits: `BENTO_MAX_LAYOUTS` at the top, and a single layout at the bottom.
  return (
    <div ref={section} class="flex flex-col gap-2">
      <PickerRow
        label="Preset"
        value={grid()?.name ?? "Custom"}
        icon={<BentoPresetIcon grid={grid() ?? customGrid(state(), active())} class="m-0! size-4" />}
        aria-expanded={isPicking()}
        onClick={() => (isPicking() ? closePicker() : setPicking(true))}
      >
        <Icon name="chevron-down" class="text-muted-foreground" />
      </PickerRow>
      <LabelledRow label={props.control.label}>
        <SegmentedToggle label={props.control.label} items={tabs} value={active} onChange={open} />
      </LabelledRow>
      <BentoGridEditor
        host={host}
        state={state()}
        layout={active()}
        aspect={aspect()}
        pictures={pictures()}
        ghost={ghost()}
        onDrag={(isDragging) => setHeld(isDragging ? active() : null)}
      />
      <BentoGridSliders
        layout={layout()}
        onChange={(cols, rows) => edit((now, index) => resizeBentoGrid(now, index, cols, rows))}
      />
      <div class="flex gap-1">
        <Button
          variant="secondary"
          class="flex-1 gap-1"
          disabled={state().layouts.length >= BENTO_MAX_LAYOUTS}
          onClick={add}
        >
          <Icon name="plus-add" />
          Add bento
        </Button>
        <TooltipIconButton
          icon="close-remove-small"
          label={`${removeLabel()} — the one under the playhead`}
          aria-label={removeLabel()}
          disabled={state().layouts.length < 2}
          onClick={remove}
        />
      </div>
      <FloatingPanel anchorRef={() => section} open={isPicking()} width={288}>
        <FloatingPanelHeader>
          <Icon name="bento" class="mr-1" />
          <FloatingPanelTitle>Layouts</FloatingPanelTitle>
          <FloatingPanelClose onClose={closePicker} />
        </FloatingPanelHeader>
        <FloatingPanelSeparator />
        <div
          class="grid max-h-[70vh] grid-cols-3 gap-1 overflow-y-auto p-2"
          onPointerLeave={() => setGhost(null)}
        >
          <For each={BENTO_LAYOUT_PRESETS}>
            {(preset) => (
              <button
                type="button"
                aria-pressed={grid() === preset}
                class={cn(
                  "flex min-w-0 flex-col gap-1 rounded-md p-1.5 text-left text-muted-foreground text-xs hover:bg-accent hover:text-foreground",
                  grid() === preset && "bg-muted text-foreground",
                )}
                onPointerEnter={() => setGhost(preset)}
                onClick={() => {
                  // Removed first, so the applied layout is seen at full strength. The picker
                  // stays open for trying another.
                  setGhost(null);
                  edit((now, index) => applyBentoCellPreset(now, index, preset));
                }}
              >
                <span class="block aspect-4/5 w-full">
                  <BentoPresetThumb grid={preset} />
                </span>
                <span class="text-foreground leading-3.5">{preset.name}</span>
                <span class="truncate text-2xs">
                  {preset.cols}×{preset.rows} | {preset.cells.length} cells
                </span>
              </button>
            )}
          </For>
        </div>
      </FloatingPanel>
    </div>
  );
}

/** A layout of the person's own, as its icon shows it. */
const customGrid = ({ layouts }: BentoParams, index: number) => {
  // Places can be null, for blocks that this layout doesn't show, and the icon can draw only real
  // cells.
  const { cols, rows, places } = layouts[index];
  return { cols, rows, cells: Object.values(places).filter((place) => place !== null) };
};

/**
 * Each stepper changes one dimension and passes the other on as it is: adding a column to a grid
 * of 3 by 2 asks for 4 and 2.
 */
function BentoGridSliders(props: { layout: Tracks; onChange: (cols: number, rows: number) => void }) {
  return (
    <div class="grid grid-cols-2 gap-2">
      <TrackStepper
        label="Columns"
        value={props.layout.cols}
        onChange={(cols) => props.onChange(cols, props.layout.rows)}
      />
      <TrackStepper
        label="Rows"
        value={props.layout.rows}
        onChange={(rows) => props.onChange(props.layout.cols, rows)}
      />
    </div>
  );
}

/**
 * Keeps no value of its own. The number changes only when the edited layout comes back through the
 * props, so a refused resize leaves it as it was.
 */
function TrackStepper(props: { label: string; value: number; onChange: (value: number) => void }) {
  // The sign of `by` chooses the icon, while `sign` goes into the accessible name, such as
  // "Columns +".
  const step = (by: number, sign: string, isEnd: boolean) => (
    <Button
      variant="secondary"
      size="icon"
      class="bg-input hover:bg-input-hover"
      aria-label={`${props.label} ${sign}`}
      disabled={isEnd}
      onClick={() => props.onChange(props.value + by)}
    >
      <Icon name={by < 0 ? "minus" : "plus-add"} />
    </Button>
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way
    <div
      role="group"
      aria-label={props.label}
      title={props.label}
      class="flex items-center rounded-md bg-input"
    >
      {step(-1, "−", props.value <= BENTO_MIN_TRACKS)}
      <span class="min-w-0 flex-1 truncate text-center text-xs">
        {props.value} {props.label.toLowerCase()}
      </span>
      {step(1, "+", props.value >= BENTO_MAX_TRACKS)}
    </div>
  );
}
