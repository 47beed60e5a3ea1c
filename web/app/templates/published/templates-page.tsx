/*
 * Shows the project templates as cards, or a skeleton, an empty notice or a failure notice in
 * their place. An effect asks the client module to load them, and the list itself is read from
 * that module's projectTemplates, not from the result of the call. A press on a card writes its
 * slug to the same module, and the dialog at the end of the page is given just the router's
 * navigate.
 */
import { useNavigate } from "@solidjs/router";
import { RetryButton, useAuth } from "@ui/controls";
import { Button, EmptyState, TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, Index, Match, Switch } from "solid-js";
import { CardGrid, ProjectGridSkeleton, pageClass } from "../../projects/card";
import { PageAccountCorner } from "../../rail/account-corner";
import { loadProjectTemplates, projectTemplates, setOpenTemplateSlug } from "./client";
import { TemplateCard } from "./template-card";
import { ProjectTemplateDialog } from "./template-dialog";

/** All projects that anybody can begin with. */
export default function TemplatesPage() {
  const auth = useAuth();
  const navigate = useNavigate();
  // It tells why there are no cards: the first Match asks for the list's length, so cards stay up
  // even when a later load fails. Nothing sets it back to "loading", so a retry leaves the failure
  // notice standing until its answer comes.
  const [state, setState] = createSignal<"loading" | "loaded" | "unreachable">("loading");
  const load = async (isAdmin: boolean) =>
    setState((await loadProjectTemplates(isAdmin)) ? "loaded" : "unreachable");
  // isAdmin is read here, before anything is awaited, so the effect follows it and loads again
  // when the answer changes, say once the sign-in is known.
  createEffect(() => void load(auth.isAdmin()));
  return (
    <main class={pageClass}>
      <header class="-ml-1 flex items-center">
        <TooltipIconButton icon="chevron-left" label="Back to dashboard" onClick={() => navigate("/")} />
        <PageAccountCorner class="ml-auto" />
      </header>
      <h1 class="mt-8 mb-4 font-medium text-2xl tracking-[-0.02em]">Project templates</h1>
      <Switch
        fallback={
          <CardGrid isLoading>
            <ProjectGridSkeleton count={4} label="Loading templates" />
          </CardGrid>
        }
      >
        <Match when={projectTemplates().length}>
          <CardGrid>
            {/* By their places: a press on one that is read anew meanwhile still counts. */}
            <Index each={projectTemplates()}>
              {(template) => (
                <TemplateCard template={template()} onOpen={() => setOpenTemplateSlug(template().slug)} />
              )}
            </Index>
          </CardGrid>
        </Match>
        <Match when={state() === "loaded"}>
          <EmptyState
            page
            icon="project"
            title="No project templates yet"
            action={
              <Button variant="secondary" onClick={() => navigate("/")}>
                Go to dashboard
              </Button>
            }
          >
            {auth.isAdmin()
              ? "Publish one from the menu of an open project."
              : "Whole projects to begin with will show up here. Templates for single scenes are on the dashboard."}
          </EmptyState>
        </Match>
        <Match when={state() === "unreachable"}>
          <EmptyState
            page
            icon="alert-warning"
            title="The templates could not be loaded"
            action={<RetryButton onRetry={() => void load(auth.isAdmin())} />}
          >
            Check your connection and try again.
          </EmptyState>
        </Match>
      </Switch>
      <ProjectTemplateDialog onNavigate={navigate} />
    </main>
  );
}
