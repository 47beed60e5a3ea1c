/*
 * Shows one file by its kind, with a playback bar for films and sounds. The file's address decides
 * what is mounted: undefined means still waiting, null means unreadable, and a string brings in
 * the film or the sound. One player is shared by all of them: the mounted element is attached to
 * it, and the bar and the sound's position line read and steer it. Under a film lies its small
 * picture, which stays in sight until the film has data. Addresses, readiness and troubles carry
 * the key of their file, so that what belongs to an earlier tile is ignored.
 */
import { loadTranscriptWords } from "@document/clips";
import { type AssetRecord, mediaDurationOf } from "@document/sources";
import { formatClockTime } from "@ground/basics";
import { PreviewPlaybackBar } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import {
  createEffect,
  createResource,
  createSignal,
  For,
  Match,
  on,
  onCleanup,
  onMount,
  Show,
  Switch,
} from "solid-js";
import { AudioTileBars } from "../tiles/library-preview";
import { MediaTile } from "../tiles/media-tile";
import {
  fileKeyOf,
  fullFileAddress,
  loadPreviewImage,
  type PreviewItem,
  returnFilm,
  smallPictureOf,
  takeFilm,
  warmFilm,
} from "./files";
import { createMediaPlayer, type MediaPlayer } from "./media-player";

/** The old picture stays for so long while the next one comes: an empty stage would flash. */
const KEEP_OLD_MS = 250;
/**
 * Counted anew for each next film: stepping on faster than this warms none of those passed.
 */
const WARM_AFTER_MS = 300;
/**
 * A wait shorter than this shows no spinner at all.
 */
const SLOW_MS = 300;

/** The item itself, with its controls. */
export function PreviewStage(props: { tile: PreviewItem; next: PreviewItem | null }) {
  // The player calls this on its updates, so it reads the tile shown at that moment. A tile
  // without an asset passes an undefined duration, beside the element itself.
  const player = createMediaPlayer((element) =>
    mediaDurationOf({ duration: props.tile.asset?.duration }, element),
  );
  // The key travels with the address, because the answer alone wouldn't tell which tile it was
  // for.
  const [address] = createResource(
    () => ({ tile: props.tile, key: fileKeyOf(props.tile) }),
    async ({ tile, key }) => ({ key, url: await fullFileAddress(tile) }),
  );
  /** Undefined while nobody knows yet. */
  const url = () => {
    const known = address.state === "ready" ? address.latest : undefined;
    // Between a change of tile and the new answer, the old address may still be the latest.
    // Comparing keys turns it into undefined, so the new tile never plays the old file.
    return known?.key === fileKeyOf(props.tile) ? known.url : undefined;
  };
  /** The film that has a picture to show. */
  const [readyFilm, setReadyFilm] = createSignal<string | null>(null);
  const isFilm = () => props.tile.kind === "VIDEO";
  /** Why a file shows nothing though it is there. */
  const [trouble, setTrouble] = createSignal<{ key: string | null; text: string } | null>(null);
  // Nothing has to clear a trouble: once another file is shown, its key no longer matches and the
  // text is gone.
  const tell = (text: string) => setTrouble({ key: fileKeyOf(props.tile), text });
  const troubleHere = () => {
    const told = trouble();
    return told?.key === fileKeyOf(props.tile) ? told.text : undefined;
  };
  // While a film is shown, the next one isn't warmed before this one is ready; beside any other
  // kind only the delay counts. The effect follows `readyFilm`, so it runs again as soon as the
  // film reports.
  createEffect(() => {
    const { next } = props;
    if (next?.kind !== "VIDEO" || (isFilm() && readyFilm() !== fileKeyOf(props.tile))) return;
    const timer = setTimeout(() => void warmFilm(next), WARM_AFTER_MS);
    onCleanup(() => clearTimeout(timer));
  });

  return (
    <>
      {/* Buttons lie beside the picture: people judge its edges here, too. */}
      <div class="relative mx-14 my-4 min-h-0 flex-1">
        <PreviewImageStage
          tile={props.tile}
          full={() => fullFileAddress(props.tile)}
          onFailed={() => tell("This picture can’t be shown")}
        />
        <Switch>
          <Match when={url() === null}>
            <StageNote icon="alert-warning">This file can’t be read</StageNote>
          </Match>
          <Match when={isFilm() && url()} keyed>
            {(src) => {
              // Read once, so that the film keeps the key it was taken under. It can't be null
              // here: a tile without a key gets a null address, and this branch needs one.
              const key = fileKeyOf(props.tile)!;
              return (
                <div class={cn("absolute inset-0", readyFilm() !== key && "opacity-0")}>
                  <PreviewVideoHost
                    path={key}
                    url={src}
                    onMedia={player.attach}
                    onReady={(hasPicture) => {
                      // Ready even without a picture, since the sound may play: the film is
                      // uncovered, the spinner ends, and the trouble is told on top.
                      setReadyFilm(key);
                      if (!hasPicture) tell("The picture of this film can’t be shown here");
                    }}
                    onFailed={() => tell("This film can’t be played here")}
                  />
                </div>
              );
            }}
          </Match>
          <Match when={props.tile.kind === "AUDIO" && url()} keyed>
            {(src) => <SoundStage tile={props.tile} src={src} player={player} />}
          </Match>
          <Match when={props.tile.asset?.type === "TRANSCRIPT" && props.tile.asset}>
            {(asset) => <SpokenWords asset={asset()} />}
          </Match>
          <Match when={props.tile.kind === "OTHER"}>
            <NoPreview />
          </Match>
        </Switch>
        <Show when={troubleHere()}>{(text) => <StageNote icon="alert-warning">{text()}</StageNote>}</Show>
        <SlowMark
          waits={
            !troubleHere() &&
            (url() === undefined || (isFilm() && Boolean(url()) && readyFilm() !== fileKeyOf(props.tile)))
          }
        />
      </div>
      <Show when={(isFilm() || props.tile.kind === "AUDIO") && url()}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a press here leaves the focus where it is */}
        <div class="shrink-0 bg-background px-4" onMouseDown={(event) => event.preventDefault()}>
          <PreviewPlaybackBar
            paused={!player.isPlaying()}
            time={player.time()}
            duration={player.duration()}
            onToggle={player.toggle}
            onSeek={player.seek}
          />
        </div>
      </Show>
    </>
  );
}

