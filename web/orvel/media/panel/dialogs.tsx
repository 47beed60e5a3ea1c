/*
 * Builds the modal forms for reporting a picture and for editing or deleting one's own, together
 * with the notices that outlive them. MediaDialogs mounts a form while its controller's state is
 * open and hands it the controller and the element that gets the focus back. Both forms render
 * into MediaDialog, which handles the submit event and the focus on opening and closing. Values,
 * pending work and errors live in the controllers: the forms read state() and send changes back
 * through controller methods, so they keep no copy of their own.
 */
import { ORVEL_MEDIA_LIMITS } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import {
  Button,
  CloseButton,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  focusFirst,
  Input,
  RadioGroup,
  RadioGroupItem,
  Spinner,
  TextField,
  TextFieldTextArea,
} from "@ui/kit";
import { createEffect, createUniqueId, For, type JSX, on, Show } from "solid-js";
import { NoticeToast } from "../../root/notice-toast";
import type { MediaOwnerEditor } from "../reactions/owner";
import { LONGEST_NOTE, type MediaReporter, ORVEL_REPORT_CATEGORIES } from "../reactions/reports";
import { useReactions } from "../reactions/state";

const Optional = () => <span class="font-normal text-muted-foreground"> Optional</span>;

/** What both dialogs share. The focus goes back to what has opened them. */
function MediaDialog(props: {
  title: string;
  closeLabel: string;
  /**
   * Marks the form as busy and disables the close button in the header. The controls among the
   * children aren't covered and have to be disabled by the dialog that passes them.
   */
  busy: boolean;
  trigger: HTMLElement | undefined;
  /**
   * A function and not an element, because the fields it looks for are created as children of this
   * dialog and don't exist when the props are set up.
   */
  first(): HTMLElement | undefined;
  onSubmit(): void;
  onClose(): void;
  children: JSX.Element;
}) {
  // Takes the focus while work is pending. The tabIndex of -1 makes the form focusable from code
  // without adding a stop for the Tab key.
  let form!: HTMLFormElement;
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || props.onClose()}>
      <DialogContent
        class="orvel max-w-100"
        showCloseButton={false}
        onOpenAutoFocus={focusFirst(props.first)}
        onCloseAutoFocus={(event) => {
          // The dialog's own choice of focus is turned off, so the next line alone decides. The
          // trigger may have left the page by now, for example along with a deleted picture; then,
          // or without a trigger, the focus isn't moved here.
          event.preventDefault();
          if (props.trigger?.isConnected) props.trigger.focus({ preventScroll: true });
        }}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <form
          ref={form}
          tabIndex={-1}
          aria-busy={props.busy}
          class="flex flex-col gap-4 text-sm outline-none"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load a page.
            event.preventDefault();
            // The pressed button is disabled while the service works.
            form.focus({ preventScroll: true });
            // Has to come after the focus call: once the submit sets the pending state, the
            // pressed button is disabled, and a disabled button can't be relied on to keep the
            // focus.
            props.onSubmit();
          }}
        >
          <header class="flex items-center justify-between">
            <DialogTitle>{props.title}</DialogTitle>
            <CloseButton
              aria-label={props.closeLabel}
              disabled={props.busy}
              onClick={() => props.onClose()}
            />
          </header>
          {props.children}
        </form>
      </DialogContent>
    </Dialog>
  );
}

const errorClass = "text-destructive-text";
const buttonClass = "max-md:h-11";

