import { createUniqueId, type JSX, Show } from "solid-js";
import { cn } from "../icons/classes";
import { Icon } from "../icons/icon";
import { CloseButton } from "../kit/button";
import { Dialog, DialogContent, DialogTitle } from "../kit/dialog";
import { Shortcut } from "../kit/display";
import { fieldGround } from "../kit/field-look";

/** A box to search in. Typing stays in it; only Escape reaches what stands around. */
export function SearchField(props: {
  value: string;
  onValue: (text: string) => void;
  placeholder: string;
  /** What is searched, where the placeholder doesn't say it. */
  label?: string;
  /** The keys that lead here, shown until they are of no more use. */
  shortcut?: string;
  ref?: (input: HTMLInputElement) => void;
  class?: string;
}) {
  return (
    <div
      class={cn(
        fieldGround,
        "group/search flex h-7 min-w-0 items-center phone:h-11 phone:pl-1.5 has-[:focus-visible]:outline has-[:focus-visible]:-outline-offset-1 has-[:focus-visible]:outline-ring",
        props.class,
      )}
    >
      <Icon name="search" class="text-muted-foreground" />
      <input
        ref={(input) => props.ref?.(input)}
        type="text"
        autocomplete="off"
        spellcheck={false}
        aria-label={props.label ?? props.placeholder}
        placeholder={props.placeholder}
        value={props.value}
        class="h-full min-w-0 flex-1 bg-transparent pr-2 outline-none"
        onInput={(event) => props.onValue(event.currentTarget.value)}
        on:keydown={(event) => {
          if (event.key !== "Escape") event.stopPropagation();
        }}
      />
      <Show when={props.shortcut && !props.value}>
        <Shortcut class="pr-2 group-focus-within/search:hidden">{props.shortcut}</Shortcut>
      </Show>
    </div>
  );
}

/** A small dialog with a form. Its first text field that can be used has the focus. */
export function FormDialog(props: {
  open: boolean;
  onClose: () => void;
  title: JSX.Element;
  children?: JSX.Element;
  footer?: JSX.Element;
}) {
  const id = createUniqueId();
  return (
    <Dialog open={props.open} onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        id={id}
        showCloseButton={false}
        class="max-h-11/12 w-77 max-w-full gap-0 p-0"
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          queueMicrotask(() => {
            const first = document
              .getElementById(id)
              ?.querySelector<HTMLElement>('[data-slot="text-field-input"]:not(:disabled)');
            first?.focus({ preventScroll: true });
          });
        }}
      >
        <header class="flex h-11 shrink-0 items-center pr-2 pl-4">
          <DialogTitle class="min-w-0 flex-1 truncate">{props.title}</DialogTitle>
          <CloseButton onClick={() => props.onClose()} />
        </header>
        {props.children}
        {props.footer}
      </DialogContent>
    </Dialog>
  );
}
