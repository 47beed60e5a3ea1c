import { currentUser } from "@service/session";
import {
  ContextMenu,
  ContextMenuButton,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  cn,
  Input,
} from "@ui/kit";
import { type ParentProps, Show } from "solid-js";
import type { ProjectActions } from "../projects/project-actions";
import { type DashboardProject, isTeamProject } from "../projects/project-list";
import { MoveToTeamMenuItem } from "../team/move-to-team";
import { canCreateTeamProjects } from "../team/team";

/** What can be done with a project in a list, on the right button or on `ProjectMenuButton`. */
export function ProjectMenu(
  props: ParentProps<{
    project: DashboardProject;
    actions: ProjectActions;
    onOpen: () => void;
    onOpenChange?: (open: boolean) => void;
    class?: string;
  }>,
) {
  /** Those who only look at a team's projects, and all once the team has ended, can copy them. */
  const mayChange = () => !isTeamProject(props.project) || canCreateTeamProjects();
  return (
    <ContextMenu modal={false} onOpenChange={props.onOpenChange}>
      <ContextMenuTrigger class={props.class}>{props.children}</ContextMenuTrigger>
      <ContextMenuContent class="min-w-43">
        <ContextMenuItem onSelect={() => props.onOpen()}>Open</ContextMenuItem>
        <ContextMenuSeparator />
        <Show when={mayChange()}>
          <ContextMenuItem onSelect={() => props.actions.startRename(props.project.id)}>
            Rename
          </ContextMenuItem>
        </Show>
        <ContextMenuItem onSelect={() => props.actions.duplicate(props.project.id)}>
          Duplicate
        </ContextMenuItem>
        <Show
          when={props.project.isWithoutAccount}
          fallback={
            <MoveToTeamMenuItem
              projectId={props.project.id}
              scope={isTeamProject(props.project) ? "team" : "personal"}
            />
          }
        >
          <Show when={currentUser()}>
            <ContextMenuItem onSelect={() => props.actions.moveToAccount(props.project.id)}>
              Add to my account
            </ContextMenuItem>
          </Show>
        </Show>
        <Show when={mayChange()}>
          <ContextMenuSeparator />
          <ContextMenuItem danger onSelect={() => props.actions.askDelete(props.project)}>
            Delete
          </ContextMenuItem>
        </Show>
      </ContextMenuContent>
    </ContextMenu>
  );
}

export const ProjectMenuButton = (props: { name: string; class?: string }) => (
  <ContextMenuButton
    aria-label={`Actions for ${props.name}`}
    class={cn("opacity-0 focus-visible:opacity-100 group-hover:opacity-100", props.class)}
  />
);

/** Enter saves, Escape keeps the old name; `onDone` hears null for that. */
export function RenameField(props: {
  name: string;
  /** What leaving the field does. */
  onBlur: "save" | "discard";
  onDone: (name: string | null) => void;
  class?: string;
}) {
  let isDone = false;
  const finish = (name: string | null) => {
    if (isDone) return;
    isDone = true;
    // A colleague may have given it another name since this one was read.
    props.onDone(name?.trim() === props.name ? null : name);
  };
  return (
    <Input
      ref={(field) =>
        // The menu that started the rename gives the focus back to the card first.
        setTimeout(() => {
          field.focus();
          field.select();
        }, 50)
      }
      uiSize="compact"
      class={cn("h-6", props.class)}
      value={props.name}
      placeholder="Project name"
      aria-label="Project name"
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.key === "Enter" && !event.isComposing) finish(event.currentTarget.value);
        if (event.key === "Escape" && !event.isComposing) finish(null);
      }}
      onBlur={(event) => finish(props.onBlur === "save" ? event.currentTarget.value : null)}
    />
  );
}
