import { cn } from "@ui/kit";
import { type ComponentProps, createSignal, onCleanup, onMount, Show, splitProps } from "solid-js";

/**
 * Scrolls upright only. A line at the top shows that something has been scrolled away. There is no scrollbar:
 * where it takes room of its own, every field would jump aside as soon as the panel grows too long.
 */
export function ScrollArea(props: ComponentProps<"div"> & { viewportRef?: (viewport: HTMLElement) => void }) {
  const [own, rest] = splitProps(props, ["class", "children", "viewportRef"]);
  const [scrolled, setScrolled] = createSignal(false);
  let viewport!: HTMLDivElement;
  onMount(() => {
    const update = () => setScrolled(viewport.scrollTop > 0);
    viewport.addEventListener("scroll", update, { passive: true });
    onCleanup(() => viewport.removeEventListener("scroll", update));
  });
  return (
    <div {...rest} class={cn("relative", own.class)}>
      <div
        ref={(element) => {
          viewport = element;
          own.viewportRef?.(element);
        }}
        data-slot="scroll-viewport"
        class="absolute inset-0 scroll-py-3 overflow-y-auto overflow-x-hidden [scrollbar-width:none]"
      >
        {own.children}
      </div>
      <Show when={scrolled()}>
        <i class="absolute inset-x-0 top-0 h-px bg-border" />
      </Show>
    </div>
  );
}
