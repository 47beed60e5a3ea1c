/*
 * Draws what can be picked before a search is committed: people, ideas, earlier searches, pictures
 * and colors. The query decides the layout: with one, matching people and ideas stand side by
 * side; without one, recent things show, and typed text that yields no query gets a sentence in
 * place of all sections. The content comes from the shared suggestions and recents. Choices leave
 * through the panel's callbacks, or open a profile or picture right after the panel has been told
 * to close.
 */
import type { SearchSuggestion } from "@contracts/orvel-search";
import { initialsFromName } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Avatar, Button, cn } from "@ui/kit";
import { createMemo, For, Show } from "solid-js";
import { safeAddress } from "../boards/pictures";
import { type MediaItem, mediaAspectRatio, mediaLabel } from "../client/record";
import { openProfile, profileHref } from "../root/address";
import { isPlainClick, useOrvel } from "../root/context";
import { filmSource } from "../video/films";
import { entryClass, headingClass } from "./filter-panel";
import type { SearchPerson } from "./people";
import { useSearch } from "./state";

const SHOWN_SEARCHES = 5;
/**
 * The row has a fixed height and its cards share the width by shape, so more pictures would make
 * each one narrower and not add a second row.
 */
const SHOWN_MEDIA = 5;
/**
 * Applies while there is no query, where three cards fill the one row of three columns. With a
 * query up to four people are listed instead.
 */
const SHOWN_PEOPLE = 3;

/** Pressed, a button leaves the keyboard in the field. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/**
 * Only the kind "source" has its own icon. Any other kind falls back to the search icon, so a new
 * kind still draws something.
 */
function SearchSuggestionIcon(props: { suggestion: SearchSuggestion }) {
  return (
    <Icon
      name={props.suggestion.kind === "source" ? "social.website" : "search"}
      class="text-muted-foreground"
    />
  );
}

/** Leads to somebody's profile. */
export function PersonCard(props: { person: SearchPerson; isSmall?: boolean; onOpen?(): void }) {
  const root = useOrvel();
  // The username is preferred, and the id stands in when there is none. Link and click both use
  // this function, so they lead to the same profile and follow the person when the prop changes.
  const address = () => ({
    identifier: props.person.username || (props.person.id ?? ""),
    tab: "boards" as const,
  });
  return (
    <a
      href={profileHref(root.routes, address())}
      title={props.person.displayName}
      class={cn("flex min-w-0 items-center rounded-md text-sm", props.isSmall ? entryClass : "gap-2")}
      onClick={(event) => {
        // A click that isn't plain returns before preventDefault, so the browser follows the link
        // in its own way, for example into a new tab.
        if (!isPlainClick(event)) return;
        event.preventDefault();
        // Closing comes before opening, so the panel isn't left over the profile. On the search
        // page the card has no panel around it and the callback is missing.
        props.onOpen?.();
        openProfile(root, address());
      }}
    >
      <Avatar
        name=""
        initials={initialsFromName(props.person.displayName)}
        src={safeAddress(props.person.avatarUrl)}
        class={props.isSmall ? "mx-1 size-5 text-[8px]" : "size-8 text-xs"}
      />
      <span class="min-w-0">
        <b class="block truncate font-medium">{props.person.displayName}</b>
        <Show when={!props.isSmall}>
          <span class="block truncate text-muted-foreground text-xs">{props.person.meta}</span>
        </Show>
      </span>
    </a>
  );
}

