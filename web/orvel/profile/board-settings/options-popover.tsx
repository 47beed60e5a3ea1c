/*
 * Shows the menu for one board, with its picture, title, visibility and number of people above the
 * entries. Which entries appear depends on the viewer's rights, the member count and whether
 * invites are enabled. Pressing an entry only calls open() with the next view; the work is done by
 * the popover that follows. The menu reads the board from props.state and changes nothing on it.
 */
import { Icon, type IconName } from "@ui/icons";
import { CloseButton, cn } from "@ui/kit";
import { type JSX, Show } from "solid-js";
import { BOARD_INVITES_ENABLED } from "../../boards/composer-form";
import { BoardMemberAvatars, BoardThumb } from "../../boards/pictures";
import { boardTitle, canEditBoard } from "../../boards/record";
import { useOrvel } from "../../root/context";
import { BoardSettingsPopover } from "./frame";
import { type OptionsState, useBoardSettings } from "./state";

/**
 * Editors see "Shared" in place of these labels.
 */
const PRIVACY = { private: "Private", unlisted: "Unlisted", public: "Public" };

/** What can be done about a board. */
export function BoardOptionsPopover(props: { state: OptionsState }) {
  const { viewer } = useOrvel();
  const { options, open } = useBoardSettings();
  // Reading the board through a function keeps the menu up to date when props.state changes; a
  // plain constant would hold the first board.
  const board = () => props.state.board;
  // A board without a count is taken to have one person. It then reads "1 person", and People
  // appears only if invites are enabled and the viewer can edit the board.
  const people = () => board().memberCount ?? 1;
  const isEditor = () => board().viewerRole === "editor";
  let menu!: HTMLDivElement;
  // One row of the menu. Its children stand after the label, as the arrow and the avatars do.
  const Entry = (entry: {
    icon: IconName;
    label: string;
    danger?: boolean;
    onPress(): void;
    children?: JSX.Element;
  }) => (
    <button
      type="button"
      class={cn(
        "flex h-9 w-full items-center gap-1 px-2 text-left text-sm hover:bg-accent focus-visible:-outline-offset-2 max-[821px]:h-11",
        entry.danger && "text-destructive-text",
      )}
      onClick={() => entry.onPress()}
    >
      <Icon name={entry.icon} />
      <span class="flex-1">{entry.label}</span>
      {entry.children}
    </button>
  );
  // The first button inside menu gets the keyboard, which passes over Close in the header. If no
  // entry is shown, the undefined result makes the frame focus its panel instead.
  return (
    <BoardSettingsPopover
      view="menu"
      label={`${boardTitle(board())}, board options`}
      anchor={props.state.anchor}
      boardId={board().id}
      first={() => menu.querySelector("button") ?? undefined}
      onEscape={options.close}
      onClose={options.close}
      isNavigating={() => options.state() !== undefined}
    >
      <header class="flex items-center gap-2.5 border-border border-b py-2 pr-1.5 pl-3">
        <BoardThumb board={board()} />
        <div class="min-w-0 flex-1 leading-4">
          <h2 class="truncate font-medium text-sm">{boardTitle(board())}</h2>
          <p class="text-muted-foreground">
            {isEditor() ? "Shared" : PRIVACY[board().visibility]} | {people()}{" "}
            {people() === 1 ? "person" : "people"}
          </p>
        </div>
        <CloseButton aria-label="Close board options" onClick={options.close} />
      </header>
      <div ref={menu} class="py-1">
        <Show when={canEditBoard(board(), viewer().id)}>
          <Entry icon="edit-pencil" label="Edit board" onPress={() => open("edit")}>
            <Icon name="chevron-right" class="text-muted-foreground" />
          </Entry>
        </Show>
        <Show when={people() > 1 || (BOARD_INVITES_ENABLED && canEditBoard(board(), viewer().id))}>
          <Entry icon="team" label="People" onPress={() => open("people")}>
            <BoardMemberAvatars board={board()} size="picker" />
            <Icon name="chevron-right" class="text-muted-foreground" />
          </Entry>
        </Show>
        <Show when={isEditor()}>
          <Entry icon="log-out" label="Leave board" danger onPress={() => open("leave")} />
        </Show>
      </div>
    </BoardSettingsPopover>
  );
}
