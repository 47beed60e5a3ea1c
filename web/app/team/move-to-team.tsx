/*
 * Puts projects into the team, either a new empty one or an existing one from its context menu.
 * Both ways register the project with the cloud first and then ask the service to move it by its
 * id. The service modules are imported only when needed, inside the try blocks, so a failure to
 * load them ends in the same toast as a failed request.
 */
import { moveProjectToTeam } from "@contracts/teams";
import {
  announceProjectChange,
  getDefaultProjectName,
  getProjectEntry,
  newProjectId,
} from "@document/store/projects";
import { ContextMenuItem, toast } from "@ui/kit";
import { Show } from "solid-js";
import { teamErrorText } from "./invitation";
import { canCreateTeamProjects, currentTeam } from "./team";

/**
 * Shared by the whole module, so a second start from any place is ignored while one is running,
 * and its onCreated isn't called.
 */
let isStarting = false;

/** Makes an empty project that belongs to the team from the start. */
export async function startTeamProject(onCreated: (id: string) => void): Promise<void> {
  if (isStarting) return;
  isStarting = true;
  try {
    const { ask, registerProjectInCloud } = await import("@service/studio");
    const id = newProjectId();
    // Must come before the move, which sends only the id.
    await registerProjectInCloud(id, getDefaultProjectName(id));
    await ask(moveProjectToTeam, { body: { id } });
    // Reached only when both requests have succeeded.
    onCreated(id);
  } catch (error) {
    toast.error("Couldn’t start the project", { description: teamErrorText(error) });
  } finally {
    isStarting = false;
  }
}

/** Gives a project to the person's team, where they may do that. */
export function MoveToTeamMenuItem(props: { projectId: string; scope: "personal" | "team" }) {
  async function move(name: string) {
    try {
      const { ask, registerProjectInCloud } = await import("@service/studio");
      // The account may not have heard of it yet.
      const entry = await getProjectEntry(props.projectId);
      // Without a local entry there is no name to register, and the move is tried all the same.
      if (entry) await registerProjectInCloud(props.projectId, entry.name);
      await ask(moveProjectToTeam, { body: { id: props.projectId } });
      announceProjectChange();
      toast.success(`Moved to ${name}`, { description: "Everyone in the team can open it now." });
      (await import("@cloud/sync")).saveClosedProjectsSoon();
    } catch (error) {
      toast.error("Couldn’t move it", { description: teamErrorText(error) });
    }
  }
  // The item appears only for a project outside the team, and the team's name must be known for
  // its label.
  return (
    <Show when={canCreateTeamProjects() && props.scope !== "team" && currentTeam()}>
      {(team) => (
        <ContextMenuItem onSelect={() => void move(team().name)}>Move to {team().name}</ContextMenuItem>
      )}
    </Show>
  );
}
