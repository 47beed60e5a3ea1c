/*
 * Loads a project's picture through its source and shows it as an object URL, falling back to the
 * thumbnail stored on the project and then to an icon. Changed props, window focus and a thumbnail
 * change announced for this project each start a load, and a new load aborts the one before it.
 */
import { onThumbnailChange } from "@document/store/projects";
import { Icon } from "@ui/icons";
import { createEffect, createMemo, createResource, onCleanup, Show } from "solid-js";
import type { DashboardProject, DashboardProjectSource } from "./project-list";

/** The picture that a project shows in lists; it follows the editor that has the project open. */
export function ProjectThumbnail(props: {
  project: DashboardProject;
  ownerId: string | null;
  source: DashboardProjectSource;
}) {
  let load: AbortController | undefined;
  const [latest, { refetch }] = createResource(
    () => ({ ownerId: props.ownerId, project: props.project }),
    async ({ ownerId, project }) => {
      load?.abort();
      load = new AbortController();
      const blob = await props.source.thumbnail?.(ownerId, project, load.signal).catch(() => undefined);
      return { id: project.id, blob };
    },
  );
  const blob = () => {
    // Reading `latest` before the first result would suspend the nearest boundary, so the state is
    // checked first. While refreshing, the last picture stays.
    const known = latest.state === "ready" || latest.state === "refreshing" ? latest.latest : undefined;
    // After a switch to another project the resource still holds the former one's result, which
    // the id keeps from showing.
    return (known?.id === props.project.id && known.blob) || props.project.thumbnail;
  };
  const address = createMemo(() => {
    const picture = blob();
    if (!picture) return undefined;
    const url = URL.createObjectURL(picture);
    // Runs when the picture changes or the component goes; an address that isn't revoked keeps its
    // blob in memory.
    onCleanup(() => URL.revokeObjectURL(url));
    return url;
  });
  createEffect(() => {
    const refresh = () => void refetch();
    addEventListener("focus", refresh);
    const stop = onThumbnailChange((id) => id === props.project.id && refresh());
    onCleanup(() => {
      removeEventListener("focus", refresh);
      stop();
    });
  });
  onCleanup(() => load?.abort());
  return (
    <Show
      when={address()}
      fallback={<Icon name="project" class="size-8 p-0 text-muted-foreground opacity-50" />}
    >
      {(url) => <img src={url()} alt="" draggable={false} class="size-full object-cover" />}
    </Show>
  );
}