const NoPreview = () => <StageNote icon="all-media-types">No preview for this file</StageNote>;

/** What subtitles say, and when. */
function SpokenWords(props: { asset: AssetRecord }) {
  const [cues] = createResource(
    () => props.asset,
    (asset) => loadTranscriptWords(asset).catch(() => []),
  );
  // While the words load, `latest` is undefined and so is its length, which differs from 0: the
  // list stays empty and no note appears. A failed load gives an empty array, length 0, and shows
  // the same note as a transcript without words.
  return (
    <Show when={cues.latest?.length !== 0} fallback={<NoPreview />}>
      <ol class="absolute inset-0 mx-auto flex max-w-120 flex-col gap-2 overflow-y-auto text-base">
        <For each={cues.latest}>
          {(cue) => (
            <li class="flex gap-4">
              <span class="w-10 shrink-0 text-right font-mono text-muted-foreground text-xs leading-5">
                {formatClockTime(cue.words[0]?.start ?? 0)}
              </span>
              {cue.text}
            </li>
          )}
        </For>
      </ol>
    </Show>
  );
}

function StageNote(props: { icon: "alert-warning" | "all-media-types"; children: string }) {
  return (
    <p class="absolute inset-0 flex flex-col items-center justify-center gap-1 text-muted-foreground">
      <Icon name={props.icon} />
      {props.children}
    </p>
  );
}

function SlowMark(props: { waits: boolean }) {
  const [isSlow, setSlow] = createSignal(false);
  // Each run hides the spinner and starts the delay over; the cleanup stops a timer whose wait has
  // ended.
  createEffect(() => {
    setSlow(false);
    if (!props.waits) return;
    const timer = setTimeout(() => setSlow(true), SLOW_MS);
    onCleanup(() => clearTimeout(timer));
  });
  return (
    <Show when={isSlow()}>
      <Spinner label="Loading media" class="absolute top-1/2 left-1/2 -translate-1/2 text-muted-foreground" />
    </Show>
  );
}

/** Two pictures take turns, so that none is seen while it loads. */
export function PreviewImageStage(props: {
  tile: PreviewItem;
  /**
   * Asked for pictures only. A film has just its small picture here.
   */
  full: () => Promise<string | null>;
  onFailed: () => void;
}) {
  // Addresses of the two image elements; `visible` is the index of the one that is seen.
  const [slots, setSlots] = createSignal<[string | null, string | null]>([null, null]);
  const [visible, setVisible] = createSignal(0);
  let shown = 0;
  // Fills the hidden slot and then turns to it. With slots ["a", null] and slot 0 visible, "b"
  // gives ["a", "b"] and slot 1 visible. Null goes the same way and leaves the stage empty.
  const show = (address: string | null) => {
    if (slots()[visible()] === address) return;
    const hidden = 1 - visible();
    setSlots((before) => (hidden === 0 ? [address, before[1]] : [before[0], address]));
    setVisible(hidden);
  };
  // Only the key is followed: a new tile object for the same file and revision doesn't load the
  // picture again. The id stands in for files without a key, so that moving between two of those
  // counts as a change too.
  createEffect(
    on(
      () => fileKeyOf(props.tile) ?? props.tile.id,
      () => {
        const { tile } = props;
        const token = ++shown;
        const isCurrent = () => token === shown;
        if (tile.kind !== "IMAGE" && tile.kind !== "VIDEO") return show(null);
        // Quality of what is shown for this tile: 0 for nothing yet, 1 for the small picture, 2
        // for the full one.
        let best = 0;
        const offer = async (address: string | null, quality: number) => {
          // The checks come after the wait, since the tile may have changed or the better picture
          // arrived meanwhile. If the full one is shown first, `best` is 2 and the small one, with
          // quality 1, is dropped.
          if (!address || !(await loadPreviewImage(address)) || !isCurrent() || quality < best) return;
          best = quality;
          show(address);
        };
        // Only clears the old picture when nothing of the new tile has come. One that loads later
        // is still shown.
        const timer = setTimeout(() => best === 0 && show(null), KEEP_OLD_MS);
        onCleanup(() => {
          clearTimeout(timer);
          // Makes `isCurrent` false for loads still under way, also on unmount, where no later run
          // would raise the number.
          shown++;
        });
        void offer(smallPictureOf(tile), 1);
        if (tile.kind !== "IMAGE") return;
        void props.full().then(async (address) => {
          // Awaited, so that `best` is settled for the full picture before it is judged. If the
          // small one is already shown, `best` is 1 and no failure is reported.
          await offer(address, 2);
          // What can't be had at all is told beside.
          if (address && best === 0 && isCurrent()) props.onFailed();
        });
      },
    ),
  );
  return (
    <>
      {[0, 1].map((slot) => (
        <Show when={slots()[slot]}>
          {(src) => (
            <img
              src={src()}
              alt={visible() === slot ? props.tile.name : ""}
              draggable={false}
              class={cn("absolute inset-0 size-full object-contain", visible() !== slot && "invisible")}
            />
          )}
        </Show>
      ))}
    </>
  );
}

