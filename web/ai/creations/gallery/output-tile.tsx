/*
 * Shows one finished output as a tile with its picture, a film preview and buttons for what can be
 * done with it. createPicture takes the small picture from memory or waits for outputThumbnail,
 * and falls back to the full address for images when that fails. OutputTile draws the source it
 * gets from there, plays a film over it while the pointer rests on the tile, and hands clicks to
 * useCreationActions, keeping its play and menu state itself.
 */
import { Icon } from "@ui/icons";
import {
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  Spinner,
} from "@ui/kit";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { type GenerationJob, type GenerationOutput, isFinishedJob } from "../jobs/record";
import { downloadId, useCreationActions } from "./actions";
import { jobIcon, jobTitle } from "./groups";
import { cachedThumbnail, outputThumbnail } from "./thumbnails";

const PLAY_AFTER_MS = 120;

/** On a picture, whatever its colours. */
const glass =
  "grid size-7 place-items-center rounded-md bg-black/65 text-white transition-colors duration-leave hover:bg-black/85 hover:duration-0 disabled:opacity-50";
/** Shown where the pointer or the keyboard is, and always where there is no pointer that could rest. */
const onDemandLook =
  "opacity-0 transition-opacity duration-leave group-hover/tile:opacity-100 group-focus-within/tile:opacity-100 group-data-[menu]/tile:opacity-100 pointer-coarse:opacity-100";

/** The picture of an output, small where there is a small one. */
function createPicture(url: string, mode: GenerationJob["mode"]) {
  // Asked synchronously, so a tile that comes back has its picture at the first render, with
  // neither the pulsing placeholder nor a request.
  const ready = cachedThumbnail(url, mode);
  const [thumbnail, setThumbnail] = createSignal(ready);
  const [hasFailed, setFailed] = createSignal(false);
  // A picture from memory counts as loaded from the start and skips the fade; others wait for
  // onLoad.
  const [isLoaded, setLoaded] = createSignal(!!ready);
  // A plain variable, since nothing drawn depends on it. It allows one new request in the whole
  // life of the tile.
  let isRetried = false;
  createEffect(() => {
    // Runs again when the thumbnail changes. While there is one, or once making it has failed,
    // nothing is asked; when onError clears it after a first failure, this asks for a new one.
    if (thumbnail() || hasFailed()) return;
    const leaving = new AbortController();
    // Aborts when the tile goes or the effect runs again. That counts this tile out in
    // outputThumbnail, which may then give up the work, and the checks below keep a late answer
    // from touching the signals.
    onCleanup(() => leaving.abort());
    outputThumbnail(url, mode, leaving.signal).then(
      (address) => !leaving.signal.aborted && setThumbnail(address),
      () => !leaving.signal.aborted && setFailed(true),
    );
  });
  return {
    /** A film without a small picture has none. */
    source: () => thumbnail() ?? (hasFailed() && mode === "image" ? url : undefined),
    isLoaded,
    onLoad: () => setLoaded(true),
    // The first broken thumbnail leads to one more request. A second sets hasFailed, after which
    // an image shows its full url and a film the play icon.
    onError() {
      setLoaded(false);
      // Its address may have been given up for newer ones.
      if (thumbnail() && !isRetried) isRetried = true;
      else setFailed(true);
      // Must come after setFailed: clearing the thumbnail reruns the effect, which would ask yet
      // again if hasFailed weren't set by then.
      setThumbnail(undefined);
    },
  };
}

