import type { AssetRecord } from "@document/sources";
import { getAssetAspectRatio, getThumbnailSize, type LibraryFileRow } from "@document/store";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { Match, Switch } from "solid-js";
import type { LibraryEntry } from "../assets/entries";
import { AudioTileBars, LibraryPreviewImage } from "../tiles/library-preview";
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
function resolveTileAspect({ kind, row, asset }: Pictured): number {
  if (kind === "AUDIO" || kind === "OTHER") return WIDEST;
  if (asset?.width && asset.height) return asset.width / asset.height;
  const size = row && getThumbnailSize(row);
  return size ? size.width / size.height : ((row && getAssetAspectRatio(row)) ?? WIDEST);
}

/** Boxes are much alike, so that tiles stand on a shelf; a taller picture stands whole in the tallest. */
export const boxRatioOf = (file: Pictured): number =>
  Math.min(WIDEST, Math.max(TALLEST, resolveTileAspect(file)));

/** The small picture of a file. It fills its container. */
export function EntryPicture(props: { file: Pictured; small?: boolean }) {
  const ratio = () => (props.small ? 1 : resolveTileAspect(props.file));
  const icon = () => KINDS[props.file.kind].icon;
  const isSound = () => props.file.kind === "AUDIO";
  /** The account's picture is there at once. */
  const asset = () => (props.file.row?.thumb_url && !isSound() ? undefined : props.file.asset);
  return (
    <div
      class="absolute inset-0 m-auto overflow-hidden"
      // What is taller or wider than any box is seen whole.
      style={{
        "aspect-ratio": `${ratio()}`,
        [ratio() < TALLEST ? "height" : "width"]: "100%",
      }}
    >
      <Switch
        fallback={
          <div
            class={cn(
              "absolute inset-0 grid place-items-center text-muted-foreground",
              isSound() && "bg-clip-audio-background text-clip-audio-primary",
            )}
          >
            <Icon name={icon()} />
          </div>
        }
      >
        <Match when={!(isSound() && props.small) && asset()}>
          {(known) => (
            <MediaTile
              asset={known()}
              size={
                props.small
                  ? { width: 32, height: 32 }
                  : { width: PICTURE_WIDTH, height: Math.round(PICTURE_WIDTH / ratio()) }
              }
            />
          )}
        </Match>
        <Match when={isSound() && !props.small && props.file.row}>
          {(row) => <AudioTileBars row={row()} />}
        </Match>
        <Match when={!isSound() && props.file.kind !== "OTHER" && props.file.row}>
          {(row) => (
            <LibraryPreviewImage row={row()} icon={icon()} whole={!props.small} noRetry={props.small} />
          )}
        </Match>
      </Switch>
    </div>
  );
}
