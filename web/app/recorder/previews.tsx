import { formatClockTime } from "@engine/basics";
import { makePoster } from "@recorder/delivery/poster";
import { readRawTake } from "@recorder/takes";
import { createResource, onCleanup, Show } from "solid-js";

/** The address of a file for as long as the calling component lives. */
function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file);
  onCleanup(() => URL.revokeObjectURL(url));
  return url;
}

export const ShotPreview = (props: { file: File }) => (
  <img src={addressOf(props.file)} alt="" class="size-full object-contain" />
);

/** A picture of the take with its length: people check that it worked before they care where it goes. */
export function TakePreview(props: { takeId: string; durationMs: number }) {
  const [poster] = createResource(
    () => props.takeId,
    async (id) => {
      const film = await readRawTake(id);
      return film && makePoster(film);
    },
  );
  return (
    <>
      <Show when={poster.latest}>
        {(found) => <img src={addressOf(found().blob)} alt="" class="size-full object-contain" />}
      </Show>
      <span class="absolute right-2 bottom-2 rounded-sm bg-black/70 px-1.5 py-0.5 text-2xs text-white tabular-nums">
        {formatClockTime(props.durationMs / 1000)}
      </span>
    </>
  );
}
