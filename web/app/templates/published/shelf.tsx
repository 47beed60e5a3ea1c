import { knownProviders } from "@service/session";
import { useAuth } from "@ui/controls";
import { Button } from "@ui/kit";
import { createEffect, Index, Show } from "solid-js";
import { CardGridSection } from "../../projects/card";
import { loadProjectTemplates, projectTemplates, setOpenTemplateSlug } from "./client";
import { TemplateCard } from "./template-card";
import { ProjectTemplateDialog } from "./template-dialog";

const SHOWN = 4;

/** The newest of the projects that anybody can begin with; nothing while there are none. */
export default function ProjectTemplatesShelf(props: { onNavigate: (path: string) => void }) {
  const auth = useAuth();
  // Without a service there are none, and asking would fail.
  createEffect(() => knownProviders() !== null && void loadProjectTemplates(auth.isAdmin()));
  return (
    <Show when={projectTemplates().length}>
      <CardGridSection
        title="Project templates"
        class="mt-12"
        controls={
          <Show when={projectTemplates().length > SHOWN}>
            <Button variant="link" onClick={() => props.onNavigate("/templates")}>
              All templates
            </Button>
          </Show>
        }
      >
        {/* By their places: a press on one that is read anew meanwhile still counts. */}
        <Index each={projectTemplates().slice(0, SHOWN)}>
          {(template) => (
            <TemplateCard template={template()} onOpen={() => setOpenTemplateSlug(template().slug)} />
          )}
        </Index>
      </CardGridSection>
      <ProjectTemplateDialog onNavigate={props.onNavigate} />
    </Show>
  );
}
