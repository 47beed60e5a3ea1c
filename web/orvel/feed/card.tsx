/*
 * Draws one entry of the feed as a card, with a header about the actor, a body for a picture, film
 * or board, and a notice once a preference was given. FeedCard picks the body by targetType and
 * hands it two callbacks: seen registers the element whose visibility is measured, and onShown
 * tells that its content is displayed. The view tracker receives both, together with opens and
 * profile visits. Likes, saves and preferences go through the feed store and the boards, and the
 * buttons are drawn again from what those change.
 */
import { Icon } from "@ui/icons";
import { Avatar, Button, cn, Spinner } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, onCleanup, Show } from "solid-js";
import { safeAddress } from "../boards/pictures";
import { formatSaveCount } from "../boards/record";
import { useBoards } from "../boards/state";
import { mediaLabel } from "../client";
import type { ImageLoadStage } from "../pictures/loading";
import { FeedTileImage, PictureEdge } from "../pictures/tile-image";
import { PersonLink } from "../profile/links";
import { isPlainClick, useOrvel } from "../root/context";
import { formatCompactCount } from "../tiles/people";
import { useFilms } from "../video/films";
import { OrvelVideoPlayer } from "../video/surfaces";
import { FeedCardMenu } from "./card-menu";
import {
  type FeedActor,
  type FeedBoardEntry,
  type FeedEntry,
  type FeedMediaEntry,
  feedTargetKey,
} from "./format";
import type { CardShape } from "./page-block";
import { useFeed } from "./state";
import { createVideoRatioTracker } from "./video-ratio";
import type { FeedViewTracker } from "./view-tracker";
import { feedReasonText, formatRelativeTime, PREFERENCE_NOTICES } from "./words";

/** Follows from the classes below; on a phone, fingers need more room. */
export const CARD_SHAPE: CardShape = { sides: 28, lower: { media: -8, board: 8 } };
export const CARD_WIDTH = 520;

export const handleOf = ({ username, displayName }: FeedActor): string =>
  username?.trim() ? `@${username.trim().replace(/^@+/, "")}` : displayName;

/**
 * A class from the caller replaces the default instead of adding to it, so it has to bring the
 * size and the text size too.
 */
export const ActorAvatar = (props: { actor: FeedActor; class?: string }) => (
  <Avatar
    name={props.actor.displayName}
    initials={props.actor.initials}
    src={safeAddress(props.actor.avatarUrl)}
    class={props.class ?? "size-9 text-sm"}
  />
);

/** What somebody has done, and what the person can do with it. */
export function FeedCard(props: {
  entry: FeedEntry;
  stage: ImageLoadStage;
  /** Whether the stage changes while the page scrolls. */
  isFollowed: boolean;
  /**
   * Passed on to the images: whole for a picture or a single cover, halved where the covers of a
   * board stand in two columns.
   */
  width: number;
  tracker: FeedViewTracker;
}) {
  // Taken out of the props once, while props.entry is read at each call. The handlers follow a
  // changed entry, but the tracker has to stay the same as long as the card lives.
  const { tracker } = props;
  const onProfile = () => tracker.recordAction(props.entry, "feed.profile_open");
  /** The part whose sight counts. */
  const seen = (element: Element) => {
    tracker.register(element, props.entry);
    // The ref runs while the body is being made, so this cleanup belongs to the body. The null
    // tells the tracker that the element is gone.
    onCleanup(() => tracker.register(null, props.entry));
  };
  // Being in view is not enough for the tracker: it starts to count a sighting only after it has
  // heard this.
  const onShown = () => tracker.markDisplayReady(props.entry);
  // The entry is passed again after the spread because the check of targetType narrows
  // props.entry, not the props as a whole. Each body then gets the entry type that it asks for.
  return (
    <article
      data-feed-target={props.entry.targetId}
      class="px-3.5 pb-7 max-[821px]:px-0 max-[821px]:pb-5"
      aria-label={`${props.entry.actor.displayName} ${feedReasonText(props.entry)}`}
    >
      <header class="mb-2.5 flex items-center gap-2.5">
        <PersonLink
          person={props.entry.actor}
          label={props.entry.actor.displayName}
          class="-m-1 rounded-full p-1"
          onPress={onProfile}
        >
          <ActorAvatar actor={props.entry.actor} />
        </PersonLink>
        <div class="min-w-0 flex-1">
          <PersonLink
            person={props.entry.actor}
            class="block w-fit max-w-full truncate font-medium text-sm leading-[18px]"
            onPress={onProfile}
          >
            {props.entry.actor.displayName}
          </PersonLink>
          <p class="truncate text-muted-foreground">
            {handleOf(props.entry.actor)} | {feedReasonText(props.entry)} |{" "}
            {formatRelativeTime(props.entry.createdAt, Date.now())}
          </p>
        </div>
        {props.entry.targetType === "media" && <FeedCardMenu entry={props.entry} tracker={tracker} />}
      </header>
      {props.entry.targetType === "media" ? (
        <MediaBody {...props} entry={props.entry} seen={seen} onShown={onShown} />
      ) : (
        <BoardBody {...props} entry={props.entry} seen={seen} onShown={onShown} />
      )}
      <PreferenceNotice entry={props.entry} />
    </article>
  );
}

