import { formatClockTime } from "@engine/basics";
import { type AssetRecord, formatMediaDuration } from "@engine/media/source";
import {
  getAssetAspectRatio,
  getAudioPeaks,
  getThumbhashPreview,
  getThumbnailSize,
  type LibraryFileRow,
} from "@engine/store";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createMemo, createSignal, For, Match, Show, Switch } from "solid-js";
import type { LibraryEntry } from "../assets/entries";
import { MediaTile } from "../tiles/media-tile";
import { KINDS } from "./formats";

/** What a tile or a row shows of a file. */
export interface Pictured {
  kind: LibraryEntry["kind"];
  name: string;
  row: LibraryFileRow | null;
  asset?: AssetRecord;
}

const WIDEST = 16 / 9;
const TALLEST = 4 / 3;
const PICTURE_WIDTH = 240;

/** Width by height of the picture itself. */
function ratioOf({ kind, row, asset }: Pictured): number {
  if (kind === "AUDIO" || kind === "OTHER") return WIDEST;
  if (asset?.width && asset.height) return asset.width / asset.height;
  const size = row && getThumbnailSize(row);
  return size ? size.width / size.height : ((row && getAssetAspectRatio(row)) ?? WIDEST);
}

/** Boxes are much alike, so that tiles stand on a shelf; a taller picture stands whole in the tallest. */
export const boxRatioOf = (file: Pictured): number => Math.min(WIDEST, Math.max(TALLEST, ratioOf(file)));

/** A file's length, or nothing where nobody knows it. */
export function lengthOf({ kind, row, asset }: Pictured): string | null {
  if (asset) return asset.duration ? formatMediaDuration(asset) : null;
  const seconds = Number(row?.meta?.duration);
  return kind !== "IMAGE" && seconds > 0 ? formatClockTime(seconds) : null;
}

/** The small picture of a file. It fills its container. */
export function EntryPicture(props: { file: Pictured; small?: boolean }) {
  const picture = createMemo(() => {
    const { row, asset, kind } = props.file;
    if (kind === "AUDIO" && props.small) return null;
    if (row?.thumb_url && kind !== "AUDIO") return { src: row.thumb_url };
    return asset ? { asset } : null;
  });
  const ratio = () => (props.small ? 1 : ratioOf(props.file));
  return (
    <div
      class="absolute inset-0 m-auto overflow-hidden"
      // What is taller or wider than any box is seen whole.
      style={{
        "aspect-ratio": `${ratio()}`,
        [ratio() < TALLEST ? "height" : "width"]: "100%",
      }}
    >
      <Show when={picture()} fallback={<PlainPicture file={props.file} small={props.small} />} keyed>
        {(shown) =>
          "asset" in shown && shown.asset ? (
            <MediaTile
              asset={shown.asset}
              size={
                props.small
                  ? { width: 32, height: 32 }
                  : { width: PICTURE_WIDTH, height: Math.round(PICTURE_WIDTH / ratio()) }
              }
            />
          ) : (
            <RowPicture src={shown.src!} file={props.file} />
          )
        }
      </Show>
    </div>
  );
}

function RowPicture(props: { src: string; file: Pictured }) {
  const [isLost, setLost] = createSignal(false);
  return (
    <Show when={!isLost()} fallback={<PlainPicture file={props.file} />}>
      <img
        src={props.src}
        alt=""
        loading="lazy"
        decoding="async"
        draggable={false}
        class={cn(
          "absolute inset-0 size-full object-cover",
          // Middle grey shows a white logo and a black one alike.
          props.file.row?.mime === "image/svg+xml" && "bg-border-input",
        )}
        style={{ "background-image": blurOf(props.file.row), "background-size": "cover" }}
        onError={() => setLost(true)}
      />
    </Show>
  );
}

function blurOf(row: LibraryFileRow | null): string | undefined {
  const preview = row && getThumbhashPreview(row);
  return preview ? `url(${preview})` : undefined;
}

/** For a file without a picture: its loudness, or what it is. */
function PlainPicture(props: { file: Pictured; small?: boolean }) {
  const bars = createMemo(() => (props.file.row && !props.small ? getAudioPeaks(props.file.row) : null));
  return (
    <div
      class={cn(
        "absolute inset-0 grid place-items-center text-muted-foreground",
        props.file.kind === "AUDIO" && "bg-clip-audio-background text-clip-audio-primary",
      )}
    >
      <Switch fallback={<Icon name={KINDS[props.file.kind].icon} />}>
        <Match when={props.file.kind === "AUDIO" && bars()}>{(peaks) => <PeakBars peaks={peaks()} />}</Match>
      </Switch>
    </div>
  );
}

const BARS = 64;

function PeakBars(props: { peaks: Uint8Array }) {
  const loudest = () =>
    Array.from(
      { length: Math.min(BARS, props.peaks.length) },
      (_, bar, all = Math.min(BARS, props.peaks.length)) => {
        const at = (index: number) => Math.floor((index * props.peaks.length) / all);
        return Math.max(...props.peaks.subarray(at(bar), Math.max(at(bar) + 1, at(bar + 1))));
      },
    );
  return (
    <div class="flex size-full items-center gap-px px-1">
      <For each={loudest()}>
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
