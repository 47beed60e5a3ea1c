import { For } from "solid-js";
import { useOrvel } from "../app/context";
import { ActorAvatar, ActorLink, handleOf } from "./card";
import type { FeedSuggestion } from "./format";

const SHOWN_MEDIA = 3;

/** People to follow, with pictures of theirs. */
export function SuggestedPeople(props: { people: readonly FeedSuggestion[] }) {
  const { geometry } = useOrvel();
  return (
    <section aria-label="Suggested people" class="px-3.5 pb-7 max-[820px]:px-0">
      <h2 class="mb-2.5 font-medium text-sm leading-[18px]">Suggested</h2>
      <div class="-mx-3.5 flex gap-2 overflow-x-auto overscroll-x-contain px-3.5">
        <For each={props.people}>
          {({ actor, previewItems, reason }) => (
            <div class="w-44 shrink-0 overflow-hidden rounded-lg bg-background">
              <ActorLink actor={actor} label={actor.displayName} class="flex h-28 gap-0.5">
                <For each={previewItems.slice(0, SHOWN_MEDIA)}>
                  {(item) => (
                    <img
                      src={geometry.previewSource(item)}
                      alt=""
                      loading="lazy"
                      decoding="async"
                      draggable={false}
                      class="h-full min-w-0 flex-1 object-cover"
                      style={{ "background-color": item.dominantColor }}
                    />
                  )}
                </For>
              </ActorLink>
              <div class="flex flex-col gap-2 p-2.5">
                <div class="flex items-center gap-2">
                  <ActorLink actor={actor} label={actor.displayName} class="rounded-full">
                    <ActorAvatar actor={actor} class="size-7" />
                  </ActorLink>
                  <ActorLink actor={actor} class="truncate font-medium">
                    {handleOf(actor)}
                  </ActorLink>
                </div>
                <p class="truncate text-muted-foreground">{reason}</p>
              </div>
            </div>
          )}
        </For>
      </div>
    </section>
  );
}