/** Equally high on a phone, as is told of no card's shape. */
function PreferenceNotice(props: { entry: FeedEntry }) {
  const { store } = useFeed();
  // Looked up by the key of the target and not by the entry, so entries with the same key show the
  // same notice. Undo sends the preference that is in force once more, marked as "undo".
  const preference = () => store.preferences()[feedTargetKey(props.entry)];
  return (
    <Show when={preference()}>
      {(preference) => (
        <p role="status" class="mt-1 flex h-9 items-center gap-2 rounded-lg bg-background pr-1 pl-3">
          <span class="min-w-0 flex-1 truncate">{PREFERENCE_NOTICES[preference()]}</span>
          <Button
            variant="ghost"
            class="max-[821px]:-my-2 max-[821px]:h-11"
            onClick={() => void store.preference(props.entry, preference(), "undo")}
          >
            Undo
          </Button>
        </p>
      )}
    </Show>
  );
}

/**
 * What FeedCard hands to either body besides the entry.
 */
interface BodyProps {
  stage: ImageLoadStage;
  /** Whether the stage changes while the page scrolls. */
  isFollowed: boolean;
  width: number;
  tracker: FeedViewTracker;
  /**
   * Meant as the ref of the body's outer link, the element by which the visibility of the card is
   * measured.
   */
  seen(element: Element): void;
  /**
   * May be called more than once for a card, as each cover of a board reports for itself.
   */
  onShown(): void;
}
const frameClass = "relative block w-full overflow-hidden rounded-lg focus-visible:outline-2";

function MediaBody(props: BodyProps & { entry: FeedMediaEntry }) {
  const { geometry, place, openMedia, warm, collection } = useOrvel();
  const films = useFilms();
  /** With what the person has changed since. */
  const item = createMemo(() => collection.current(props.entry.item) ?? props.entry.item);
  const isFilm = () => item().mediaType === "video";
  // Poster and film each report their size under their own name, and the frame takes its ratio
  // from what the tracker makes of the two.
  const shape = createVideoRatioTracker(item);
  // A film's frame is at most as high as the window less 220 px, but that limit never goes below
  // 320 px: a window of 800 px allows 580, one of 500 still 320. A frame cut short this way no
  // longer has the film's ratio, hence poster and film are contained rather than cropped.
  return (
    <>
      <a
        ref={props.seen}
        data-media-link
        href={place.mediaHref(item().id)}
        class={frameClass}
        style={{
          "aspect-ratio": shape.ratio(),
          "max-height": isFilm() ? "max(320px, calc(100dvh - 220px))" : undefined,
        }}
        onPointerEnter={() => warm(item())}
        onClick={(event) => {
          // Recorded before the kind of click is looked at, so an open that is left to the browser
          // counts as well.
          props.tracker.recordAction(props.entry, "feed.open");
          // Other clicks keep their default, and the browser follows the href. Preventing it for
          // them would break opening the picture in a new tab.
          if (!isPlainClick(event)) return;
          event.preventDefault();
          openMedia(item(), { from: event.currentTarget });
        }}
      >
        <FeedTileImage
          item={item()}
          geometry={geometry}
          stage={props.stage}
          isFollowed={props.isFollowed}
          width={props.width}
          class={isFilm() ? "object-contain" : undefined}
          onDisplayReady={props.onShown}
          onShape={(width, height) => shape.report(width, height, "poster")}
        />
        <Show when={isFilm()}>
          <OrvelVideoPlayer
            item={item()}
            films={films}
            fit="contain"
            onShape={(width, height) => shape.report(width, height, "video")}
          />
        </Show>
        <PictureEdge />
      </a>
      <div class="-ml-1 mt-2 flex h-7 items-center max-[821px]:h-11">
        <LikeButton entry={props.entry} />
        <SaveButton entry={props.entry} />
      </div>
    </>
  );
}

/**
 * The look hangs on aria-expanded and aria-pressed, so dropping one of these attributes from a
 * button changes its style as well as what is announced.
 */
const actionClass =
  "flex h-full min-w-7 items-center justify-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground aria-expanded:bg-accent aria-pressed:text-foreground max-[821px]:min-w-11";
const actionIconClass = "max-[821px]:size-6 max-[821px]:p-0";

function LikeButton(props: { entry: FeedMediaEntry }) {
  const { store } = useFeed();
  // The button keeps no state of its own. If a like fails, the store corrects the entry and the
  // button follows.
  const isLiked = () => props.entry.viewerReacted;
  return (
    <button
      type="button"
      aria-label={isLiked() ? "Unlike" : "Like"}
      aria-pressed={isLiked()}
      class={cn(actionClass, props.entry.reactionCount > 0 && "pr-2 max-[821px]:gap-1 max-[821px]:px-2.5")}
      onClick={() => void store.react(props.entry)}
    >
      <Icon name={isLiked() ? "favorited" : "favorite"} class={actionIconClass} />
      <Show when={props.entry.reactionCount > 0}>
        <FeedCount count={props.entry.reactionCount} />
      </Show>
    </button>
  );
}

