import { loadTranscriptWords } from "@document/clips";
import { type AssetRecord, isFileAwaited, mediaRevision, readAssetFile } from "@document/sources";
import { useDocument } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createMemo, createResource, Match, Show, Switch } from "solid-js";
import { loadAssetPreview, loadAssetWaveform, type PreviewSize } from "./previews";
import { WaveformBars } from "./waveform-bars";

const DEFAULT_SIZE: PreviewSize = { width: 160, height: 90 };
const MAX_DENSITY = 2;
const SMALLEST_FOR_WORDS = 60;
const UNREADABLE = "This file can’t be read";

/** A small picture of one media file: a still, a waveform or an icon. It fills its container. */
export function MediaTile(props: {
  asset: AssetRecord;
  /** CSS pixels. */
  size?: PreviewSize;
  class?: string;
  draggable?: boolean;
}) {
  return (
    <div class={cn("relative size-full overflow-hidden", props.class)} draggable={props.draggable}>
      <Switch>
        <Match when={props.asset.type === "AUDIO"}>
          <AudioWaveform asset={props.asset} />
        </Match>
        <Match when={["IMAGE", "VIDEO", "SEQUENCE"].includes(props.asset.type)}>
          <AssetStill asset={props.asset} size={props.size ?? DEFAULT_SIZE} />
        </Match>
        <Match when={props.asset.type === "TRANSCRIPT"}>
          <FirstLine asset={props.asset} size={props.size ?? DEFAULT_SIZE} />
        </Match>
      </Switch>
    </div>
  );
}

/** Rises when the file behind the record changes. */
function useRevision(asset: () => AssetRecord) {
  const document = useDocument();
  return createMemo(() => {
    const world = document();
    return world ? mediaRevision(world, asset().id) : 0;
  });
}

/** One that never came to this device is empty. */
const canRead = (asset: AssetRecord): Promise<boolean> =>
  readAssetFile(asset).then(
    ({ size }) => size > 0,
    () => false,
  );

function AssetStill(props: { asset: AssetRecord; size: PreviewSize }) {
  const revision = useRevision(() => props.asset);
  const density = Math.min(MAX_DENSITY, Math.max(1, devicePixelRatio));
  const [address] = createResource(
    () => ({ asset: props.asset, revision: revision(), ...props.size }),
    ({ asset, revision, width, height }) =>
      loadAssetPreview(
        asset,
        { width: Math.round(width * density), height: Math.round(height * density) },
        revision,
      ),
    // With a first value the page around doesn't wait for this one.
    { initialValue: null },
  );
  const [isLost] = createResource(
    () => !address.loading && !address.latest && props.asset,
    // One that is still to come from the account isn't lost.
    async (asset) => !isFileAwaited(asset) && !(await canRead(asset)),
    { initialValue: false },
  );
  return (
    <Show
      when={address.latest}
      fallback={
        <Show when={!address.loading && !isLost.loading}>
          <span class="absolute inset-0 text-muted-foreground" title={isLost.latest ? UNREADABLE : undefined}>
            <Icon
              name={isLost.latest ? "alert-warning" : props.asset.type === "IMAGE" ? "media-image" : "video"}
              title={isLost.latest ? UNREADABLE : undefined}
              class="absolute top-1/2 left-1/2 -translate-1/2"
            />
          </span>
        </Show>
      }
    >
      {(src) => (
        <img
          src={src()}
          alt={props.asset.name}
          draggable={false}
          class={cn(
            "absolute inset-0 size-full object-cover",
            // A logo is shown whole. On middle grey a white one is seen as well as a black one.
            props.asset.mimeType === "image/svg+xml" && "bg-border-input object-contain",
          )}
        />
      )}
    </Show>
  );
}

/** What subtitles say first; on a tile too small for words, only their mark. */
function FirstLine(props: { asset: AssetRecord; size: PreviewSize }) {
  const revision = useRevision(() => props.asset);
  const [line] = createResource(
    () => props.size.width >= SMALLEST_FOR_WORDS && { asset: props.asset, revision: revision() },
    async ({ asset }) => (await loadTranscriptWords(asset).catch(() => []))[0]?.text ?? null,
    { initialValue: null },
  );
  return (
    <div class="absolute inset-0 flex bg-clip-caption-background text-clip-caption-foreground">
      <Icon
        name="captions"
        class={cn("absolute", line.latest ? "top-0 left-0" : "top-1/2 left-1/2 -translate-1/2")}
      />
      <span class="m-auto line-clamp-3 px-2 pt-4 text-center text-2xs leading-[13px] empty:hidden">
        {line.latest}
      </span>
    </div>
  );
}

function AudioWaveform(props: { asset: AssetRecord }) {
  const revision = useRevision(() => props.asset);
  const [bars] = createResource(
    () => ({ asset: props.asset, revision: revision() }),
    ({ asset, revision }) => loadAssetWaveform(asset, revision),
    { initialValue: null },
  );
  return <WaveformBars peaks={bars.latest ?? []} />;
}
