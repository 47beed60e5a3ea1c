/*
 * Lays out the upload dialog around a sheet that holds all of its state and decides what is
 * allowed. Source, save options and footer each read that sheet and call its methods, so they stay
 * in step without knowing of each other. Everything lies in one form, and the submit button as
 * well as Enter in a field end in sheet.submit(). The dialog itself adds the handling of focus and
 * keeps Escape and outside clicks from closing it while something else on top is in use.
 */
import { ORVEL_UPLOAD_LIMITS } from "@contracts/orvel";
import {
  Button,
  CloseButton,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  focusFirst,
  ProgressBar,
  Spinner,
} from "@ui/kit";
import { Show } from "solid-js";
import { NoticeToast } from "../root/notice-toast";
import { UploadBoardSelect } from "./board-select";
import { TextField } from "./field";
import type { UploadSheet } from "./sheet";
import { ReferenceSource } from "./source";
import { boardHint, footerHint, submitLabel } from "./words";

/** Asks where a reference comes from, what it is called and on which board it belongs. */
export function UploadDialog(props: { controller: UploadSheet; trigger?: HTMLElement | undefined }) {
  // Taken once, so the dialog stays with this sheet for as long as it is mounted; another
  // controller passed later would not be picked up.
  const sheet = props.controller;
  const { state } = sheet;
  let form!: HTMLFormElement;
  // Whether the board menu is open is known inside the board field alone, so it is read from the
  // page. The class name is the one BoardChooserList puts on its menu, and the two must change
  // together.
  const isMenuOpen = () => !!form.querySelector(".upload-board-select-menu");

  return (
    <Dialog open={sheet.isOpen()} onOpenChange={(isOpen) => isOpen || sheet.close()}>
      <DialogContent
        class="orvel max-w-120 gap-0 p-0"
        showCloseButton={false}
        onOpenAutoFocus={focusFirst(() => form)}
        onCloseAutoFocus={(event) => {
          // With no trigger, or one that has left the page, the dialog's own way of returning the
          // focus stands. Otherwise it is replaced, so that the page does not scroll to the
          // trigger.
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
            // The browser would otherwise send the form itself and load a new page.
            event.preventDefault();
            // The pressed button is disabled while files are sent.
            if (sheet.canSubmit()) form.focus({ preventScroll: true });
            // Called even where canSubmit() is false; what comes of it is up to the sheet. The
            // promise is not awaited here, and progress and errors show through the sheet's state.
            void sheet.submit();
          }}
        >
          <header class="flex items-start py-3 pr-2 pl-4">
            <span class="flex-1">
              <DialogTitle>Upload</DialogTitle>
              <DialogDescription class="text-xs">
                Everybody on Orvel can see it, unless you choose a private board.
              </DialogDescription>
            </span>
            <CloseButton disabled={sheet.locked()} onClick={() => sheet.close()} />
          </header>
          <div class="flex min-h-0 flex-col gap-4 overflow-y-auto px-4 pb-4">
            <ReferenceSource sheet={sheet} />
            <SaveOptions sheet={sheet} />
          </div>
          <Footer sheet={sheet} />
        </form>
        <Show when={sheet.limitToast()} keyed>
          {({ message }) => <NoticeToast kind="error" message={message} />}
        </Show>
      </DialogContent>
    </Dialog>
  );
}

/** What the reference is called, and where it belongs. */
function SaveOptions(props: { sheet: UploadSheet }) {
  // Title and source link are there just while showPerAssetDetails() holds, whereas the board can
  // be chosen in either case. Every control writes its own key through setDetail. The link is
  // normalised when its field loses the focus, not while it is being typed, which would change the
  // text under the person's hands.
  const { sheet } = props;
  const { state } = sheet;
  return (
    <section aria-label="Save options" class="flex flex-col gap-3">
      <Show when={sheet.showPerAssetDetails()}>
        <TextField
          label="Title"
          maxLength={ORVEL_UPLOAD_LIMITS.title}
          placeholder="Give it a name"
          value={state.details.title}
          disabled={sheet.detailsDisabled()}
          onText={(title) => sheet.setDetail("title", title)}
        />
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
        <Show when={boardHint(sheet)}>{(hint) => <p class="text-muted-foreground text-xs">{hint()}</p>}</Show>
      </div>
      <Show when={sheet.showPerAssetDetails()}>
        <TextField
          label="Source link"
          hint="Optional"
          inputmode="url"
          maxLength={ORVEL_UPLOAD_LIMITS.link}
          placeholder="https://example.com"
          value={state.details.attributionUrl}
          disabled={sheet.detailsDisabled()}
          onText={(link) => sheet.setDetail("attributionUrl", link)}
          onBlur={sheet.normalizeAttribution}
        />
      </Show>
    </section>
  );
}

/**
 * The line on the left shows the general hint just when there is no error, no board notice and no
 * upload running. Error and board notice do not exclude each other and can stand together. The bar
 * appears for a link alone, not for files. The Cancel button has two meanings: during an upload it
 * stops that upload, at other times it cancels the sheet. It is therefore disabled when the sheet
 * is locked for some reason other than an upload.
 */
function Footer(props: { sheet: UploadSheet }) {
  const { sheet } = props;
  const { state } = sheet;
  // The lock is asked for besides the sheet's own answer, so the button is disabled during any
  // locked phase, even when everything needed has been filled in.
  const canSubmit = () => sheet.canSubmit() && !sheet.locked();
  return (
    <footer class="flex flex-wrap items-center justify-end gap-2 border-border border-t px-4 py-3 text-xs">
      <div class="min-w-0 flex-1 basis-28">
        <Show when={!state.error && !state.boardNotice && !sheet.uploading()}>
          <p class="text-muted-foreground">{footerHint(sheet)}</p>
        </Show>
        <Show when={state.boardNotice}>
          <p role="status" class="text-muted-foreground">
            {state.boardNotice}
          </p>
        </Show>
        <Show when={sheet.uploading() && state.mode === "url"}>
          <p class="mb-1 text-muted-foreground">Fetching URL</p>
          {/* Nobody knows how much of it is still to come. */}
          <ProgressBar value={0.18} label="Upload progress" class="[&>*]:bg-foreground" />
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
        disabled={sheet.locked() && !sheet.uploading()}
        onClick={() => (sheet.uploading() ? sheet.stop() : sheet.cancel())}
      >
        Cancel
      </Button>
      <Button type="submit" disabled={!canSubmit()} class={cn("h-8 text-sm", !canSubmit() && "is-disabled")}>
        <Show when={sheet.uploading()}>
          <Spinner class="-ml-2" />
        </Show>
        {submitLabel(sheet)}
      </Button>
    </footer>
  );
}
