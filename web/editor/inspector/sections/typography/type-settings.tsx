/*
 * Builds the floating panel of finer text settings and turns each control into a small style
 * patch. The controls read the combined style of the texts, where a field listed as mixed shows no
 * single value, and all writes go through styleTexts with the current ids. Two helpers make most
 * of the rows, one for choices and one for measures, while the font features are edited as one
 * string.
 */
import { styleTexts } from "@canvas/tools/text/text-writer";
import {
  outlineGeneration,
  parseOpenTypeFeatures,
  resolveLocalFontFace,
  toggleOpenTypeFeature,
  unsupportedOpenTypeFeatures,
} from "@document/fonts";
import {
  FontStyle,
  ListStyle,
  TextAlign,
  TextCase,
  TextDecoration,
  TextPosition,
  VerticalTrim,
} from "@document/world/core";
import type { TextStylePatch, TextStyleSummary } from "@picture/text/style";
import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  JoinedFields,
  LabelledRow,
  MIXED,
  NumberField,
  type SegmentedItem,
  SegmentedToggle,
  type Shared,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { For, type JSX, Show } from "solid-js";

const PANEL_WIDTH = 264;

/**
 * Creates a real DOM element on each call, which matters for the lists below.
 */
const glyphs = (text: string, style?: JSX.CSSProperties) => <span style={style}>{text}</span>;

const ALIGNMENTS: SegmentedItem<number>[] = [
  { value: TextAlign.LEFT, label: "Align left", icon: "text.align-left" },
  { value: TextAlign.CENTER, label: "Align center", icon: "text.align-center" },
  { value: TextAlign.RIGHT, label: "Align right", icon: "text.align-right" },
  { value: TextAlign.JUSTIFY, label: "Justified", icon: "text.align-justify" },
];
/**
 * A function and not a constant, because its icons are DOM elements and an element can be in only
 * one place at a time. Each call gives new ones. ALIGNMENTS names its icons by string and can
 * therefore be shared.
 */
const TRIMS = (): SegmentedItem<number>[] => [
  { value: VerticalTrim.STANDARD, label: "Standard — the font's line box", icon: glyphs("Ag") },
  {
    value: VerticalTrim.TIGHT,
    label: "Tight — the box hugs the letters",
    icon: glyphs("A", { "text-decoration": "underline", "text-underline-offset": "2px" }),
  },
];
const CASES = (): SegmentedItem<number>[] => [
  { value: TextCase.ORIGINAL, label: "As typed", icon: glyphs("—") },
  { value: TextCase.UPPER, label: "Uppercase", icon: glyphs("AG") },
  { value: TextCase.LOWER, label: "Lowercase", icon: glyphs("ag") },
  { value: TextCase.TITLE, label: "Title case", icon: glyphs("Ag") },
  { value: TextCase.SMALL_CAPS, label: "Small caps", icon: glyphs("AG", { "font-size": "8px" }) },
];
const DECORATIONS = (): SegmentedItem<number>[] => [
  { value: TextDecoration.NONE, label: "None", icon: glyphs("—") },
  { value: TextDecoration.UNDERLINE, label: "Underline", icon: "text-underline" },
  { value: TextDecoration.STRIKETHROUGH, label: "Strikethrough", icon: "text-strikethrough" },
];
const POSITIONS = (): SegmentedItem<number>[] => [
  { value: TextPosition.SUBSCRIPT, label: "Subscript", icon: glyphs("A₂") },
  { value: TextPosition.NORMAL, label: "Normal", icon: glyphs("A2") },
  { value: TextPosition.SUPERSCRIPT, label: "Superscript", icon: glyphs("A²") },
];
const LISTS = (): SegmentedItem<number>[] => [
  { value: ListStyle.NONE, label: "None", icon: glyphs("—") },
  { value: ListStyle.BULLET, label: "Bulleted list", icon: "list-unordered" },
  { value: ListStyle.NUMBER, label: "Numbered list", icon: "list-ordered" },
];
/**
 * The values are written to hangingList as they are. When reading, anything above 0 selects the
 * second item.
 */
