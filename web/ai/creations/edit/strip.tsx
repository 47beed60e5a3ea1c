/*
 * Shows the column of pictures to choose from, with a button on top that takes a file by click or
 * by drop. Picks and files go up to the parent, and the pressed look comes back down by comparing
 * addresses with subjectUrl, so no selection is stored here. Each item loads its thumbnail once it
 * comes near the viewport.
 */
import { useNearViewport } from "@ui/controls";
import { Icon } from "@ui/icons";
import { createEffect, createSignal, For, onCleanup, Show } from "solid-js";
import type { CreationSelection } from "../details";
import { cachedThumbnail, outputThumbnail } from "../gallery/thumbnails";
import { REFERENCE_TYPES } from "../jobs/client";

function StripPicture(props: { url: string }) {
  const { ref, isNear } = useNearViewport();
  // A cached thumbnail is there from the first render, and the effect below then has nothing to
  // load.
  const [picture, setPicture] = createSignal(cachedThumbnail(props.url, "image"));
  createEffect(() => {
    if (!isNear() || picture()) return;
    const leaving = new AbortController();
    // Runs when the item leaves the viewport's surroundings, is removed, or has its picture, so
    // scrolling past a long strip doesn't pile up requests.
    onCleanup(() => leaving.abort());
    outputThumbnail(props.url, "image", leaving.signal).then(setPicture, () => {
      // An abort rejects too. Without this test an item scrolled past would load the full output,
      // which is meant for thumbnails that fail.
      if (!leaving.signal.aborted) setPicture(props.url);
    });
  });
  return (
    <span ref={ref} class="block size-full">
      <Show when={picture()}>
        {(source) => <img src={source()} alt="" draggable={false} class="size-full object-cover" />}
      </Show>
    </span>
  );
}

/** All pictures that the person has made, and a way to bring another one. */
export function ImageStrip(props: {
  outputs: readonly CreationSelection[];
  /**
   * Undefined for a subject that comes from a file and has no url yet; then no item is marked.
   */
  subjectUrl: string | undefined;
  onPick: (selection: CreationSelection) => void;
  onFile: (file: File) => void;
}) {
  let input!: HTMLInputElement;
  const take = (files: FileList | null | undefined) => {
    // Of several dropped files the first is taken; null or an empty list gives undefined.
    const [file] = files ?? [];
    if (file) props.onFile(file);
  };
  return (
    <aside aria-label="Your images" class="flex w-26 shrink-0 flex-col bg-background">
      <h2 class="flex h-10 shrink-0 items-center whitespace-nowrap px-2 font-semibold">Your images</h2>
      <div class="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto px-2 pt-px pb-2 [scrollbar-width:none]">
        <button
          type="button"
          class="grid aspect-square w-full shrink-0 place-content-center place-items-center gap-0.5 rounded-md bg-input text-muted-foreground hover:bg-input-hover hover:text-foreground"
          onClick={() => input.click()}
          onDragOver={(event) => event.preventDefault()}
          onDrop={(event) => {
            // Otherwise the browser would open the dropped file itself. The drop arrives at all
            // because onDragOver is prevented too.
            event.preventDefault();
            take(event.dataTransfer?.files);
          }}
        >
          <Icon name="upload" />
          Upload
        </button>
        <input
          ref={input}
          type="file"
          hidden
          accept={REFERENCE_TYPES.join()}
          aria-label="Upload an image to edit"
          onChange={() => {
            take(input.files);
            // Clearing lets the same file be chosen again, as an unchanged value fires no change
            // event. It also empties input.files, so it has to come after take.
            input.value = "";
          }}
        />
        <For each={props.outputs}>
          {(selection) => (
            <button
              type="button"
              aria-label={`Edit output ${selection.output.index + 1} of ${selection.job.prompt.trim().slice(0, 40) || selection.job.model}`}
              aria-pressed={selection.output.url === props.subjectUrl}
              class="aspect-square w-full shrink-0 overflow-hidden rounded-md bg-muted aria-pressed:-outline-offset-2 aria-pressed:outline-2 aria-pressed:outline-ring"
              onClick={() => props.onPick(selection)}
            >
              <StripPicture url={selection.output.url} />
            </button>
          )}
        </For>
      </div>
    </aside>
  );
}
