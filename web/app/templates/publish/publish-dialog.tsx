/*
 * Draws the form that publishes a project as a template, publishes its next version, or edits only
 * the listing. Which of these it is comes from the mode of the one publishing object made here;
 * the dialog keeps no state of its own and derives its heading, button label and font warning from
 * that object. The fields and buttons write back through the object's methods, and submitting
 * calls send, which picks the request by the same mode. While a request runs, the fieldset is
 * disabled and closing is refused, so the form can't change under it.
 */
import { formatClockTime } from "@ground/basics";
import { RetryButton, SegmentedToggle, useOptionalEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, CloseButton, Dialog, DialogContent, DialogTitle } from "@ui/kit";
import { Show } from "solid-js";
import { FontCheck, missingFontsText } from "./font-check";
import { ListingFields } from "./listing-fields";
import { createPublishing } from "./publishing";
import { ReplaceList } from "./replace-list";

/** Makes a template of the open project, or changes what a template says of itself. For administrators. */
export function TemplatePublishDialog() {
  // Made once per mounted dialog, so that the dialog and ListingFields work on the same draft. The
  // engine may be undefined; then no scene can be drawn for the cover.
  const publishing = createPublishing(useOptionalEngine());
  // A function rather than a plain value, so the heading follows when the person switches between
  // new and replace. Edit and update are settled first, because the toggle for that choice is
  // shown only in publish mode.
  const heading = () => {
    if (publishing.mode() === "edit") return "Edit template details";
    if (publishing.mode() === "update") return "Publish a template update";
    return publishing.choice() === "replace" ? "Replace a project template" : "Publish as project template";
  };
  const missingFonts = () => {
    // An edit sends only words, status and cover, so fonts don't matter to it. While a template to
    // replace is still to be picked, the listing and its font check are hidden, and a warning in
    // the footer would point at nothing.
    const fonts = publishing.mode() === "edit" || publishing.isWaitingForChoice() ? null : publishing.fonts();
    // Whatever isn't a list counts as 0, and Show takes 0 as false, so the footer warns only when
    // at least one font is listed. FontCheck gets the value itself, not this number.
    return Array.isArray(fonts) ? fonts.length : 0;
  };
  const submitLabel = () => {
    // With version 3 as the one before, this is 4. With none before it would be 0 + 1 = 1, but
    // only the update and replace labels use the number.
    const next = (publishing.before()?.version ?? 0) + 1;
    if (publishing.mode() === "edit") return publishing.isBusy() ? "Saving…" : "Save changes";
    // Comes after edit, which has its own word for being busy, and before the rest, which share
    // this one.
    if (publishing.isBusy()) return "Publishing…";
    if (publishing.mode() === "update") return `Publish version ${next}`;
    // Until a template is picked there is no version to count from, so the label goes without a
    // number.
    if (publishing.choice() === "replace")
      return publishing.replaced() ? `Replace | version ${next}` : "Replace";
    return publishing.form.status === "draft" ? "Save draft" : "Publish";
  };

  // The open state belongs to publishing, so when close refuses during a request the dialog simply
  // stays. The close button and Cancel differ: Cancel goes through discard, which also forgets
  // what was written. Fields and the submit button wait until known is "read", because before that
  // it isn't settled whether the project is published already. The submit button waits for the
  // choice of a template too, while the fieldset stays enabled so that the choice can be made.
  return (
    <Dialog
      open={publishing.isOpen()}
      onOpenChange={(open) => !open && publishing.close()}
      preventScroll={false}
    >
      <DialogContent showCloseButton={false} class="max-h-11/12 w-130 max-w-full gap-0 p-0">
        <header class="flex h-11 shrink-0 items-center pr-2 pl-4">
          <DialogTitle class="flex-1">{heading()}</DialogTitle>
          <CloseButton disabled={publishing.isBusy()} onClick={publishing.close} />
        </header>
        <form
          class="flex min-h-0 flex-1 flex-col"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            // Nothing waits for the promise: send reports refusals and failures as toasts.
            void publishing.send();
          }}
        >
          <div class="min-h-0 flex-1 overflow-y-auto">
            <Show when={publishing.known() === "failed"}>
              <div class="flex items-center justify-between gap-2 px-4 pb-3" role="alert">
                Velk couldn’t find out whether this project is published already.
                <RetryButton onRetry={publishing.readAgain} />
              </div>
            </Show>
            <fieldset
              disabled={publishing.isBusy() || publishing.known() !== "read"}
              class="flex min-w-0 flex-col gap-4 px-4 pt-1 pb-4 text-pretty"
            >
              <Show when={publishing.mode() === "update" && publishing.existing()}>
                {(template) => (
                  <p class="text-muted-foreground">
                    This project is already published as <b class="text-foreground">{template().title}</b>{" "}
                    (version {template().version}). Publishing snapshots it again as version{" "}
                    {template().version + 1}; projects people already made from it keep theirs.
                  </p>
                )}
              </Show>
              <Show when={publishing.mode() === "publish"}>
                <SegmentedToggle
                  class="flex-none"
                  label="New or existing"
                  items={[
                    { value: "new" as const, label: "New template" },
                    { value: "replace" as const, label: "Replace existing" },
                  ]}
                  value={publishing.choice}
                  onChange={publishing.choose}
                />
                <Show when={publishing.choice() === "replace"}>
                  <ReplaceList
                    templates={publishing.templates()}
                    chosen={publishing.replaced()}
                    onChoose={publishing.chooseReplaced}
                  />
                </Show>
              </Show>
              <Show when={publishing.replaced()}>
                {(template) => (
                  <p class="text-muted-foreground">
                    This project replaces <b class="text-foreground">{template().title}</b> as version{" "}
                    {template().version + 1}. Projects people already made from it keep theirs, and this
                    project publishes its updates from now on.
                  </p>
                )}
              </Show>
              <Show when={!publishing.isWaitingForChoice()}>
                <ListingFields publishing={publishing} />
                <p class="text-muted-foreground">
                  {publishing.mode() === "edit"
                    ? "Changes the listing only. To change the project itself, open the source project, edit it in Studio, then publish a template update from the File menu."
                    : "The project's saved cloud version is what gets published, with every image, video and uploaded font copied to a public template store. Fonts installed on this computer do not travel."}
                </p>
                <Show when={publishing.mode() !== "edit" && publishing.fonts()}>
                  {(found) => <FontCheck fonts={found()} />}
                </Show>
              </Show>
            </fieldset>
          </div>
          <footer class="flex shrink-0 items-center gap-2 border-t px-4 py-3">
            <p class="flex min-w-0 flex-1 items-center gap-1 text-muted-foreground" role="status">
              {/* The form says which, though perhaps out of sight. */}
              <Show when={!publishing.isBusy() && missingFonts()}>
                <Icon name="alert-warning" class="-my-1 text-warning" /> {missingFontsText(missingFonts())}
              </Show>
              <Show when={publishing.isBusy() && publishing.mode() !== "edit"}>
                Copying this project's media. It can take a few minutes, so keep this window open.{" "}
                <span class="tabular-nums">{formatClockTime(publishing.seconds() ?? 0)}</span>
              </Show>
            </p>
            <Button variant="secondary" disabled={publishing.isBusy()} onClick={publishing.discard}>
              Cancel
            </Button>
            <Button
              type="submit"
              disabled={
                publishing.isBusy() || publishing.known() !== "read" || publishing.isWaitingForChoice()
              }
            >
              {submitLabel()}
            </Button>
          </footer>
        </form>
      </DialogContent>
    </Dialog>
  );
}
