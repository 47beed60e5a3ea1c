/*
 * Lists projects to search, sort, open, rename and delete, as cards or as rows. The same grid
 * serves the page of one's own projects, the page of the team's and the dialog, which differ only
 * in the props they pass. A resource reads the listing, a memo filters and sorts it, and a second
 * memo cuts it to what is drawn at once. Whenever projects change, the listing is read again while
 * the old one stays in view. Rows and cards take the same props, so the chosen view can be swapped
 * in place, and both share one set of project actions.
 */
import { keysLabel, keysOf, normalizeKeys } from "@document/commands/keys";
import { newProjectId } from "@document/store/projects";
import { ageText, formatDay, searchForm } from "@ground/basics";
import { createSettingSignal, pageSettings } from "@ground/settings";
import { currentUser } from "@service/session";
import { useNavigate } from "@solidjs/router";
import { openSignIn, SearchField } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Button, ChoiceSelect, cn, EmptyState, isFocusHeld, TooltipIconButton } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createResource,
  createSignal,
  For,
  type JSX,
  Match,
  onCleanup,
  onMount,
  Show,
  Switch,
} from "solid-js";
import { Dynamic } from "solid-js/web";
import { loadEditorAhead } from "../later-files";
import {
  CardGrid,
  ListingNotice,
  NewProjectCard,
  ProjectGridSkeleton,
  ProjectListSkeleton,
  pageClass,
} from "../projects/card";
import { createProjectActions, type ProjectActions } from "../projects/project-actions";
import {
  type DashboardProject,
  dashboardProjectSource,
  isTeamProject,
  onProjectsChanged,
  openedText,
  type ProjectListing,
  steadyStorage,
} from "../projects/project-list";
import { ProjectThumbnail } from "../projects/project-thumbnail";
import { PageAccountCorner } from "../rail/account-corner";
import { useAccountView } from "../root/account-view";
import { studioRoute } from "../root/routes";
import { trackEvent } from "../start/analytics";
import { startTeamProject } from "../team/move-to-team";
import { canCreateTeamProjects, currentTeam, currentTeamView, loadTeam } from "../team/team";
import { HomeProjectCard } from "./home-project-card";
import { ProjectMenu, ProjectMenuButton, RenameField } from "./project-menu";

/**
 * The type of the sort orders is derived from these ids, and the comparators below are keyed by
 * it: an order added here doesn't compile until it has a comparator.
 */
export const PROJECT_SORT_ORDERS = [
  { id: "last-viewed", label: "Last viewed" },
  { id: "alphabetical", label: "Alphabetical" },
  { id: "date-created", label: "Date created" },
] as const;
type SortOrder = (typeof PROJECT_SORT_ORDERS)[number]["id"];

/** More at once would take long to draw. */
const SHOWN_AT_ONCE = 200;

/**
 * The date of creation is required here, though a listed project may lack it, so that sorting and
 * the column of dates needn't handle a gap.
 */
interface GridItem extends DashboardProject {
  createdAt: string;
}

/**
 * Each puts what should come first at a negative result. For the last viewed, a project never
 * opened parses to NaN and counts as 0: if a was opened at 5000 and b never, 0 - 5000 is negative
 * and a comes first. Only when both times are equal, as with two never opened, does the || go on
 * to the latest activity.
 */
const compareItems: Record<SortOrder, (a: GridItem, b: GridItem) => number> = {
  // What others changed comes after what the person has looked at.
  "last-viewed": (a, b) =>
    (Date.parse(b.openedAt ?? "") || 0) - (Date.parse(a.openedAt ?? "") || 0) ||
    Date.parse(b.lastActiveAt) - Date.parse(a.lastActiveAt),
  // Compares by the rules of the language, so “école” stands near “e” and not behind “z”.
  alphabetical: (a, b) => a.name.localeCompare(b.name),
  "date-created": (a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt),
};

/**
 * Reads the user at the time of the call and not from the resource's key; the key only decides
 * when to load. Nobody keeps the controller, so a read once begun isn't aborted.
 */
