/*
 * Lists the project's chats twice: as a dropdown of all of them, and as a short list of recent
 * ones to click. Both read `projectChats()` from the chat host and keep no list of their own. Rows
 * in either list open a chat through the same helper, while deleting is offered in the dropdown
 * alone. A failure of either action goes to `showSendError`, which the panel shows as its alert
 * line.
 */
import type { ChatRecord } from "@contracts/agent";
import { formatShortDay } from "@ground/basics";
import { Icon } from "@ui/icons";
import {
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  MenuEmptyItem,
  Spinner,
  TooltipIconButton,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { activeChatId, deleteChat, openChat, projectChats } from "../host/chat-host";
import { showSendError } from "./conversation";

const MINUTE = 60;
const DAY = 24;
const WEEK = 7;

/** "now", "4m", "2h", "3d", else the day. */
function relativeChatTime(updatedAt: number, now = Date.now()): string {
  // The clamp makes a time ahead of the local clock read "now". The clock is no signal, so a label
  // already on screen does not age until it is computed again.
  const seconds = Math.max(0, Math.round((now - updatedAt) / 1000));
  if (seconds < MINUTE) return "now";
  // Each unit is rounded from the one before, itself already rounded: 3570 seconds give 60
  // minutes, which fails the next check and becomes "1h", so "60m" can't appear.
  const minutes = Math.round(seconds / MINUTE);
  if (minutes < MINUTE) return `${minutes}m`;
  const hours = Math.round(minutes / MINUTE);
  if (hours < DAY) return `${hours}h`;
  // 156 hours are 6.5 days and round to 7, so the date takes over half a day before the week is
  // full.
  const days = Math.round(hours / DAY);
  if (days < WEEK) return `${days}d`;
  return formatShortDay(updatedAt);
}

const open = (chat: ChatRecord) => void openChat(chat.id).catch(showSendError);

/** All chats of the project. */
export function ChatHistoryMenu() {
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger as={TooltipIconButton} icon="history" label="Chat history" />
      <DropdownMenuContent class="w-62">
        <For each={projectChats()} fallback={<MenuEmptyItem>No chats yet</MenuEmptyItem>}>
          {(chat) => <ChatHistoryRow chat={chat} />}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function ChatHistoryRow(props: { chat: ChatRecord }) {
  const remove = () => void deleteChat(props.chat.id).catch(showSendError);
  return (
    <DropdownMenuItem
      title={props.chat.title}
      class="group/chat pr-1"
      onSelect={() => open(props.chat)}
      onKeyDown={(event: KeyboardEvent) => {
        // The trash button is out of the tab order, so this key is the keyboard's way to delete
        // the highlighted chat.
        if (event.key !== "Delete") return;
        event.preventDefault();
        remove();
      }}
    >
      <Show when={props.chat.status === "running"}>
        <Spinner class="-ml-1.5" label="Working" />
      </Show>
      <span class="min-w-0 flex-1 truncate">{props.chat.title}</span>
      <span class="group-data-[highlighted]/item:hidden">
        <Show
          when={props.chat.id === activeChatId()}
          fallback={<span class="px-1 text-muted-foreground">{relativeChatTime(props.chat.updatedAt)}</span>}
        >
          <Icon name="confirm-check" title="Open" />
        </Show>
      </span>
      <button
        type="button"
        tabIndex={-1}
        title="Delete chat"
        aria-label={`Delete chat ${props.chat.title}`}
        class="hidden rounded-sm hover:bg-black/20 group-data-[highlighted]/item:block"
        onPointerDown={(event) => event.stopPropagation()}
        onPointerUp={(event) => event.stopPropagation()}
        onClick={(event) => {
          // The button lies inside the menu item. A click that got through could also select the
          // item and open the chat that is being deleted.
          event.stopPropagation();
          remove();
        }}
      >
        <Icon name="trash" />
      </button>
    </DropdownMenuItem>
  );
}

/**
 * Counts from the front of `projectChats()` in the order it comes; nothing is sorted here.
 */
const MOST_RECENT = 5;

export function RecentChats() {
  return (
    <Show when={projectChats().length}>
      <section aria-label="Recent" class="mt-3 flex flex-col">
        <h3 class="text-muted-foreground">Recent</h3>
        <For each={projectChats().slice(0, MOST_RECENT)}>
          {(chat) => (
            <button
              type="button"
              title={chat.title}
              class={cn("-mx-2 flex h-7 items-center gap-1 rounded-md px-2 text-left hover:bg-accent")}
              onClick={() => open(chat)}
            >
              <Show when={chat.status === "running"}>
                <Spinner class="-ml-1" label="Working" />
              </Show>
              <span class="min-w-0 flex-1 truncate">{chat.title}</span>
              <span class="text-muted-foreground">{relativeChatTime(chat.updatedAt)}</span>
            </button>
          )}
        </For>
      </section>
    </Show>
  );
}
