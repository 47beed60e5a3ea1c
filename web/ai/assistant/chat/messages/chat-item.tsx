/*
 * Draws one entry of a transcript with the view that fits its kind. User text and notices stay
 * plain text, with piled-up marks cut and kerning switched off for very long words, while
 * assistant text is read as Markdown whose layer ids become links to the canvas. Tool entries are
 * handed on, along with the wish to start open. No state is kept here: everything comes from the
 * item, so an entry that grows updates through its props.
 */
import type { AssistantItem, AttachmentChip, ChatItem, NoticeItem, UserItem } from "@contracts/agent";
import { cn } from "@ui/kit";
import { For, Match, Show, Switch } from "solid-js";
import { DurationBadge } from "../attachments/duration-badge";
import { LayerLink } from "./layer-link";
import { plainLetters, withoutPiles } from "./letters";
import { MarkdownText } from "./markdown-text";
import { ToolStepView } from "./tool-step";

/** One entry of a transcript. */
export function ChatItemView(props: { item: ChatItem; defaultOpen?: boolean }) {
  // Gives the item narrowed to one kind, or false. Match needs both: false passes the branch over,
  // and the item itself is what the branch's function reads. The cast is there because a generic
  // kind does not narrow a second read of props.item.
  const as = <Kind extends ChatItem["kind"]>(kind: Kind) =>
    props.item.kind === kind && (props.item as Extract<ChatItem, { kind: Kind }>);
  return (
    <Switch>
      <Match when={as("user")}>{(item) => <UserMessageView item={item()} />}</Match>
      <Match when={as("assistant")}>{(item) => <AssistantMessageView item={item()} />}</Match>
      <Match when={as("tool")}>
        {(item) => <ToolStepView item={item()} defaultOpen={props.defaultOpen} />}
      </Match>
      <Match when={as("notice")}>{(item) => <NoticeView item={item()} />}</Match>
    </Switch>
  );
}

function UserMessageView(props: { item: UserItem }) {
  // Text of nothing but blanks trims to an empty string, so a message with only attachments gets
  // no empty bubble below them.
  return (
    <div class="flex min-w-0 flex-col items-end gap-1">
      <Show when={props.item.attachments}>{(chips) => <SentAttachments chips={chips()} />}</Show>
      <Show when={props.item.text.trim()}>
        <p
          class={cn(
            "wrap-anywhere max-w-53 select-text whitespace-pre-wrap rounded-lg bg-input px-2.5 py-1.5 text-sm leading-[18px]",
            plainLetters(props.item.text),
          )}
        >
          {withoutPiles(props.item.text)}
        </p>
      </Show>
    </div>
  );
}

/** Only pictures that came along: an address would be asked for. */
const isOwnPicture = (address: string) => /^data:image\//.test(address);

function SentAttachments(props: { chips: readonly AttachmentChip[] }) {
  // A picture that is not carried in the data itself is never requested; its name fills the tile
  // instead.
  return (
    <ul class="flex flex-wrap justify-end gap-1">
      <For each={props.chips}>
        {(chip) => (
          <li title={chip.name} class="relative size-12 overflow-hidden rounded-md bg-input">
            <Show
              when={isOwnPicture(chip.thumb)}
              fallback={
                <span class="wrap-anywhere grid size-full place-items-center overflow-hidden p-0.5 text-center text-2xs leading-3">
                  {chip.name}
                </span>
              }
            >
              <img src={chip.thumb} alt={chip.name} draggable={false} class="size-full object-cover" />
            </Show>
            <DurationBadge seconds={chip.duration} />
          </li>
        )}
      </For>
    </ul>
  );
}

function AssistantMessageView(props: { item: AssistantItem }) {
  // While an answer has no text yet, or only blanks, nothing is drawn.
  return (
    <Show when={props.item.text.trim()}>
      <MarkdownText text={props.item.text} idLink={(eid, text) => <LayerLink eid={eid} label={text} />} />
    </Show>
  );
}

function NoticeView(props: { item: NoticeItem }) {
  return (
    <p
      class={cn(
        "wrap-anywhere select-text whitespace-pre-wrap text-sm leading-[18px]",
        props.item.level === "error" ? "text-destructive-text" : "text-muted-foreground",
        plainLetters(props.item.text),
      )}
    >
      {withoutPiles(props.item.text)}
    </p>
  );
}
