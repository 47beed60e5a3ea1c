import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuPortal,
  ContextMenuSeparator,
  ContextMenuTrigger,
  cn,
  Input,
} from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { CardTitle, pictureClass } from "./card";
import type { ProjectActions } from "./project-actions";
import { type DashboardProject, type DashboardProjectSource, formatEditedAgo } from "./project-list";
import { ProjectThumbnail } from "./project-thumbnail";

export function HomeProjectCard(props: {
  project: DashboardProject;
  ownerId: string | null;
  source: DashboardProjectSource;
  actions: ProjectActions;
  onOpen: () => void;
}) {
  const [menuIsOpen, setMenuIsOpen] = createSignal(false);
  const isRenaming = () => props.actions.renaming() === props.project.id;
  return (
    <ContextMenu modal={false} onOpenChange={setMenuIsOpen}>
      <ContextMenuTrigger class="group relative block min-w-0">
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
              "group-hover:ring-1 group-hover:ring-border-input group-hover:duration-0",
              menuIsOpen() && "ring-2 ring-ring ring-offset-2 ring-offset-background",
            )}
          >
            <ProjectThumbnail project={props.project} ownerId={props.ownerId} source={props.source} />
          </span>
          <Show when={!isRenaming()}>
            <CardTitle>{props.project.name}</CardTitle>
          </Show>
        </button>
        <Show when={isRenaming()}>
          <RenameField
            name={props.project.name}
            onDone={(name) => props.actions.finishRename(props.project.id, name)}
          />
        </Show>
        <span class="block text-muted-foreground">
          {props.project.cloud ? formatEditedAgo(props.project.lastActiveAt) : "On this device"}
        </span>
      </ContextMenuTrigger>
      <ContextMenuPortal>
        <ContextMenuContent class="w-43">
          <ContextMenuItem onSelect={() => props.onOpen()}>Open</ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem onSelect={() => props.actions.startRename(props.project.id)}>
            Rename
          </ContextMenuItem>
          <ContextMenuItem onSelect={() => props.actions.duplicate(props.project.id)}>
            Duplicate
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem
            class="text-destructive-text"
            onSelect={() => props.actions.askDelete(props.project)}
          >
            Delete
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenuPortal>
    </ContextMenu>
  );
}

/** Enter and leaving the field save, Escape keeps the old name; `onDone` hears null for that. */
function RenameField(props: { name: string; onDone: (name: string | null) => void }) {
  let isDone = false;
  const finish = (name: string | null) => {
    if (isDone) return;
    isDone = true;
    props.onDone(name);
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
      class="mt-1.5 h-6"
      value={props.name}
      placeholder="Project name"
      aria-label="Project name"
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.key === "Enter") finish(event.currentTarget.value);
        if (event.key === "Escape") finish(null);
      }}
      onBlur={(event) => finish(event.currentTarget.value)}
    />
  );
}
