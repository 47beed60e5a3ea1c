import {
  CAPTION_PRESETS,
  type CaptionPreset,
  captionColor,
  captionPresetOf,
  setCaptionColor,
  setCaptionType,
} from "@engine/captions";
import { hasComponent } from "@engine/world/core";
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
import { ColorPanel } from "../layers";
import { CaptionSample } from "./caption-sample";

const NO_COLORS: readonly number[] = [];

/** How the words of a caption look and come in. */
export function CaptionSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const caption = firstOf(props.selection);
  const { Caption } = world.components;
  const preset = useDocumentValue(() => captionPresetOf(Caption.type[caption]));
  const chosen = useDocumentValue((): readonly number[] =>
    hasComponent(world, caption, Caption) ? (Caption.colors[caption] ?? NO_COLORS) : NO_COLORS,
  );
  const colorOf = (slot: number) => captionColor(preset(), chosen(), slot);
  const [open, setOpen] = useOpenEditor((slot) => slot < preset().colors.length);
  let header: HTMLElement | undefined;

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
              if (!choice) return;
              setOpen(null);
              setCaptionType(world, caption, choice.type);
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
                onChangeColor={(color) => setCaptionColor(world, caption, at(), color)}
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
          onColorChange={(color) => setCaptionColor(world, caption, open()!, color)}
        />
      </Show>
    </>
  );
}
