/*
 * Renders links to profiles as ordinary anchors whose href comes from profileHref, so the same
 * address serves both the browser and in-page navigation. A plain click is intercepted and handed
 * to openProfile, and other clicks keep the browser's behaviour. The picture links build on each
 * other: the tile's mark hides one's own pictures, then defers to the owner link, which picks a
 * label and wraps the general person link.
 */
import { Avatar, cn } from "@ui/kit";
import { type JSX, Show } from "solid-js";
import { safeAddress } from "../boards/pictures";
import type { MediaItem } from "../client";
import { openProfile, profileHref } from "../root/address";
import { isPlainClick, useOrvel } from "../root/context";
import { markClass } from "../tiles/tile";
import { useProfile } from "./state";

/** In the bar: leads to one's own boards. */
export function OwnProfileLink(props: { class?: string }) {
  const root = useOrvel();
  const { isOwnRoute } = useProfile();
  const own = { identifier: null, tab: "boards" } as const;
  // An empty display name or email counts as missing because of ||, so the avatar's name is never
  // blank.
  const name = () => root.viewer().displayName || root.viewer().email || "You";
  return (
    <a
      href={profileHref(root.routes, own)}
      title="Profile and saved boards"
      aria-label="Profile and saved boards"
      aria-current={isOwnRoute() ? "page" : undefined}
      class={
        props.class ??
        "ml-1 rounded-full aria-[current=page]:ring-1 aria-[current=page]:ring-foreground aria-[current=page]:ring-offset-2 aria-[current=page]:ring-offset-background"
      }
      onClick={(event) => {
        if (!isPlainClick(event)) return;
        event.preventDefault();
        openProfile(root, own);
      }}
    >
      <Avatar
        name={name()}
        initials={root.viewer().initials ?? ""}
        src={safeAddress(root.viewer().avatarUrl)}
      />
    </a>
  );
}

/** Leads to somebody's profile, or to a board of theirs. */
export function PersonLink(props: {
  person: { id: string; username?: string | null | undefined };
  board?: string;
  ref?: (link: HTMLAnchorElement) => void;
  class?: string;
  label?: string | undefined;
  title?: string | undefined;
  /** The person opens it, here or in another tab. */
  onPress?: () => void;
  /** The person goes there, in this page. */
  onFollow?: (() => void) | undefined;
  children: JSX.Element;
}) {
  const root = useOrvel();
  // A function rather than a constant, so a changed person or board is read anew for both the href
  // and the click. An empty username falls back to the id.
  const address = () => ({
    identifier: props.person.username || props.person.id,
    tab: "boards" as const,
    board: props.board,
  });
  return (
    <a
      ref={props.ref}
      href={profileHref(root.routes, address())}
      aria-label={props.label}
      title={props.title}
      class={props.class}
      onClick={(event) => {
        // Runs before the check for a plain click, so it also hears clicks that open another tab.
        // onFollow comes after the check and before the navigation.
        props.onPress?.();
        if (!isPlainClick(event)) return;
        event.preventDefault();
        props.onFollow?.();
        openProfile(root, address());
      }}
    >
      {props.children}
    </a>
  );
}

/** How a picture says who has brought it. */
export function ownerLabel(
  { ownerId, ownerUsername, ownerDisplayName }: MediaItem,
  viewerId: string | undefined,
): string | null {
  // Two undefined ids would also match here and give "You"; OwnerLink asks only once the item has
  // an ownerId.
  if (ownerId === viewerId) return "You";
  const handle = ownerUsername?.trim().replace(/^@+/, "");
  return handle ? `@${handle}` : ownerDisplayName?.trim() || null;
}

/** Leads to whoever has brought a picture. */
export function OwnerLink(props: { item: MediaItem; class: string }) {
  const root = useOrvel();
  return (
    <Show when={props.item.ownerId && ownerLabel(props.item, root.viewer().id)}>
      {(label) => (
        <PersonLink
          person={{ id: props.item.ownerId!, username: props.item.ownerUsername }}
          class={props.class}
        >
          <span class="truncate">{label()}</span>
        </PersonLink>
      )}
    </Show>
  );
}

/** On a picture: who has brought it, unless that is oneself. */
export function TileOwner(props: { item: MediaItem }) {
  const root = useOrvel();
  return (
    <Show when={props.item.ownerId !== root.viewer().id}>
      <OwnerLink
        item={props.item}
        class={cn(
          markClass,
          "bottom-2 left-2 h-5 max-w-[calc(100%-16px)] truncate px-1.5 text-xs opacity-0 transition-opacity duration-leave focus-visible:opacity-100 group-hover:opacity-100 group-hover:duration-0 group-has-focus-visible:opacity-100 [@media(hover:none)]:hidden",
        )}
      />
    </Show>
  );
}