async function loadItems(): Promise<Omit<ProjectListing, "projects"> & { projects: GridItem[] }> {
  const ownerId = currentUser()?.id ?? null;
  const listing = await dashboardProjectSource.projects(ownerId, new AbortController().signal);
  // Makes copies, which leaves the source's own objects unchanged. Without a date of creation the
  // last activity stands in for it.
  const projects = listing.projects.map((project) => ({
    ...project,
    createdAt: project.createdAt ?? project.lastActiveAt,
  }));
  // Keeps whatever else the listing says, such as being offline, for the notice above the
  // projects.
  return { ...listing, projects };
}

/** All projects, to search and to sort. */
export default function AllProjectsPage() {
  const navigate = useNavigate();
  // The personal scope leaves out the projects of a team. Once a team is known, the grid shows a
  // button that leads to them.
  return (
    <main class={pageClass}>
      <ProjectGrid
        title="All projects"
        viewToggle
        velkScope="personal"
        onBack={() => navigate("/")}
        corner={<PageAccountCorner class="ml-auto" />}
      />
    </main>
  );
}

/** What belongs to the person's team. */
export function TeamProjectsPage() {
  const navigate = useNavigate();
  // The team's name is read while drawing, so the plain title stands until the team is known and
  // then gives way to its name.
  return (
    <main class={pageClass}>
      <ProjectGrid
        title={currentTeam() ? `${currentTeam()?.name} projects` : "Team projects"}
        viewToggle
        onBack={() => navigate("/")}
        velkScope="team"
        corner={<PageAccountCorner class="ml-auto" />}
      />
    </main>
  );
}

