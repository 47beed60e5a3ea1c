import { getThumbhashPreview, type LibraryFileRow } from "@engine/store";
import { useNearViewport } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { cn, TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, onCleanup, Show } from "solid-js";
import { canThumbnailLibraryFile, libraryThumbnails, loadWaveformPeaks } from "../account/thumbnails";

/**
 * The small picture of a file of the account. One without any gets it here, once it comes near to where somebody looks.
 * It fills its container.
 */
export function LibraryPreviewImage(props: {
  row: LibraryFileRow;
  /** Tried before the file's own small picture. */
  preferredUrl?: string | null;
  icon: IconName;
  /** Inside its box instead of filling it. */
  whole?: boolean;
  /** Where there is no room for a button. */
  noRetry?: boolean;
  /** Hears of the picture's size in pixels. */
  onMeasure?: (width: number, height: number) => void;
  class?: string;
}) {
  const { ref, isNear } = useNearViewport();
  const [lost, setLost] = createSignal<readonly string[]>([]);
  const [made, setMade] = createSignal<string | null>(null);
  const [isUnavailable, setUnavailable] = createSignal(false);
  const drop = () => made() && URL.revokeObjectURL(made()!);
  onCleanup(drop);
  const address = createMemo(
    () =>
      made() ?? [props.preferredUrl, props.row.thumb_url].find((url) => url && !lost().includes(url)) ?? null,
  );
  const canMake = () => canThumbnailLibraryFile(props.row);

  createEffect(
    on([isNear, () => props.row.path, address, isUnavailable], () => {
      if (!isNear() || address() || isUnavailable()) return;
      const ending = new AbortController();
      onCleanup(() => ending.abort());
      libraryThumbnails.load(props.row, ending.signal).then(
        (picture) => ending.signal.aborted || setMade(URL.createObjectURL(picture)),
        () => ending.signal.aborted || setUnavailable(true),
      );
    }),
  );

  const state = () => (address() ? "ready" : isUnavailable() ? "unavailable" : isNear() ? "loading" : "idle");
  const blur = () => {
    const preview = !isUnavailable() && getThumbhashPreview(props.row);
    return preview ? `center / cover url(${preview})` : undefined;
  };
  return (
    <div
      ref={ref}
      class={cn("absolute inset-0 grid place-items-center text-muted-foreground", props.class)}
      style={{ background: blur() }}
      data-preview-state={state()}
      aria-busy={state() === "loading"}
      title={isUnavailable() ? "Preview unavailable" : undefined}
    >
      <Show
        when={address()}
        fallback={
          <Show when={state() === "unavailable"}>
            <Icon name={props.icon} />
            <Show when={canMake() && !props.noRetry}>
              <TooltipIconButton
                icon="rotate-90"
                label={`Retry preview for ${props.row.name}`}
                class="absolute right-1 bottom-1"
                onClick={(event: MouseEvent) => {
                  event.stopPropagation();
                  libraryThumbnails.retry();
                  setUnavailable(false);
                }}
                onDblClick={(event: MouseEvent) => event.stopPropagation()}
              />
            </Show>
          </Show>
        }
      >
        {(src) => (
          <img
            src={src()}
            alt=""
            loading="lazy"
            decoding="async"
            draggable={false}
            class={cn(
              "absolute inset-0 size-full",
              props.whole ? "object-contain" : "object-cover",
              // Middle grey shows a white logo and a black one alike.
              props.row.mime === "image/svg+xml" && "bg-border-input",
            )}
            onLoad={({ currentTarget: image }) => props.onMeasure?.(image.naturalWidth, image.naturalHeight)}
            onError={() => {
              const failed = src();
              if (made() !== failed) return setLost((before) => [...before, failed]);
              setMade(null);
              setUnavailable(true);
            }}
          />
        )}
      </Show>
    </div>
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
    loadWaveformPeaks(row, ending.signal).then(
      (found) => ending.signal.aborted || setPeaks(found),
      () => {},
    );
  });
  const bars = createMemo(() => {
    const all = peaks();
    if (!all) return [];
    const count = Math.min(BARS, all.length);
    const at = (bar: number) => Math.floor((bar * all.length) / count);
    return Array.from({ length: count }, (_, bar) => Math.max(...all.subarray(at(bar), at(bar + 1))));
  });
  return (
    <div
      ref={ref}
      class="absolute inset-0 flex items-center gap-px bg-clip-audio-background p-1 text-clip-audio-primary"
    >
      <For each={bars()}>
        {(peak) => (
          <i
            class="min-w-0 flex-1 bg-current"
            style={{ height: `${Math.min(98, Math.max(2, (peak / 255) * 100))}%` }}
          />
        )}
      </For>
    </div>
  );
}
