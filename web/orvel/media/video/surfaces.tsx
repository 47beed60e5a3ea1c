/*
 * Shows films in three ways: a silent preview over its picture, the same preview put in place only
 * while the pool selects it, and a tile with controls. All play through playFilm, which joins a
 * video element to a player; the element has to exist first, and the player then follows the item
 * through accessors. The previews report the film's length and shape to their owner, while the
 * tile reads the player's signals to show waiting, pause, error, sound and progress.
 */
import { Icon } from "@ui/icons";
import { Button, cn, Spinner } from "@ui/kit";
import { type Accessor, createEffect, createMemo, createSignal, onCleanup, onMount, Show } from "solid-js";
import { type MediaItem, mediaAspectRatio, mediaLabel } from "../../client/record";
import { type Films, filmSource } from "./films";
import { createVideoPlayer } from "./player";

interface FilmEvents {
  /** In seconds. */
  onDuration?: ((seconds: number) => void) | undefined;
  /** The size that the film really has. */
  onShape?: ((width: number, height: number) => void) | undefined;
}

function playFilm(
  video: HTMLVideoElement,
  item: Accessor<MediaItem>,
  { policy, session }: Films,
  visible: Accessor<boolean>,
) {
  // Source, playlist flag and key come from one memo, so they fit together. When the local address
  // of an uploaded film is dropped, the source turns to the service's preview or original, and the
  // key changes with it.
  const film = createMemo(() => filmSource(item()));
  return createVideoPlayer(video, {
    source: () => film().source,
    hls: () => film().isPlaylist,
    key: () => film().key,
    visible,
    policy,
    session,
  });
}

/** A film that plays silently over the picture that stands for it. */
export function WarmPreviewVideo(
  props: { item: MediaItem; films: Films; fit?: "cover" | "contain" | undefined } & FilmEvents,
) {
  // Stays transparent until the film really plays, so the picture below is seen instead of an
  // empty box.
  const [isShown, setShown] = createSignal(false);
  const video = (
    <video
      loop
      muted
      playsinline
      preload="metadata"
      disablepictureinpicture
      class={cn(
        "pointer-events-none absolute inset-0 size-full transition-opacity duration-200 motion-reduce:transition-none",
        props.fit === "contain" ? "object-contain" : "object-cover",
        !isShown() && "opacity-0",
      )}
      onPlaying={() => {
        setShown(true);
        // A width of 0 means that the size isn't known, and would give a useless shape.
        if (video.videoWidth > 0) props.onShape?.(video.videoWidth, video.videoHeight);
      }}
    />
  ) as HTMLVideoElement;
  // Visibility is fixed at true because this component looks neither at the page nor at the pool;
  // whoever places it decides how long it exists.
  const player = playFilm(
    video,
    () => props.item,
    props.films,
    () => true,
  );
  // Waits for a length above 0, and tells again when it changes.
  createEffect(() => player.duration() > 0 && props.onDuration?.(player.duration()));
  // After an error the picture shows again; a later playing event brings the film back.
  createEffect(() => player.error() && setShown(false));
  return video;
}

/** The same as one of many: it is there only while the page lets it play. Stands over a picture, and fills its place. */
export function OrvelVideoPlayer(
  props: { item: MediaItem; films: Films; fit?: "cover" | "contain" } & FilmEvents,
) {
  const [isSelected, setSelected] = createSignal(false);
  let place!: HTMLSpanElement;
  // Watching needs the placed element, so it starts on mount; what watch returns ends it on
  // cleanup.
  onMount(() => onCleanup(props.films.pool.watch(place, setSelected)));
  // The span stays when the film goes, so the pool still has an element to watch. Presses pass
  // through it to what lies beneath.
  return (
    <span ref={place} aria-hidden="true" class="pointer-events-none absolute inset-0">
      <Show when={isSelected()}>
        <WarmPreviewVideo
          item={props.item}
          films={props.films}
          fit={props.fit}
          onDuration={props.onDuration}
          onShape={props.onShape}
        />
      </Show>
    </span>
  );
}

const markClass = "absolute grid size-7 place-items-center rounded-md bg-black/70 text-white max-md:size-11";

/** A film on its own page: a press pauses it, and it can be heard. */
export function LoopingVideoTile(props: { item: MediaItem; width: number; films: Films; poster?: string }) {
  // Starts from the page's present state, since a tile can be made in a hidden tab and the event
  // only tells of changes.
  const [isPageSeen, setPageSeen] = createSignal(!document.hidden);
  const look = () => setPageSeen(!document.hidden);
  document.addEventListener("visibilitychange", look);
  onCleanup(() => document.removeEventListener("visibilitychange", look));

  const video = (
    <video
      tabIndex={0}
      aria-label={`${mediaLabel(props.item)}. Click to pause or play.`}
      width={props.item.width || undefined}
      height={props.item.height || undefined}
      poster={props.poster}
      loop
      muted
      playsinline
      preload="metadata"
      class="size-full cursor-pointer object-cover focus-visible:-outline-offset-2"
      onClick={() => player.toggle()}
      onKeyDown={(event) => {
        // A video without native controls isn't pressed by keyboard as a button is, so both keys
        // are handled here.
        if (event.key !== " " && event.key !== "Enter") return;
        // Without this, Space would also scroll the page.
        event.preventDefault();
        player.toggle();
      }}
    />
  ) as HTMLVideoElement;
  // Gets only the page's visibility; the pool and isWelcome aren't asked about a film on its own
  // page.
  const player = playFilm(video, () => props.item, props.films, isPageSeen);
  // Width and aspect ratio hold the place before the film has loaded. An error takes away the
  // waiting and play signs and puts a message with a retry where the sound button was.
  return (
    <div
      data-paused={player.paused()}
      aria-busy={player.pending()}
      class="relative max-w-full shrink-0 self-start overflow-hidden rounded-lg max-md:rounded-none mx-auto"
      style={{
        width: `${props.width}px`,
        "aspect-ratio": String(mediaAspectRatio(props.item)),
        "background-color": props.item.dominantColor,
      }}
    >
      {video}
      <Show when={!player.error()}>
        {/* A film that stops for a moment needs no sign. */}
        <span
          class={cn(
            markClass,
            "top-2 left-2 transition-opacity",
            player.pending() ? "delay-500" : "opacity-0",
          )}
        >
          <Spinner />
        </span>
      </Show>
      <Show when={player.paused() && !player.pending() && !player.error()}>
        <span class={cn(markClass, "pointer-events-none inset-0 m-auto size-12 rounded-full max-md:size-12")}>
          <Icon name="play" />
        </span>
      </Show>
      <Show
        when={player.error()}
        fallback={
          <button
            type="button"
            aria-label={player.muted() ? "Turn sound on" : "Mute video"}
            title={player.muted() ? "Turn sound on" : "Mute video"}
            class={cn(markClass, "right-2 bottom-2 hover:bg-black")}
            onClick={player.sound}
          >
            <Icon name={player.muted() ? "mute" : "audio-on"} />
          </button>
        }
      >
        {(text) => (
          <div
            role="alert"
            class="absolute inset-0 grid place-content-center gap-2 bg-muted text-center text-sm"
          >
            {text()}
            <Button variant="secondary" class="mx-auto max-md:h-11" onClick={player.retry}>
              Try again
            </Button>
          </div>
        )}
      </Show>
      <span
        class="pointer-events-none absolute bottom-0 left-0 h-0.5 bg-white/80"
        style={{ width: `${player.progress()}%` }}
      />
    </div>
  );
}