/** A picture among those in the panel. */
export function SearchMediaCard(props: {
  item: MediaItem;
  /** The search by an image that has led to it. */
  foundBy?: string;
  class?: string;
  onOpen(): void;
}) {
  const root = useOrvel();
  const { drop } = useSearch().recents;
  // Called when the image or film fails to load. The item is handed back to the recents to be
  // dropped, so that a broken card isn't kept on offer.
  const fail = () => drop(props.item);
  // Width divided by height, held between 0.48 and 2.4: a panorama of 4 becomes 2.4 and a tall
  // strip of 0.3 becomes 0.48. The same number is the flex share, so in a row a card of 1.5 grows
  // twice as wide as one of 0.75 and their heights match. Without the limits one extreme picture
  // would squeeze out its neighbours.
  const shape = () => Math.min(2.4, Math.max(0.48, mediaAspectRatio(props.item)));
  return (
    <a
      href={root.place.mediaHref(props.item.id)}
      aria-label={`Open ${mediaLabel(props.item)}`}
      class={cn(
        "min-w-0 overflow-hidden rounded-md bg-input outline-foreground outline-offset-1 hover:outline-2",
        props.class,
      )}
      style={{
        flex: `${shape()} 1 0`,
        "aspect-ratio": shape(),
        "background-color": props.item.dominantColor,
      }}
      onClick={(event) => {
        if (!isPlainClick(event)) return;
        event.preventDefault();
        props.onOpen();
        // The link is passed as the element the picture opens from. It can still be read after
        // onOpen, because currentTarget holds until the handler returns.
        root.openMedia(props.item, { from: event.currentTarget, foundBy: props.foundBy });
      }}
    >
      <Show
        when={props.item.mediaType === "video"}
        fallback={
          <img
            src={root.geometry.layerSource(props.item)}
            srcset={root.geometry.layerSources(props.item)}
            sizes="(max-width: 820px) 34vw, 168px"
            alt=""
            decoding="async"
            draggable={false}
            class="size-full object-cover"
            onError={fail}
          />
        }
      >
        <video
          src={filmSource(props.item).source}
          muted
          playsinline
          preload="metadata"
          class="pointer-events-none size-full object-cover"
          onError={fail}
        />
      </Show>
    </a>
  );
}

interface PanelProps {
  /**
   * Becomes the id of the listbox and the stem of its option ids: "ideas" gives "ideas-0",
   * "ideas-1" and so on. Whoever points at the marked option from outside has to build the id the
   * same way, and it must be unique in the document.
   */
  listId: string;
  /**
   * Gets a suggestion's value, which may differ from the label on show, or the text of a recent
   * search.
   */
  onCommit(text: string): void;
  onColor(color: string): void;
  /**
   * Called when a person or picture is opened. Picking words or a color doesn't call it, so
   * closing the panel then is up to the receiver of those callbacks.
   */
  onClose(): void;
}

/** What fits the typed words. */
function Matches(props: PanelProps & { people: readonly SearchPerson[] }) {
  // While suggestions are pending, an empty list of people stays blank. "No people match" waits
  // until they have arrived, so it doesn't flicker between keys.
  const { suggestions } = useSearch();
  // The marked position counts from zero in the same order as the ideas, so it is compared
  // directly with each option's place. Options are marked through aria-selected and never take a
  // tab stop, because the keyboard stays in the field.
  const { primary, index } = suggestions;
  return (
    <div class="grid grid-cols-2 gap-6">
      <section>
        <h2 class={headingClass}>People</h2>
        <For
          each={props.people}
          fallback={
            <Show when={!suggestions.pending()}>
              <p class="flex h-8 items-center text-muted-foreground text-sm">No people match</p>
            </Show>
          }
        >
          {(person) => <PersonCard person={person} isSmall onOpen={props.onClose} />}
        </For>
      </section>
      <section>
        <h2 class={headingClass}>Ideas</h2>
        <div id={props.listId} role="listbox" aria-label="Search ideas">
          <For each={primary()}>
            {(suggestion, at) => (
              <button
                type="button"
                id={`${props.listId}-${at()}`}
                role="option"
                tabIndex={-1}
                aria-selected={index() === at()}
                class={cn(entryClass, "w-[calc(100%+16px)]")}
                onMouseDown={keepFocus}
                onClick={() => props.onCommit(suggestion.value)}
              >
                <SearchSuggestionIcon suggestion={suggestion} />
                <span class="truncate">{suggestion.label}</span>
                <Show when={suggestion.kind === "source"}>
                  <span class="ml-auto pr-1 text-muted-foreground text-xs">Source</span>
                </Show>
              </button>
            )}
          </For>
        </div>
      </section>
    </div>
  );
}

/**
 * The searches arrive already cut to length, while forgetting goes straight to the recents: with a
 * text it concerns that entry, without one the whole list. Each row holds two buttons side by
 * side, since a button can't contain another. Cancelling mousedown keeps the field focused and
 * still lets the click through.
 */
