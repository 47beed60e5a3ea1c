/*
 * Styles the parts of Kobalte's checkbox and puts them together in `LabelledCheckbox`. The root's
 * state reaches the parts as data attributes, which the classes select on.
 */
import * as Kobalte from "@kobalte/core/checkbox";
import { type ComponentProps, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { part } from "./part";

export const Checkbox = part(Kobalte.Root, "checkbox", "relative inline-flex items-center");
/**
 * Being the `peer`, it has to stand before the control among the same siblings, or the control's
 * focus outline won't show.
 */
export const CheckboxInput = part(Kobalte.Input, "checkbox-input", "peer");

/**
 * The tick is a 7 by 4 px box with only its left and bottom borders, turned by 45 degrees. When
 * indeterminate it loses height, turn and left border, which leaves a dash.
 */
export function CheckboxControl(props: ComponentProps<typeof Kobalte.Control<"div">>) {
  return (
    <Kobalte.Control
      data-slot="checkbox-control"
      {...props}
      class={cn(
        "grid size-3.5 shrink-0 place-items-center rounded-xs border border-border-input text-primary-foreground outline-offset-1 hover:brightness-115 peer-focus-visible:outline peer-focus-visible:outline-ring data-[checked]:border-0 data-[indeterminate]:border-0 data-[checked]:bg-primary data-[indeterminate]:bg-primary data-[disabled]:opacity-50",
        props.class,
      )}
    >
      <Kobalte.Indicator class="group grid place-items-center">
        <span class="-mt-0.5 h-1 w-[7px] -rotate-45 border-current border-b-[1.5px] border-l-[1.5px] group-data-[indeterminate]:mt-0 group-data-[indeterminate]:h-0 group-data-[indeterminate]:rotate-0 group-data-[indeterminate]:border-l-0" />
      </Kobalte.Indicator>
    </Kobalte.Control>
  );
}

export const CheckboxLabel = part(
  Kobalte.Label,
  "checkbox-label",
  "select-none pl-2 text-xs data-[disabled]:pointer-events-none data-[disabled]:cursor-not-allowed data-[invalid]:text-destructive-text data-[disabled]:opacity-50",
);

/** A whole checkbox with its label, as high as other controls. */
export function LabelledCheckbox(
  props: Omit<ComponentProps<typeof Kobalte.Root<"div">>, "children"> & { label: string },
) {
  // Everything else, such as the checked state and its handler, goes to the root.
  const [own, rest] = splitProps(props, ["label", "class"]);
  return (
    <Checkbox {...rest} class={cn("min-h-7 phone:min-h-11", own.class)}>
      <CheckboxInput />
      <CheckboxControl />
      <CheckboxLabel>{own.label}</CheckboxLabel>
    </Checkbox>
  );
}
