import { getProjectName } from "@document/store";
import { type Accessor, createResource } from "solid-js";
import { onProjectsChanged } from "../projects/project-list";

/** The project's name, however and wherever it is renamed. Empty while it isn't known, or can't be read. */
export function useProjectName(projectId: string): Accessor<string> {
  const [name, { refetch }] = createResource(() => getProjectName(projectId).catch(() => ""), {
    initialValue: "",
  });
  onProjectsChanged(() => void refetch());
  return () => name.latest;
}
