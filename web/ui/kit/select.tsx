/*
 * Dresses Kobalte's select in the looks of the kit's fields and menus, and offers `ChoiceSelect`,
 * a ready one made from a list of plain choices. The caller owns the value: `ChoiceSelect` finds
 * the matching choice, hands it to Kobalte, and reports a different pick through `onChange`. While
 * the list is open, its rows report what is pointed at or focused as a preview, which is taken
 * back on closing.
 */
import * as Kobalte from "@kobalte/core/select";
import { type ComponentProps, Show, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { Icon, type IconName } from "../icons/icon";
import { fieldGround, fieldLine } from "./field-look";
import { menuLook } from "./menu-look";
import { part } from "./part";
import { keepReadable } from "./top-layer";

/** A list that is wider than its trigger begins at the same edge. */
const Root = ((props: object) => (
  <Kobalte.Root placement="bottom-start" {...(props as ComponentProps<typeof Kobalte.Root>)} />
)) as typeof Kobalte.Root;
/**
 * `min-w-0` lets the select shrink in a flex row, so that a long value is cut short instead of
 * widening the row.
 */
export const Select = part(Root, "select", "min-w-0");
export const SelectValue = part(Kobalte.Value, "select-value", "min-w-0 flex-1 truncate text-left");
export const SelectSection = part(Kobalte.Section, "select-section", menuLook.heading);

const triggerLook = cn(
  fieldGround,
  fieldLine,
  "flex h-7 w-full min-w-0 items-center pl-2 text-xs phone:h-11 phone:pl-3 data-[expanded]:bg-input-hover disabled:pointer-events-none disabled:opacity-50",
);

export function SelectTrigger(props: ComponentProps<typeof Kobalte.Trigger<"button">>) {
  const [own, rest] = splitProps(props, ["class", "children"]);
  return (
    <Kobalte.Trigger data-slot="select-trigger" {...rest} class={cn(triggerLook, own.class)}>
      {own.children}
      <Kobalte.Icon class="flex shrink-0 text-muted-foreground">
        <Icon name="chevron-down" />
      </Kobalte.Icon>
    </Kobalte.Trigger>
  );
}

export function SelectContent(props: ComponentProps<typeof Kobalte.Content<"div">>) {
  // Children stand above the list and don't scroll with it. The listbox is left empty because
  // Kobalte fills it through the root's `itemComponent`. The padding moves from the panel to the
  // listbox, which does the scrolling. With rows of 28px, its 296px hold 3px of padding, ten whole
  // rows (280px) and 13px of the eleventh.
  const [own, rest] = splitProps(props, ["class", "children"]);
  return (
    <Kobalte.Portal ref={keepReadable as never}>
      <Kobalte.Content
        data-slot="select-content"
        {...rest}
        class={cn(menuLook.content, "min-w-[var(--kb-popper-anchor-width)] p-0", own.class)}
      >
        {own.children}
        {/* The last row in sight is a half one, which says that there are more. */}
        <Kobalte.Listbox class="max-h-[min(296px,var(--kb-popper-content-available-height))] overflow-y-auto p-[3px] outline-none" />
      </Kobalte.Content>
    </Kobalte.Portal>
  );
}

export function SelectItem(props: ComponentProps<typeof Kobalte.Item<"li">>) {
  // The caller's `item`, which Kobalte hands to `itemComponent`, passes on in `rest`; the row
  // can't work without it.
  const [own, rest] = splitProps(props, ["class", "children"]);
  return (
    <Kobalte.Item data-slot="select-item" {...rest} class={cn(menuLook.item, "pl-7", own.class)}>
      <Kobalte.ItemIndicator class="absolute left-0.5 flex">
        <Icon name="confirm-check" class="text-muted-foreground group-data-[highlighted]/item:text-inherit" />
      </Kobalte.ItemIndicator>
      <Kobalte.ItemLabel class="flex min-w-0 flex-1 items-center gap-1 truncate">
        {own.children}
      </Kobalte.ItemLabel>
    </Kobalte.Item>
  );
}

export type Choice<V extends string | number> = {
  /**
   * Must be unique in its list: the first choice with a value is the one shown as chosen.
   */
  value: V;
  /**
   * Also the text that typing in the list is matched against.
   */
  label: string;
  /** Says more about the choice, muted at the right. */
  detail?: string;
  /** The same where there is room for it: in the list alone. */
  hint?: string;
  /** A colour that stands for the choice. */
  swatch?: string;
  /**
   * Drawn in the list alone; the trigger has an icon of its own.
   */
  icon?: IconName;
  disabled?: boolean;
};

/**
 * Shared by the rows and the trigger, so a detail shows in both. Without one it leaves no gap.
 */
const ChoiceDetail = (props: { choice: { detail?: string } }) => (
  <Show when={props.choice.detail}>
    <span class="ml-auto shrink-0 pl-2 font-figures text-muted-foreground group-data-[highlighted]/item:text-inherit">
      {props.choice.detail}
    </span>
  </Show>
);

/**
 * A whole select from a list of choices. With no choice of that value it shows `placeholder`, so "Mixed" is a matter
 * of giving a value that is none of them. `onPreview` hears which choice the pointer or the arrow keys stand on, and
 * null when the list closes.
 */
export function ChoiceSelect<V extends string | number>(props: {
  value: V | null | undefined;
  choices: readonly Choice<V>[];
  /**
   * Called only for a value other than the present one. With `value` 2, picking 2 again is silent;
   * with a value that is none of the choices, picking any of them is reported.
   */
  onChange: (value: V) => void;
  /**
   * Names the trigger for screen readers and isn't drawn.
   */
  label: string;
  icon?: IconName;
  placeholder?: string;
  disabled?: boolean;
  class?: string;
  onPreview?: (value: V | null) => void;
  onOpenChange?: (open: boolean) => void;
}) {
  // Must be null and not undefined when nothing matches: Kobalte takes undefined to mean that it
  // keeps the value itself. With choices 1 and 2 and a value of 3 this is null, and the
  // placeholder shows.
  const chosen = () => props.choices.find((choice) => choice.value === props.value) ?? null;
  return (
    <Select<Choice<V>>
      value={chosen()}
      options={props.choices as Choice<V>[]}
      optionValue="value"
      optionTextValue="label"
      optionDisabled="disabled"
      onChange={(choice) => choice && choice.value !== props.value && props.onChange(choice.value)}
      onOpenChange={(open) => {
        // The preview ends before the caller hears of the closing, so its handler doesn't meet a
        // previewed value.
        if (!open) props.onPreview?.(null);
        props.onOpenChange?.(open);
      }}
      placeholder={<span class="text-muted-foreground">{props.placeholder ?? "Mixed"}</span>}
      disabled={props.disabled}
      disallowEmptySelection
      gutter={4}
      class={cn("flex-1", props.class)}
      itemComponent={(item) => (
        <SelectItem
          item={item.item}
          onPointerEnter={() => props.onPreview?.(item.item.rawValue.value)}
          onFocus={() => props.onPreview?.(item.item.rawValue.value)}
        >
          <Show when={item.item.rawValue.icon}>{(name) => <Icon name={name()} />}</Show>
          <Show when={item.item.rawValue.swatch}>
            {(colour) => (
              <i
                class="mr-1.5 size-3 shrink-0 rounded-full inset-ring inset-ring-white/16"
                style={{ background: colour() }}
              />
            )}
          </Show>
          {item.item.rawValue.label}
          <Show when={item.item.rawValue.hint}>
            {(hint) => (
              <span class="truncate pl-1 text-muted-foreground group-data-[highlighted]/item:text-inherit">
                {hint()}
              </span>
            )}
          </Show>
          <ChoiceDetail choice={item.item.rawValue} />
        </SelectItem>
      )}
    >
      <SelectTrigger aria-label={props.label} class={props.icon && "pl-0"}>
        <Show when={props.icon}>{(name) => <Icon name={name()} class="text-muted-foreground" />}</Show>
        <SelectValue<Choice<V>> class="flex">
          {(state) => (
            <Show when={state.selectedOption()}>
              {(choice) => (
                <>
                  <span class="truncate">{choice().label}</span>
                  <ChoiceDetail choice={choice()} />
                </>
              )}
            </Show>
          )}
        </SelectValue>
      </SelectTrigger>
      <SelectContent />
    </Select>
  );
}
