/*
 * Gives Kobalte's text field parts and a bare `Input` one common look, built once from the shared
 * field classes.
 */
import * as Kobalte from "@kobalte/core/text-field";
import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { fieldGround, fieldLine } from "./field-look";
import { part } from "./part";

export const TextField = part(Kobalte.Root, "text-field", "grid gap-2");

/**
 * Chooses the text size only. The native `size` attribute is another thing and still passes
 * through.
 */
type Sized = { uiSize?: "default" | "compact" };

/**
 * Comes first wherever it is joined, so that later classes can override it.
 */
const input = cn(
  fieldGround,
  fieldLine,
  "h-7 w-full min-w-0 px-2 text-base phone:h-11 phone:px-3 placeholder:text-muted-foreground disabled:pointer-events-none disabled:opacity-50",
);

export const TextFieldInput = part(
  Kobalte.Input as (props: ComponentProps<typeof Kobalte.Input<"input">> & Sized) => JSX.Element,
  "text-field-input",
  (props) => cn(input, props.uiSize === "compact" && "text-sm"),
  ["uiSize"],
);

/**
 * The height is freed twice, since the `phone:h-11` of the common look would outlast a plain
 * `h-auto`.
 */
export const TextFieldTextArea = part(
  Kobalte.TextArea,
  "text-field-input",
  cn(input, "h-auto min-h-14 resize-none py-1 phone:h-auto phone:py-2.5"),
);

export const TextFieldLabel = part(
  Kobalte.Label as (props: ComponentProps<typeof Kobalte.Label<"label">> & Sized) => JSX.Element,
  "text-field-label",
  (props) =>
    cn(
      "select-none font-normal text-sm data-[disabled]:pointer-events-none data-[disabled]:cursor-not-allowed data-[invalid]:text-destructive-text data-[disabled]:opacity-50",
      props.uiSize === "compact" && "text-xs",
    ),
  ["uiSize"],
);

/** A bare input with the kit's look, for places that bring their own label. */
export function Input(props: ComponentProps<"input"> & Sized) {
  // `uiSize` must not reach the element. This input uses no Kobalte context, so it works without a
  // `TextField` around it.
  const [own, rest] = splitProps(props, ["class", "uiSize"]);
  return (
    <input
      data-slot="text-field-input"
      {...rest}
      class={cn(input, own.uiSize === "compact" ? "text-sm" : "text-xs", own.class)}
    />
  );
}