/** Plays a film in an element that keeps what it has loaded. */
export function PreviewVideoHost(props: {
  path: string;
  url: string;
  onMedia: (media: HTMLVideoElement | null) => void;
  onReady: (hasPicture: boolean) => void;
  onFailed: () => void;
}) {
  let host!: HTMLDivElement;
  onMount(() => {
    // Taken once, because the film must go back under the key it came with, whatever the props say
    // by then.
    const { path, url, onMedia, onFailed } = props;
    const film = takeFilm(path, url);
    film.className = "absolute inset-0 size-full object-contain";
    const listeners = new AbortController();
    const onReady = () => props.onReady(film.videoWidth > 0);
    film.addEventListener("loadeddata", onReady, { signal: listeners.signal });
    film.addEventListener("error", onFailed, { signal: listeners.signal });
    host.append(film);
    // Attached before `play` is called, so that the player hears the events that follow.
    onMedia(film);
    // A kept or warmed film may have fired "loadeddata" before anybody listened, and it won't fire
    // again for the same data. Without this check such a film would stay transparent.
    if (film.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) onReady();
    film.play().catch(() => {
      // It stays paused, and the bar says so.
    });
    // Listeners and player let go first: `returnFilm` pauses and rewinds the film and may take its
    // source away, and none of that should reach the stage. After it the film may belong to the
    // next taker.
    onCleanup(() => {
      listeners.abort();
      onMedia(null);
      film.remove();
      returnFilm(path, film);
    });
  });
  return <div ref={host} class="absolute inset-0" />;
}

function SoundStage(props: { tile: PreviewItem; src: string; player: MediaPlayer }) {
  const sound = {
    preload: "auto" as const,
    autoplay: true,
    ref: (element: HTMLAudioElement) => {
      // The player needs the element itself, so it is attached once mounted, and released together
      // with it.
      onMount(() => props.player.attach(element));
      onCleanup(() => props.player.attach(null));
    },
  };
  // Share of the sound that has played, from 0 to 1: 30 s of 120 s give 0.25, so the line stands
  // at 25%. An unknown duration is 0 and would otherwise divide by zero.
  const at = () => (props.player.duration() ? props.player.time() / props.player.duration() : 0);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the bar below winds with the keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: the bar below winds with the keyboard
    <div
      class="absolute inset-x-0 top-1/2 h-40 -translate-y-1/2"
      onClick={(event) => {
        // The place of the click within the width becomes a time: at 200 px, with the left edge at
        // 100 and a width of 400, it is a quarter, so 20 s of an 80 s sound. Before the duration
        // is known a click does nothing. `seek` also pauses, so the sound waits there until it is
        // started again.
        const { left, width } = event.currentTarget.getBoundingClientRect();
        const duration = props.player.duration();
        if (width && duration) props.player.seek(((event.clientX - left) / width) * duration);
      }}
    >
      <div class="absolute inset-0 overflow-hidden rounded-lg">
        <Show
          when={props.tile.asset}
          fallback={<Show when={props.tile.row}>{(row) => <AudioTileBars row={row()} />}</Show>}
        >
          {(asset) => <MediaTile asset={asset()} />}
        </Show>
      </div>
      <i class="absolute inset-y-0 w-px bg-foreground" style={{ left: `${at() * 100}%` }} />
      <span
        class="absolute -top-6 font-mono text-2xs text-muted-foreground"
        style={{ left: `${at() * 100}%` }}
      >
        {formatClockTime(props.player.time())}
      </span>
      <audio {...sound} src={props.src} />
    </div>
  );
}
