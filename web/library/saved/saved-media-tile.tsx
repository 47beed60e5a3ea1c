/*
 * Draws one saved file as a button with a box for its picture and its name below. The box gets its
 * shape from what is already known of the file, and takes the real shape once the picture reports
 * its size. That size is also remembered for the file's path, so a tile made later starts with it.
 */
import type { LibraryFileRow } from "@document/store";
import { createSignal, Show } from "solid-js";
import { LIBRARY_KIND_FILTERS, type LibraryEntry } from "../assets/entries";
import { FileName } from "../tiles/file-name";
import { LengthBadge } from "../tiles/length";
import { AudioTileBars, LibraryPreviewImage } from "../tiles/library-preview";
import { rememberAspectRatio, resolveAspectRatio } from "./image-sizes";

const iconOf = (kind: LibraryEntry["kind"]) =>
  LIBRARY_KIND_FILTERS.find(({ value }) => value === kind)?.icon ?? "all-media-types";

/** One saved file: its picture, whole, and its name. */
export function SavedMediaTile(props: {
  entry: LibraryEntry & { row: LibraryFileRow };
  /**
   * Gets the button itself, so that the caller can give focus back to it.
   */
  onOpen: (tile: HTMLElement) => void;
}) {
  const [measured, setMeasured] = createSignal<number | null>(null);
  // The signal is what makes the box change after loading: the remembered sizes lie in a plain
  // map, which Solid doesn't watch.
  const ratio = () => measured() ?? resolveAspectRatio(props.entry.row, props.entry.kind);
  /** Boxes are much alike, so that tiles stand on a shelf; a taller picture stands whole in the tallest. */
  const boxRatio = () => Math.min(16 / 9, Math.max(4 / 3, ratio()));
  // A picture of 1000 by 1500 has a ratio of 0.67 and gets a 4:3 box; one of 3000 by 1000 gets a
  // 16:9 box.
  return (
    <button
      type="button"
      aria-label={`View ${props.entry.name}`}
      class="group grid w-full gap-1.5 self-end rounded-lg text-left"
      onClick={({ currentTarget }) => props.onOpen(currentTarget)}
    >
      <span
        class="relative block w-full overflow-hidden rounded-lg bg-canvas transition-shadow duration-leave group-hover:ring-1 group-hover:ring-border-input"
        style={{ "aspect-ratio": `${boxRatio()}` }}
      >
        <Show when={props.entry.kind !== "AUDIO"} fallback={<AudioTileBars row={props.entry.row} />}>
          <LibraryPreviewImage
            row={props.entry.row}
            icon={iconOf(props.entry.kind)}
            whole
            noRetry
            onMeasure={(width, height) =>
              setMeasured(rememberAspectRatio(props.entry.row.path, width, height))
            }
          />
        </Show>
        <LengthBadge file={props.entry} />
      </span>
      <span class="flex min-w-0 text-muted-foreground text-xs" title={props.entry.name}>
        <FileName name={props.entry.name} />
      </span>
    </button>
  );
}
