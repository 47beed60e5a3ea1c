/*
 * Draws the library's navigation for narrow pages: a row of chips for choosing what to show, and a
 * heading for the current choice. BoardLibraryHeader derives everything from its props and reports
 * presses through callbacks, so the choice itself lives with the caller. When a chip becomes
 * active, it scrolls its row until it is in the middle. LibraryScopeToggle is a separate pair of
 * buttons that switches between all saves and uploads in the same manner.
 */
import { Icon } from "@ui/icons";
import { createEffect, For, type JSX, on, Show } from "solid-js";
import { mediaSources } from "../pictures/sources";
import { BoardOptionsButton } from "./options-button";
import { BoardCoverImage, coversOf } from "./pictures";
import { canManageBoard, formatSaveCount, isInbox } from "./record";
import type { BoardChoice } from "./sidebar";

/**
 * Fixed to English grouping, whatever the browser's language: 12345 shows as "12,345".
 */
const grouped = new Intl.NumberFormat("en");

/** The whole library, or the person's own uploads. */
export function LibraryScopeToggle(props: {
  uploads: boolean;
  /**
   * Undefined hides the number, while 0 is shown as a count.
   */
  savesCount: number | undefined;
  uploadsCount: number | undefined;
  onAll(): void;
  onUploads(): void;
}) {
  // Pressing the scope that is already on does nothing, so the callbacks run only for a real
  // switch.
  const Scope = (scope: { on: boolean; count: number | undefined; onPress(): void; children: string }) => (
    <button
      type="button"
      aria-pressed={scope.on}
      class="flex h-7 items-center gap-1.5 bg-input px-3 text-muted-foreground text-sm transition-colors duration-leave first:rounded-l-md last:rounded-r-md hover:bg-input-hover hover:text-foreground hover:duration-0 focus-visible:-outline-offset-1 aria-pressed:bg-inset aria-pressed:text-inset-foreground"
      onClick={() => scope.on || scope.onPress()}
    >
      {scope.children}
      <Show when={scope.count !== undefined}>
        <span class="opacity-75">{grouped.format(scope.count!)}</span>
      </Show>
    </button>
  );
  return (
    <fieldset aria-label="Show" class="inline-flex gap-px">
      <Scope on={!props.uploads} count={props.savesCount} onPress={props.onAll}>
        All saves
      </Scope>
      <Scope on={props.uploads} count={props.uploadsCount} onPress={props.onUploads}>
        My uploads
      </Scope>
    </fieldset>
  );
}

function BoardStripChip(props: {
  active: boolean;
  covers: readonly (string | null | undefined)[];
  fallback: JSX.Element;
  label: string;
  locked?: boolean;
  /**
   * Gets the chip's element, which "New board" passes on to onCreate; the other chips ignore it.
   */
  onClick(chip: HTMLElement): void;
}) {
  let chip!: HTMLButtonElement;
  // Runs for the first value as well as for changes, so a board that is active from the start is
  // also brought into view.
  createEffect(
    on(
      () => props.active,
      (isActive) => {
        if (!isActive) return;
        // Measuring waits for a later task, when the chip sits in its row and its neighbours have
        // been rendered too.
        setTimeout(() => {
          // `scrollIntoView` would move the page, too.
          const strip = chip.parentElement!;
          // Centres the chip. One 100 wide that starts 500 into a row 400 wide gives 500 - (400 -
          // 100) / 2 = 350, leaving 150 free on either side. Near the ends the result can fall
          // outside the range, and the browser stops at the edge.
          const left = chip.offsetLeft - strip.offsetLeft - (strip.clientWidth - chip.offsetWidth) / 2;
          strip.scrollTo({ left, behavior: "smooth" });
        });
      },
    ),
  );
  return (
    <button
      ref={chip}
      type="button"
      aria-pressed={props.active}
      class="flex h-11 shrink-0 items-center gap-2 rounded-xl bg-background pr-3 pl-1.5 text-sm aria-pressed:bg-inset aria-pressed:text-inset-foreground"
      onClick={() => props.onClick(chip)}
    >
      <span class="grid size-8 place-items-center overflow-hidden rounded-md bg-input text-muted-foreground">
        <BoardCoverImage sources={props.covers} fallback={props.fallback} />
      </span>
      {props.label}
      <Show when={props.locked}>
        <Icon name="lock-closed-small" title="Private" class="-mx-1 text-muted-foreground" />
      </Show>
    </button>
  );
}

