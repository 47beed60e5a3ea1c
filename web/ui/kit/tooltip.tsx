import * as Kobalte from "@kobalte/core/tooltip";
import { type ComponentProps, mergeProps, Show, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { Shortcut } from "./display";

/**
 * Shown after 600 ms; a second one right after the first shows at once. It goes as soon as the pointer leaves its
 * button, because it often covers what the pointer is on its way to.
 */
export function Tooltip(props: Kobalte.TooltipRootProps) {
  return <Kobalte.Root openDelay={600} closeDelay={0} gutter={4} ignoreSafeArea {...props} />;
}

/**
 * A closing dialog gives the focus back to its button. Without a keyboard at work, nobody asked for the button's
 * name then, and the tooltip would cover what the dialog just made.
 */
export const TooltipTrigger = ((props: {
  onFocus?: (event: FocusEvent) => void;
  onPointerDown?: (event: PointerEvent) => void;
}) => {
  const onPointerDown = (event: PointerEvent & { currentTarget: HTMLElement }) => {
    props.onPointerDown?.(event);
    // Whoever presses knows the button. A tooltip that is still on its way would cover the menu that opens.
    event.currentTarget.dispatchEvent(new PointerEvent("pointerleave"));
  };
  const onFocus = (event: FocusEvent & { currentTarget: HTMLElement }) => {
    props.onFocus?.(event);
    // Focus events can't be cancelled otherwise.
    const isPointed = document.documentElement.hasAttribute("data-pointed");
    if (isPointed || !event.currentTarget.matches(":focus-visible"))
      Object.defineProperty(event, "defaultPrevented", { value: true });
  };
  return <Kobalte.Trigger {...mergeProps(props, { onFocus, onPointerDown })} />;
}) as typeof Kobalte.Trigger;

export function TooltipContent(props: ComponentProps<"div"> & { shortcut?: string }) {
  const [own, rest] = splitProps(props, ["class", "children", "shortcut"]);
  return (
    <Kobalte.Portal>
      <Kobalte.Content
        data-slot="tooltip"
        {...rest}
        class={cn(
          "pointer-events-none! z-[70] flex min-h-6 max-w-64 select-none items-center gap-2 rounded-md border border-border bg-popover px-2 py-[3px] text-popover-foreground text-xs shadow-panel",
          own.class,
        )}
      >
        {own.children}
        <Show when={own.shortcut}>{(keys) => <Shortcut>{keys()}</Shortcut>}</Show>
      </Kobalte.Content>
    </Kobalte.Portal>
  );
}
