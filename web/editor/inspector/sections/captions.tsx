/*
 * Lets one choose a caption preset and recolour its slots for all selected captions at once. What
 * is shown comes from the first caption: its type gives the preset, and the preset decides how
 * many colour rows there are. Every edit loops over the whole selection inside a single history
 * transaction. One colour panel serves all rows, and the open slot's index says which colour it
 * edits.
 */
import { hasComponent } from "@document/world/core";
import {
  CAPTION_PRESETS,
  type CaptionPreset,
  captionColor,
  captionPresetOf,
  setCaptionColor,
  setCaptionType,
} from "@picture/media/captions";
import {
  firstOf,
  LabelledRow,
  PaintField,
  PanelSection,
  useDocumentValue,
  useOpenEditor,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "@ui/kit";
import { For, Show } from "solid-js";
import { ColorPanel } from "../../layers";
import { CaptionSample } from "./caption-sample";

/**
 * One shared empty list, so a caption without colours of its own yields the same value on each
 * read and not a new array.
 */
const NO_COLORS: readonly number[] = [];

/** How the words of captions look and come in. It tells of the first, and changes all: a talk that was cut has several. */
export function CaptionSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const caption = firstOf(props.selection);
  const { Caption } = world.components;
  const preset = useDocumentValue(() => captionPresetOf(Caption.type[caption]));
  // The component is checked before its column is read, so a caption that has lost it counts as
  // having no chosen colours.
  const chosen = useDocumentValue((): readonly number[] =>
    hasComponent(world, caption, Caption) ? (Caption.colors[caption] ?? NO_COLORS) : NO_COLORS,
  );
  const colorOf = (slot: number) => captionColor(preset(), chosen(), slot);
  // A slot may be open only while the preset has it: with two colours, slots 0 and 1 pass and 2
  // does not. This matters when the preset changes under an open panel.
  const [open, setOpen] = useOpenEditor((slot) => slot < preset().colors.length);
  // A plain variable is enough, because the panel reads it through a function and is opened only
  // after the header has been rendered.
  let header: HTMLElement | undefined;
  // The loop sits inside the transaction, so that changing several captions makes one history
  // entry instead of one for each.
  const setType = ({ type }: CaptionPreset) =>
    world.history.transaction("Caption style", () => {
      for (const eid of props.selection) setCaptionType(world, eid, type);
    });
  const setColor = (slot: number, color: number) =>
    world.history.transaction("Caption color", () => {
      for (const eid of props.selection) setCaptionColor(world, eid, slot, color);
    });

  return (
    <>
      <PanelSection
        ref={(element) => {
          header = element;
        }}
        title="Caption"
      >
        <LabelledRow label="Preset">
          <Select<CaptionPreset>
            class="flex-1"
            value={preset()}
            options={CAPTION_PRESETS as CaptionPreset[]}
            optionValue="type"
            optionTextValue="label"
            disallowEmptySelection
            gutter={4}
            onChange={(choice) => {
              // The select can report an empty choice, which must not reach `setType`, as that
              // takes the type out of it.
              if (!choice) return;
              // Closed before the type changes, because the open slot is only an index and could
              // stand for another colour in the new preset.
              setOpen(null);
              setType(choice);
            }}
            itemComponent={(item) => (
              <SelectItem item={item.item} class="h-10">
                <span class="w-16">{item.item.rawValue.label}</span>
                <CaptionSample preset={item.item.rawValue} />
              </SelectItem>
            )}
          >
            <SelectTrigger aria-label="Caption preset" class="pl-1">
              <span class="mr-1.5 grid size-5 shrink-0 place-items-center rounded-xs bg-tertiary text-tertiary-foreground">
                <Icon name="captions" class="-m-0.5" />
              </span>
              <SelectValue<CaptionPreset>>{(state) => state.selectedOption()?.label}</SelectValue>
            </SelectTrigger>
            <SelectContent />
          </Select>
        </LabelledRow>
        <For each={preset().colors}>
          {(slot, at) => (
            <LabelledRow label={slot.label}>
              <PaintField
                label={slot.label}
                color={colorOf(at())}
                onChangeColor={(color) => setColor(at(), color)}
                onClick={() => setOpen(open() === at() ? null : at())}
              />
            </LabelledRow>
          )}
        </For>
      </PanelSection>
      <Show when={open() !== null}>
        <ColorPanel
          title={preset().colors[open()!]?.label}
          anchor={() => header}
          open
          onClose={() => setOpen(null)}
          color={colorOf(open()!)}
          onColorChange={(color) => setColor(open()!, color)}
        />
      </Show>
    </>
  );
}