/** One finished picture or film, with what can be done with it. */
export function OutputTile(props: { job: GenerationJob; output: GenerationOutput; named: boolean }) {
  const actions = useCreationActions();
  // Taken out of the props once, so a tile keeps the job and output it was created with, and
  // showing others needs a new tile. Only named is read through props later on.
  const { job, output } = props;
  const picture = createPicture(output.url, job.mode);
  const [isPlaying, setPlaying] = createSignal(false);
  // Sets data-menu on the tile, which keeps the buttons visible while the menu is open and the
  // pointer has moved off the tile.
  const [hasMenu, setMenu] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  // The tile may be removed during the delay; without this the timer would still fire for a tile
  // that is gone.
  onCleanup(() => clearTimeout(timer));
  const isImage = job.mode === "image";
  // These three are functions so that the buttons follow the shared state of the actions when it
  // changes.
  const isFavourite = () => actions.isFavourite(job, output);
  const isSaved = () => actions.isInLibrary(output);
  const isDownloading = () => actions.downloading() === downloadId(job, output);
  return (
    <div
      class="group/tile absolute inset-0"
      data-menu={hasMenu() ? "" : undefined}
      onPointerEnter={() => {
        // Waits until the pointer has stayed for 120 ms. The video element exists only while
        // isPlaying is true, so a pointer that crosses the tile faster loads no film.
        if (!isImage) timer = setTimeout(() => setPlaying(true), PLAY_AFTER_MS);
      }}
      onPointerLeave={() => {
        // Both steps are needed: the timer may still be pending, or the film may already be
        // playing.
        clearTimeout(timer);
        setPlaying(false);
      }}
    >
      <button
        type="button"
        aria-label={`Open ${job.mode} ${output.index + 1}`}
        class="absolute inset-0 block size-full rounded-lg"
        onClick={() => actions.open(job, output)}
      >
        <Show
          when={picture.source()}
          fallback={
            <Show when={!isImage} fallback={<span class="absolute inset-0 animate-pulse bg-input" />}>
              <Icon name="play" class="absolute inset-0 m-auto text-muted-foreground" />
            </Show>
          }
        >
          {(source) => (
            <img
              src={source()}
              alt=""
              decoding="async"
              draggable={false}
              class={cn(
                "size-full object-cover opacity-0 transition-opacity duration-300",
                picture.isLoaded() && "opacity-100",
              )}
              onLoad={picture.onLoad}
              onError={picture.onError}
            />
          )}
        </Show>
        <Show when={isPlaying()}>
          <span aria-hidden="true">
            <video
              src={output.url}
              muted
              loop
              playsinline
              class="absolute inset-0 size-full object-cover"
              onLoadedData={(event) => event.currentTarget.play().catch(() => {})}
            />
          </span>
        </Show>
        <span class={cn("absolute inset-0 bg-black/25", onDemandLook, "pointer-coarse:opacity-0")} />
      </button>

      <Show when={!isImage && job.duration && !isPlaying()}>
        <span class="pointer-events-none absolute bottom-2 left-2 flex h-5 items-center rounded-sm bg-black/65 pr-1.5 pl-0.5 text-2xs text-white">
          <Icon name="play" class="size-4 p-0.5" />
          {job.duration}s
        </span>
      </Show>
      <Show when={props.named}>
        <span
          class={cn(
            "pointer-events-none absolute top-2 left-2 flex h-7 max-w-[calc(100%-3.25rem)] items-center rounded-md bg-black/65 pr-2.5 pl-0.5 text-white pointer-coarse:hidden",
            onDemandLook,
          )}
        >
          <Icon name={jobIcon(job)} />
          <span class="truncate">
            {jobTitle(job)}
            {job.requestAvailable !== false && job.resolution && ` | ${job.resolution}`}
          </span>
        </span>
      </Show>
      <button
        type="button"
        aria-label={isFavourite() ? "Remove from favourites" : "Add to favourites"}
        title={isFavourite() ? "Remove from favourites" : "Add to favourites"}
        aria-pressed={isFavourite()}
        class={cn(glass, "absolute top-2 right-2", !isFavourite() && onDemandLook)}
        onClick={() => actions.favourite(job, output)}
      >
        <Icon name={isFavourite() ? "favorited" : "favorite"} />
      </button>
      <div class={cn("absolute right-2 bottom-2 flex gap-1", onDemandLook)}>
        <button
          type="button"
          aria-label="Download output"
          title="Download"
          disabled={isDownloading()}
          class={glass}
          onClick={() => actions.download(job, output)}
        >
          <Show when={isDownloading()} fallback={<Icon name="download" />}>
            <Spinner />
          </Show>
        </button>
        <DropdownMenu placement="top-end" onOpenChange={setMenu}>
          <DropdownMenuTrigger class={glass} aria-label="Use output" title="Use output">
            <Icon name="more-three-dots" />
          </DropdownMenuTrigger>
          <DropdownMenuContent>
            <Show when={isImage}>
              <DropdownMenuItem onSelect={() => actions.editImage(job, output)}>Edit image</DropdownMenuItem>
              <DropdownMenuItem onSelect={() => actions.useAsReference(job, output)}>
                Use as reference
              </DropdownMenuItem>
              <DropdownMenuItem onSelect={() => actions.createVideo(job, output)}>
                Create video
              </DropdownMenuItem>
              <DropdownMenuSeparator />
            </Show>
            <DropdownMenuItem
              disabled={isSaved() || actions.savingOutput() !== null}
              onSelect={() => actions.saveToLibrary(job, output)}
            >
              {isSaved() ? "Saved to library" : "Save to library"}
            </DropdownMenuItem>
            <DropdownMenuItem danger disabled={!isFinishedJob(job)} onSelect={() => actions.remove(job)}>
              Delete creation
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </div>
    </div>
  );
}
