/*
 * Draws one part of the dialog: the choice of source, the field or picker that belongs to it, the
 * list of chosen files and a summary line. It keeps no state but a reference to one button. What
 * it shows is read from the sheet, and what the person does goes back to the sheet's methods.
 * Solid then updates the parts that read the changed values.
 */
import { Icon, type IconName } from "@ui/icons";
import { cn } from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import { TextField } from "./field";
import { UploadFileRow } from "./file-row";
import type { SourceMode, UploadSheet } from "./sheet";
import { batchSummary, libraryDetail } from "./words";

const modeClass =
  "flex h-8 flex-1 items-center justify-center gap-1 whitespace-nowrap rounded-md px-2 text-muted-foreground text-sm hover:text-foreground data-active:bg-background data-active:font-medium data-active:text-foreground disabled:pointer-events-none max-[480px]:text-xs";
const bigClass =
  "flex w-full flex-col items-center justify-center gap-1 rounded-lg border border-border-input border-dashed px-4 py-8 text-center text-sm hover:bg-accent";

/** Where a reference comes from: files, a link or the media library; and how far the chosen files have come. */
export function ReferenceSource(props: { sheet: UploadSheet }) {
  // Taking `sheet` out of the props reads it once, so one sheet is expected for the life of the
  // component. `state` is a store and `entries` a function, so both still follow changes.
  const { sheet } = props;
  const { state, entries } = sheet;
  // Undefined until the library button is drawn, which happens only where the sheet has a library.
  let library: HTMLButtonElement | undefined;
  // Stricter than `sheet.locked()` alone: once an entry has an intent or a media id, the files
  // can't be changed, although the person can still switch between files and link.
  const isSelectionLocked = () => sheet.locked() || sheet.selectionLocked();
  async function openLibrary(): Promise<void> {
    // The button is disabled while the library is open and can't hold the focus then. It gets it
    // back in the next frame, without scrolling, unless `openLibrary` answered false.
    if (await sheet.openLibrary()) requestAnimationFrame(() => library?.focus({ preventScroll: true }));
  }

  // Choosing the library opens it at once; the mode changes only when files come back, in
  // `openLibrary` of the sheet. The others set the mode directly.
  const Mode = (mode: { name: SourceMode; icon: IconName; children: JSX.Element }) => (
    <button
      ref={(button) => {
        // `Mode` draws the other buttons too, and only this one is needed for the focus.
        if (mode.name === "library") library = button;
      }}
      type="button"
      aria-pressed={state.mode === mode.name}
      data-active={state.mode === mode.name || undefined}
      disabled={mode.name === "library" ? isSelectionLocked() : sheet.locked()}
      class={modeClass}
      onClick={() => (mode.name === "library" ? void openLibrary() : sheet.setMode(mode.name))}
    >
      <Icon name={mode.icon} class="max-[480px]:hidden" />
      {mode.children}
    </button>
  );

  // Once files are chosen, the list takes the place of the drop area and of the library button. In
  // link mode the list is hidden, but the files stay in the queue. `data-active` becomes undefined
  // instead of false because the styles apply wherever the attribute is present. The file input
  // lies unseen across the whole label, so a click anywhere on it opens the choice of files.
  return (
    <section aria-label="Reference source" class="flex flex-col gap-2">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row */}
      <div
        role="group"
        aria-label="Upload source"
        data-library={sheet.libraryAvailable()}
        class="flex gap-0.5 rounded-lg bg-input p-0.5"
      >
        <Mode name="file" icon="upload">
          Upload files
        </Mode>
        <Mode name="url" icon="link">
          From a link
        </Mode>
        <Show when={sheet.libraryAvailable()}>
          <Mode name="library" icon="app-library">
            Media library
          </Mode>
        </Show>
      </div>
      <Show when={state.mode === "url"}>
        <TextField
          label="Reference URL"
          inputmode="url"
          placeholder="https://example.com/reference"
          value={state.sourceUrl}
          disabled={sheet.locked()}
          onText={sheet.setSourceUrl}
          onBlur={sheet.normalizeSource}
        />
      </Show>
      <Show when={state.mode === "library" && entries().length === 0}>
        <button
          type="button"
          disabled={isSelectionLocked()}
          class={bigClass}
          onClick={() => void openLibrary()}
        >
          <Icon name="app-library" />
          <span class="font-medium">Choose from media library</span>
          <span class="text-muted-foreground text-xs">{libraryDetail(sheet)}</span>
        </button>
      </Show>
      <Show when={state.mode === "file" && entries().length === 0}>
        <label
          data-active={state.dragging || undefined}
          data-has-file={entries().length > 0}
          data-locked={isSelectionLocked()}
          class={cn(
            bigClass,
            "relative cursor-pointer has-focus-visible:outline-2 data-active:border-foreground data-active:bg-accent",
          )}
        >
          <Icon name="upload" />
          <span class="font-medium">Drop images or videos</span>
          <span class="text-muted-foreground text-xs">or browse files</span>
          <input
            type="file"
            multiple
            accept="image/*,video/*,.heic,.heif"
            aria-label="Choose images or videos"
            disabled={isSelectionLocked()}
            class="absolute inset-0 cursor-pointer opacity-0"
            onChange={({ currentTarget }) => sheet.select([...(currentTarget.files ?? [])])}
          />
        </label>
      </Show>
      <Show when={state.mode !== "url" && entries().length > 0}>
        <ul
          aria-label={`${entries().length} selected ${entries().length === 1 ? "file" : "files"}`}
          data-single={entries().length === 1 || undefined}
          // The board below stays in sight.
          class="-mr-2 flex max-h-[min(304px,40dvh)] flex-col overflow-y-auto pr-2"
        >
          <For each={entries()}>
            {(entry) => (
              <UploadFileRow
                entry={entry}
                locked={sheet.locked()}
                single={entries().length === 1}
                onRetry={(entry) => void sheet.retry(entry)}
                onRemove={sheet.remove}
              />
            )}
          </For>
        </ul>
      </Show>
      <p aria-live="polite" class="text-muted-foreground text-xs empty:hidden">
        {batchSummary(sheet)}
      </p>
    </section>
  );
}