function RecentSearches(props: PanelProps & { searches: readonly string[] }) {
  const { recents } = useSearch();
  return (
    <section>
      <h2 class={headingClass}>
        Recent searches
        <Button variant="link" onMouseDown={keepFocus} onClick={() => recents.forget()}>
          Clear
        </Button>
      </h2>
      <For each={props.searches}>
        {(text) => (
          <div class={cn(entryClass, "group pr-0")}>
            <button
              type="button"
              class="flex h-full min-w-0 flex-1 items-center gap-1 text-left"
              onMouseDown={keepFocus}
              onClick={() => props.onCommit(text)}
            >
              <Icon name="clock" class="text-muted-foreground" />
              <span class="truncate">{text}</span>
            </button>
            <button
              type="button"
              aria-label={`Remove “${text}” from recent searches`}
              class="grid size-8 place-items-center text-muted-foreground opacity-0 hover:text-foreground focus-visible:opacity-100 group-hover:opacity-100 [@media(hover:none)]:opacity-100"
              onMouseDown={keepFocus}
              onClick={() => recents.forget(text)}
            >
              <Icon name="close-remove-small" />
            </button>
          </div>
        )}
      </For>
    </section>
  );
}

/** What can be searched for: what fits the typed words, or what the person has looked for and at. */
export function SearchSuggestionsPanel(props: PanelProps) {
  const { suggestions, recents } = useSearch();
  const { query, draft } = suggestions;
  // The query narrows the people first and the cut comes after, so a match far down the list can
  // still be shown.
  const people = createMemo(() => recents.people(query()).slice(0, query() ? 4 : SHOWN_PEOPLE));
  const media = createMemo(() => recents.media());
  // Earlier searches give way as soon as there is a query, which leaves the room to the ideas. The
  // section hides itself when this is empty.
  const searches = () => (query() ? [] : recents.searches().slice(0, SHOWN_SEARCHES));
  // Unlike the earlier searches, colors are also looked up for a query, and their section stands
  // below both layouts.
  const colors = createMemo(() => recents.colors(query()));
  // Tells text that can't be searched from no text at all. A draft of spaces trims to nothing, so
  // the recent things stay; a draft with other characters but no query gets the explanation.
  const isUnsearchable = () => !query() && draft().trim() !== "";
  return (
    <Show
      when={!isUnsearchable()}
      fallback={
        <p role="status" class="text-muted-foreground text-sm">
          Nothing can be searched for in “{draft().trim()}”. Use letters from a to z, or digits.
        </p>
      }
    >
      <Show
        when={query()}
        fallback={
          <>
            <Show when={people().length > 0}>
              <section>
                <h2 class={headingClass}>People</h2>
                <div class="grid grid-cols-3 gap-2">
                  <For each={people()}>
                    {(person) => <PersonCard person={person} onOpen={props.onClose} />}
                  </For>
                </div>
              </section>
            </Show>
            <Show when={media().items.length > 0}>
              <section>
                <h2 class={headingClass}>{media().label}</h2>
                <div class="flex h-24 gap-1">
                  <For each={media().items.slice(0, SHOWN_MEDIA)}>
                    {(item) => <SearchMediaCard item={item} onOpen={props.onClose} />}
                  </For>
                </div>
              </section>
            </Show>
          </>
        }
      >
        <Matches {...props} people={people()} />
      </Show>
      <Show when={searches().length > 0}>
        <RecentSearches {...props} searches={searches()} />
      </Show>
      <Show when={colors().length > 0}>
        <section>
          <h2 class={headingClass}>Colors</h2>
          <div class="grid grid-cols-6 gap-px">
            <For each={colors()}>
              {(color) => (
                <button
                  type="button"
                  aria-label={`Search ${color}`}
                  class="group text-left text-2xs text-muted-foreground hover:text-foreground"
                  onClick={() => props.onColor(color)}
                >
                  <span
                    class="mb-1 block h-7 group-first:rounded-l-md group-last:rounded-r-md"
                    style={{ background: color }}
                  />
                  {color}
                </button>
              )}
            </For>
          </div>
        </section>
      </Show>
      <Show
        when={!query() && people().length + media().items.length + searches().length + colors().length === 0}
      >
        <p class="text-muted-foreground text-sm">Start with a creator, object, style, source, or color.</p>
      </Show>
    </Show>
  );
}
