import { Button, EmptyState, Spinner } from "@ui/kit";
import { Match, type ParentProps, Show, Switch } from "solid-js";
import { ProblemPage } from "../root/problem-page";
import { createProjectTabLock } from "./project-tab-lock";

/** Shows a project in the one tab that has it, and how to have it in this one. */
export function InOneTab(props: ParentProps<{ projectId: string }>) {
  // Another project means another page.
  const { place, requestHandover } = createProjectTabLock(props.projectId);
  return (
    <Show
      when={place() === "here"}
      fallback={<TakeOverNotice place={place()} onContinue={requestHandover} />}
    >
      {props.children}
    </Show>
  );
}

/** Stands for a project that another tab has, or is about to hand over. */
function TakeOverNotice(props: { place: "elsewhere" | "coming" | "here" | null; onContinue: () => void }) {
  return (
    <Switch>
      <Match when={props.place === "coming"}>
        <EmptyState
          page
          // Mostly the other tab has nothing to save, and nobody needs to read this.
          class="absolute inset-0 animate-appear bg-background [animation-delay:300ms] [animation-fill-mode:backwards]"
          title="Getting your project ready"
        >
          <span class="flex items-center gap-1">
            <Spinner />
            Picking up where the other tab left off.
          </span>
        </EmptyState>
      </Match>
      <Match when={props.place === "elsewhere"}>
        <ProblemPage
          title="Open in another tab"
          back="projects"
          action={<Button onClick={props.onContinue}>Continue here</Button>}
        >
          You are editing this project in another tab. Continue here and this tab picks up where that one left
          off; the other tab pauses.
        </ProblemPage>
      </Match>
    </Switch>
  );
}
