import { isDesktopApp } from "@ground/page";
import * as Kobalte from "@kobalte/core/dialog";
import { Icon } from "@ui/icons";
import { Button, CloseButton, cn, FocusHold, focusPanel } from "@ui/kit";
import { type ComponentProps, type JSX, onCleanup, onMount, type ParentProps, Show } from "solid-js";
import reel from "./reel.webp";

/**
 * The window before the application: one narrow column, and a lit stage along the lower edge. The column hangs from
 * its top, so a message that makes a card longer moves no field.
 */
export function EntryFrame(props: ParentProps) {
  return (
    <div class="flex min-h-full flex-col bg-background text-foreground text-xs">
      <Show when={!isDesktopApp()}>
        <Icon name="velk-logo" title="Velk" class="absolute top-5 left-5 size-8 p-0.5" />
      </Show>
      <main class="mx-auto grid w-82 max-w-[calc(100%-32px)] flex-1 content-start gap-4 pt-36 pb-8 max-md:pt-20">
        {props.children}
      </main>
      <div
        aria-hidden="true"
        class="h-28 shrink-0 bg-[length:auto_112px] [@media(max-height:779px)]:hidden"
        style={{ "background-image": `url(${reel})` }}
      />
    </div>
  );
}

/** The same above the application, which waits behind it. Without `onClose` the person has to answer. */
export function EntryPanel(props: ParentProps<{ label: string; onClose?: () => void }>) {
  const keepOpen = (event: Event) => event.preventDefault();
  return (
    <Kobalte.Root open onOpenChange={(open) => !open && props.onClose?.()} preventScroll={false}>
      <Kobalte.Portal>
        <Kobalte.Content
          aria-label={props.label}
          data-velk-blocking-panel
          class="fixed inset-0 top-[var(--window-bar,0px)] z-50 overflow-hidden bg-background outline-none"
          // Tabs and notices stand beside the panel; using them answers nothing.
          onInteractOutside={keepOpen}
          onEscapeKeyDown={(event) => !props.onClose && event.preventDefault()}
          // Each card takes the focus to its first field.
          onOpenAutoFocus={focusPanel}
        >
          <FocusHold />
          {/* The kit lays marks of its own behind the last element, which must not make the panel scroll. */}
          <div class="h-full overflow-y-auto">
            <EntryFrame>{props.children}</EntryFrame>
          </div>
          <Show when={props.onClose}>
            <CloseButton class="absolute top-5 right-5 size-8" onClick={() => props.onClose?.()} />
          </Show>
        </Kobalte.Content>
      </Kobalte.Portal>
    </Kobalte.Root>
  );
}

/** What is read once and without a film beside it has larger controls than the editor. */
const LARGE_CONTROLS =
  "**:data-[slot=text-field-input]:h-8 **:data-[slot=text-field-input]:text-sm **:data-[slot=select-trigger]:h-8 **:data-[slot=select-trigger]:text-sm phone:**:data-[slot=select-trigger]:h-11 phone:**:data-[slot=text-field-input]:h-11";

/** The first field of a card, or its button, has the focus as soon as the card is there. */
export function EntryCard(props: ParentProps<{ title?: string; line?: JSX.Element; class?: string }>) {
  let card!: HTMLElement;
  onMount(() => {
    const first = () =>
      card.querySelector<HTMLElement>("input, [data-slot=select-trigger]") ?? card.querySelector("button");
    // The panel around it takes the focus one turn after it opens. Whoever has chosen a field by then stays in it.
    const timer = setTimeout(() => {
      if (!card.contains(document.activeElement)) first()?.focus({ preventScroll: true });
    }, 20);
    onCleanup(() => clearTimeout(timer));
  });
  return (
    <section ref={card} class={cn("rounded-xl bg-card p-6 text-sm", LARGE_CONTROLS, props.class)}>
      <Show when={props.title}>
        <h1 class="font-medium text-xl leading-7 tracking-[-.015em]">{props.title}</h1>
        <p class="mb-5 text-muted-foreground">{props.line}</p>
      </Show>
      {props.children}
    </section>
  );
}

/** What stands below a card. */
export const EntryNote = (props: ParentProps) => (
  <p class="px-6 text-muted-foreground leading-4">{props.children}</p>
);

export function EntryButton(props: ComponentProps<typeof Button>) {
  return <Button {...props} class={cn("h-8 w-full text-sm", props.class)} />;
}

export function FormError(props: { id?: string; children?: JSX.Element }) {
  return (
    <Show when={props.children}>
      <p id={props.id} role="alert" class="text-destructive-text leading-4">
        {props.children}
      </p>
    </Show>
  );
}

export function FormNotice(props: { children?: JSX.Element }) {
  return (
    <Show when={props.children}>
      <p role="status" class="flex gap-1 leading-4">
        <Icon name="confirm-check" class="size-4 p-0 text-success" />
        <span class="min-w-0 wrap-anywhere">{props.children}</span>
      </p>
    </Show>
  );
}
