/*
 * Shows a row of people who might be followed, each with a few pictures, a reason and a follow
 * button. The pictures, the avatar and the handle all link to the person. The button keeps no
 * state of its own: it works out what to show from the profile state, which all the buttons share,
 * and hands each press to follow.start.
 */
import { Button } from "@ui/kit";
import { For } from "solid-js";
import { PersonLink } from "../profile/links";
import { useProfile } from "../profile/state";
import { useOrvel } from "../root/context";
import { ActorAvatar, handleOf } from "./card";
import type { FeedActor, FeedSuggestion } from "./format";

/**
 * An upper bound: slice leaves a shorter list as it is, and the pictures share the strip evenly.
 */
const SHOWN_MEDIA = 3;

/** Nobody who is suggested is followed yet. */
function FollowButton(props: { person: FeedActor }) {
  const { follow, followed } = useProfile();
  // An id that is missing from the map counts as not followed.
  const isFollowed = () => !!followed()[props.person.id];
  // The shared state holds one intent at a time, so it is matched by id; otherwise a change to one
  // person would make the other buttons look busy as well.
  const change = () => {
    const state = follow.state();
    return state?.intent.id === props.person.id && state.pending ? state : undefined;
  };
  const isWaiting = () => follow.isWaiting(props.person.id);
  // A pending intent wins, even when it is false, since ?? passes over null and undefined alone.
  // Without one, a waiting press turns the known state round: not followed and waiting shows
  // "Following", followed and waiting shows "Follow", and with nothing waiting the known state
  // stands.
  const isShown = () => change()?.intent.following ?? isFollowed() !== isWaiting();
  return (
    <Button
      variant="secondary"
      aria-pressed={isShown()}
      // A button that is disabled would lose the keyboard.
      aria-busy={!!change() || isWaiting()}
      // Several may be pressed one after the other, until one of them needs an answer.
      aria-disabled={follow.locked() && !follow.state()?.pending}
      class="max-[821px]:h-11"
      onClick={() =>
        void follow.start({
          ...{ profile: props.person, isFollowing: isFollowed(), boards: [] },
          ...{ followerCount: 0, followingCount: 0, uploadCount: 0 },
        })
      }
    >
      {isShown() ? "Following" : "Follow"}
    </Button>
  );
}

/** People to follow, with pictures of theirs. */
export function SuggestedPeople(props: { people: readonly FeedSuggestion[] }) {
  const { geometry } = useOrvel();
  return (
    <section aria-label="Suggested people" class="px-3.5 pb-7 max-[821px]:px-0">
      <h2 class="mb-2.5 font-medium text-sm leading-[18px]">Suggested</h2>
      <div class="-mx-3.5 flex gap-2 overflow-x-auto overscroll-x-contain px-3.5">
        <For each={props.people}>
          {({ actor, previewItems, reason }) => (
            <div class="w-44 shrink-0 overflow-hidden rounded-lg bg-background">
              <PersonLink person={actor} label={actor.displayName} class="flex h-28 gap-0.5">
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
              </PersonLink>
              <div class="flex flex-col gap-2 p-2.5">
                <div class="flex items-center gap-2">
                  <PersonLink person={actor} label={actor.displayName} class="rounded-full">
                    <ActorAvatar actor={actor} class="size-7" />
                  </PersonLink>
                  <PersonLink person={actor} class="truncate font-medium">
                    {handleOf(actor)}
                  </PersonLink>
                </div>
                <p class="truncate text-muted-foreground">{reason}</p>
                <FollowButton person={actor} />
              </div>
            </div>
          )}
        </For>
      </div>
    </section>
  );
}
