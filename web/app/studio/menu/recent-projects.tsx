/*
 * Lists a few other projects of the user in the menu, each with thumbnail, name and time of
 * editing. The submenu supplies the owner, the open project's id and what to do with a choice; the
 * list itself loads the projects and decides between loading, empty, failed and filled. It knows
 * nothing of routes, so it can be used elsewhere with another `onOpen`.
 */
import { currentUser } from "@service/session";
import { useNavigate, useSearchParams } from "@solidjs/router";
import { useEngine } from "@ui/controls";
import {
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  MenuEmptyItem,
  MenuGroupLabel,
  PreviewFrame,
} from "@ui/kit";
import { createResource, For, Match, onCleanup, Switch } from "solid-js";
import {
  type DashboardProject,
  dashboardProjectSource,
  editedText,
  type ProjectListing,
} from "../../projects/project-list";
import { ProjectThumbnail } from "../../projects/project-thumbnail";
import { studioRoute } from "../../root/routes";

const RECENT_PROJECTS_LIMIT = 8;

/**
 * The open project is taken out before the cut. With nine projects, the open one among them, eight
 * are still shown; cutting first could leave seven. The order is the one the source gives.
 */
const recentProjectsExcept = (projects: readonly DashboardProject[], currentId: string) =>
  projects.filter(({ id }) => id !== currentId).slice(0, RECENT_PROJECTS_LIMIT);

export function OpenRecentMenu() {
  const navigate = useNavigate();
  const { world } = useEngine();
  const [, setQuery] = useSearchParams();
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>Open recent</DropdownMenuSubTrigger>
      <DropdownMenuSubContent class="w-60">
        <RecentProjectsList
          ownerId={currentUser()?.id ?? null}
          currentId={world.projectId}
          onOpen={(id) => navigate(studioRoute(id))}
        />
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => setQuery({ dashboard: "projects" }, { replace: true })}>
          All projects…
        </DropdownMenuItem>
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}

export function RecentProjectsList(props: {
  ownerId: string | null;
  currentId: string;
  onOpen: (id: string) => void;
}) {
  // Ends a request that is still under way when the list is taken down.
  const load = new AbortController();
  onCleanup(() => load.abort());
  // A load that fails becomes an empty offline listing, so the resource never holds an error that
  // reading it would throw into the menu. It has no source signal, so it loads once for each time
  // the list is built.
  const [listing] = createResource<ProjectListing>(
    () =>
      dashboardProjectSource
        .projects(props.ownerId, load.signal)
        .catch(() => ({ projects: [], offline: true })),
    // Without one, the whole editor would wait for it.
    { initialValue: { projects: [], offline: false } },
  );
  const projects = () => recentProjectsExcept(listing.latest.projects, props.currentId);
  // Loading is asked first, because the initial listing is empty and would read as "No recent
  // projects". Failure is told only when there is nothing to show; projects that came with an
  // offline listing are still offered.
  return (
    <DropdownMenuGroup>
      <MenuGroupLabel>Recent projects</MenuGroupLabel>
      <Switch
        fallback={
          <div class="max-h-88 overflow-y-auto">
            <For each={projects()}>
              {(project) => (
                <ProjectMenuRow
                  project={project}
                  ownerId={props.ownerId}
                  onSelect={() => props.onOpen(project.id)}
                />
              )}
            </For>
          </div>
        }
      >
        <Match when={listing.loading}>
          <MenuEmptyItem>Loading…</MenuEmptyItem>
        </Match>
        <Match when={projects().length === 0}>
          <MenuEmptyItem>
            {listing.latest.offline || listing.latest.unreadable
              ? "Couldn’t load your projects"
              : "No recent projects"}
          </MenuEmptyItem>
        </Match>
      </Switch>
    </DropdownMenuGroup>
  );
}

export function ProjectMenuRow(props: {
  project: DashboardProject;
  ownerId: string | null;
  onSelect: () => void;
}) {
  // The text column may shrink below its content, so a long name is cut off instead of widening
  // the row.
  return (
    <DropdownMenuItem class="group/project h-auto py-1.5" onSelect={() => props.onSelect()}>
      <PreviewFrame class="w-14">
        <ProjectThumbnail project={props.project} ownerId={props.ownerId} source={dashboardProjectSource} />
      </PreviewFrame>
      <span class="ml-2 grid min-w-0">
        <span class="truncate">{props.project.name}</span>
        <span class="truncate text-muted-foreground group-data-highlighted/project:text-inherit">
          {editedText(props.project)}
        </span>
      </span>
    </DropdownMenuItem>
  );
}