/**
 * How long data-motion keeps a direction before it goes back to idle, in milliseconds.
 */
const MOTION_MS = 320;
/** A number that tells for a moment where it has gone. */
function FeedCount(props: { count: number }) {
  const [motion, setMotion] = createSignal<"increase" | "decrease" | "idle">("idle");
  // Deferred, so a number that has just been drawn stays still. That includes going from 0 to 1
  // likes, where LikeButton makes a new FeedCount; going from 5 to 6 sets a motion.
  createEffect(
    on(
      () => props.count,
      (count, before = count) => {
        setMotion(count > before ? "increase" : "decrease");
        const timer = setTimeout(() => setMotion("idle"), MOTION_MS);
        // Runs before the next change is handled and when the number goes away. Without it, the
        // timer of an earlier change would cut the motion of a later one short.
        onCleanup(() => clearTimeout(timer));
      },
      { defer: true },
    ),
  );
  return (
    <span data-motion={motion()} class="feed-count">
      {formatCompactCount(props.count)}
    </span>
  );
}

function SaveButton(props: { entry: FeedMediaEntry }) {
  const { store, outcome } = useFeed();
  const boards = useBoards();
  const { savedStates, pickerOpen, pick } = boards;
  // Read once for the life of the button, and watch below is bound to it. A button must therefore
  // not be given an entry with another item.
  const { id } = props.entry.item;
  // Watching starts right here, and the function that comes back ends it when the button goes
  // away.
  onCleanup(savedStates.watch(id));
  const isSaved = () => boards.isSaved(id, props.entry.viewerSaved);
  // The words beside the icon appear for the one picture that the store points to, and go as soon
  // as it is saved.
  const isGuided = () => !isSaved() && store.guidanceTarget() === id;
  // A saved picture is not unsaved by a press: the same picker opens to change its boards, and the
  // label says so.
  const label = () => {
    const title = mediaLabel(props.entry.item);
    return isSaved() ? `Change boards for ${title}` : `Save ${title} to board`;
  };
  // The outcome is passed as a function, so pick decides when it is made; null becomes undefined
  // on the way. While the saved state is pending, a spinner takes the place of the icon.
  return (
    <button
      type="button"
      aria-label={label()}
      aria-haspopup="dialog"
      aria-expanded={pickerOpen(id)}
      aria-pressed={isSaved()}
      class={cn(actionClass, "-mr-1 ml-auto", isGuided() && "pr-2 text-foreground")}
      onClick={(event) =>
        pick(props.entry.item, event.currentTarget, () => outcome(props.entry) ?? undefined)
      }
    >
      <Show when={!savedStates.pending(id)} fallback={<Spinner />}>
        <Icon name={isSaved() ? "confirm-check" : "plus-add"} class={actionIconClass} />
      </Show>
      <Show when={isGuided()}>Save to board</Show>
    </button>
  );
}

/**
 * As many as the grid of two rows and two columns can hold.
 */
const MOST_COVERS = 4;
/** The first of three covers is as high as the two others. */
const coverClass = (at: number, count: number) =>
  cn("relative", at === 0 && count === 3 && "row-span-2", count === 2 && "row-span-2");

/**
 * One cover fills the whole frame, and two stand side by side at full height. Of three, the first
 * takes the left column and the others share the right; four take a quarter each. A board without
 * covers shows words instead.
 */
function BoardBody(props: BodyProps & { entry: FeedBoardEntry }) {
  const { geometry } = useOrvel();
  const board = () => props.entry.item;
  const covers = () => board().coverImages.slice(0, MOST_COVERS);
  // Without covers there is no image that could report itself, so the card would never count as
  // displayed.
  if (covers().length === 0) props.onShown();
  return (
    <PersonLink
      ref={props.seen}
      person={props.entry.actor}
      board={board().id}
      class={cn(frameClass, "aspect-4/3 bg-muted")}
      onPress={() => props.tracker.recordAction(props.entry, "feed.open")}
    >
      <Show
        when={covers().length > 0}
        fallback={
          <span class="absolute inset-0 grid place-items-center text-muted-foreground">New board</span>
        }
      >
        <span class={cn("absolute inset-0 grid grid-rows-2 gap-0.5", covers().length > 1 && "grid-cols-2")}>
          <For each={covers()}>
            {(item, at) => (
              <span class={covers().length > 1 ? coverClass(at(), covers().length) : "relative row-span-2"}>
                <FeedTileImage
                  item={item}
                  geometry={geometry}
                  stage={props.stage}
                  isFollowed={props.isFollowed}
                  width={covers().length > 1 ? props.width / 2 : props.width}
                  onDisplayReady={props.onShown}
                />
              </span>
            )}
          </For>
        </span>
      </Show>
      <span class="absolute inset-x-0 bottom-0 flex items-baseline gap-2 bg-black/70 px-3 py-2 text-white">
        <span class="min-w-0 truncate font-medium text-sm">{board().name}</span>
        <span class="shrink-0">{formatSaveCount(board().count)}</span>
      </span>
      <PictureEdge />
    </PersonLink>
  );
}
