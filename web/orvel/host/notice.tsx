import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { For, type JSX, onMount, Show } from "solid-js";

/** Stands over Orvel's empty wall when it can't be opened, with what to do about it. */
export function OrvelNotice(props: {
  title?: string;
  /** Without the mark, for what is still going on. */
  plain?: boolean;
  children: JSX.Element;
  /** The last one goes on. */
  actions: readonly { label: string; act(): void; disabled?: boolean }[];
}) {
  let buttons!: HTMLDivElement;
  onMount(() => {
    const { activeElement } = document;
    // The frame of a page that has ended still holds the keys.
    if (activeElement !== document.body && activeElement?.tagName !== "IFRAME") return;
    (buttons.lastElementChild as HTMLElement | null)?.focus({ preventScroll: true });
  });
  return (
    <div class="absolute inset-0 grid place-items-center p-4">
      <div
        role="alert"
        class="grid w-full max-w-90 justify-items-center gap-2 rounded-xl border border-border bg-background p-6 text-center text-sm leading-5 shadow-panel"
      >
        <Show when={!props.plain}>
          <Icon name="app-orvel" class="text-muted-foreground" />
        </Show>
        <Show when={props.title}>
          <h1 class="font-medium text-base">{props.title}</h1>
        </Show>
        <p class="text-balance text-muted-foreground">{props.children}</p>
        <div ref={buttons} class="mt-2 flex flex-wrap justify-center gap-2">
          <For each={props.actions}>
            {({ label, act, disabled }, at) => (
              <Button
                variant={!props.plain && at() === props.actions.length - 1 ? "default" : "secondary"}
                class="max-md:h-11"
                disabled={disabled}
                onClick={act}
              >
                {label}
              </Button>
            )}
          </For>
        </div>
      </div>
    </div>
  );
}
