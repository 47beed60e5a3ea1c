import { type AssetRecord, formatMediaDuration } from "@document/sources";
import type { LibraryFileRow } from "@document/store";
import { formatClockTime } from "@ground/basics";
import { Show } from "solid-js";
import type { LibraryEntry } from "../assets/entries";

interface Timed {
  kind: LibraryEntry["kind"];
  row: LibraryFileRow | null;
  asset?: AssetRecord;
}

/** A file's length, or nothing where nobody knows it. */
export function lengthOf({ kind, row, asset }: Timed): string | null {
  if (asset) return asset.duration ? formatMediaDuration(asset) : null;
  const seconds = Number(row?.meta?.duration);
  return kind !== "IMAGE" && seconds > 0 ? formatClockTime(seconds) : null;
}

/** How long a film or a sound is, in the corner of its picture. */
export const LengthBadge = (props: { file: Timed }) => (
  <Show when={lengthOf(props.file)}>
    {(length) => (
      <span class="absolute top-1 left-1 rounded-sm bg-black/65 px-1 font-mono text-2xs text-white leading-[14px]">
        {length()}
      </span>
    )}
  </Show>
);
