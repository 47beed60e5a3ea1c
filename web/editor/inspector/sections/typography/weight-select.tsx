/*
 * Offers the weights and slants of a font family as one list, and shows the one under the pointer
 * or focus on the canvas before it is chosen. The preview lives in the world, not here, so each
 * way out has to end it: closing the list, choosing, or removal of the component. Only a choice
 * that differs from the current key reaches the caller.
 */
import { FONT_WEIGHT_NAMES, parseFontStyleKey, type WeightOption } from "@document/fonts";
import { FontStyle } from "@document/world/core";
import { endTextStylePreview, previewTextStyle } from "@picture/text/style";
import { useWorld } from "@ui/controls";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "@ui/kit";
import { onCleanup } from "solid-js";

/**
 * Stands in while the family's own weights aren't known.
 */
const ALL_WEIGHTS: readonly WeightOption[] = Object.entries(FONT_WEIGHT_NAMES).map(([value, label]) => ({
  value,
  label,
}));

/**
 * Names a key that the options may lack. "700i" becomes the name of 700 followed by " Italic", and
 * a weight without a name shows its number.
 */
function weightLabel(options: readonly WeightOption[], key: string): string {
  const known = options.find(({ value }) => value === key);
  if (known) return known.label;
  const { weight, italic } = parseFontStyleKey(key);
  return `${FONT_WEIGHT_NAMES[weight] ?? weight}${italic ? " Italic" : ""}`;
}

/** The weights that the family has. The canvas shows the one under the pointer. */
export function WeightSelect(props: {
  texts: readonly number[];
  options: readonly WeightOption[];
  /** Null when the texts differ. */
  value: string | null;
  onChange: (key: string) => void;
}) {
  const world = useWorld();
  // A plain variable will do, since only handlers read it and nothing is drawn from it.
  let isOpen = false;
  const options = () => (props.options.length ? props.options : ALL_WEIGHTS);
  const endPreview = () => endTextStylePreview(world);
  // The component can go while the list is open, and no close event need follow.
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
        // Set before the preview ends, so that a late pointer event can't start another.
        isOpen = open;
        if (!open) endPreview();
      }}
      onChange={(option) => {
        isOpen = false;
        // The texts get their own style back before the choice is written, so the change starts
        // from what they really had and not from the preview.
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
