/*
 * Builds radio groups from Kobalte's parts, each item being a hidden input, a drawn circle and a
 * label.
 */
import * as Kobalte from "@kobalte/core/radio-group";
import { type ComponentProps, splitProps } from "solid-js";
import { part } from "./part";

export const RadioGroup = part(Kobalte.Root, "radio-group", "grid gap-2");

export function RadioGroupItem(props: ComponentProps<typeof Kobalte.Item<"div">>) {
  // The input must stay before the circle: `peer` classes reach later siblings only, and the focus
  // ring depends on them.
  const [own, rest] = splitProps(props, ["children"]);
  return (
    <RadioItemRoot {...rest}>
      <Kobalte.ItemInput class="peer" />
      <Kobalte.ItemControl class="grid size-3.5 shrink-0 place-items-center rounded-full border border-border-input outline-offset-1 peer-focus-visible:outline peer-focus-visible:outline-ring data-[checked]:border-0 data-[checked]:bg-primary data-[disabled]:opacity-50">
        <Kobalte.ItemIndicator class="size-1.5 rounded-full bg-white" />
      </Kobalte.ItemControl>
      <Kobalte.ItemLabel class="select-none text-sm data-[disabled]:opacity-50">
        {own.children}
      </Kobalte.ItemLabel>
    </RadioItemRoot>
  );
}

/**
 * May stand below its user, which reads it only on rendering.
 */
const RadioItemRoot = part(
  Kobalte.Item,
  "radio-group-item",
  "relative flex items-center gap-2 phone:min-h-11",
);
