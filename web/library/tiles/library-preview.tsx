/*
 * Shows previews for files of the account: pictures through `LibraryPreviewImage`, sounds as bars
 * through `AudioTileBars`. A row's own thumbnail address is tried first; where it is missing or
 * fails, `MadePicture` asks for a picture once the tile is near and shows it through the same
 * `Picture`. Loads are tied to an abort signal that fires when the tile goes or its inputs change,
 * and results that come after that are dropped.
 */
import { getThumbhashPreview, type LibraryFileRow, whenIdle } from "@document/store";
import { useNearViewport } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { cn, TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, createSignal, on, onCleanup, Show } from "solid-js";
import { canThumbnailLibraryFile, libraryThumbnails, loadWaveformPeaks } from "../account/thumbnails";
import { WaveformBars } from "./waveform-bars";

/** A picture that comes sooner needs nothing in its place. */
const SLOW_MS = 150;

interface PreviewProps {
  row: LibraryFileRow;
  icon: IconName;
  /** Inside its box instead of filling it. */
  whole?: boolean;
  /** Where there is no room for a button. */
  noRetry?: boolean;
  /** Hears of the picture's size in pixels. */
  onMeasure?: (width: number, height: number) => void;
}

/**
 * The small picture of a file of the account. One without any gets it here, once it comes near to where somebody looks.
 * It fills its container.
 */
export function LibraryPreviewImage(props: PreviewProps) {
  // Holds the address that failed instead of a flag, so a different thumbnail address that the row
  // gets later is tried again.
  const [lost, setLost] = createSignal<string | null>(null);
  const address = () => (props.row.thumb_url === lost() ? null : props.row.thumb_url);
  return (
    <Show when={address()} fallback={<MadePicture {...props} />}>
      {(src) => <Picture {...props} src={src()} onLost={() => setLost(src())} />}
    </Show>
  );
}

function Picture(props: PreviewProps & { src: string; onLost: () => void }) {
  const [isSlow, setSlow] = createSignal(false);
  let image!: HTMLImageElement;
  // Looks at the image only when the callback runs, so one that has arrived by then gets no blur
  // behind it.
  whenIdle(() => !image.complete && setSlow(true), SLOW_MS);
  return (
    <img
      ref={image}
      src={props.src}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      data-preview-state="ready"
      class={cn(
        "absolute inset-0 size-full",
        props.whole ? "object-contain" : "object-cover",
        // Middle grey shows a white logo and a black one alike.
        props.row.mime === "image/svg+xml" && "bg-border-input",
      )}
      style={{ background: isSlow() ? blurOf(props.row) : undefined }}
      onLoad={() => {
        // The blur would otherwise stay visible through transparent parts and beside a picture
        // shown whole. As an inline style it also covers the grey of the class until then.
        setSlow(false);
        props.onMeasure?.(image.naturalWidth, image.naturalHeight);
      }}
      onError={props.onLost}
    />
  );
}

function blurOf(row: LibraryFileRow): string | undefined {
  const preview = getThumbhashPreview(row);
  return preview ? `center / cover url(${preview})` : undefined;
}

function MadePicture(props: PreviewProps) {
  const { ref, isNear } = useNearViewport();
  const [made, setMade] = createSignal<string | null>(null);
  const [isUnavailable, setUnavailable] = createSignal(false);
  // An object URL keeps its blob in memory until it is revoked.
  onCleanup(() => made() && URL.revokeObjectURL(made()!));
  // Only the listed sources restart this; `made` is read untracked. Moving out of range aborts a
  // running load and coming back starts it again, while `isUnavailable` is listed so that the
  // retry button can set it off.
  createEffect(
    on([isNear, () => props.row.path, isUnavailable], () => {
      if (!isNear() || made() || isUnavailable()) return;
      const ending = new AbortController();
      onCleanup(() => ending.abort());
      // An abort can also end in a rejection, so both outcomes check the signal; otherwise a tile
      // that was merely scrolled away could be marked unavailable.
      libraryThumbnails.load(props.row, ending.signal).then(
        (picture) => ending.signal.aborted || setMade(URL.createObjectURL(picture)),
        () => ending.signal.aborted || setUnavailable(true),
      );
    }),
  );
  return (
    <Show
      when={made()}
      fallback={
        <div
          ref={ref}
          class="absolute inset-0 grid place-items-center text-muted-foreground"
          data-preview-state={isUnavailable() ? "unavailable" : isNear() ? "loading" : "idle"}
          aria-busy={isNear() && !isUnavailable()}
          title={isUnavailable() ? "Preview unavailable" : undefined}
        >
          <Show when={isUnavailable()}>
            <Icon name={props.icon} />
            <Show when={canThumbnailLibraryFile(props.row) && !props.noRetry}>
              <TooltipIconButton
                icon="rotate-90"
                label={`Retry preview for ${props.row.name}`}
                class="absolute right-1 bottom-1"
                onClick={(event: MouseEvent) => {
                  event.stopPropagation();
                  // Has to come before the signal changes, because that change runs the effect,
                  // and with it the next load, at once.
                  libraryThumbnails.retry();
                  setUnavailable(false);
                }}
                onDblClick={(event: MouseEvent) => event.stopPropagation()}
              />
            </Show>
          </Show>
        </div>
      }
    >
      {(src) => (
        <Picture
          {...props}
          src={src()}
          onLost={() => {
            setMade(null);
            // Makes the effect return early, so a made picture that the browser can't show isn't
            // requested over and over; the next try waits for the button.
            setUnavailable(true);
          }}
        />
      )}
    </Show>
  );
}

const BARS = 128;

/** How loud a sound of the account is, over its whole length. It fills its container. */
export function AudioTileBars(props: { row: LibraryFileRow }) {
  const { ref, isNear } = useNearViewport();
  const [peaks, setPeaks] = createSignal<Uint8Array | null>(null);
  createEffect(() => {
    const { row } = props;
    if (!isNear()) return;
    const ending = new AbortController();
    onCleanup(() => ending.abort());
    // A failed load is passed over in silence and the tile keeps the bars it had, or none.
    loadWaveformPeaks(row, ending.signal).then(
      (found) => ending.signal.aborted || setPeaks(found),
      () => {},
    );
  });
  // Each bar is the loudest peak of its share. With 300 peaks, bars 0, 1 and 2 begin at 0, 2 and 4
  // and bar 3 at 7, so shares differ by at most one. Fewer than 128 peaks give one bar each, which
  // keeps a share from being empty, where `Math.max` would return -Infinity.
  const bars = createMemo(() => {
    const all = peaks();
    if (!all) return [];
    const count = Math.min(BARS, all.length);
    const at = (bar: number) => Math.floor((bar * all.length) / count);
    return Array.from({ length: count }, (_, bar) => Math.max(...all.subarray(at(bar), at(bar + 1))));
  });
  return <WaveformBars ref={ref} peaks={bars()} class="rounded-lg" />;
}