const MARKERS = (): SegmentedItem<number>[] => [
  { value: 0, label: "Markers inside the box", icon: glyphs("Inside") },
  { value: 1, label: "Hanging list — markers in the margin", icon: glyphs("Hanging") },
];

type SettingsProps = {
  /** The text whose font is asked what it can show. */
  eid: number;
  /**
   * The texts that each change is written to.
   */
  eids: readonly number[];
  style: TextStyleSummary;
};

/** The finer settings of texts: case, decoration, font features, lists and paragraphs. */
export function TypeSettingsPanel(
  props: SettingsProps & {
    open: boolean;
    /**
     * A function, since the element may not be there yet when the panel is set up.
     */
    anchorRef: () => HTMLElement | undefined;
    onClose: () => void;
  },
) {
  return (
    <FloatingPanel open={props.open} anchorRef={props.anchorRef} width={PANEL_WIDTH}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>Type settings</FloatingPanelTitle>
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <FloatingPanelContent>
        <TypeSettings eid={props.eid} eids={props.eids} style={props.style} />
      </FloatingPanelContent>
    </FloatingPanel>
  );
}

/**
 * The keys of the patch whose values are numbers. A string field such as fontFamily maps to never
 * and falls out of the union, and -? keeps undefined from entering it. This stops choice and
 * measure from being given a key that they would fill with the wrong type.
 */
type NumberKey = {
  [K in keyof TextStylePatch]-?: TextStylePatch[K] extends number | undefined ? K : never;
}[keyof TextStylePatch];

function TypeSettings(props: SettingsProps) {
  const world = useWorld();
  // The ids are read when the write happens, so a change goes to the texts that are selected at
  // that moment.
  const write = (patch: TextStylePatch) => styleTexts(world, props.eids, patch);
  // A style without a mixed list counts as having no differing fields.
  const isMixed = (key: keyof TextStylePatch) => props.style.mixed?.includes(key) ?? false;
  const listStyle = () => props.style.listStyle ?? ListStyle.NONE;

  // Null leaves the toggle without a chosen item when the texts differ. A field that is absent
  // shows the item whose value is 0.
  const choice = (label: string, key: NumberKey, items: readonly SegmentedItem<number>[]) => (
    <LabelledRow label={label}>
      <SegmentedToggle
        label={label}
        items={items}
        value={() => (isMixed(key) ? null : (props.style[key] ?? 0))}
        onChange={(value) => write({ [key]: value })}
      />
    </LabelledRow>
  );
  // Rounding is for display only: a stored 12.4 shows as 12 and stays 12.4 until somebody writes
  // the field. Negative input is written as 0.
  const measure = (label: string, key: NumberKey, icon: "text.line-height" | "text.letter-spacing") => (
    <MeasureField
      label={label}
      icon={icon}
      value={isMixed(key) ? MIXED : Math.round(props.style[key] ?? 0)}
      onNumber={(value) => write({ [key]: Math.max(0, value) })}
    />
  );
  // The rows for markers and list spacing also appear when the texts differ in list style, since
  // some of them may then be lists. Setting these fields writes to the other texts as well.
  return (
    <>
      {choice("Alignment", "textAlign", ALIGNMENTS)}
      {choice("Vertical trim", "verticalTrim", TRIMS())}
      {choice("Case", "textCase", CASES())}
      {choice("Decoration", "textDecoration", DECORATIONS())}
      {choice("Position", "textPosition", POSITIONS())}
      <FontFeatures {...props} isMixed={isMixed("openType")} onChange={(openType) => write({ openType })} />
      {choice("List style", "listStyle", LISTS())}
      <Show when={isMixed("listStyle") || listStyle() !== ListStyle.NONE}>
        <LabelledRow label="Markers">
          <SegmentedToggle
            label="Markers"
            items={MARKERS()}
            value={() => (isMixed("hangingList") ? null : (props.style.hangingList ?? 0) > 0 ? 1 : 0)}
            onChange={(hangingList) => write({ hangingList })}
          />
        </LabelledRow>
        <LabelledRow label="List spacing">
          {measure("List spacing", "listSpacing", "text.line-height")}
        </LabelledRow>
      </Show>
      <LabelledRow label="Paragraph">
        <JoinedFields>
          {measure("Paragraph spacing", "paragraphSpacing", "text.line-height")}
          {measure("Paragraph indent", "paragraphIndent", "text.letter-spacing")}
        </JoinedFields>
      </LabelledRow>
    </>
  );
}

