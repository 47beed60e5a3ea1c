/*
 * Puts films on the page in three forms: a silent one over a picture, the same one mounted only
 * while the pool selects it, and a full tile with sound, winding and retry. A further box stands
 * in for a film that can't be played yet. `playFilm` joins an item to `createVideoPlayer`; the
 * components draw what the player's signals say and call its methods. A video element is made
 * before its player, which needs one, so the tile's click handler names `player` ahead of its
 * declaration and uses it only when a press comes.
 */
import { formatClockTime } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Button, cn, Spinner } from "@ui/kit";
import { type Accessor, createEffect, createMemo, createSignal, onCleanup, onMount, Show } from "solid-js";
import { type MediaItem, mediaAspectRatio, mediaLabel } from "../client/record";
import { type Films, filmSource } from "./films";
import { createVideoPlayer } from "./player";

/**
 * Handed through by `OrvelVideoPlayer` and called by `WarmPreviewVideo`: the duration once it is
 * known, the shape when the film starts playing.
 */
interface FilmEvents {
  /** In seconds. */
  onDuration?: ((seconds: number) => void) | undefined;
  /** The size that the film really has. */
  onShape?: ((width: number, height: number) => void) | undefined;
}

/**
 * The source goes in as accessors, so another item restarts the same player on the same element.
 * `policy` and `session` are taken once.
 */
function playFilm(
  video: HTMLVideoElement,
  item: Accessor<MediaItem>,
  { policy, session }: Films,
  visible: Accessor<boolean>,
) {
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
        // The film stays transparent until it plays, so the picture below is seen instead of an
        // empty element.
        setShown(true);
        if (video.videoWidth > 0) props.onShape?.(video.videoWidth, video.videoHeight);
      }}
    />
  ) as HTMLVideoElement;
  // Counts as seen all the time: how long it plays is up to whoever mounts it, and its removal
  // ends the run and saves the place.
  const player = playFilm(
    video,
    () => props.item,
    props.films,
    () => true,
  );
  // 0 stands for an unknown duration and isn't told. One that the session remembers is told before
  // the metadata have come.
  createEffect(() => player.duration() > 0 && props.onDuration?.(player.duration()));
  createEffect(() => player.error() && setShown(false));
  return video;
}

/** The same as one of many: it is there only while the page lets it play. Stands over a picture, and fills its place. */
export function OrvelVideoPlayer(
  props: { item: MediaItem; films: Films; fit?: "cover" | "contain" } & FilmEvents,
) {
  const [isSelected, setSelected] = createSignal(false);
  let place!: HTMLSpanElement;
  // The span is watched, since the film isn't there until it is selected. `watch` gives back its
  // release; on cleanup that frees the place for another film.
  onMount(() => onCleanup(props.films.pool.watch(place, setSelected)));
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

const WIND_SECONDS = 5;

/** How far a film is: drawn or pressed, it leads there. */
function FilmLine(props: { player: ReturnType<typeof createVideoPlayer> }) {
  const at = (share: number) => formatClockTime((share / 100) * props.player.duration());
  const told = () => `${at(props.player.progress())} / ${at(100)}`;
  // The spans only draw. An invisible range input over them takes pointer and keys, and `seek`
  // sets `progress` at once, so the line follows the hand before the film has got there. Its step
  // is `any`, as whole percents would jump 6 seconds in a film of ten minutes.
  return (
    <div class="group/line absolute inset-x-0 bottom-0 flex h-5 items-end max-md:h-7">
      <span
        aria-hidden="true"
        class={cn(
          markClass,
          "pointer-events-none bottom-6 left-2 flex size-auto h-5 items-center px-1.5 text-2xs tabular-nums opacity-0 transition-opacity group-focus-within/line:opacity-100 group-hover/line:opacity-100 max-md:bottom-9 max-md:size-auto",
          props.player.paused() && "opacity-100",
        )}
      >
        {told()}
      </span>
      <span class="pointer-events-none relative h-0.75 w-full bg-white/30 shadow-[0_0_2px_#0008] transition-[height] group-focus-within/line:h-1.5 group-hover/line:h-1.5">
        <span
          class="absolute inset-y-0 left-0 bg-white group-has-focus-visible/line:bg-ring"
          style={{ width: `${props.player.progress()}%` }}
        />
      </span>
      <input
        type="range"
        aria-label="Position in the video"
        aria-valuetext={told()}
        min={0}
        max={100}
        step="any"
        value={props.player.progress()}
        class="absolute inset-0 size-full cursor-pointer opacity-0"
        onInput={(event) => props.player.seek(event.currentTarget.valueAsNumber)}
      />
    </div>
  );
}

/** A film on its own page: a press pauses it, it can be heard and wound. */
export function LoopingVideoTile(props: { item: MediaItem; width: number; films: Films; poster?: string }) {
  // Goes into the player as its visibility: a hidden tab pauses the film and stops the loading of
  // a playlist, and coming back plays it again if it was wanted.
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
    />
  ) as HTMLVideoElement;
  const player = playFilm(video, () => props.item, props.films, isPageSeen);
  /** On the film and on its line. */
  const onKeyDown = (event: KeyboardEvent) => {
    // A button answers Space and Enter itself; without this, turning the sound on by key would
    // also pause the film.
    const isOnButton = event.target instanceof HTMLButtonElement;
    const steps: Record<string, number> = { ArrowLeft: -WIND_SECONDS, ArrowRight: WIND_SECONDS };
    const seconds = steps[event.key];
    if (isOnButton || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === " " || event.key === "Enter") player.toggle();
    else if (seconds && player.duration() > 0) {
      // Seconds become percent here: 5 seconds of a film of 50 are 10, so 40 becomes 50. `seek`
      // cuts off what falls below 0 or above 100.
      player.seek(player.progress() + (100 * seconds) / player.duration());
    } else return;
    // Reached by handled keys alone. Space would scroll the page, and an arrow would also move the
    // range input by itself.
    event.preventDefault();
  };
  // `error` goes before everything: it takes away the signs, the sound button and the line, and
  // covers the film with the retry. Otherwise a spinner stands for `pending`, and the play mark
  // for a pause that isn't pending.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: The film and its line have the focus.
    <div
      data-paused={player.paused()}
      aria-busy={player.pending()}
      onKeyDown={onKeyDown}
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
            class={cn(markClass, "right-2 bottom-6 hover:bg-black max-md:bottom-7")}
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
      <Show when={player.duration() > 0 && !player.error()}>
        <FilmLine player={player} />
      </Show>
    </div>
  );
}

/** Stands on a film's page until browsers can play it. */
export function WaitingFilm(props: { item: MediaItem; width: number; poster: string }) {
  // The box gets width, shape and colour the same way as `LoopingVideoTile`, so the film can take
  // its place without a jump. `failed` gives a lasting message; any other status shows the
  // spinner.
  return (
    <div
      class="relative mx-auto max-w-full shrink-0 self-start overflow-hidden rounded-lg max-md:rounded-none"
      style={{
        width: `${props.width}px`,
        "aspect-ratio": String(mediaAspectRatio(props.item)),
        "background-color": props.item.dominantColor,
      }}
    >
      <img src={props.poster} alt="" class="size-full object-cover brightness-50" />
      <p
        role="status"
        class="absolute inset-0 flex items-center justify-center gap-2 p-4 text-balance text-center text-sm text-white"
      >
        <Show
          when={props.item.status !== "failed"}
          fallback="Browsers can’t show this film. Save it as MP4, and add that."
        >
          <Spinner />
          This film is being prepared. It plays here as soon as it’s ready.
        </Show>
      </p>
    </div>
  );
}
