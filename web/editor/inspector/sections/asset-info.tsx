/*
 * Shows the media file that is selected in the library: a preview with playback, buttons to place,
 * replace or restore it, and a list of facts. The selected id leads to an asset record, which is
 * passed down as a prop to all the parts. The facts come from a table that is filtered by media
 * type and drops what the file doesn't tell; those of a generated file are fetched separately and
 * join the list when they arrive. Work that can fail reports to the user through toasts.
 */
import { readGenerationFacts, restoreGeneratedOriginal } from "@ai/generation";
import {
  type AssetRecord,
  assetsRevision,
  extensionForMimeType,
  formatMediaDuration,
  selectedAssets,
} from "@document/sources";
import { createFilePlayer } from "@editor/media/file-player";
import { placeActionLabel, placeAssetInView } from "@editor/media/place";
import { formatFileSize } from "@export/status";
import {
  formatDay,
  formatDimensions,
  formatFrameRate,
  formatShortDay,
  formatTimeOfDay,
} from "@ground/basics";
import { isFeatureOff } from "@ground/settings";
import { MediaTile } from "@library/tiles";
import { replaceMediaFile } from "@picture/media/import";
import { findGenerationModel } from "@service/studio";
import { PanelSection, PreviewPlaybackBar, useDocumentValue, useWorld } from "@ui/controls";
import { Button, cn, tellFailure, toast, userFacingErrorMessage } from "@ui/kit";
import { createResource, createSignal, For, Match, Show, Switch } from "solid-js";

/** What is known of the file that is selected in the media panel, and what can be done with it. */
export function AssetInfoSection() {
  const world = useWorld();
  const selected = () => selectedAssets(world);
  // The revision is read for its effect on tracking alone: it makes this run again when records
  // change, which the lookup by id wouldn't notice. Only the first selected id is used, since two
  // or more show a count instead.
  const asset = () => {
    assetsRevision(world);
    return world.assets.get(selected().keys().next().value ?? "");
  };
  return (
    <PanelSection title="Information">
      <Show when={selected().size < 2} fallback={<p>{selected().size} assets selected</p>}>
        <Show when={asset()}>{(shown) => <AssetInfo asset={shown()} />}</Show>
      </Show>
    </PanelSection>
  );
}

function AssetInfo(props: { asset: AssetRecord }) {
  const world = useWorld();
  const placeLabel = useDocumentValue(placeActionLabel);
  const [isWhole, setWhole] = createSignal(false);
  // The failure is caught here, because the button ignores the promise and a rejection would
  // otherwise go unhandled.
  const place = () =>
    placeAssetInView(world, props.asset).catch((error: unknown) => {
      tellFailure("Couldn’t place the media")(error);
    });
  // Keyed by id, the preview is built anew for another file, so no playing state carries over; a
  // changed record with the same id keeps its player. The generation facts are keyed for a similar
  // reason, as they are fetched once for each component.
  return (
    <>
      <Show when={props.asset.id} keyed>
        <AssetPreview asset={props.asset} />
      </Show>
      <Button onClick={place}>{placeLabel()}</Button>
      <Button variant="secondary" onClick={() => void replaceMediaFile(world, props.asset)}>
        Replace source
      </Button>
      <Show when={isRestorable(props.asset)}>
        <RestoreButton asset={props.asset} />
      </Show>
      <button
        type="button"
        aria-expanded={isWhole()}
        class={cn("border-y py-2 text-left", isWhole() ? "break-all" : "truncate")}
        onClick={() => setWhole((is) => !is)}
      >
        {props.asset.name || "Untitled"}
      </button>
      <dl class="flex flex-col gap-2">
        <For each={assetInfoRows(props.asset)}>
          {({ label, value }) => <FactRow label={label} value={value} />}
        </For>
        <Show when={props.asset.generationId} keyed>
          {(id) => <GenerationFacts id={id} />}
        </Show>
      </dl>
    </>
  );
}

const FactRow = (props: { label: string; value: string }) => (
  <div class="flex gap-2">
    <dt class="w-20 shrink-0 truncate text-muted-foreground">{props.label}</dt>
    <dd class="min-w-0 flex-1 truncate text-right font-figures">{props.value}</dd>
  </div>
);

/**
 * A null maker gets a fixed name. Otherwise the model's name is used, and a model that is no
 * longer found falls back to its raw identifier, so the row is never blank for want of a match.
 */
