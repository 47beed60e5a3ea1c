import { Icon } from "@ui/icons";
import { Button, CloseButton } from "@ui/kit";
import { createUniqueId, type JSX, onCleanup, onMount, Show } from "solid-js";
import { wrapFocus } from "../../boards/anchored";
import { trackBoardSettingsAnchor } from "./placement";

/** Gives the keyboard back to what has opened a board's options, or to what stands nearest to it. */
function focusBoardOptions(boardId: string, anchor: HTMLElement | undefined): void {
  const places = [
    `[data-board-options="${boardId}"]`,
    ".board-folder-main",
    ".board-sidebar [aria-pressed]",
    "[data-board-heading]",
  ];
  const found = places.map((place) => document.querySelector<HTMLElement>(place));
  [anchor, ...found].find((place) => place?.isConnected)?.focus({ preventScroll: true });
}

/** What all popovers about one board share: their place, the keyboard, and how they close. */
export function BoardSettingsPopover(props: {
  view: "menu" | "edit" | "people" | "leave" | "delete";
  /** The element beside which it stands; without one it stands in the middle. */
  anchor: HTMLElement | undefined;
  boardId: string;
  /** Waits for the service. */
  busy?: boolean;
  /** Gets the keyboard first. */
  first(): HTMLElement | undefined;
  /** One step back, or out. */
  onEscape(): void;
  onClose(): void;
  /** Another of these popovers takes its place. */
  isNavigating(): boolean;
  label: string;
  children: JSX.Element;
}) {
  const { anchor, boardId } = props;
  let panel!: HTMLElement;
  const placement = trackBoardSettingsAnchor(
    () => anchor,
    () => panel,
    () => props.onClose(),
  );
  onMount(() => requestAnimationFrame(() => (props.first() ?? panel).focus({ preventScroll: true })));
  const { isNavigating } = props;
  // In the next turn: another popover may follow, and the list may lose the board.
  onCleanup(() => setTimeout(() => isNavigating() || focusBoardOptions(boardId, anchor)));
  const onKeyDown = (event: KeyboardEvent) => {
    wrapFocus(event, panel);
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    props.onEscape();
  };
  return (
    <div class="fixed inset-0 z-50">
      <button
        type="button"
        tabIndex={-1}
        aria-label="Close board options"
        class="board-settings-dismiss-layer absolute inset-0 size-full cursor-default"
        onClick={() => props.onClose()}
      />
      <section
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={props.label}
        aria-busy={props.busy}
        tabIndex={-1}
        data-view={props.view}
        data-placement={placement()?.placement}
        data-positioned="true"
        class="board-settings-popover fixed flex flex-col overflow-y-auto rounded-xl border border-border bg-background text-foreground text-xs shadow-panel outline-none"
        classList={{ invisible: !placement() }}
        style={{
          left: `${placement()?.left ?? 0}px`,
          top: `${placement()?.top ?? 0}px`,
          width: `${placement()?.width ?? 310}px`,
          "max-height": `${placement()?.maxHeight ?? 540}px`,
        }}
        onKeyDown={onKeyDown}
      >
        {props.children}
      </section>
    </div>
  );
}

/** The first row: where one came from, what this is, and the way out. */
export function BoardSettingsHead(props: {
  title: JSX.Element;
  onBack?: (() => void) | undefined;
  backLabel?: string;
  backRef?: (button: HTMLButtonElement) => void;
  disabled?: boolean;
  closeDisabled?: boolean;
  onClose(): void;
  closeRef?: (button: HTMLButtonElement) => void;
}) {
  const id = createUniqueId();
  return (
    <header class="flex h-10 shrink-0 items-center pr-1.5 pl-3">
      <Show when={props.onBack}>
        {(onBack) => (
          <Button
            ref={(button) => props.backRef?.(button)}
            variant="ghost"
            size="icon"
            aria-label={props.backLabel ?? "Back to board options"}
            disabled={props.disabled}
            class="-ml-2 mr-1 text-muted-foreground"
            onClick={() => onBack()()}
          >
            <Icon name="chevron-left" />
          </Button>
        )}
      </Show>
      <h2 id={id} class="min-w-0 flex-1 truncate font-medium text-sm">
        {props.title}
      </h2>
      <CloseButton
        ref={(button) => props.closeRef?.(button)}
        aria-label="Close board options"
        disabled={props.closeDisabled ?? props.disabled}
        class="board-settings-close"
        onClick={() => props.onClose()}
      />
    </header>
  );
}
