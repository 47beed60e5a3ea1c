/*
 * Shows a project's picture, or an icon while there is none. The picture comes as a blob, is given
 * an object URL, and the image releases that URL once it has loaded.
 */
import { onThumbnailChange } from "@document/store";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createResource, onCleanup, Show } from "solid-js";
import { loadProjectPicture } from "../account";
import { useLibrary } from "./context";

/** A project's own picture, which follows the editor that has it open. */
export function ProjectThumbImage(props: { projectId: string; active: boolean }) {
  const { projects } = useLibrary().places.projects;
  // A project that isn't in the list is still looked up by its id alone. While a refetch runs,
  // `latest` keeps the former value, so the picture doesn't fall back to the icon.
  const [address, { refetch }] = createResource(
    () => projects().find(({ id }) => id === props.projectId) ?? { id: props.projectId },
    async (project): Promise<string | null> => {
      const picture = await loadProjectPicture(project);
      // An empty blob counts as no picture.
      return picture && picture.size > 0 ? URL.createObjectURL(picture) : null;
    },
    { initialValue: null },
  );
  // Loads again only for this project's id; the cleanup ends the subscription.
  onCleanup(onThumbnailChange((id) => id === props.projectId && void refetch()));
  return (
    <span class="relative grid h-4 w-6 shrink-0 place-items-center overflow-hidden rounded-xs">
      <Show
        when={address.latest}
        fallback={<Icon name="project" class={cn("-my-1", !props.active && "text-muted-foreground")} />}
      >
        {(src) => {
          return (
            <img
              src={src()}
              alt=""
              draggable={false}
              class="absolute inset-0 size-full bg-muted object-cover"
              onLoad={() => URL.revokeObjectURL(src())}
            />
          );
        }}
      </Show>
    </span>
  );
}
