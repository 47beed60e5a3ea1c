/*
 * Shows the style of the selected texts and writes each change to all of them, with values that
 * differ shown as mixed. Size, letter spacing and alignment go straight through one shared write,
 * whereas family and weight go through the font choice, which runs asynchronously. The font picker
 * reports the weights it finds, and these become the options of the weight list. Path offset and
 * sizing open history transactions of their own. Keyframe diamonds are tied to a single text, and
 * the further type settings open in a panel beside the section.
 */
import { styleTexts } from "@canvas/tools/text/text-writer";
import { fontStyleKey, type WeightOption } from "@document/fonts";
import { useLiveField } from "@document/live";
import { FontStyle, hasComponent, setComponent, TextAlign, TextBaseline } from "@document/world/core";
import { hasTextPath } from "@picture/text";
import { setTextSizing, type TextSizing, type TextStylePatch, textSizingOf } from "@picture/text/style";
import {
  firstOf,
  JoinedFields,
  LabelledRow,
  MIXED,
  PanelSection,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { LayerField, LayerKey } from "../../../layers";
import { chooseFontFamily, chooseFontStyle } from "./font-choice";
import { FontPicker } from "./font-picker";
import { LineHeightField } from "./line-height";
import { useShownTextStyle } from "./shown-style";
import { TypeSettingsPanel } from "./type-settings";
import { WeightSelect } from "./weight-select";

/**
 * The order matters: texts with captions are offered the list without its first entry, so "auto"
 * has to stay in front.
 */
const SIZINGS = [
  { value: "auto", label: "Auto width", icon: "grow-auto-width" },
  { value: "auto-height", label: "Auto height", icon: "grow-auto-height" },
  { value: "fixed", label: "Fixed size", icon: "grow-fixed-size" },
] as const satisfies readonly { value: TextSizing; label: string; icon: string }[];

/**
 * Justified text has no entry here. A text set that way leaves all three buttons unpressed, and
 * the type settings panel is where it is chosen.
 */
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
  const { Caption, Computed, TextPath } = world.components;
  // Read once, when the section is made. The handlers below keep this list, so another selection
  // needs a new section.
  const texts = [...props.selection];
  const first = firstOf(props.selection);
  /** Only a single text has keys of its own beside its values. */
  const keyed = texts.length === 1 ? first : undefined;
  // One reading serves the fields, the font lists and the settings panel, so they agree on what is
  // shown.
  const style = useShownTextStyle(texts);
  // A key listed as mixed has no common value. Controls must ask this before they use the value
  // itself, or they would show one text's value as if it held for all.
  const isMixed = (key: keyof TextStylePatch) => style().mixed?.includes(key) ?? false;
  // Hands over all texts in one call, so a change to several of them is a single undo step.
  const write = (patch: TextStylePatch) => styleTexts(world, texts, patch);

  // Empty until the font picker reports the family's weights; the weight list offers every named
  // weight until then.
  const [weights, setWeights] = createSignal<readonly WeightOption[]>([]);
  const [settings, setSettings] = createSignal(false);
  // Set by the section's ref once the element exists, and therefore passed on as a function rather
  // than as a value.
  const [anchor, setAnchor] = createSignal<HTMLElement>();

  const family = () => style().fontFamily ?? "Inter";
  // Undefined when the families differ, so that the picker ticks none of them.
  const commonFamily = () => (isMixed("fontFamily") ? undefined : family());
  const weight = () => style().fontWeight ?? "400";
  // Whatever isn't NORMAL counts as italic, and a style that isn't set counts as NORMAL.
  const isItalic = () => (style().fontStyle ?? FontStyle.NORMAL) !== FontStyle.NORMAL;

  // Weight and slant form one key, such as "700i" for a bold italic. If either differs among the
  // texts there is no common key, and null makes the list say "Mixed".
  const styleKey = () =>
    isMixed("fontWeight") || isMixed("fontStyle") ? null : fontStyleKey(weight(), isItalic());

  // With several texts this is false without a look at the path, because the offset row reads and
  // writes the first text only.
  const followsPath = useDocumentValue(() => keyed !== undefined && hasTextPath(world, first));
  // A fraction of the path, shown as a percentage with one decimal: 0.1234 reads 12.3, and typing
  // 12.5 stores 0.125.
  const pathOffset = useLiveField(Computed.textPathOffset, first, 0);
  // Without a box each word of subtitles would stand at a place of its own.
  const sizings = texts.some((text) => hasComponent(world, text, Caption)) ? SIZINGS.slice(1) : SIZINGS;
  // Read from the first text alone, while a change below goes to all of them.
  const sizing = useDocumentValue(() => textSizingOf(world, first));

  // Fields show hundredths and divide by 100 when they write: a letter spacing of 0.05 reads 5.
  // Where several texts are selected, the fields get no layer and thus show no diamond. A new
  // family is requested together with the weight and slant shown now, so that they can carry over
  // to it.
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
            <LineHeightField texts={texts} leading={style().leading} />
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
                // All texts change inside the one transaction, so a single undo brings back every
                // sizing.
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
