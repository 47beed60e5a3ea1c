/*
 * Covers for the editor while a team project can't be edited, drawn through a portal. The kinds
 * "ended" and "left" get a panel over a dimmed page; every other kind gets a slim bar at the
 * bottom, worded by `labelOf`. The copy buttons of both run the same `makeOwnCopy` and share one
 * busy signal, so a copy started in the bar also disables the button of a panel that replaces it.
 * A finished copy is handed to `onOpen` by its id, and leaving is up to the caller through
 * `onBack`.
 */
import { duplicateProject, isProjectOnDevice } from "@document/store";
import { hasUnsavedWork } from "@document/store/projects";
import { Icon } from "@ui/icons";
import { Button, EmptyState, toast } from "@ui/kit";
import { createResource, createSignal, Match, Show, Switch } from "solid-js";
import { Portal } from "solid-js/web";
import { editorName, type TeamReadOnly } from "./edit-lock";

/**
 * Only the bar asks for this, so "ended" and "left" never get here. Being offline is checked
 * before the name: a teammate state with `isOffline` set says so and names nobody.
 */
function labelOf(state: TeamReadOnly): string {
  if (state.kind !== "teammate") return "View only | You have a Viewer seat in this team";
  if (state.isOffline) return "Offline | You can edit again when you’re back online";
  return `${editorName(state)} is editing | Their changes show here when they finish`;
}

/** Stands below a project that can be looked at meanwhile. */
function ReadOnlyBar(props: { label: string; isCopying: boolean; onCopy: () => void; onBack: () => void }) {
  return (
    <div class="pointer-events-none fixed inset-x-4 bottom-4 z-40 flex justify-center">
      <div
        role="status"
        class="pointer-events-auto flex h-10 min-w-0 items-center gap-1 rounded-xl border bg-background pr-1.5 pl-2 shadow-panel"
      >
        <Icon name="eye-on" class="shrink-0" />
        <span class="mr-3 truncate">{props.label}</span>
        <Button variant="ghost" onClick={() => props.onBack()}>
          Back
        </Button>
        <Button variant="secondary" disabled={props.isCopying} onClick={() => props.onCopy()}>
          Make my own copy
        </Button>
      </div>
    </div>
  );
}

/** Says why a project of a team can't be edited, and offers a copy that can. */
export function TeamReadOnlyNotice(props: {
  projectId: string;
  state: TeamReadOnly;
  onOpen: (projectId: string) => void;
  onBack: () => void;
}) {
  const [isCopying, setCopying] = createSignal(false);
  // A function, so that it follows `props.state` as it changes. It is also the source of the
  // resource below: while it is false nothing is fetched, so unsaved work is looked up only once
  // the person has left.
  const hasLeft = () => props.state.kind === "left";
  /** Whoever leaves finds it among their own projects. */
  const [hasOwnWork] = createResource(hasLeft, () => hasUnsavedWork(props.projectId).catch(() => false));

  async function makeOwnCopy() {
    // The buttons are disabled meanwhile too, but this also stops a second call that comes by
    // another way.
    if (isCopying()) return;
    setCopying(true);
    const failure = "Couldn’t make a copy";
    try {
      // Asked first to give this case its own explanation; `duplicateProject` would answer null
      // for such a project, which ends in the general message.
      if (!(await isProjectOnDevice(props.projectId))) {
        toast.error(failure, { description: "This project isn’t on this device yet." });
        return;
      }
      const copy = await duplicateProject(props.projectId);
      // Sends an empty result down the same path as a rejection: a warning in the console and the
      // general toast.
      if (!copy) throw new Error("There was nothing to copy.");
      toast.success("Your own copy is ready", {
        description: "It is in All projects, not the Team folder.",
      });
      props.onOpen(copy.id);
    } catch (error) {
      console.warn("[velk/teams] no copy was made", error);
      toast.error(failure);
    } finally {
      // Runs after the early return as well, so the person can try again.
      setCopying(false);
    }
  }

  // In each `Switch` the first match wins, so the ones with `true` must stay last. For somebody
  // who left, the plain sentence shows while `hasOwnWork` is loading and when its check failed,
  // which counts as false.
  return (
    // The editor can't be used meanwhile, and what lies in it neither.
    <Portal>
      <Switch>
        <Match when={props.state.kind === "ended" || props.state.kind === "left"}>
          <div class="fixed inset-0 top-[var(--window-bar,0px)] z-40 grid place-items-center bg-black/50">
            <EmptyState
              page
              class="w-82 max-w-[calc(100%-32px)] rounded-xl border bg-background p-6 shadow-panel"
              title={hasLeft() ? "You are no longer in this team" : "This team has ended"}
              action={
                <div class="grid w-62 gap-2">
                  <Show when={!hasLeft()}>
                    <Button
                      variant="secondary"
                      class="w-full"
                      disabled={isCopying()}
                      onClick={() => void makeOwnCopy()}
                    >
                      Make my own copy
                    </Button>
                  </Show>
                  <Button variant="ghost" class="w-full" onClick={() => props.onBack()}>
                    Back to dashboard
                  </Button>
                </div>
              }
            >
              <Switch>
                <Match when={!hasLeft()}>
                  Team projects are read-only now. You can still make your own copy of this one.
                </Match>
                <Match when={hasOwnWork()}>
                  Its projects stay with the team. Your last changes didn’t reach it any more: you find them
                  in a copy on your dashboard.
                </Match>
                <Match when={true}>Its projects stay with the team.</Match>
              </Switch>
            </EmptyState>
          </div>
        </Match>
        <Match when={true}>
          <ReadOnlyBar
            label={labelOf(props.state)}
            isCopying={isCopying()}
            onCopy={() => void makeOwnCopy()}
            onBack={props.onBack}
          />
        </Match>
      </Switch>
    </Portal>
  );
}