/** The same choices as beside a wide page, in a row above the pictures. */
export function BoardLibraryHeader(
  props: BoardChoice & { uploads: { count: number; active: boolean; open(): void } },
) {
  // The inbox gets no chip. Were it the active board, selected would find nothing, and the heading
  // would read "Boards" without a count or options.
  const listed = () => props.boards.filter((board) => !isInbox(board));
  const selected = () => listed().find(({ id }) => id === props.active);
  // Undefined unless the viewer may manage the selected board, which keeps the options button
  // away.
  const managed = () => (canManageBoard(selected(), props.viewer) ? selected() : undefined);
  // "all" counts as the whole library only for its owner; elsewhere the title falls back to
  // "Boards".
  const isWhole = () => props.active === "all" && props.own;
  const title = () => (isWhole() ? "All saves" : (selected()?.name ?? "Boards"));
  // Undefined as long as the total isn't known, and the heading then leaves the number out.
  const count = () => (isWhole() ? props.allSaves?.total : selected()?.count);
  // Open uploads take the pressed look from the other chips, even though props.active still names
  // a board.
  const isChosen = (id: string) => !props.uploads.active && props.active === id;
  // Takes the first still image of the preview. If there are only videos, or no saves yet, it
  // gives undefined and the chip has just its bookmark icon to fall back on.
  const wholeCover = () => {
    const still = props.allSaves?.preview.find(({ mediaType }) => mediaType === "image");
    return still && mediaSources.layerSource(still);
  };
  return (
    <nav aria-label={props.own ? "Your library" : "Boards"}>
      <fieldset aria-label="Boards" class="flex min-w-0 gap-2 scroll-row px-2 py-1">
        <Show when={props.allSaves}>
          <BoardStripChip
            active={isChosen("all")}
            covers={[wholeCover()]}
            fallback={<Icon name="bookmark" />}
            label="All saves"
            onClick={() => props.onSelect("all")}
          />
        </Show>
        <For each={listed()}>
          {(board) => (
            <BoardStripChip
              active={isChosen(board.id)}
              covers={coversOf(board, props.covers[board.id])}
              fallback={<Icon name="bookmark" />}
              label={board.name}
              locked={board.visibility === "private"}
              onClick={() => props.onSelect(board.id)}
            />
          )}
        </For>
        <Show when={props.own}>
          <BoardStripChip
            active={props.uploads.active}
            covers={[]}
            fallback={<Icon name="upload" />}
            label="My uploads"
            onClick={() => props.uploads.open()}
          />
        </Show>
        <Show when={props.own && props.onCreate}>
          {(onCreate) => (
            <BoardStripChip
              active={false}
              covers={[]}
              fallback={<Icon name="plus-add" />}
              label="New board"
              onClick={(chip) => onCreate()(chip)}
            />
          )}
        </Show>
      </fieldset>
      <Show when={!props.own && listed().length === 0}>
        <p class="px-3 pt-3 text-muted-foreground text-sm">No public boards yet.</p>
      </Show>
      <Show when={!props.uploads.active && (props.own || listed().length > 0)}>
        <header class="flex items-baseline gap-2 px-3 pt-4 pb-3">
          <h2 class="min-w-0 truncate font-semibold text-xl tracking-[-0.01em]">{title()}</h2>
          <Show when={count() !== undefined}>
            <span class="shrink-0 text-muted-foreground text-sm">{formatSaveCount(count()!)}</span>
          </Show>
          <Show when={isWhole() || selected()?.visibility === "private"}>
            <Icon name="lock-closed-small" title="Private" class="self-center text-muted-foreground" />
          </Show>
          <Show when={managed()}>
            {(board) => (
              <BoardOptionsButton
                board={board()}
                isOpen={props.activeOptions === board().id}
                onPress={(anchor) => props.onOptions(board(), anchor)}
                class="-my-2 ml-auto size-11 self-center"
              />
            )}
          </Show>
        </header>
      </Show>
    </nav>
  );
}