export function ProjectGrid(props: {
  /** Only one's own projects, or only those of the team; all without it. */
  velkScope?: "personal" | "team";
  title?: string;
  viewToggle?: boolean;
  onBack?: () => void;
  /** Stands at the end of the first line. */
  corner?: JSX.Element;
}) {
  const navigate = useNavigate();
  loadEditorAhead();
  // Only a page with a scope needs the team, for its link and its right to create, and without an
  // account there is none to ask for.
  createEffect(() => props.velkScope && currentUser() && void loadTeam());
  // The key must not be null: a resource doesn't fetch for a null source, and whoever isn't signed
  // in would never see the projects of this device.
  const [listing, { refetch }] = createResource(() => currentUser()?.id ?? "nobody", loadItems, {
    storage: steadyStorage,
    // Without a first value the whole page would wait for it.
    initialValue: undefined,
  });
  const actions = createProjectActions();
  onProjectsChanged(() => void refetch());
  const [query, setQuery] = createSignal("");
  const [order, setOrder] = createSignal<SortOrder>("last-viewed");
  // Stored under one key for all places that show the grid. A list chosen on a page is therefore
  // also what the dialog shows, though it has no toggle.
  const [view, setView] = createSettingSignal(
    pageSettings().define<"grid" | "list">("projects.view", "grid"),
  );
  const isOfTeam = () => props.velkScope === "team";
  // Name and search text go through the same form before they are compared, and an empty text is
  // part of every name, so it keeps all. Without a scope both kinds pass. The filter returns a new
  // array, which is why sorting it in place doesn't disturb the listing.
  const found = createMemo(() => {
    const text = searchForm(query().trim());
    const matching = (listing.latest?.projects ?? []).filter(
      (project) =>
        (!props.velkScope || isTeamProject(project) === isOfTeam()) &&
        searchForm(project.name).includes(text),
    );
    return matching.sort(compareItems[order()]);
  });
  // With 450 found, 200 are drawn, then 400, then 450, after which the button goes. The limit
  // stays raised when the search or the order changes.
  const [most, setMost] = createSignal(SHOWN_AT_ONCE);
  const shown = createMemo(() => found().slice(0, most()));
  // True only before the first answer. Reading the latest value keeps the projects in view during
  // later reads, when listing.loading is true again and only the notice is told.
  const isLoading = () => listing.latest === undefined;
  const open = (id: string) => navigate(studioRoute(id));
  // Opening from the list is counted; a newly created project goes through the plain open and
  // isn't.
  const openListed = (id: string) => {
    trackEvent("project_opened");
    open(id);
  };
  // Anybody may begin a project of their own, but in the team's folder it takes the right to do
  // so. Without it the create callback is undefined, which hides the entry for a new project in
  // both views.
  const mayCreate = () => !isOfTeam() || canCreateTeamProjects();
  // One's own project needs no more here than a fresh id and its route. A team's is started by the
  // team module, which is handed the function that opens it.
  const create = () => (isOfTeam() ? void startTeamProject(open) : open(newProjectId()));

  // The first match wins, so the order counts. A search without a hit comes first, or it would
  // read as having no projects at all. The team's explanation waits until the team is known or
  // nobody is signed in, since it would otherwise give a wrong reason for a moment; until then the
  // last branch shows the bare list.
  return (
    <>
      <ProjectSearchHeader
        value={query()}
        onChange={setQuery}
        placeholder="Search in projects"
        trailing={props.corner}
        leading={
          <Show when={props.onBack}>
            <TooltipIconButton
              icon="chevron-left"
              label="Back to dashboard"
              variant="ghost"
              onClick={() => props.onBack?.()}
            />
          </Show>
        }
      />
      <section aria-label={props.title ?? "Recent projects"} class="mt-8">
        <div class="mb-4 flex h-7 items-center gap-2">
          <h1 class={cn("flex-1 font-medium", props.title ? "text-2xl tracking-[-0.02em]" : "text-base")}>
            {props.title ?? "Recent projects"}
          </h1>
          <Show when={props.velkScope && currentTeam()}>
            <Button
              variant="link"
              class="mr-2"
              onClick={() => navigate(isOfTeam() ? "/projects" : "/projects/team")}
            >
              {isOfTeam() ? "All projects" : "Team folder"}
            </Button>
          </Show>
          <ChoiceSelect
            label="Sort projects"
            class="w-32 flex-none"
            value={order()}
            choices={PROJECT_SORT_ORDERS.map(({ id, label }) => ({ value: id, label }))}
            onChange={setOrder}
          />
          <Show when={props.viewToggle}>
            <IconSegmentedToggle
              label="View"
              value={view()}
              onChange={setView}
              options={[
                { value: "grid", icon: "view.grid", label: "Grid" },
                { value: "list", icon: "view.list", label: "List" },
              ]}
            />
          </Show>
        </div>
        <ListingNotice listing={listing.latest} isLoading={listing.loading} onRetry={() => void refetch()} />
        <Switch>
          <Match when={!isLoading() && query().trim() && shown().length === 0}>
            <EmptyState
              page
              icon="search"
              title="No matching projects"
              action={
                <Button variant="secondary" onClick={() => setQuery("")}>
                  Clear search
                </Button>
              }
            >
              {`No project’s name has “${query().trim()}” in it.`}
            </EmptyState>
          </Match>
          <Match
            when={
              !isLoading() && !mayCreate() && shown().length === 0 && (currentTeamView() || !currentUser())
            }
          >
            <NoTeamProjects />
          </Match>
          <Match when={true}>
            <Dynamic
              component={view() === "list" ? ProjectList : ProjectCards}
              projects={shown()}
              isLoading={isLoading()}
              actions={actions}
              onOpen={openListed}
              onCreate={mayCreate() ? create : undefined}
            />
          </Match>
        </Switch>
        <Show when={found().length > shown().length}>
          <Button variant="secondary" class="mt-6" onClick={() => setMost(most() + SHOWN_AT_ONCE)}>
            Show more
          </Button>
        </Show>
      </section>
    </>
  );
}

interface ProjectsProps {
  projects: GridItem[];
  /**
   * Means that nothing is known yet, not that a later read is under way, so the skeletons don't
   * replace projects already shown.
   */
  isLoading: boolean;
  actions: ProjectActions;
  onOpen: (id: string) => void;
  /** For whoever may begin one here. */
  onCreate: (() => void) | undefined;
}

/**
 * The entry for a new project stands outside the loading switch, so it can be used while the
 * skeleton rows still show. The headings are hidden from screen readers, as they are no real table
 * head for the buttons below.
 */
