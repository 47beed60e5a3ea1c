import { asOneTextChange, styleTexts } from "@engine/edit/text-writer";
import { useLiveField } from "@engine/live";
import { hasTextPath, leadingOfLineHeight, lineHeightForDisplay } from "@engine/text";
import { FONT_WEIGHT_NAMES, fontStyleKey, parseFontStyleKey, type WeightOption } from "@engine/text/fonts";
import {
  applyTextStyle,
  endTextStylePreview,
  previewTextStyle,
  setTextSizing,
  type TextSizing,
  type TextStylePatch,
  textSizingOf,
} from "@engine/text/style";
import { FontStyle, hasComponent, setComponent, TextAlign, TextBaseline } from "@engine/world/core";
import {
  firstOf,
  JoinedFields,
  LabelledRow,
  MIXED,
  PanelSection,
  pacedReader,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue, TooltipIconButton } from "@ui/kit";
import { createSignal, onCleanup, Show } from "solid-js";
import { LayerField, LayerKey } from "../../layers";
import { chooseFontFamily, chooseFontStyle } from "./font-choice";
import { FontPicker } from "./font-picker";
import { useShownTextStyle } from "./shown-style";

import { TypeSettingsPanel } from "./type-settings";

const SIZINGS = [
  { value: "auto", label: "Auto width", icon: "grow-auto-width" },
  { value: "auto-height", label: "Auto height", icon: "grow-auto-height" },
  { value: "fixed", label: "Fixed size", icon: "grow-fixed-size" },
] as const satisfies readonly { value: TextSizing; label: string; icon: string }[];

const HORIZONTAL = [
  { value: TextAlign.LEFT, label: "Align left", icon: "text.align-left" },
  { value: TextAlign.CENTER, label: "Align center", icon: "text.align-center" },
  { value: TextAlign.RIGHT, label: "Align right", icon: "text.align-right" },
] as const;

const VERTICAL = [
  { value: TextBaseline.TOP, label: "Align top", icon: "text.align-top" },
  { value: TextBaseline.MIDDLE, label: "Align middle", icon: "text.align-middle" },
  { value: TextBaseline.BOTTOM, label: "Align bottom", icon: "text.align-bottom" },
] as const;

/** How texts are set: font, size, spacing and alignment. */
export function TypographySection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { Caption, Computed, TextPath, TextStyle } = world.components;
  const texts = [...props.selection];
  const first = firstOf(props.selection);
  /** Only a single text has keys of its own beside its values. */
  const keyed = texts.length === 1 ? first : undefined;
  const style = useShownTextStyle(texts);
  const isMixed = (key: keyof TextStylePatch) => style().mixed?.includes(key) ?? false;
  const write = (patch: TextStylePatch) => styleTexts(world, texts, patch);
  const writeLineHeight = (lineHeight: number) =>
    asOneTextChange(world, texts, { leading: lineHeight }, () =>
      world.history.transaction("Style text", () => {
        for (const text of texts) {
          applyTextStyle(world, text, { leading: leadingOfLineHeight(world, text, lineHeight) });
        }
      }),
    );

  const [weights, setWeights] = createSignal<readonly WeightOption[]>([]);
  const [settings, setSettings] = createSignal(false);
  const [anchor, setAnchor] = createSignal<HTMLElement>();

  const family = () => style().fontFamily ?? "Inter";
  const commonFamily = () => (isMixed("fontFamily") ? undefined : family());
  const weight = () => style().fontWeight ?? "400";
  const isItalic = () => (style().fontStyle ?? FontStyle.NORMAL) !== FontStyle.NORMAL;

  const styleKey = () =>
    isMixed("fontWeight") || isMixed("fontStyle") ? null : fontStyleKey(weight(), isItalic());

  const followsPath = useDocumentValue(() => keyed !== undefined && hasTextPath(world, first));
  const pathOffset = useLiveField(Computed.textPathOffset, first, 0);
  // Without a box each word of subtitles would stand at a place of its own.
  const sizings = texts.some((text) => hasComponent(world, text, Caption)) ? SIZINGS.slice(1) : SIZINGS;
  const sizing = useDocumentValue(() => textSizingOf(world, first));
  const lineHeightOf = (text: number) =>
    lineHeightForDisplay(world, text, keyed === undefined ? TextStyle.leading[text] : style().leading);
  // Equal ones may be stored as different factors: of the font size, or of the font's own line height.
  const lineHeight = useDocumentValue(
    pacedReader(world, () => {
      const [shown, ...others] = texts.map((text) => Math.round(lineHeightOf(text) * 100));
      if (others.some((other) => other !== shown)) return MIXED;
      return shown || undefined;
    }),
  );

  return (
    <>
      <PanelSection
        title="Typography"
        ref={setAnchor}
        actions={
          <>
            <Show when={keyed !== undefined}>
              <LayerKey layer={first} channel="chars" />
            </Show>
            <TooltipIconButton
              icon="sliders-vertical"
              label="Type settings"
              pressed={settings()}
              onClick={() => setSettings((is) => !is)}
            />
          </>
        }
      >
        <LabelledRow label="Font">
          <FontPicker
            eids={texts}
            family={commonFamily()}
            onWeightsChange={setWeights}
            onFamilyChange={(next) =>
              void chooseFontFamily(world, texts, next, { weight: weight(), italic: isItalic() })
            }
          />
        </LabelledRow>
        <LabelledRow label="Sizing">
          <WeightSelect
            texts={texts}
            options={weights()}
            value={styleKey()}
            onChange={(key) => void chooseFontStyle(world, texts, family(), key)}
          />
          <LayerField
            aria-label="Font size"
            class="flex-none basis-17"
            value={isMixed("fontSize") ? MIXED : (style().fontSize ?? 16)}
            step={1}
            onNumber={(fontSize) => write({ fontSize })}
            layer={keyed}
            channel="textStyle.fontSize"
          />
        </LabelledRow>
        <Show when={followsPath()}>
          <LabelledRow label="Path">
            <LayerField
              aria-label="Path offset"
              icon="path.trim-start"
              value={Math.round(pathOffset() * 1000) / 10}
              step={1}
              onNumber={(value) =>
                world.history.transaction("Move text along path", () =>
                  setComponent(world, first, TextPath, { offset: value / 100 }),
                )
              }
              layer={first}
              channel="textPath.offset"
            />
          </LabelledRow>
        </Show>
        <LabelledRow label={<span class="sr-only">Flow</span>}>
          <JoinedFields>
            <LayerField
              aria-label="Line height"
              icon="text.line-height"
              value={lineHeight()}
              placeholder="Auto"
              step={1}
              onNumber={(value) => writeLineHeight(value / 100)}
              layer={keyed}
              channel="textStyle.leading"
            />
            <LayerField
              aria-label="Letter spacing"
              icon="text.letter-spacing"
              value={isMixed("letterSpacing") ? MIXED : Math.round((style().letterSpacing ?? 0) * 100)}
              step={1}
              onNumber={(value) => write({ letterSpacing: value / 100 })}
              layer={keyed}
              channel="textStyle.letterSpacing"
            />
          </JoinedFields>
        </LabelledRow>
        <LabelledRow label="Grow">
          <SegmentedToggle
            label="Grow"
            items={sizings}
            value={sizing}
            onChange={(next) =>
              world.history.transaction("Text grow", () => {
                for (const text of texts) setTextSizing(world, text, next);
              })
            }
          />
        </LabelledRow>
        <LabelledRow label="Align" contentClass="gap-2">
          <SegmentedToggle
            label="Horizontal alignment"
            items={HORIZONTAL}
            value={() => (isMixed("textAlign") ? null : ((style().textAlign ?? TextAlign.LEFT) as 0))}
            onChange={(textAlign) => write({ textAlign })}
          />
          <SegmentedToggle
            label="Vertical alignment"
            items={VERTICAL}
            value={() => (isMixed("textBaseline") ? null : ((style().textBaseline ?? TextBaseline.TOP) as 0))}
            onChange={(textBaseline) => write({ textBaseline })}
          />
        </LabelledRow>
      </PanelSection>
      <TypeSettingsPanel
        open={settings()}
        anchorRef={anchor}
        eid={first}
        eids={texts}
        style={style()}
        onClose={() => setSettings(false)}
      />
    </>
  );
}

