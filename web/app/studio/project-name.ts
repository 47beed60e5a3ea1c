import { getProjectName } from "@engine/store";
import { type Accessor, createResource } from "solid-js";
import { onProjectsChanged } from "../dashboard/project-list";

/** The project's name, however and wherever it is renamed. Empty until it is known. */
export function useProjectName(projectId: string): Accessor<string> {
  const [name, { refetch }] = createResource(() => getProjectName(projectId));
  onProjectsChanged(() => void refetch());
  return () => name.latest ?? "";
}