/** Says what is wrong with a picture. */
export function ReportMediaDialog(props: { controller: MediaReporter; trigger: HTMLElement | undefined }) {
  const { controller } = props;
  // The assertion holds because MediaDialogs mounts this dialog only while state()?.open is true.
  // Mounted anywhere else, it needs the same guard. Being a function, it is read anew wherever it
  // is used in the markup, which keeps the fields up to date.
  const state = () => controller.state()!;
  const noteId = createUniqueId();
  // Set by the radio group and searched for the opening focus: the checked category if there is
  // one, otherwise the first radio button. Details and note appear only after a category has been
  // chosen, and the send button stays disabled until then.
  let options!: HTMLDivElement;
  return (
    <MediaDialog
      title="Report media"
      closeLabel="Close report"
      busy={state().pending}
      trigger={props.trigger}
      first={() => options.querySelector<HTMLElement>("input:checked") ?? options.querySelector("input")!}
      onSubmit={() => void controller.submit()}
      onClose={controller.close}
    >
      <fieldset disabled={state().pending} class="min-w-0">
        <legend class="mb-2 text-muted-foreground">Why are you reporting this?</legend>
        <RadioGroup
          ref={options}
          name="report-category"
          aria-label="Why are you reporting this?"
          class="grid-cols-2 gap-1"
          value={state().category}
          disabled={state().pending}
          onChange={controller.choose}
        >
          <For each={ORVEL_REPORT_CATEGORIES}>
            {({ key, label }) => (
              <RadioGroupItem value={key} class="h-7 max-md:h-11">
                {label}
              </RadioGroupItem>
            )}
          </For>
        </RadioGroup>
      </fieldset>
      <Show when={controller.category()}>
        {(category) => (
          <>
            <fieldset class="min-w-0">
              <legend class="mb-2">
                {category().prompt}
                <Optional />
              </legend>
              <div class="flex flex-wrap gap-1.5">
                <For each={category().detailOptions}>
                  {(option) => (
                    <Button
                      variant={state().detail === option ? "default" : "secondary"}
                      aria-pressed={state().detail === option}
                      disabled={state().pending}
                      class={buttonClass}
                      onClick={() => controller.detail(option)}
                    >
                      {option}
                    </Button>
                  )}
                </For>
              </div>
            </fieldset>
            <div class="grid gap-1.5">
              <label for={noteId}>
                Note
                <Optional />
              </label>
              <TextField value={state().note} onChange={controller.note} disabled={state().pending}>
                <TextFieldTextArea
                  id={noteId}
                  rows={2}
                  maxLength={LONGEST_NOTE}
                  placeholder="Anything that helps us review it"
                  class="text-sm"
                />
              </TextField>
            </div>
          </>
        )}
      </Show>
      <Show when={state().error}>
        <p role="alert" class={errorClass}>
          {state().error}
        </p>
      </Show>
      <Show when={state().pending}>
        <span role="status" class="sr-only">
          Sending report…
        </span>
      </Show>
      <footer class="flex justify-end gap-2">
        <Button variant="secondary" class={buttonClass} disabled={state().pending} onClick={controller.close}>
          Cancel
        </Button>
        <Button type="submit" class={buttonClass} disabled={state().pending || !state().category}>
          {state().pending ? "Sending…" : "Send report"}
        </Button>
      </footer>
    </MediaDialog>
  );
}

/**
 * The names do three jobs: they index the limits in ORVEL_MEDIA_LIMITS, index the controller's
 * state and are passed to controller.field. With "as const" they stay literal types, so the
 * compiler checks a new entry against those uses. The order here is the order on the screen.
 */
const FIELDS = [
  { name: "title", label: "Title", placeholder: "Add a title" },
  { name: "description", label: "Description", placeholder: "Add a description" },
  { name: "sourceUrl", label: "Source link", placeholder: "https://example.com" },
] as const;

