/*
 * Shows one file in a dialog and turns keys and buttons into calls of the caller, who owns the
 * position and passes the next tile in. While it is mounted it holds the shared preview files, so
 * that what the stage and the prefetching load is kept from one step to the next. Focus stays on
 * the dialog's content, because the arrow keys are heard there.
 */
import { Icon } from "@ui/icons";
import { Button, cn, Dialog, DialogContent, DialogTitle, focusPanel } from "@ui/kit";
import { createEffect, on, onCleanup, Show } from "solid-js";
import { FileName } from "../tiles/file-name";
import { holdPreviewFiles, type PreviewItem, prefetchPreviewNeighbours } from "./files";
import { PreviewStage } from "./stage";

export interface PreviewStep {
  sign: 1 | -1;
  /** A row up or down instead of one file back or on. */
  vertical: boolean;
}

/**
 * Looked up by `event.key`; any other key gives undefined and makes no step.
 */
const ARROWS: Record<string, PreviewStep> = {
  ArrowLeft: { sign: -1, vertical: false },
  ArrowRight: { sign: 1, vertical: false },
  ArrowUp: { sign: -1, vertical: true },
  ArrowDown: { sign: 1, vertical: true },
};

/** One file, large, with the way to its neighbours. */
export function MediaPreviewLightbox(props: {
  tile: PreviewItem;
  /** The place in the visible order, from 1, and the length of that order. */
  index: number;
  count: number;
  /** What is looked at next, the likeliest first. */
  neighbours?: readonly PreviewItem[];
  onClose: () => void;
  /**
   * Arrow keys call this at both ends of the order too: only the buttons look at `index` and
   * `count`. The caller has to cope with a step that leads nowhere.
   */
  onStep: (step: PreviewStep) => void;
  action: { label: string; disabled?: boolean; run: () => void } | null;
}) {
  // The hold begins at once, before the stage asks for anything, and its release runs on unmount.
  // Without a hold, `loadPreviewImage` remembers nothing and `returnFilm` drops each film it gets.
  onCleanup(holdPreviewFiles());
  let content!: HTMLDivElement;
  // The keys belong to the whole, whatever was pressed in it.
  const keepFocus = () => void (document.activeElement !== content && content.focus({ preventScroll: true }));
  // Deferred, since opening has its own focus handler. After a step the timer lets the new tile
  // render first: a focused button that has just become disabled, such as "Next" on the last file,
  // would no longer pass the arrow keys on.
  createEffect(
    on(
      () => props.tile.id,
      () => setTimeout(keepFocus),
      { defer: true },
    ),
  );
  // Runs again when the list changes, and the cleanup cancels a prefetch that hasn't begun. One
  // that has begun goes on.
  createEffect(() => {
    const { neighbours } = props;
    if (!neighbours?.length) return;
    const timer = setTimeout(() => prefetchPreviewNeighbours(neighbours));
    onCleanup(() => clearTimeout(timer));
  });

  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        ref={(element: HTMLDivElement) => {
          content = element;
        }}
        tabIndex={-1}
        showCloseButton={false}
        class="h-[min(88vh,920px)] w-[min(92vw,1320px)] max-w-none gap-0 overflow-clip p-0"
        onOpenAutoFocus={focusPanel}
        onPointerUp={() => setTimeout(keepFocus)}
        on:keydown={(event: KeyboardEvent) => {
          // This holds for every key, not only those handled below: Tab doesn't move the focus,
          // Space doesn't press a button or scroll, and nothing outside hears the key. A new
          // shortcut therefore has to be added here.
          event.preventDefault();
          event.stopPropagation();
          const arrow = ARROWS[event.key];
          if (arrow) props.onStep(arrow);
          else if (event.key === " " || event.key === "Escape") props.onClose();
        }}
      >
        <div class="relative flex min-h-0 flex-1 flex-col bg-canvas">
          <PreviewStage tile={props.tile} next={props.neighbours?.[0] ?? null} />
          <StageButton
            icon="chevron-left"
            label="Previous"
            class="top-1/2 left-3 -translate-y-1/2"
            disabled={props.index <= 1}
            onClick={() => props.onStep({ sign: -1, vertical: false })}
          />
          <StageButton
            icon="chevron-right"
            label="Next"
            class="top-1/2 right-3 -translate-y-1/2"
            disabled={props.index >= props.count}
            onClick={() => props.onStep({ sign: 1, vertical: false })}
          />
          <StageButton icon="close-remove" label="Close" class="top-3 right-3" onClick={props.onClose} />
        </div>
        <footer class="flex h-12 shrink-0 items-center gap-3 border-t pr-3 pl-4">
          <DialogTitle class="flex min-w-0">
            <FileName name={props.tile.name} />
          </DialogTitle>
          <span class="flex-1 whitespace-nowrap text-muted-foreground">
            {props.index} of {props.count}
          </span>
          <Show when={props.action}>
            {(action) => (
              <Button tabIndex={-1} disabled={action().disabled} onClick={() => action().run()}>
                {action().label}
              </Button>
            )}
          </Show>
        </footer>
      </DialogContent>
    </Dialog>
  );
}

/**
 * A disabled button turns invisible instead of grey, so "Previous" vanishes at `index` 1 and
 * "Next" at `index` equal to `count`.
 */
function StageButton(props: {
  icon: "chevron-left" | "chevron-right" | "close-remove";
  label: string;
  class: string;
  disabled?: boolean;
  onClick: () => void;
}) {
  return (
    <Button
      variant="ghost"
      size="icon-square"
      tabIndex={-1}
      aria-label={props.label}
      disabled={props.disabled}
      class={cn("absolute z-10 disabled:invisible", props.class)}
      onClick={() => props.onClick()}
    >
      <Icon name={props.icon} />
    </Button>
  );
}
