import { ORVEL_UPLOAD_LIMITS } from "@contracts/orvel";
import { Icon, type IconName } from "@ui/icons";
import {
  Button,
  CloseButton,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  Input,
  ProgressBar,
  Spinner,
} from "@ui/kit";
import { createUniqueId, For, type JSX, Show } from "solid-js";
import { NoticeToast } from "../app/notice-toast";
import { UploadBoardSelect } from "./board-select";
import { UploadFileRow } from "./file-row";
import type { SourceMode, UploadSheet } from "./sheet";

const modeClass =
  "flex h-8 flex-1 items-center justify-center gap-1 whitespace-nowrap rounded-md px-2 text-muted-foreground text-sm hover:text-foreground data-active:bg-background data-active:font-medium data-active:text-foreground disabled:pointer-events-none max-[480px]:text-xs";
const bigClass =
  "flex w-full flex-col items-center justify-center gap-1 rounded-lg border border-border-input border-dashed px-4 py-8 text-center text-sm hover:bg-accent";

/** Asks where a reference comes from, what it is called and on which board it belongs. */
export function UploadDialog(props: { controller: UploadSheet; trigger?: HTMLElement | undefined }) {
  const sheet = props.controller;
  const { state } = sheet;
  let form!: HTMLFormElement;
  let library: HTMLButtonElement | undefined;

  const entries = () => sheet.queue()?.entries() ?? [];
  const isSelectionLocked = () => sheet.locked() || sheet.selectionLocked();
  const isMenuOpen = () => !!form.querySelector(".upload-board-select-menu");
  async function openLibrary(): Promise<void> {
    if (await sheet.openLibrary()) requestAnimationFrame(() => library?.focus({ preventScroll: true }));
  }

  const Mode = (mode: { name: SourceMode; icon: IconName; children: JSX.Element }) => (
    <button
      ref={(button) => {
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

  return (
    <Dialog open={sheet.isOpen()} onOpenChange={(isOpen) => isOpen || sheet.close()}>
      <DialogContent
        class="orvel max-w-120 gap-0 p-0"
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          setTimeout(() => form.focus({ preventScroll: true }));
        }}
        onCloseAutoFocus={(event) => {
          if (!props.trigger?.isConnected) return;
          event.preventDefault();
          props.trigger.focus({ preventScroll: true });
        }}
        onEscapeKeyDown={(event) => isMenuOpen() && event.preventDefault()}
        // Of the media library, which stands above it.
        onInteractOutside={(event) => state.pickingLibrary && event.preventDefault()}
      >
        <form
          ref={form}
          tabIndex={-1}
          aria-busy={sheet.locked()}
          data-source-mode={state.mode}
          class="upload-dialog flex min-h-0 flex-col outline-none"
          onSubmit={(event) => {
            event.preventDefault();
            // The pressed button is disabled while files are sent.
            if (sheet.canSubmit()) form.focus({ preventScroll: true });
            void sheet.submit();
          }}
        >
          <header class="flex items-start py-3 pr-2 pl-4">
            <span class="flex-1">
              <DialogTitle>Save reference</DialogTitle>
              <DialogDescription class="text-xs">
                Everybody on Orvel can see it, unless you choose a private board.
              </DialogDescription>
            </span>
            <CloseButton disabled={sheet.locked()} onClick={() => sheet.close()} />
          </header>
          <div class="flex min-h-0 flex-col gap-4 overflow-y-auto px-4 pb-4">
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
                    Media Library
                  </Mode>
                </Show>
              </div>
              <Show when={state.mode === "url"}>
                <Field label="Reference URL">
                  {(id) => (
                    <Input
                      id={id}
                      inputmode="url"
                      autocomplete="off"
                      placeholder="https://example.com/reference"
                      class="h-8 text-sm"
                      value={state.sourceUrl}
                      disabled={sheet.locked()}
                      onInput={(event) => sheet.setSourceUrl(event.currentTarget.value)}
                      onBlur={() => {
                        const complaint = sheet.normalizeSource();
                        if (complaint) sheet.setError(complaint);
                      }}
                    />
                  )}
                </Field>
              </Show>
              <Show when={state.mode === "library" && entries().length === 0}>
                <button
                  type="button"
                  disabled={isSelectionLocked()}
                  class={bigClass}
                  onClick={() => void openLibrary()}
                >
                  <Icon name="app-library" />
                  <span class="font-medium">Choose from Media Library</span>
                  <span class="text-muted-foreground text-xs">{sheet.libraryDetail()}</span>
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
                  <span class="font-medium">{sheet.selectedFileTitle()}</span>
                  <span class="text-muted-foreground text-xs">{sheet.selectedFileDetail()}</span>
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
                {sheet.batchSummary()}
              </p>
            </section>
            <section aria-label="Save options" class="flex flex-col gap-3">
              <Show when={sheet.showPerAssetDetails()}>
                <Field label="Title">
                  {(id) => (
                    <Input
                      id={id}
                      autocomplete="off"
                      maxLength={ORVEL_UPLOAD_LIMITS.title}
                      placeholder="Give your reference a name"
                      class="h-8 text-sm"
                      value={state.details.title}
                      disabled={sheet.detailsDisabled()}
                      onInput={(event) => sheet.setDetail("title", event.currentTarget.value)}
                    />
                  )}
                </Field>
              </Show>
              <div class="flex flex-col gap-1.5">
                <span class="text-sm">Save to board</span>
                <UploadBoardSelect
                  boards={state.boards}
                  loading={state.boardsLoading}
                  disabled={sheet.detailsDisabled()}
                  value={state.details.boardId}
                  preview={state.allSavesPreview}
                  client={sheet.client}
                  onChange={(boardId) => sheet.setDetail("boardId", boardId)}
                  onBoardCreated={sheet.boardCreated}
                  onNotice={sheet.setBoardNotice}
                  onBusy={sheet.setCreatingBoard}
                />
                <Show when={sheet.boardHint()}>
                  <p class="text-muted-foreground text-xs">{sheet.boardHint()}</p>
                </Show>
              </div>
              <Show when={sheet.showPerAssetDetails()}>
                <Field label="Source link" hint="Optional">
                  {(id) => (
                    <Input
                      id={id}
                      inputmode="url"
                      autocomplete="off"
                      maxLength={ORVEL_UPLOAD_LIMITS.link}
                      placeholder="https://example.com"
                      class="h-8 text-sm"
                      value={state.details.attributionUrl}
                      disabled={sheet.detailsDisabled()}
                      onInput={(event) => sheet.setDetail("attributionUrl", event.currentTarget.value)}
                      onBlur={() => {
                        const complaint = sheet.normalizeAttribution();
                        if (complaint) sheet.setError(complaint);
                      }}
                    />
                  )}
                </Field>
              </Show>
            </section>
          </div>
          <footer class="flex flex-wrap items-center justify-end gap-2 border-border border-t px-4 py-3 text-xs">
            <div class="min-w-0 flex-1 basis-28">
              <Show when={!state.error && !state.boardNotice && !sheet.uploading()}>
                <p class="text-muted-foreground">{sheet.footerHint()}</p>
              </Show>
              <Show when={state.boardNotice}>
                <p role="status" class="text-muted-foreground">
                  {state.boardNotice}
                </p>
              </Show>
              <Show when={sheet.uploading() && state.mode === "url"}>
                <p class="mb-1 text-muted-foreground">
                  {sheet.queue()?.importStage() === "fetching" ? "Fetching URL" : "Processing"}
                </p>
                <ProgressBar
                  value={(sheet.queue()?.importProgress() ?? 0) / 100}
                  label="Upload progress"
                  class="[&>*]:bg-foreground"
                />
              </Show>
              <Show when={state.error}>
                <p role="alert" class="text-destructive-text">
                  {state.error}
                </p>
              </Show>
            </div>
            <Button
              variant="secondary"
              class="h-8 text-sm"
              disabled={sheet.locked()}
              onClick={() => sheet.close()}
            >
              Cancel
            </Button>
            <Button
              type="submit"
              disabled={!sheet.canSubmit() || sheet.locked()}
              class={cn("h-8 text-sm", (!sheet.canSubmit() || sheet.locked()) && "is-disabled")}
            >
              <Show when={sheet.uploading()}>
                <Spinner class="-ml-2" />
              </Show>
              {sheet.submitLabel()}
            </Button>
          </footer>
        </form>
        <Show when={sheet.limitToast()} keyed>
          {({ message }) => <NoticeToast kind="error" message={message} />}
        </Show>
      </DialogContent>
    </Dialog>
  );
}

function Field(props: { label: string; hint?: string; children: (id: string) => JSX.Element }) {
  const id = createUniqueId();
  return (
    <div class="flex flex-col gap-1.5">
      <label for={id} class="flex justify-between text-sm">
        {props.label}
        <span class="text-muted-foreground text-xs">{props.hint}</span>
      </label>
      {props.children(id)}
    </div>
  );
}