const nameOfMaker = ({ madeBy }: { madeBy: string | null }) =>
  madeBy === null ? "Velk" : (findGenerationModel(madeBy)?.name ?? madeBy);

/** What a generated file was asked for, once the account has said so. */
function GenerationFacts(props: { id: string }) {
  // There is no source signal, so the request runs once and a change of id would go unnoticed; the
  // caller has to rebuild the component, which it does with `keyed`. The initial null together
  // with `latest` shows nothing while loading and sets off no Suspense around the panel.
  const [made] = createResource(() => readGenerationFacts(props.id), { initialValue: null });
  return (
    <Show when={made.latest}>
      {(facts) => (
        <>
          <div class="flex flex-col gap-1">
            <dt class="text-muted-foreground">Prompt</dt>
            <dd class="select-text whitespace-pre-wrap break-words">{facts().settings.prompt}</dd>
          </div>
          <FactRow label="Model" value={nameOfMaker(facts())} />
        </>
      )}
    </Show>
  );
}

/**
 * Needs a generation to go back to, excludes sequences and respects the feature switch. The double
 * negation turns the id into a boolean, so the result can't be a string.
 */
const isRestorable = ({ generationId, type }: AssetRecord) =>
  !!generationId && type !== "SEQUENCE" && !isFeatureOff("genai.restore-original");

/** Gives up what replaced a generated file. */
function RestoreButton(props: { asset: AssetRecord }) {
  const world = useWorld();
  const [isRestoring, setRestoring] = createSignal(false);
  // The asset is taken from the props before the wait, so the message names the file that was
  // restored even if another has been selected meanwhile. A falsy result ends without a message,
  // and an exception becomes an error toast.
  const restore = async () => {
    const { asset } = props;
    setRestoring(true);
    try {
      if (await restoreGeneratedOriginal(world, asset)) {
        toast.success("AI original restored", {
          description: `${asset.name} is linked to its saved original again.`,
        });
      }
    } catch (error) {
      toast.error("Couldn’t restore AI original", {
        description: userFacingErrorMessage(error, "Try again."),
      });
    } finally {
      // Runs on every way out, including a failure, or the button would stay locked.
      setRestoring(false);
    }
  };
  return (
    <Button variant="secondary" disabled={isRestoring()} onClick={restore}>
      {isRestoring() ? "Restoring AI original…" : "Restore AI original from Studio"}
    </Button>
  );
}

/** A small player of the file itself. */
function AssetPreview(props: { asset: AssetRecord }) {
  const file = createFilePlayer(useWorld(), () => props.asset);
  // Audio and transcripts have no picture, so they get a fixed shape. Where a width or height is
  // missing or 0 the style is left unset, since "0 / 0" would describe no usable box.
  const ratio = () => {
    const { type, width, height } = props.asset;
    if (type === "AUDIO" || type === "TRANSCRIPT") return "16 / 9";
    return width && height ? `${width} / ${height}` : undefined;
  };
  // Decides on the playback bar, and has to agree with the branches below that spread
  // file.handlers onto an element; a bar without such an element would have nothing to drive.
  const plays = () => props.asset.type === "VIDEO" || props.asset.type === "AUDIO";
  // Types without a branch of their own fall back to the plain tile. Audio shows the tile as well,
  // with an audio element that has no controls and so stays invisible. Video and image wait until
  // the file has an address.
  return (
    <div>
      <div
        class="relative max-h-82 w-full overflow-hidden rounded-md border bg-canvas"
        style={{ "aspect-ratio": ratio() }}
      >
        <Switch fallback={<MediaTile asset={props.asset} />}>
          <Match when={props.asset.type === "VIDEO"}>
            <Show when={file.address()}>
              {(src) => (
                <video
                  {...file.handlers}
                  src={src()}
                  preload="metadata"
                  playsinline
                  class="absolute inset-0 size-full object-contain"
                />
              )}
            </Show>
          </Match>
          <Match when={props.asset.type === "IMAGE"}>
            <Show when={file.address()}>
              {(src) => (
                <img src={src()} alt={props.asset.name} class="absolute inset-0 size-full object-contain" />
              )}
            </Show>
          </Match>
          <Match when={props.asset.type === "AUDIO"}>
            <MediaTile asset={props.asset} />
            <Show when={file.address()}>{(src) => <audio {...file.handlers} src={src()} />}</Show>
          </Match>
        </Switch>
      </div>
      <Show when={plays()}>
        <PreviewPlaybackBar
          paused={!file.isPlaying()}
          time={file.time()}
          duration={file.duration()}
          onToggle={file.toggle}
          onSeek={file.seek}
        />
      </Show>
    </div>
  );
}

