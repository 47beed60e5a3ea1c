/*
 * Shows the dialog in which the person answers the assistant, and hands over to the progress view
 * in the other phases. What appears follows from the organiser's state signal alone: a confirm
 * phase gives the question about lost saves, a preview phase gives the list of boards. The buttons
 * call back into the organiser, whose next state swaps or removes the dialog, so no open flag is
 * kept here.
 */
import { Icon } from "@ui/icons";
import { Button, Dialog, DialogContent, DialogDescription, DialogTitle, focusFirst } from "@ui/kit";
import { For, type JSX, Match, Show, Switch } from "solid-js";
import { BoardCoverImage, thumbClass } from "../boards/pictures";
import type { ConfirmState, Organiser, OrganiserState } from "./organiser";
import type { OrganisePreviewRow } from "./preview";
import { OrganiseProgress } from "./progress";
import { boardChangesText, organiseLossText } from "./words";

/**
 * The shown plan together with the optional error that a failed apply leaves behind.
 */
type PreviewState = Extract<OrganiserState, { phase: "preview" }>;

/** What the person sees while their assistant sorts the boards. */
export function OrganisePanel(props: { organiser: Organiser }) {
  const { state } = props.organiser;
  // Both phases share one dialog, so going from a preview to a question swaps the content and
  // keeps the dialog mounted.
  const isAsking = () => state()?.phase === "preview" || state()?.phase === "confirm";
  return (
    <Show when={isAsking()} fallback={<OrganiseProgress organiser={props.organiser} />}>
      <OrganisePlanDialog organiser={props.organiser} />
    </Show>
  );
}

function OrganisePlanDialog(props: { organiser: Organiser }) {
  const { state, close } = props.organiser;
  // Reads the state once, so the value that is checked is the value returned. The cast is needed
  // because a generic phase doesn't narrow the union. Asking for "applying" or "undoing" would be
  // typed as undefined, since those two share one member that Extract doesn't match by either name
  // alone.
  const as = <Phase extends OrganiserState["phase"]>(phase: Phase) => {
    const now = state();
    return now?.phase === phase ? (now as Extract<OrganiserState, { phase: Phase }>) : undefined;
  };
  // One board in `deleting` gives "Delete board?", two give "Delete boards?", and none means that
  // saves merely leave boards, hence "Remove saves?".
  const title = () => {
    const question = as("confirm");
    if (!question) return "Your AI’s plan";
    const { length } = question.deleting;
    return length > 0 ? `Delete ${length === 1 ? "board" : "boards"}?` : "Remove saves?";
  };
  // Whichever branch renders puts its button here: the refusing one for a question, Apply for a
  // preview. It is handed on as a getter because the ref is assigned after this line has run.
  let first!: HTMLButtonElement;
  // The dialog is open for as long as it is mounted. Dismissing it calls `close`, which answers a
  // pending question with no or clears the preview; the state that follows unmounts it.
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || close()}>
      <DialogContent class="orvel" onOpenAutoFocus={focusFirst(() => first)}>
        <DialogTitle>{title()}</DialogTitle>
        <Switch>
          <Match when={as("confirm")}>
            {(question) => (
              <LossQuestion
                question={question()}
                organiser={props.organiser}
                keepRef={(button) => (first = button)}
              />
            )}
          </Match>
          <Match when={as("preview")}>
            {(preview) => (
              <PlanPreview
                preview={preview()}
                organiser={props.organiser}
                applyRef={(button) => (first = button)}
              />
            )}
          </Match>
        </Switch>
      </DialogContent>
    </Dialog>
  );
}

const Hint = (props: { children: JSX.Element }) => (
  <p class="text-muted-foreground text-xs">{props.children}</p>
);

/**
 * Either button settles the promise that `confirmLoss` returned. The organiser also answers no by
 * itself once the waiting time is over, and the question then disappears without a click.
 */
function LossQuestion(props: {
  question: ConfirmState;
  organiser: Organiser;
  keepRef(button: HTMLButtonElement): void;
}) {
  const isDeleting = () => props.question.deleting.length > 0;
  return (
    <>
      <DialogDescription class="text-foreground">{organiseLossText(props.question)}</DialogDescription>
      <Hint>Your AI asked for this. You can undo it after.</Hint>
      <footer class="flex justify-end gap-2">
        <Button ref={props.keepRef} variant="secondary" onClick={() => props.organiser.answer(false)}>
          {isDeleting() ? "Keep" : "Cancel"}
        </Button>
        <Button variant="destructive" onClick={() => props.organiser.answer(true)}>
          {isDeleting() ? "Delete" : "Remove"}
        </Button>
      </footer>
    </>
  );
}

function PlanPreview(props: {
  preview: PreviewState;
  organiser: Organiser;
  applyRef(button: HTMLButtonElement): void;
}) {
  // An apply that fails before anything has changed returns to this phase, with its reason in the
  // status line. Otherwise Apply moves the state to "applying", which takes this dialog away while
  // the run goes on.
  return (
    <>
      <DialogDescription class="text-foreground">{props.preview.plan.summary}</DialogDescription>
      <Show when={props.preview.snapshot.truncated}>
        <Hint>Only your newest saves were read, so some saves may not be included.</Hint>
      </Show>
      <ul aria-label="Boards in this plan" class="-mx-4 min-h-0 overflow-y-auto px-4">
        <For each={props.preview.boards}>
          {(row) => <OrganisePlanRow row={row} picture={props.organiser.picture} />}
        </For>
      </ul>
      <Show when={props.preview.reordered}>
        <Hint>Also puts your boards in a new order.</Hint>
      </Show>
      <p role="status" class="text-destructive-text text-sm empty:hidden">
        {props.preview.error}
      </p>
      <Hint>Nothing changes until you apply. You can keep browsing while it runs, and undo it after.</Hint>
      <footer class="flex justify-end gap-2">
        <Button variant="secondary" onClick={props.organiser.close}>
          Discard
        </Button>
        <Button ref={props.applyRef} onClick={() => void props.organiser.apply()}>
          Apply
        </Button>
      </footer>
    </>
  );
}

/**
 * Fills the grid of two columns and two rows.
 */
const COVERS = 4;

function OrganisePlanRow(props: { row: OrganisePreviewRow; picture(id: string): string | undefined }) {
  // Ids without a known address drop out before the cut, so they take up no cell: with six joining
  // saves, two of them without a picture, the other four are shown.
  const covers = () => props.row.joining.flatMap((id) => props.picture(id) ?? []).slice(0, COVERS);
  return (
    <li class="flex items-center gap-2 py-1.5">
      <Show
        when={covers().length > 0}
        fallback={
          <span class={thumbClass}>
            <Icon name="bookmark" />
          </span>
        }
      >
        <span aria-hidden="true" class={`${thumbClass} grid-cols-2 grid-rows-2 gap-px`}>
          <For each={covers()}>
            {(address) => <BoardCoverImage sources={[address]} fallback={<span />} />}
          </For>
        </span>
      </Show>
      <span class="min-w-0 flex-1 leading-4">
        <span class="flex items-center gap-1">
          <span class="truncate font-medium text-sm">{props.row.name}</span>
          <Show when={props.row.private}>
            <Icon name="lock-closed-small" title="Private board" class="text-muted-foreground" />
          </Show>
        </span>
        <span class="block truncate text-muted-foreground text-xs">{boardChangesText(props.row)}</span>
      </span>
    </li>
  );
}
