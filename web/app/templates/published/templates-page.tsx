import { useNavigate } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { Button, EmptyState, TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, Index, Match, Switch } from "solid-js";
import { CardGrid, ProjectGridSkeleton, pageClass } from "../../dashboard/card";
import { loadProjectTemplates, projectTemplates, setOpenTemplateSlug } from "./client";
import { TemplateCard } from "./template-card";
import { ProjectTemplateDialog } from "./template-dialog";

/** All projects that anybody can begin with. */
export default function TemplatesPage() {
  const auth = useAuth();
  const navigate = useNavigate();
  const [state, setState] = createSignal<"loading" | "loaded" | "unreachable">("loading");
  const load = async (isAdmin: boolean) =>
    setState((await loadProjectTemplates(isAdmin)) ? "loaded" : "unreachable");
  createEffect(() => void load(auth.isAdmin()));
  return (
    <main class={pageClass}>
      <header class="mb-6 flex items-center gap-2">
        <TooltipIconButton icon="chevron-left" label="Back to dashboard" onClick={() => navigate("/")} />
        <h1 class="font-medium text-2xl tracking-[-0.02em]">Project templates</h1>
      </header>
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
          <EmptyState icon="project" title="No project templates yet" />
        </Match>
        <Match when={state() === "unreachable"}>
          <EmptyState
            icon="project"
            title="The templates could not be loaded"
            action={
              <Button variant="secondary" onClick={() => void load(auth.isAdmin())}>
                Try again
              </Button>
            }
          />
        </Match>
      </Switch>
      <ProjectTemplateDialog onNavigate={navigate} />
    </main>
  );
}