const ProjectList = (props: ProjectsProps) => (
  <>
    <div class={cn(COLUMNS, "h-8 text-muted-foreground")} aria-hidden="true">
      <span>Name</span>
      <span>Created</span>
      <span>Last opened</span>
    </div>
    <ul class="grid">
      <Show when={props.onCreate}>
        <li>
          <button
            type="button"
            class={cn(COLUMNS, "rounded-md hover:bg-accent")}
            onClick={() => props.onCreate?.()}
          >
            <span class="flex items-center gap-3 font-medium">
              <span class="flex h-8 w-14 items-center justify-center rounded-sm bg-muted text-muted-foreground">
                <Icon name="plus-add" />
              </span>
              New project
            </span>
          </button>
        </li>
      </Show>
      <Show when={!props.isLoading} fallback={<ProjectListSkeleton count={6} />}>
        <For each={props.projects}>
          {(item) => (
            <ProjectListRow project={item} actions={props.actions} onOpen={() => props.onOpen(item.id)} />
          )}
        </For>
      </Show>
    </ul>
  </>
);

/**
 * The card would save a name when its field loses focus; here it is told to discard it, as the
 * rows do, so that both views act alike. The detail replaces the card's usual line with when the
 * project was opened.
 */
const ProjectCards = (props: ProjectsProps) => (
  <CardGrid isLoading={props.isLoading}>
    <Show when={props.onCreate}>
      <NewProjectCard onCreate={() => props.onCreate?.()} />
    </Show>
    <Show when={!props.isLoading} fallback={<ProjectGridSkeleton count={7} label="Loading projects" />}>
      <For each={props.projects}>
        {(item) => (
          <HomeProjectCard
            project={item}
            ownerId={currentUser()?.id ?? null}
            source={dashboardProjectSource}
            actions={props.actions}
            renameOnBlur="discard"
            detail={openedText(item)}
            onOpen={() => props.onOpen(item.id)}
          />
        )}
      </For>
    </Show>
  </CardGrid>
);

/** Where somebody can't begin a project for a team: says why, and what leads on. */
function NoTeamProjects() {
  const { show } = useAccountView();
  // The order of the checks matters: who isn't signed in has no team either, and must be asked to
  // sign in before being told to start one.
  const reason = () => {
    if (!currentUser())
      return { title: "Sign in to see your team’s projects", label: "Sign in", act: openSignIn };
    if (!currentTeam())
      return {
        title: "You’re not in a team yet",
        text: "A team’s projects belong to everyone in it.",
        label: "Start a team",
        act: () => show("team"),
      };
    // Nothing to press here: without an act the button isn't drawn.
    return { title: "No team projects yet", text: "What editors of your team make appears here." };
  };
  // Show hands its child an accessor, so the first call of act gets the function and the second
  // runs it.
  return (
    <EmptyState
      page
      icon="team"
      title={reason().title}
      action={
        <Show when={reason().act}>{(act) => <Button onClick={() => act()()}>{reason().label}</Button>}</Show>
      }
    >
      {reason().text}
    </EmptyState>
  );
}

/**
 * The text lives with the caller; this only reports changes, and both typing and Escape go through
 * the same callback.
 */
export function ProjectSearchHeader(props: {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
  leading?: JSX.Element;
  trailing?: JSX.Element;
}) {
  // Filled by the ref while the markup is made, which is before onMount runs, so the key handler
  // can rely on it.
  let field!: HTMLInputElement;
  onMount(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Both sides are brought to one spelling before comparing. While the focus is held elsewhere
      // the key is left alone, its default included.
      if (keysOf(event) !== normalizeKeys("Mod+K") || isFocusHeld()) return;
      // Browsers may have a use of their own for this key, such as going to the search bar.
      event.preventDefault();
      field.focus();
      // Selects the old text, so that typing replaces it.
      field.select();
    };
    addEventListener("keydown", onKeyDown);
    // The listener sits on the window and would outlive the header; each visit would leave another
    // one behind.
    onCleanup(() => removeEventListener("keydown", onKeyDown));
  });
  // Escape is heard here as it bubbles up from the field and empties the search. It isn't stopped,
  // so what lies around the header can still react to it.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field in it takes the key
    <div
      class={cn("flex items-center gap-1", props.leading && "-ml-1")}
      onKeyDown={({ key }) => key === "Escape" && props.onChange("")}
    >
      {props.leading}
      <SearchField
        ref={(input) => (field = input)}
        class="w-80 max-w-full"
        value={props.value}
        onValue={props.onChange}
        placeholder={props.placeholder}
        shortcut={keysLabel("Mod+K")}
      />
      {props.trailing}
    </div>
  );
}

