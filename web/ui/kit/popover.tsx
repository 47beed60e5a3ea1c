/*
 * Gives Kobalte's popover the kit's panel look, a portal and a `FocusHold`.
 */
import * as Kobalte from "@kobalte/core/popover";
import { type ComponentProps, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { FocusHold } from "./dialog";

export function Popover(props: Kobalte.PopoverRootProps) {
  // The gap of 4px is a default; it stands before the spread, so a caller may set another.
  return <Kobalte.Root gutter={4} {...props} />;
}

export const PopoverTrigger = Kobalte.Trigger;
export const PopoverTitle = Kobalte.Title;

/**
 * The children are taken out so that `FocusHold` can stand before them inside the content.
 */
export function PopoverContent(props: ComponentProps<typeof Kobalte.Content<"div">>) {
  const [own, rest] = splitProps(props, ["class", "children"]);
  return (
    <Kobalte.Portal>
      <Kobalte.Content
        data-slot="popover"
        {...rest}
        class={cn(
          "z-50 flex w-66 flex-col rounded-xl border border-border bg-background text-foreground shadow-panel outline-none data-[closed]:animate-leave",
          own.class,
        )}
      >
        <FocusHold />
        {own.children}
      </Kobalte.Content>
    </Kobalte.Portal>
  );
}
