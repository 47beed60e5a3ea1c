import { useEngine } from "@editor/engine-provider";
import { getProjectName, renameProject } from "@engine/store";
import { useNavigate } from "@solidjs/router";
import { Icon } from "@ui/icons";
import { Input, TooltipIconButton, toast } from "@ui/kit";
import { createResource } from "solid-js";

/** The way home and the project's name. */
export function ProjectHeaderBar() {
  const navigate = useNavigate();
  return (
    <header class="flex h-12 shrink-0 items-center gap-1 px-2">
      <TooltipIconButton
        icon={<Icon name="velk-logo" />}
        label="Go to dashboard"
        variant="ghost"
        onClick={() => navigate("/")}
      />
      <ProjectNameField />
    </header>
  );
}

export function ProjectNameField() {
  const { projectId } = useEngine().world;
  const [name, { mutate }] = createResource(() => getProjectName(projectId));
  async function save(text: string) {
    const next = text.trim();
    if (!next || next === name()) return;
    try {
      await renameProject(projectId, next);
      mutate(next);
    } catch {
      toast.error("Couldn’t rename project");
    }
  }
  return (
    <Input
      class="flex-1 bg-transparent font-medium text-base hover:bg-input focus:bg-input"
      data-velk-project-name={projectId}
      aria-label="Project name"
      value={name.latest ?? ""}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.key === "Escape") event.currentTarget.value = name.latest ?? "";
        if (event.key === "Enter" || event.key === "Escape") event.currentTarget.blur();
      }}
      onBlur={(event) => void save(event.currentTarget.value)}
    />
  );
}