/**
 * Shared by the headings and the rows, which keeps their columns in line. The last 32 pixels stay
 * empty in the grid: the menu button is laid over them, since it can't be nested in the button
 * that fills the row.
 */
const COLUMNS =
  "grid h-11 w-full grid-cols-[minmax(0,1fr)_120px_150px_32px] items-center gap-3 px-2 text-left";

function ProjectListRow(props: { project: GridItem; actions: ProjectActions; onOpen: () => void }) {
  const isRenaming = () => props.actions.renaming() === props.project.id;
  // While renaming, the name makes way for a field laid over the row from outside its button. Its
  // left edge is where the name began: 8 pixels of padding, 56 of picture and 12 of gap make 76,
  // which is left-19. Changing any of these in the row means changing that offset, too.
  return (
    <li>
      <ProjectMenu
        project={props.project}
        actions={props.actions}
        onOpen={props.onOpen}
        class="group relative block rounded-md hover:bg-accent"
      >
        <button
          type="button"
          aria-label={`Open ${props.project.name}`}
          disabled={isRenaming()}
          class={cn(COLUMNS, "rounded-md")}
          onClick={() => props.onOpen()}
        >
          <span class="flex min-w-0 items-center gap-3">
            <span class="flex h-8 w-14 shrink-0 items-center justify-center overflow-hidden rounded-sm bg-canvas">
              <ProjectThumbnail
                project={props.project}
                ownerId={currentUser()?.id ?? null}
                source={dashboardProjectSource}
              />
            </span>
            <Show when={!isRenaming()}>
              <span class="truncate font-medium" title={props.project.name}>
                {props.project.name}
              </span>
            </Show>
          </span>
          <span class="text-muted-foreground">{formatDay(props.project.createdAt)}</span>
          <span class="text-muted-foreground first-letter:uppercase">
            {props.project.openedAt ? ageText(props.project.openedAt) : "–"}
          </span>
        </button>
        <Show when={isRenaming()}>
          <RenameField
            class="absolute top-2.5 left-19 w-60"
            name={props.project.name}
            onBlur="discard"
            onDone={(name) => props.actions.finishRename(props.project.id, name)}
          />
        </Show>
        <ProjectMenuButton name={props.project.name} class="absolute top-2 right-2" />
      </ProjectMenu>
    </li>
  );
}

/** A choice between a few icons; the light under the chosen one slides. */
export function IconSegmentedToggle<V extends string>(props: {
  label: string;
  options: { value: V; icon: IconName; label: string }[];
  value: V;
  onChange: (value: V) => void;
}) {
  // A value that isn't among the options gives -1, which becomes 0: the light then lies under the
  // first one, though none is marked as checked.
  const index = () =>
    Math.max(
      0,
      props.options.findIndex(({ value }) => value === props.value),
    );
  // One step of the light is 28 pixels, the width of w-7, so the second option moves it by 28 and
  // a third would by 56. This holds only while the buttons are that wide and stand without a gap.
  // The light comes first in the markup and the buttons are positioned, so they are painted above
  // it.
  return (
    <div role="radiogroup" aria-label={props.label} class="relative flex rounded-md bg-input">
      <span
        aria-hidden="true"
        class="absolute h-7 w-7 rounded-md bg-inset transition-transform duration-slide"
        style={{ transform: `translateX(${index() * 28}px)` }}
      />
      <For each={props.options}>
        {(option) => (
          <TooltipIconButton
            role="radio"
            variant="link"
            size="icon-square"
            class={cn("relative", option.value === props.value && "text-foreground")}
            aria-checked={option.value === props.value}
            icon={option.icon}
            label={option.label}
            onClick={() => props.onChange(option.value)}
          />
        )}
      </For>
    </div>
  );
}
