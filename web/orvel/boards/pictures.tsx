/*
 * Turns addresses that came from other people into the small pictures of the board lists. Covers,
 * poster frames and avatars pass through safeAddress before they reach an img, and an address that
 * it rejects counts as missing. BoardThumb gathers a board's candidates with coversOf and hands
 * them to BoardCoverImage, which goes down the list as pictures fail and ends at a fallback. The
 * inbox gets an icon or its latest items in place of a cover.
 */
import { isSafeAddress } from "@service/session";
import { Icon, type IconName } from "@ui/icons";
import { Avatar, cn } from "@ui/kit";
import { createMemo, createSignal, For, type JSX, Show } from "solid-js";
import type { MediaItem } from "../client";
import { mediaSources } from "../pictures/sources";
import { type BoardRecord, boardTitle, isInbox, type OrvelPerson } from "./record";

/** The address of a picture or page that others gave, where it may be shown or followed. */
export function safeAddress(address: string | null | undefined): string | null {
  // The trimmed text itself comes back, not the resolved href, so a relative path such as "/a.png"
  // stays relative. It is parsed against the page's origin only for the check. Null, blank and
  // unparsable input give null, and so does an address that carries a user name or password.
  const text = address?.trim();
  if (!text || !URL.canParse(text, location.origin)) return null;
  const { href, username, password } = new URL(text, location.origin);
  return isSafeAddress(href) && !username && !password ? text : null;
}

/** The first of several pictures that can be had. */
export function BoardCoverImage(props: {
  sources: readonly (string | null | undefined)[];
  fallback: JSX.Element;
}) {
  // Failures are kept by address for as long as the component lives, also when its sources change,
  // so a broken picture isn't asked for again.
  const [failed, setFailed] = createSignal<readonly string[]>([]);
  // With sources null, "/a.png" and "/b.png", the first shown is "/a.png". Its error adds it to
  // the failed ones, the memo runs again and gives "/b.png"; once that fails too, nothing is found
  // and the fallback shows.
  const source = createMemo(() =>
    props.sources.map(safeAddress).find((address) => address && !failed().includes(address)),
  );
  return (
    <Show when={source()} fallback={props.fallback}>
      {(address) => (
        <img
          src={address()}
          alt=""
          loading="lazy"
          decoding="async"
          // Two hundred of them must not stand before the pictures that somebody wants to see.
          fetchpriority="low"
          draggable={false}
          class="size-full object-cover"
          onError={() => setFailed((before) => [...before, address()])}
        />
      )}
    </Show>
  );
}

export const thumbClass =
  "grid size-8 shrink-0 place-items-center overflow-hidden rounded-sm bg-input text-muted-foreground";

const IconThumb = (props: { icon: IconName }) => (
  <span class={thumbClass}>
    <Icon name={props.icon} />
  </span>
);
export const NewBoardThumb = () => <IconThumb icon="plus-add" />;

export const coversOf = (board: BoardRecord, recorded?: string): readonly (string | null | undefined)[] => [
  recorded,
  board.coverUrl,
  ...(board.coverUrls ?? []),
];

/** What stands for a board in lists: its newest picture, else the first letter of its name. */
export function BoardThumb(props: { board: BoardRecord; cover?: string | undefined }) {
  // Spreading the title splits it by code points, so a leading emoji outside the basic plane isn't
  // cut in half. An empty title leaves the tile blank.
  return (
    <Show when={!isInbox(props.board)} fallback={<IconThumb icon="bookmark" />}>
      <span aria-hidden="true" class={thumbClass}>
        <BoardCoverImage
          sources={coversOf(props.board, props.cover)}
          fallback={<span class="font-medium text-sm">{[...boardTitle(props.board)][0]?.toUpperCase()}</span>}
        />
      </span>
    </Show>
  );
}

/** The last things that the person has saved, as a picture of four. */
export function InboxPreviewThumb(props: { preview: readonly MediaItem[] }) {
  // The four cells are there however few items come: with two, the last two stay tinted squares.
  return (
    <Show when={props.preview.length > 0} fallback={<IconThumb icon="bookmark" />}>
      <span aria-hidden="true" class={cn(thumbClass, "grid-cols-2 grid-rows-2 gap-px")}>
        <For each={[0, 1, 2, 3]}>
          {(at) => (
            <span class="size-full overflow-hidden bg-muted-foreground/15">
              <Show when={props.preview[at]}>{(item) => <StillPicture item={item()} />}</Show>
            </span>
          )}
        </For>
      </span>
    </Show>
  );
}

function StillPicture(props: { item: MediaItem }) {
  // Anything but an image needs a poster for its still. Without one, the video element stands in
  // and is asked to load no more than its metadata.
  const still = () =>
    props.item.mediaType === "image"
      ? mediaSources.layerSource(props.item)
      : safeAddress(props.item.posterUrl);
  return (
    <Show
      when={still()}
      fallback={
        <video muted playsinline preload="metadata" src={props.item.src} class="size-full object-cover" />
      }
    >
      {(source) => <img src={source()} alt="" draggable={false} class="size-full object-cover" />}
    </Show>
  );
}

const SHOWN_PEOPLE = { sidebar: 3, picker: 2 };

/** Who else is on a board. */
export function BoardMemberAvatars(props: { board: BoardRecord; size: "sidebar" | "picker" }) {
  // The count includes the owner, and a missing one is taken as 1, so such a board shows no
  // avatars at all.
  const others = () => Math.max(0, (props.board.memberCount ?? 1) - 1);
  // With a count of 5 and enough previews, the sidebar shows 3 people and "+1", the picker 2 and
  // "+2". The cap at others() keeps that remainder from going below zero when there are more
  // previews than others.
  const shown = (): readonly OrvelPerson[] =>
    (props.board.memberPreviews ?? []).slice(0, Math.min(SHOWN_PEOPLE[props.size], others()));
  const more = () => others() - shown().length;
  const label = () => {
    const names = shown().map(({ displayName }) => displayName);
    return `Shared with ${[...names, ...(more() > 0 ? [`${more()} more`] : [])].join(", ")}`;
  };
  return (
    <Show when={others() > 0}>
      <span role="img" aria-label={label()} data-size={props.size} class="flex shrink-0 items-center">
        <For each={shown()}>
          {(person) => (
            <Avatar
              name={person.displayName}
              src={safeAddress(person.avatarUrl)}
              class="-ml-1.5 size-4 text-[8px] ring-1 ring-background first:ml-0"
            />
          )}
        </For>
        <Show when={more() > 0}>
          <span class="ml-1 text-2xs text-muted-foreground">+{more()}</span>
        </Show>
      </span>
    </Show>
  );
}
