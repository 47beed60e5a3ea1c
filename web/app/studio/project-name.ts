import { getProjectName, projectRegistryRevision } from "@engine/store";
import { type Accessor, createResource } from "solid-js";

/** The project's name; follows renames in this page. Empty until it is known. */
export function useProjectName(projectId: string): Accessor<string> {
  const [name] = createResource(projectRegistryRevision, () => getProjectName(projectId));
  return () => name.latest ?? "";
}
