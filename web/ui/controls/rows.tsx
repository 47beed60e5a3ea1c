import { type ComponentProps, createUniqueId, For, type JSX, Show, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { Icon, type IconName } from "../icons/icon";
import { Button } from "../kit/button";
import { fieldGround } from "../kit/field-look";
import { ToggleSwitch } from "../kit/switch";
import { callHandler } from "./events";

/** A section of a panel: a title with its actions, and a column of rows. */
export function PanelSection(props: {
  title: JSX.Element;
  subtitle?: JSX.Element;
  actions?: JSX.Element;
  children?: JSX.Element;
  ref?: (header: HTMLElement) => void;
  class?: string;
}) {
  return (
    <>
      <header
        ref={props.ref}
        class="flex h-10 shrink-0 items-center border-t pr-2 pl-3 font-semibold has-[+div:empty]:font-normal has-[+div:empty]:text-muted-foreground"
      >
        <div class="flex min-w-0 flex-1 items-center gap-1">
          {props.title}
          {props.subtitle}
        </div>
        <Show when={props.actions}>
          <div class="flex items-center gap-1 font-normal">{props.actions}</div>
        </Show>
      </header>
      {/* An editor that is open floats elsewhere, though it stands last in here. */}
      <div
        class={cn(
          "flex w-full min-w-0 flex-col gap-2 pr-2 pl-3 *:min-w-0 [&>:nth-last-child(1_of_:not([role=dialog]))]:mb-3",
          props.class,
        )}
      >
        {props.children}
      </div>
    </>
  );
}

const RowLabel = (props: { id?: string; class?: string; children: JSX.Element }) => (
  <span
    id={props.id}
    // Two lines are as high as a control. This is the whole of what they can't hold.
    title={typeof props.children === "string" ? props.children : undefined}
    class={cn("w-16 shrink-0 text-muted-foreground text-xs leading-3.5", props.class)}
  >
    {/* A long word reaches into the gap before the control. */}
    <span class="line-clamp-2 w-full min-w-min max-w-[calc(100%+--spacing(2))]">{props.children}</span>
  </span>
);

export function LabelledRow(
  props: ComponentProps<"div"> & { label?: JSX.Element; labelClass?: string; contentClass?: string },
) {
  const [own, rest] = splitProps(props, ["label", "labelClass", "contentClass", "class", "children"]);
  return (
    <div {...rest} class={cn("flex min-h-7 items-center gap-2", own.class)}>
      <Show when={own.label !== undefined && own.label !== null}>
        <RowLabel class={own.labelClass}>{own.label}</RowLabel>
      </Show>
      <div class={cn("flex min-w-0 flex-1 items-center gap-1", own.contentClass)}>{own.children}</div>
    </div>
  );
}

/** What is on or off, in every panel. */
export function SwitchRow(props: {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Said where the pointer rests. */
  hint?: string;
  disabled?: boolean;
}) {
  return (
    <LabelledRow label={props.label} labelClass="w-auto min-w-16 shrink" title={props.hint}>
      <ToggleSwitch
        class="ml-auto"
        label={props.label}
        hideLabel
        checked={props.checked}
        disabled={props.disabled}
        onChange={props.onChange}
      />
    </LabelledRow>
  );
}

/** Fields of one matter, such as X and Y: they touch, cut by a seam. */
export function JoinedFields(props: ComponentProps<"div">) {
  return (
    <div
      {...props}
      class={cn(
        "flex min-w-0 flex-1 gap-px *:rounded-none *:first:rounded-l-md *:last:rounded-r-md",
        props.class,
      )}
    />
  );
}

/** Shows what is chosen and opens its picker. Buttons among the children act alone. */
export function PickerRow(
  props: Omit<ComponentProps<"div">, "onClick"> & {
    value: JSX.Element;
    label?: JSX.Element;
    icon?: JSX.Element;
    disabled?: boolean;
    onClick?: JSX.EventHandlerUnion<HTMLDivElement, MouseEvent>;
  },
) {
  const [own, rest] = splitProps(props, [
    "value",
    "label",
    "icon",
    "disabled",
    "onClick",
    "children",
    "class",
    "aria-expanded",
  ]);
  const valueId = createUniqueId();
  const labelId = createUniqueId();
  let opener!: HTMLButtonElement;
  return (
    <div
      {...rest}
      class={cn("flex min-h-7 items-center gap-2", own.disabled && "opacity-50", own.class)}
      aria-disabled={own.disabled}
    >
      <Show when={own.label !== undefined && own.label !== null}>
        <RowLabel id={labelId}>{own.label}</RowLabel>
      </Show>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside answers the keyboard */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button inside answers the keyboard */}
      <div
        class={cn(
          fieldGround,
          "relative flex h-7 min-w-0 flex-1 items-center overflow-hidden pl-2 has-[>:first-child:focus-visible]:outline has-[>:first-child:focus-visible]:-outline-offset-1 has-[>:first-child:focus-visible]:outline-ring [&_button]:relative [&_button]:-outline-offset-1",
          own.icon && "pl-1",
        )}
        onClick={(event) => {
          // A list that opens from the row lies elsewhere on the page, and its presses come by here.
          if (!event.currentTarget.contains(event.target as Node)) return;
          const pressed = (event.target as Element).closest("button");
          if (!own.disabled && (!pressed || pressed === opener)) callHandler(own.onClick, event);
        }}
      >
        {/* The whole box opens the picker, and a keyboard needs one button for it that holds no other. */}
        <button
          ref={opener}
          type="button"
          disabled={own.disabled}
          aria-labelledby={valueId}
          aria-describedby={labelId}
          aria-expanded={own["aria-expanded"]}
          class="absolute! inset-0 outline-none"
        />
        <Show when={own.icon}>
          <span class="pointer-events-none relative mr-1.5 grid size-5 shrink-0 place-items-center overflow-hidden rounded-xs bg-tertiary text-tertiary-foreground [&>svg]:-m-0.5">
            {own.icon}
          </span>
        </Show>
        <span id={valueId} class="pointer-events-none relative min-w-0 flex-1 truncate">
          {own.value}
        </span>
        {own.children}
      </div>
    </div>
  );
}

