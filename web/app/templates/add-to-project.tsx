/*
 * Shows a menu of the person's projects, from which one is chosen to add something to. The page
 * around it owns the data: it passes in the listing and is told when the menu opens, when a
 * project is chosen and when loading should be tried again. The menu keeps no state of its own and
 * derives what it shows from those props.
 */
import { ageText } from "@ground/basics";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuTrigger,
  MenuGroupLabel,
  Skeleton,
} from "@ui/kit";
import { For, Match, Switch } from "solid-js";
import {
  type DashboardProject,
  type DashboardProjectSource,
  isOpenForEdits,
  type ProjectListing,
} from "../projects/project-list";
import { ProjectThumbnail } from "../projects/project-thumbnail";

/** The person's projects, as the page around the gallery has them. */
export interface GalleryProjects {
  /** Missing until it has come. */
  listing?: ProjectListing;
  /**
   * With projects already listed this changes nothing in the menu, which goes on showing them.
   * Otherwise the skeleton appears.
   */
  isLoading: boolean;
  /**
   * Only handed on to the thumbnails, together with `source`.
   */
  ownerId: string | null;
  source: DashboardProjectSource;
  /**
   * Called on each opening, not on closing, which gives the page a chance to load or renew the
   * listing.
   */
  onMenuOpen: () => void;
  /**
   * The menu stays open after this, so the person sees the skeleton and then the result in the
   * same place, provided the page sets `isLoading`.
   */
  onRetry: () => void;
}

export function AddToProjectMenu(props: {
  projects: GalleryProjects;
  onChoose: (project: DashboardProject) => void;
}) {
  // Before the listing has come this is an empty list, which alone doesn't mean that there are no
  // projects. The `Switch` therefore asks about loading and failure before it falls back to "No
  // projects yet".
  const listed = () => (props.projects.listing?.projects ?? []).filter(isOpenForEdits);
  // Matters only when nothing is listed and nothing is loading, as the `Switch` takes the first
  // match. An offline listing that still has open projects shows those and no warning.
  const isFailed = () => props.projects.listing?.offline || props.projects.listing?.unreadable;
  return (
    <DropdownMenu onOpenChange={(open) => open && props.projects.onMenuOpen()}>
      <DropdownMenuTrigger as={Button} variant="secondary" class="pr-1">
        Add to project
        <Icon name="chevron-down" class="text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuContent class="max-h-(--kb-popper-content-available-height) w-66 overflow-y-auto">
        <DropdownMenuGroup>
          <MenuGroupLabel>Your projects</MenuGroupLabel>
          <Switch fallback={<p class="px-2 py-1.5 text-muted-foreground">No projects yet</p>}>
            <Match when={listed().length}>
              <For each={listed()}>
                {(project) => (
                  <DropdownMenuItem class="h-10" onSelect={() => props.onChoose(project)}>
                    <span class="mr-2 grid h-7 w-12 shrink-0 place-items-center overflow-hidden rounded-xs bg-canvas">
                      <ProjectThumbnail
                        project={project}
                        ownerId={props.projects.ownerId}
                        source={props.projects.source}
                      />
                    </span>
                    <span class="min-w-0 flex-1 truncate">{project.name}</span>
                    <span class="pl-3 text-muted-foreground group-data-[highlighted]/item:text-inherit">
                      {project.cloud ? ageText(project.lastActiveAt) : "On this device"}
                    </span>
                  </DropdownMenuItem>
                )}
              </For>
            </Match>
            <Match when={!props.projects.listing || props.projects.isLoading}>
              <ProjectMenuSkeleton label="Loading your projects…" />
            </Match>
            <Match when={isFailed()}>
              <p class="flex items-center gap-1 px-1 py-1 text-muted-foreground">
                <Icon name="alert-warning" class="text-warning" />
                Couldn’t load your projects
              </p>
              <DropdownMenuItem closeOnSelect={false} onSelect={() => props.projects.onRetry()}>
                Try again
              </DropdownMenuItem>
            </Match>
          </Switch>
        </DropdownMenuGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Its rows are as high as the real ones, and the thumbnail boxes have the same size, so little
 * moves when the projects arrive. The bars are hidden from nobody but say nothing, so the label
 * tells screen readers what is going on.
 */
const ProjectMenuSkeleton = (props: { label: string }) => (
  <div role="status">
    <span class="sr-only">{props.label}</span>
    <For each={["w-24", "w-18", "w-28"]}>
      {(width) => (
        <div class="flex h-10 animate-pulse items-center gap-2 px-2 motion-reduce:animate-none">
          <Skeleton class="h-7 w-12 rounded-xs bg-input-fill" />
          <Skeleton class={`h-2 bg-input-fill ${width}`} />
        </div>
      )}
    </For>
  </div>
);