/** Falsy where the file doesn't say. */
type Fact = (asset: AssetRecord) => string | 0 | null | undefined;

/** Facts in the order in which they are listed, with the types of media that have them. */
const FACTS: readonly { label: string; types?: readonly AssetRecord["type"][]; of: Fact }[] = [
  {
    label: "Dimensions",
    types: ["IMAGE", "VIDEO"],
    // A missing width or height ends the chain with that falsy value, 0 included, and the row is
    // dropped later. The other facts written with && rely on the same rule.
    of: ({ width, height }) => width && height && formatDimensions(width, height),
  },
  { label: "Resolution", types: ["VIDEO"], of: ({ height }) => height && `${height}p` },
  { label: "Aspect ratio", types: ["IMAGE", "VIDEO"], of: ({ width, height }) => aspectRatio(width, height) },
  {
    label: "Frame rate",
    types: ["VIDEO"],
    // Rounded to a whole number for display, so 29.97 is listed as 30.
    of: ({ frameRate }) => frameRate && formatFrameRate(Math.round(frameRate)),
  },
  { label: "Duration", types: ["VIDEO", "AUDIO"], of: formatMediaDuration },
  { label: "File size", of: ({ size }) => size && formatFileSize(size) },
  { label: "Format", of: ({ mimeType }) => formatName(mimeType) },
  { label: "Channels", types: ["AUDIO", "VIDEO"], of: ({ channels }) => channelName(channels) },
  { label: "Imported", of: ({ createdAt }) => formatDateLabel(createdAt) },
  { label: "Created", of: ({ lastModified }) => formatDateLabel(lastModified) },
];

/**
 * Goes through the table in order and returns one row or none for each fact, which flatMap joins
 * without gaps. For an audio file the dimensions aren't even asked for, because the type is
 * checked before `of` is called.
 */
export const assetInfoRows = (asset: AssetRecord): { label: string; value: string }[] =>
  FACTS.flatMap(({ label, types, of }) => {
    const value = !types || types.includes(asset.type) ? of(asset) : null;
    return value ? [{ label, value }] : [];
  });

/** "16:9" where small numbers say it, else "1.91:1". */
function aspectRatio(width = 0, height = 0): string | null {
  // The defaults cover undefined but not null, so this test handles null and 0 too, ahead of the
  // division.
  if (!width || !height) return null;
  // Tries denominators from small to large, so the first hit is the simplest. 1920 by 1080 gives
  // 1.78, 3.56, 5.33 and so on until 9, where it reaches 16: "16:9". 1200 by 628 comes closest at
  // 11 with 21.019, which misses by more than 0.015, and ends as "1.91:1". The limit of 22 keeps
  // out ratios with large numbers.
  for (let down = 1; down <= 16; down++) {
    const across = (width / height) * down;
    if (across < 22 && Math.abs(across - Math.round(across)) < 0.015) return `${Math.round(across)}:${down}`;
  }
  return `${(width / height).toFixed(2)}:1`;
}

/**
 * Prefers the known extension without its first character, and otherwise takes what follows the
 * slash. A type with neither gives an empty text, which assetInfoRows drops like any missing fact.
 */
const formatName = (mimeType: string): string =>
  (extensionForMimeType(mimeType).slice(1) || (mimeType.split("/")[1] ?? "")).toUpperCase();

const CHANNELS: Record<number, string> = { 1: "Mono", 2: "Stereo", 6: "5.1 surround", 8: "7.1 surround" };
/**
 * Counts without a name of their own are spelt out, such as "4 channels". Undefined becomes 0 and
 * gives null, so no row appears.
 */
const channelName = (channels = 0): string | null =>
  channels > 0 ? (CHANNELS[channels] ?? `${channels} channels`) : null;

/** "Today, 09:05" or "12 Mar, 09:05" */
function formatDateLabel(at: string | number | undefined): string | null {
  // A missing time, or one for which formatDay gives nothing, ends in null before the other
  // formatters see it.
  const day = at && formatDay(at);
  if (!day) return null;
  // "Today" means the same formatted day as now, not the last 24 hours, and is judged when the row
  // is worked out.
  return `${day === formatDay(Date.now()) ? "Today" : formatShortDay(at)}, ${formatTimeOfDay(at)}`;
}
