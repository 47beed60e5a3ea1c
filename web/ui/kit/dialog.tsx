import * as Kobalte from "@kobalte/core/dialog";
import { type ComponentProps, type JSX, onCleanup, Show, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { Button, CloseButton } from "./button";
import { focusFirst, holdFocusKeeper } from "./focus";
import { part } from "./part";

export function Dialog(props: Kobalte.DialogRootProps) {
  return <Kobalte.Root data-slot="dialog" {...props} />;
}

/** A press so soon after opening was meant for the page, as the second one of a double press. */
const TOO_SOON_MS = 500;

/** The panel in the middle of the window, over a wash that dims the rest. */
export function DialogContent(
  props: ComponentProps<typeof Kobalte.Content<"div">> & { showCloseButton?: boolean; overlayClass?: string },
) {
  const [own, rest] = splitProps(props, [
    "class",
    "children",
    "showCloseButton",
    "overlayClass",
    "onPointerDownOutside",
  ]);
  let openedAt = 0;
  return (
    <Kobalte.Portal>
      <Kobalte.Overlay
        ref={() => {
          openedAt = performance.now();
        }}
        data-slot="overlay"
        class={cn(
          // The window's own bar stays free: other tabs have nothing to do with this page's question.
          "fixed inset-0 top-[var(--window-bar,0px)] z-50 bg-black/50 data-[closed]:animate-leave data-[expanded]:animate-appear",
          own.overlayClass,
        )}
      />
      <div class="pointer-events-none fixed inset-0 z-50 grid grid-cols-[minmax(0,1fr)] grid-rows-[minmax(0,1fr)] place-items-center p-4">
        <Kobalte.Content
          data-slot="dialog-content"
          {...rest}
          onPointerDownOutside={(event) => {
            if (event.detail.originalEvent.timeStamp - openedAt < TOO_SOON_MS) event.preventDefault();
            own.onPointerDownOutside?.(event);
          }}
          class={cn(
            "pointer-events-auto relative flex max-h-full w-full max-w-md flex-col gap-4 overflow-y-auto rounded-xl border border-border bg-background p-4 text-foreground shadow-panel outline-none data-[closed]:animate-leave data-[expanded]:animate-appear",
            own.class,
          )}
        >
          <FocusHold />
          {own.children}
          <Show when={own.showCloseButton !== false}>
            <Kobalte.CloseButton as={CloseButton} class="absolute top-2 right-2" />
          </Show>
        </Kobalte.Content>
      </div>
    </Kobalte.Portal>
  );
}

/** Stands inside what is open, so that it holds the keeper exactly as long as that is mounted. */
export function FocusHold() {
  const release = holdFocusKeeper();
  // The kit gives the focus back on its own in the next turn; the keeper only mends what it missed.
  onCleanup(() => release("a turn later"));
  return null;
}

export function DialogHeader(props: ComponentProps<"div">) {
  return <div {...props} class={cn("flex flex-col gap-1 text-center sm:text-left", props.class)} />;
}

export function DialogFooter(props: ComponentProps<"div">) {
  return <div {...props} class={cn("flex flex-col-reverse gap-2 sm:flex-row sm:justify-end", props.class)} />;
}

export const DialogTitle = part(Kobalte.Title, "dialog-title", "font-medium text-base");
export const DialogDescription = part(
  Kobalte.Description,
  "dialog-description",
  "text-pretty text-muted-foreground text-sm leading-[18px]",
);

/** Asks before something that matters. The cancelling button has the focus first. */
export function ConfirmDialog(props: {
  open: boolean;
  onClose: () => void;
  title: JSX.Element;
  description?: JSX.Element;
  /** A verb that says what happens: "Delete", not "OK". */
  confirmLabel: string;
  cancelLabel?: string;
  destructive?: boolean;
  busy?: boolean;
  onConfirm: () => void;
  children?: JSX.Element;
}) {
  let cancel!: HTMLButtonElement;
  return (
    <Dialog open={props.open} onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        role="alertdialog"
        class="w-77"
        showCloseButton={false}
        onOpenAutoFocus={focusFirst(() => cancel)}
      >
        <DialogHeader class="text-left">
          <DialogTitle>{props.title}</DialogTitle>
          <Show when={props.description}>
            <DialogDescription>{props.description}</DialogDescription>
          </Show>
        </DialogHeader>
        {props.children}
        <DialogFooter class="flex-row justify-end">
          <Button ref={cancel} variant="secondary" onClick={() => props.onClose()}>
            {props.cancelLabel ?? "Cancel"}
          </Button>
          <Button
            variant={props.destructive ? "destructive" : "default"}
            // It may come right under a hand that presses twice.
            class={props.destructive ? "animate-untouchable" : undefined}
            disabled={props.busy}
            onClick={() => props.onConfirm()}
          >
            {props.confirmLabel}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
