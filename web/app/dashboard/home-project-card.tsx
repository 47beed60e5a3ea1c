/*
 * Draws one project as a card: a button with its picture and name, a line of detail below, and a
 * menu around it all. Opening goes to the caller, while renaming runs through the shared project
 * actions, which hold the id of the project being renamed; the card compares that id with its own
 * to swap its caption for a text field.
 */
import { cn } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { CardCaption, pictureClass } from "../projects/card";
import type { ProjectActions } from "../projects/project-actions";
import { type DashboardProject, type DashboardProjectSource, editedText } from "../projects/project-list";
import { ProjectThumbnail } from "../projects/project-thumbnail";
import { ProjectMenu, ProjectMenuButton, RenameField } from "./project-menu";

export function HomeProjectCard(props: {
  project: DashboardProject;
  ownerId: string | null;
  source: DashboardProjectSource;
  actions: ProjectActions;
  /** What leaving the field of a rename does. */
  renameOnBlur?: "save" | "discard";
  /** Stands below the name, in place of where the project lives. */
  detail?: string;
  onOpen: () => void;
}) {
  // Kept only for the look: the ring stays on the picture while the menu is open, even when the
  // pointer has left the card.
  const [menuIsOpen, setMenuIsOpen] = createSignal(false);
  // The actions hold a single id, so at most one project of a list is being renamed, and starting
  // on another ends this one's field.
  const isRenaming = () => props.actions.renaming() === props.project.id;
  // The rename field stands beside the open button, not in it, since a text field inside a button
  // would not work properly. The button is disabled meanwhile, so a click on the picture can't
  // open the project.
  return (
    <ProjectMenu
      project={props.project}
      actions={props.actions}
      onOpen={props.onOpen}
      onOpenChange={setMenuIsOpen}
      class="group relative block min-w-0"
    >
      <button
        type="button"
        aria-label={`Open ${props.project.name}`}
        disabled={isRenaming()}
        onClick={() => props.onOpen()}
        class="block w-full rounded-lg text-left"
      >
        <span
          class={cn(
            pictureClass,
            menuIsOpen()
              ? "ring-2 ring-ring ring-offset-2 ring-offset-background"
              : "group-hover:ring-1 group-hover:ring-border-input group-hover:duration-0",
          )}
        >
          <ProjectThumbnail project={props.project} ownerId={props.ownerId} source={props.source} />
        </span>
        <Show when={!isRenaming()}>
          <CardCaption title={props.project.name} />
        </Show>
      </button>
      <ProjectMenuButton name={props.project.name} class="absolute top-2 right-2" />
      <Show when={isRenaming()}>
        <RenameField
          class="mt-2 -mb-0.5 h-5"
          name={props.project.name}
          onBlur={props.renameOnBlur ?? "save"}
          onDone={(name) => props.actions.finishRename(props.project.id, name)}
        />
      </Show>
      <span class="block text-muted-foreground">{props.detail ?? editedText(props.project)}</span>
    </ProjectMenu>
  );
}