export type SegmentedItem<V> = {
  value: V;
  label: string;
  icon?: IconName | JSX.Element;
  iconClass?: string;
  title?: string;
  disabled?: boolean;
};

/** Joined buttons of which one is pressed. */
export function SegmentedToggle<V>(props: {
  items: readonly SegmentedItem<V>[] | (() => readonly SegmentedItem<V>[]);
  value: () => V | null | undefined;
  onChange: (value: V) => void;
  disabled?: boolean;
  /** The accessible name of the group. */
  label?: string;
  class?: string;
  buttonClass?: string;
  iconClass?: string;
}) {
  const items = () => (typeof props.items === "function" ? props.items() : props.items);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way
    <div role="group" aria-label={props.label} class={cn("flex min-w-0 flex-1 gap-px", props.class)}>
      <For each={items()}>
        {(item) => (
          <button
            type="button"
            title={item.title ?? item.label}
            aria-label={item.label}
            aria-pressed={item.value === props.value()}
            disabled={props.disabled || item.disabled}
            class={cn(
              "grid h-7 min-w-0 flex-1 basis-0 place-items-center truncate bg-input px-0.5 phone:h-11 [&>svg]:-mx-0.5 text-muted-foreground transition-colors duration-leave first:rounded-l-md last:rounded-r-md hover:bg-input-hover hover:text-foreground hover:duration-0 focus-visible:-outline-offset-1 disabled:pointer-events-none disabled:opacity-50 aria-pressed:bg-inset aria-pressed:text-inset-foreground",
              props.buttonClass,
            )}
            onClick={() => props.onChange(item.value)}
          >
            {item.icon === undefined || item.icon === null ? (
              item.label
            ) : typeof item.icon === "string" ? (
              <Icon name={item.icon as IconName} class={cn(props.iconClass, item.iconClass)} />
            ) : (
              item.icon
            )}
          </button>
        )}
      </For>
    </div>
  );
}

export function StepperButtons(props: {
  onDecrement: () => void;
  onIncrement: () => void;
  decrementLabel?: string;
  incrementLabel?: string;
  class?: string;
}) {
  return (
    <div class={cn("grid grid-cols-2 gap-px", props.class)}>
      <Button
        variant="secondary"
        class="rounded-r-none bg-input px-0 hover:bg-input-hover focus-visible:-outline-offset-1"
        aria-label={props.decrementLabel ?? "Decrease"}
        title={props.decrementLabel}
        onClick={() => props.onDecrement()}
      >
        <Icon name="minus" />
      </Button>
      <Button
        variant="secondary"
        class="rounded-l-none bg-input px-0 hover:bg-input-hover focus-visible:-outline-offset-1"
        aria-label={props.incrementLabel ?? "Increase"}
        title={props.incrementLabel}
        onClick={() => props.onIncrement()}
      >
        <Icon name="plus-add" />
      </Button>
    </div>
  );
}