const MeasureField = (props: {
  label: string;
  icon: "text.line-height" | "text.letter-spacing";
  /**
   * MIXED reaches the number field as null together with the placeholder "Mixed", so no number is
   * shown that holds for only some of the texts.
   */
  value: Shared<number>;
  onNumber: (value: number) => void;
}) => (
  <NumberField
    aria-label={props.label}
    icon={<Icon name={props.icon} />}
    value={props.value === MIXED ? null : (props.value as number)}
    placeholder={props.value === MIXED ? "Mixed" : undefined}
    step={1}
    min={0}
    sliderEnabled
    autoSelect
    limitEvents
    skipEmpty
    onNumber={props.onNumber}
  />
);

/** The font features that a text names, each on or off. */
function FontFeatures(props: SettingsProps & { isMixed: boolean; onChange: (openType: string) => void }) {
  // Each call makes new pairs, so For rebuilds the buttons when the style changes. The buttons
  // rely on that, as their tag and state are plain values taken from the pair.
  const features = () => Object.entries(parseOpenTypeFeatures(props.style.openType));
  /** Tags that the font can't show; none while nobody knows the font. */
  const unsupported = useDocumentValue(() => {
    // The result isn't used. The call makes the check depend on it, so that an answer given before
    // the font was known can be replaced.
    outlineGeneration();
    const { fontFamily = "Inter", fontWeight, fontStyle, fontSize = 16, openType } = props.style;
    // Without features there is nothing to check, and the font isn't looked up.
    if (!openType) return "";
    const isItalic = (fontStyle ?? FontStyle.NORMAL) !== FontStyle.NORMAL;
    // A missing weight becomes NaN as a number and so falls back to 400, while "700" gives 700.
    const face = resolveLocalFontFace(fontFamily, Number(fontWeight) || 400, isItalic, fontSize);
    if (!face) return "";
    const available = face.font.availableFeatures ?? [];
    // Dashes are removed, so that a tag written as "-liga" is checked as "liga" and a feature that
    // is turned off can be marked too. The tags are joined into a string because two equal strings
    // compare as the same value, which two equal arrays don't.
    return unsupportedOpenTypeFeatures(openType.replaceAll("-", ""), available).join();
  });
  // A tag that the font lacks gets that message whether it is on or off. When none are lacking,
  // splitting the empty string gives one empty entry, which matches no tag.
  const titleOf = (tag: string, on: boolean) =>
    unsupported().split(",").includes(tag)
      ? `${props.style.fontFamily ?? "This font"} has no ${tag} — it doesn’t show`
      : on
        ? `${tag} on — click to turn off`
        : `${tag} off — click to turn on`;
  // The row is there only if a feature is named or the texts differ. When they differ, the word
  // "Mixed" replaces the buttons, because a click toggles a tag within one string and here there
  // isn't a common one.
  return (
    <Show when={props.isMixed || features().length}>
      <LabelledRow label="OpenType" contentClass="flex-wrap">
        <Show
          when={!props.isMixed}
          fallback={
            <span class="flex h-7 flex-1 items-center rounded-md bg-input px-2 text-muted-foreground">
              Mixed
            </span>
          }
        >
          <For each={features()}>
            {([tag, on]) => (
              <button
                type="button"
                aria-label={`OpenType ${tag}`}
                aria-pressed={on}
                title={titleOf(tag, on)}
                class={cn(
                  "h-7 rounded-md bg-input px-2 font-mono text-muted-foreground hover:bg-input-hover hover:text-foreground aria-pressed:bg-inset aria-pressed:text-inset-foreground",
                  unsupported().split(",").includes(tag) && "line-through opacity-50",
                )}
                onClick={() => props.onChange(toggleOpenTypeFeature(props.style.openType, tag))}
              >
                {tag}
              </button>
            )}
          </For>
        </Show>
      </LabelledRow>
    </Show>
  );
}
