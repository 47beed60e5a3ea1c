import { Icon } from "@ui/icons";
import { Avatar, Button, cn } from "@ui/kit";
import { createEffect, For, on, onCleanup, Show } from "solid-js";
import { safeAddress } from "../../boards/pictures";
import { PersonLink } from "../../profile/links";
import type { SaverList } from "../../tiles/people";
import { PersonRow, popoverClass } from "./likes";

const STACKED = 4;

/** Who else keeps a picture: a few faces, and all of them on demand. */
export function SaverStack(props: { list: SaverList; isOpen: boolean; onOpen(isOpen: boolean): void }) {
  const { list } = props;
  const { savers } = list;
  let place!: HTMLDivElement;
  let opener: HTMLButtonElement | undefined;
  let popover: HTMLDivElement | undefined;

  const close = () => {
    props.onOpen(false);
    opener?.focus({ preventScroll: true });
  };
  createEffect(
    on(
      () => props.isOpen,
      (isOpen) => {
        if (!isOpen) return;
        popover?.querySelector<HTMLElement>("a, button")?.focus({ preventScroll: true });
        const closeOutside = ({ target }: PointerEvent) => {
          if (!(target instanceof Node && place.contains(target))) props.onOpen(false);
        };
        addEventListener("pointerdown", closeOutside, true);
        onCleanup(() => removeEventListener("pointerdown", closeOutside, true));
      },
    ),
  );

  async function loadMore(): Promise<void> {
    const before = savers().users.length;
    await list.loadSavers();
    // The button has gone with the last page, and the focus with it.
    if (!props.isOpen || document.activeElement !== document.body) return;
    const links = popover?.querySelectorAll("a") ?? [];
    (links[before] ?? links[links.length - 1] ?? popover)?.focus({ preventScroll: true });
  }
  const hasMore = () => savers().error || !!savers().nextCursor;
  return (
    <Show when={savers().users.length > 0 || hasMore()}>
      <div ref={place} class="relative flex items-center">
        <div class="flex gap-0.5">
          <For each={savers().users.slice(0, STACKED)}>
            {(person) => (
              <PersonLink
                person={person}
                label={`Saved also by ${person.displayName}`}
                title={person.displayName}
                class="rounded-full"
              >
                <Avatar
                  name={person.displayName}
                  initials={person.initials}
                  src={safeAddress(person.avatarUrl)}
                />
              </PersonLink>
            )}
          </For>
        </div>
        <Button
          ref={opener}
          variant="ghost"
          size="icon"
          aria-label="View everyone who saved this"
          title="View everyone who saved this"
          aria-haspopup="dialog"
          aria-expanded={props.isOpen}
          class="text-muted-foreground hover:text-foreground max-md:size-11"
          onClick={() => props.onOpen(!props.isOpen)}
        >
          <Icon name="chevron-down" />
        </Button>
        <Show when={props.isOpen}>
          <div
            ref={popover}
            role="dialog"
            aria-label="Saved also by"
            tabIndex={-1}
            class={cn(popoverClass, "left-0 max-h-90 overflow-y-auto outline-none")}
            onKeyDown={(event) => {
              if (event.key !== "Escape") return;
              event.preventDefault();
              event.stopPropagation();
              close();
            }}
          >
            <h2 class="px-3 pb-1 text-muted-foreground">Saved also by</h2>
            <For each={savers().users}>
              {(person) => <PersonRow person={person} onFollow={() => props.onOpen(false)} />}
            </For>
            <Show when={savers().pending}>
              <p role="status" class="px-3 py-1 text-muted-foreground">
                Loading…
              </p>
            </Show>
            <Show when={savers().error}>
              <p role="alert" class="px-3 py-1">
                Could not load saves.
              </p>
            </Show>
            <Show when={savers().users.length === 0 && !savers().pending && !hasMore()}>
              <p class="px-3 py-1 text-muted-foreground">No other visible saves yet.</p>
            </Show>
            <Show when={hasMore()}>
              <Button
                variant="secondary"
                class="mx-3 mt-1 max-md:h-11"
                aria-disabled={savers().pending}
                onClick={() => savers().pending || void loadMore()}
              >
                {savers().error ? "Try again" : "Load more"}
              </Button>
            </Show>
          </div>
        </Show>
      </div>
    </Show>
  );
}