/** Changes what is told of one's own picture, or deletes it. */
export function EditMediaDialog(props: { controller: MediaOwnerEditor; trigger: HTMLElement | undefined }) {
  const { controller } = props;
  // Relies on the guard in MediaDialogs, like the report dialog. Code that runs later than the
  // markup, such as the timeout below, can't rely on it and tests the state itself.
  const state = () => controller.state()!;
  // The text fields are locked while a request runs and also while the question about deleting is
  // open. The buttons in the footer test only pending, since "Keep media" and "Delete media" must
  // work while armed.
  const isLocked = () => !!state().pending || state().armed;
  let fields!: HTMLDivElement;
  // Stays undefined until the dialog is armed for the first time, because the button exists only
  // in that branch of the footer.
  let keep: HTMLButtonElement | undefined;
  // The same function serves the opening focus and each change of armed. While armed it picks the
  // button that keeps the picture, so that pressing Enter straight away doesn't delete; otherwise
  // it picks the first input, the title.
  const first = () => (state().armed ? keep : (fields.querySelector("input") ?? undefined));
  // Arming swaps the footer's buttons and locks the fields, so the focused element may vanish or
  // be disabled. The timeout waits until the new buttons are there and the fields are enabled
  // again. By then the dialog may have closed, hence the test of the state. With defer the first
  // run is skipped, as the opening focus is handled by MediaDialog.
  createEffect(
    on(
      () => controller.state()?.armed,
      () => setTimeout(() => controller.state() && first()?.focus({ preventScroll: true })),
      { defer: true },
    ),
  );
  return (
    <MediaDialog
      title="Edit media"
      closeLabel="Close edit media"
      busy={!!state().pending}
      trigger={props.trigger}
      first={first}
      onSubmit={() => void controller.save()}
      onClose={controller.close}
    >
      <DialogDescription class="sr-only">Update the details of your upload.</DialogDescription>
      <div ref={fields} class={cn("flex flex-col gap-3", state().armed && "opacity-50")}>
        <For each={FIELDS}>
          {({ name, label, placeholder }) => {
            // Created once per field, so that each label points to its own input.
            const id = createUniqueId();
            // Spread into either the one-line input or the text area. The text area sets its class
            // after the spread, which replaces the one given here and so drops the fixed height on
            // narrow screens.
            const shared = {
              id,
              placeholder,
              maxLength: ORVEL_MEDIA_LIMITS[name],
              class: "text-sm max-md:h-11",
            };
            return (
              <div class="grid gap-1.5">
                <label for={id}>
                  {label}
                  <Optional />
                </label>
                <Show
                  when={name === "description"}
                  fallback={
                    <Input
                      {...shared}
                      inputMode={name === "sourceUrl" ? "url" : "text"}
                      value={state()[name]}
                      disabled={isLocked()}
                      onInput={(event) => controller.field(name, event.currentTarget.value)}
                      onBlur={() => name === "sourceUrl" && controller.normalize()}
                    />
                  }
                >
                  <TextField
                    value={state()[name]}
                    disabled={isLocked()}
                    onChange={(text) => controller.field(name, text)}
                  >
                    <TextFieldTextArea rows={3} {...shared} class="text-sm" />
                  </TextField>
                </Show>
              </div>
            );
          }}
        </For>
      </div>
      <p aria-live="polite" class={state().armed ? undefined : "sr-only"}>
        {state().armed &&
          "Delete this media? It will be removed from your uploads and every board. This cannot be undone."}
      </p>
      <Show when={state().error}>
        <p role="alert" class={errorClass}>
          {state().error}
        </p>
      </Show>
      <footer class="flex justify-end gap-2">
        <Show
          when={state().armed}
          fallback={
            <>
              <Button
                variant="ghost"
                class={cn(buttonClass, "mr-auto -ml-1 pl-1 text-destructive-text")}
                disabled={!!state().pending}
                onClick={() => controller.arm(true)}
              >
                <Icon name="trash" />
                Delete
              </Button>
              <Button
                variant="secondary"
                class={buttonClass}
                disabled={!!state().pending}
                onClick={controller.close}
              >
                Cancel
              </Button>
              <Button type="submit" class={buttonClass} disabled={!!state().pending}>
                <Show when={state().pending === "save"} fallback="Save changes">
                  <Spinner class="-ml-2" />
                  Saving…
                </Show>
              </Button>
            </>
          }
        >
          <Button
            ref={keep}
            variant="secondary"
            class={buttonClass}
            disabled={!!state().pending}
            onClick={() => controller.arm(false)}
          >
            Keep media
          </Button>
          <Button
            variant="destructive"
            class={buttonClass}
            disabled={!!state().pending}
            onClick={(event) => {
              // Comes before remove() for the same reason as in the submit handler: the pending
              // state disables this button. It isn't a submit button, so the form's handler
              // doesn't do it here.
              event.currentTarget.closest("form")?.focus({ preventScroll: true });
              void controller.remove();
            }}
          >
            <Show when={state().pending === "delete"} fallback={<Icon name="trash" class="-ml-2" />}>
              <Spinner class="-ml-2" />
            </Show>
            {state().pending === "delete" ? "Deleting…" : "Delete media"}
          </Button>
        </Show>
      </footer>
    </MediaDialog>
  );
}

/** The dialogs about pictures, and what is told when they have closed. */
export function MediaDialogs() {
  // Each controller has its own open flag and notice. The notices are rendered beside the dialogs
  // and not inside them, so that a message can still be read after its dialog has been unmounted.
  // Both dialogs give the focus back to the same trigger.
  const { reports, owner, trigger } = useReactions();
  return (
    <>
      <Show when={reports.state()?.open}>
        <ReportMediaDialog controller={reports} trigger={trigger()} />
      </Show>
      <Show when={owner.state()?.open}>
        <EditMediaDialog controller={owner} trigger={trigger()} />
      </Show>
      <For each={[reports.notice, owner.notice]}>
        {(notice) => <Show when={notice()}>{(text) => <NoticeToast message={text()} />}</Show>}
      </For>
    </>
  );
}