const ALL_WEIGHTS: readonly WeightOption[] = Object.entries(FONT_WEIGHT_NAMES).map(([value, label]) => ({
  value,
  label,
}));

function weightLabel(options: readonly WeightOption[], key: string): string {
  const known = options.find(({ value }) => value === key);
  if (known) return known.label;
  const { weight, italic } = parseFontStyleKey(key);
  return `${FONT_WEIGHT_NAMES[weight] ?? weight}${italic ? " Italic" : ""}`;
}

/** The weights that the family has. The canvas shows the one under the pointer. */
function WeightSelect(props: {
  texts: readonly number[];
  options: readonly WeightOption[];
  /** Null when the texts differ. */
  value: string | null;
  onChange: (key: string) => void;
}) {
  const world = useWorld();
  let isOpen = false;
  const options = () => (props.options.length ? props.options : ALL_WEIGHTS);
  const endPreview = () => endTextStylePreview(world);
  onCleanup(endPreview);
  const preview = (key: string) => {
    // The list still hears of the pointer while it fades away.
    if (!isOpen) return;
    const { weight, italic } = parseFontStyleKey(key);
    previewTextStyle(world, props.texts, {
      fontWeight: weight,
      fontStyle: italic ? FontStyle.ITALIC : FontStyle.NORMAL,
    });
  };
  return (
    <Select<WeightOption>
      class="flex-1"
      value={options().find(({ value }) => value === props.value) ?? null}
      options={options() as WeightOption[]}
      optionValue="value"
      optionTextValue="label"
      disallowEmptySelection
      gutter={4}
      placeholder={
        props.value === null ? (
          <span class="text-muted-foreground">Mixed</span>
        ) : (
          weightLabel(options(), props.value)
        )
      }
      onOpenChange={(open) => {
        isOpen = open;
        if (!open) endPreview();
      }}
      onChange={(option) => {
        isOpen = false;
        endPreview();
        if (option && option.value !== props.value) props.onChange(option.value);
      }}
      itemComponent={(item) => (
        <SelectItem
          item={item.item}
          class={
            item.item.rawValue.groupStart
              ? "before:-top-[5px] before:-inset-x-[3px] mt-[9px] before:absolute before:h-px before:bg-border"
              : ""
          }
          onPointerEnter={() => preview(item.item.rawValue.value)}
          onFocus={() => preview(item.item.rawValue.value)}
        >
          {item.item.rawValue.label}
        </SelectItem>
      )}
    >
      <SelectTrigger aria-label="Font weight">
        <SelectValue<WeightOption>>{(state) => state.selectedOption()?.label}</SelectValue>
      </SelectTrigger>
      <SelectContent />
    </Select>
  );
}
