/*
 * Builds the kit's switch from Kobalte's parts, which can be put together by hand or taken whole
 * as `ToggleSwitch`. The root keeps the state, the input takes focus and keys, and the track and
 * thumb follow by data attributes.
 */
import * as Kobalte from "@kobalte/core/switch";
import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { part } from "./part";

/**
 * Track and thumb must be given the same variant, as their sizes are matched.
 */
type Variant = { variant?: "default" | "compact" };

export const Switch = part(Kobalte.Root, "switch", "relative inline-flex items-center gap-2");

/**
 * Its focus ring comes from `peer` classes, so it must follow `SwitchInput` as a sibling.
 */
export const SwitchControl = part(
  Kobalte.Control as (props: ComponentProps<typeof Kobalte.Control<"div">> & Variant) => JSX.Element,
  "switch-control",
  (props) =>
    cn(
      "relative h-4 w-7 shrink-0 rounded-full bg-border-input outline-offset-1 transition-colors duration-slide hover:brightness-115 peer-focus-visible:outline peer-focus-visible:outline-ring data-[checked]:bg-primary data-[disabled]:opacity-50 phone:h-7 phone:w-12",
      props.variant === "compact" && "h-3.5 w-6",
    ),
  ["variant"],
);

/**
 * The thumb's way leaves 2px at either end. In the 28px track a 12px thumb goes from 2 to 14 and
 * ends at 26; in the compact 24px one a 10px thumb goes from 2 to 12 and ends at 22. Change a size
 * and its way together.
 */
export const SwitchThumb = part(
  Kobalte.Thumb as (props: ComponentProps<typeof Kobalte.Thumb<"div">> & Variant) => JSX.Element,
  "switch-thumb",
  (props) =>
    cn(
      "absolute top-0.5 left-0.5 size-3 rounded-full bg-white transition-transform duration-slide data-[checked]:translate-x-3 phone:size-6 phone:data-[checked]:translate-x-5",
      props.variant === "compact" && "size-2.5 data-[checked]:translate-x-2.5",
    ),
  ["variant"],
);

/** The hidden input. Focusing it leaves the page where it is, unless the caller asks for scrolling. */
export function SwitchInput(props: ComponentProps<typeof Kobalte.Input<"input">>) {
  const [own, rest] = splitProps(props, ["class", "ref"]);
  return (
    <Kobalte.Input
      data-slot="switch-input"
      {...rest}
      ref={(input: HTMLInputElement) => {
        // Kept before it is replaced, or the new function would call itself without end. The
        // caller's options are spread last, so `preventScroll: false` still scrolls.
        const focus = input.focus.bind(input);
        input.focus = (options) => focus({ preventScroll: true, ...options });
        // Our ref takes the place of the caller's, which is passed the element here.
        if (typeof own.ref === "function") (own.ref as (element: HTMLInputElement) => void)(input);
      }}
      class={cn("peer", own.class)}
    />
  );
}

export const SwitchLabel = part(
  Kobalte.Label,
  "switch-label",
  "select-none text-sm data-[disabled]:pointer-events-none data-[invalid]:text-destructive-text data-[disabled]:opacity-50",
);

/** A whole switch. `label` is its name; it stands beside the track unless `hideLabel` is set. */
export function ToggleSwitch(
  props: Omit<ComponentProps<typeof Kobalte.Root<"div">>, "children"> &
    Variant & { label: string; hideLabel?: boolean },
) {
  // The name is given once: by the visible label, or by `aria-label` when that is hidden.
  const [own, rest] = splitProps(props, ["label", "hideLabel", "variant"]);
  return (
    <Switch {...rest}>
      <SwitchInput aria-label={own.hideLabel ? own.label : undefined} />
      <SwitchControl variant={own.variant}>
        <SwitchThumb variant={own.variant} />
      </SwitchControl>
      {!own.hideLabel && <SwitchLabel>{own.label}</SwitchLabel>}
    </Switch>
  );
}
