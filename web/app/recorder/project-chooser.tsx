/*
 * Loads the projects that can take a recording or screenshot, and lists them for searching and
 * choosing. createProjectChoices owns the data: one fetch feeds the list, the loading state and
 * the complaint, and a signal holds what was chosen. ProjectChooser narrows that list by the query
 * and shows it page by page below a row for a new project. Each row reads and sets the shared
 * choice, so whoever created the choices can read the result from chosen without asking the list.
 */
import { ageText, searchForm } from "@ground/basics";
import type { ProjectChoice } from "@recorder/session";
import { currentUser } from "@service/session";
import { SearchField } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, Spinner } from "@ui/kit";
import { type Accessor, createMemo, createResource, createSignal, For, onCleanup, Show } from "solid-js";
import {
  type DashboardProject,
  dashboardProjectSource,
  isOpenForEdits,
  type ProjectListing,
} from "../projects/project-list";
import { ProjectThumbnail } from "../projects/project-thumbnail";

/**
 * Number of rows shown at first, and added by each press of "Show more projects".
 */
const PAGE = 40;

/**
 * Empty for the row of a new project. Only cloud projects show their age.
 */
const timeOf = (project: DashboardProject | null): string => {
  if (!project) return "";
  return project.cloud ? ageText(project.lastActiveAt) : "On this device";
};

/**
 * Tells apart a list that lacks both sources from one that lacks a single source and can still be
 * used. Null means that neither flag is set.
 */
function complaintOf({ offline, unreadable }: ProjectListing): string | null {
  if (offline && unreadable) return "Projects could not be loaded.";
  if (offline) return "Cloud projects could not be loaded. Showing projects available on this device.";
  return unreadable ? "Projects on this device could not be loaded. Showing cloud projects." : null;
}

export type ProjectChoices = ReturnType<typeof createProjectChoices>;

/** The projects to which something can be added. `begunIn` is the one into which it was on its way already. */
export function createProjectChoices(begunIn: Accessor<string | undefined>) {
  // Read once, outside of any tracking: a later change of account doesn't reload the list, so
  // these choices belong to the user they were made for.
  const ownerId = currentUser()?.id ?? null;
  /** Undefined until the person has chosen; null for a new one. */
  const [choice, choose] = createSignal<ProjectChoice | null>();
  // Ends a fetch still under way when the owning component goes. Reloads share this signal.
  const ending = new AbortController();
  onCleanup(() => ending.abort());
  const [listing, { refetch }] = createResource<ProjectListing | null>(
    () => dashboardProjectSource.projects(ownerId, ending.signal),
    // Without a first value the dialog would hear no key until the list is there.
    { initialValue: null },
  );
  // latest keeps the previous list during a reload, so the rows don't vanish meanwhile; before the
  // first list this is empty.
  const open = createMemo(() => (listing.latest?.projects ?? []).filter(isOpenForEdits));
  return {
    ownerId,
    open,
    choose,
    // An explicit choice wins, and null is one: it means a new project. Only undefined falls back
    // to begunIn, and only if that project is in the open list. Until the list arrives the answer
    // is therefore null, and it moves to the begun project by itself afterwards.
    chosen(): ProjectChoice | null {
      const made = choice();
      if (made !== undefined) return made;
      const begun = open().find(({ id }) => id === begunIn());
      return begun ? { id: begun.id, name: begun.name } : null;
    },
    // True for the first load only; a reload with a list at hand shows no spinner.
    isLoading: () => listing.loading && !listing.latest,
    isThere: () => !!listing.latest,
    complaint() {
      if (listing.error) return "Projects could not be loaded.";
      return listing.latest ? complaintOf(listing.latest) : null;
    },
    reload: () => void refetch(),
  };
}

interface ChooserProps {
  projects: ProjectChoices;
  /** Something is under way that has to end first. */
  isBusy?: boolean;
  /** Takes a project at once. */
  onTake: (project: ProjectChoice | null) => void;
}

/** The projects to search through, below a new one. */
export function ProjectChooser(props: ChooserProps & { class: string }) {
  // Taken out once, so the projects prop has to stay the same object. The members are functions
  // and remain reactive.
  const { open, isLoading, isThere, complaint, reload } = props.projects;
  const [query, setQuery] = createSignal("");
  const [shown, setShown] = createSignal(PAGE);
  // Query and names pass through the same searchForm, so they are compared in like form. An empty
  // query is contained in every name and keeps the whole list.
  const found = createMemo(() => {
    const wanted = searchForm(query().trim());
    return open().filter(({ name }) => searchForm(name).includes(wanted));
  });
  // Serves both the new project, with null, and the For below, which passes each project as first
  // argument.
  const row = (project: DashboardProject | null) => (
    <ProjectRow project={project} projects={props.projects} isBusy={props.isBusy} onTake={props.onTake} />
  );
  // With 95 matches, 40 rows are shown, then 80, then all 95: the limit is 120 by then, and the
  // button goes.
  return (
    <>
      <div class="px-4 pt-3">
        <SearchField
          value={query()}
          onValue={(text) => {
            setQuery(text);
            // A new query starts from the first page again, however far the former list had been
            // opened.
            setShown(PAGE);
          }}
          placeholder="Search projects"
        />
      </div>
      <div
        class={cn("flex flex-col gap-0.5 overflow-y-auto p-2", props.class)}
        role="listbox"
        aria-label="Projects"
      >
        {row(null)}
        <For each={found().slice(0, shown())}>{row}</For>
        <Show when={isLoading()}>
          <p class="flex items-center gap-2 p-2 text-muted-foreground text-sm">
            <Spinner /> Loading projects…
          </p>
        </Show>
        <Show when={isThere() && !found().length && !complaint()}>
          <p class="p-2 text-muted-foreground text-sm">
            {query() ? "No matching projects." : "No saved projects yet."}
          </p>
        </Show>
        <Show when={found().length > shown()}>
          <Button variant="ghost" class="self-start" onClick={() => setShown(shown() + PAGE)}>
            Show more projects
          </Button>
        </Show>
        <Show when={complaint()}>
          {(text) => (
            <div class="flex flex-col items-start gap-2 p-2 text-muted-foreground text-sm">
              {text()}
              <Button variant="secondary" onClick={reload}>
                Try again
              </Button>
            </div>
          )}
        </Show>
      </div>
    </>
  );
}

function ProjectRow(props: ChooserProps & { project: DashboardProject | null }) {
  const { ownerId, chosen, choose } = props.projects;
  // Both sides turn a missing id into null, so the row for a new project is marked exactly when no
  // project is chosen.
  const isChosen = () => (chosen()?.id ?? null) === (props.project?.id ?? null);
  // A double click comes after its single clicks, so the row is already chosen when onTake runs.
  // isBusy holds back only the taking, not the choosing.
  return (
    <button
      type="button"
      role="option"
      aria-selected={isChosen()}
      class={cn(
        "flex h-9 w-full shrink-0 items-center gap-3 rounded-md px-2 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring",
        isChosen() && "bg-accent",
      )}
      onClick={() => choose(props.project && { id: props.project.id, name: props.project.name })}
      onDblClick={() => !props.isBusy && props.onTake(props.project)}
    >
      <span class="grid h-6 w-10 shrink-0 place-items-center overflow-hidden rounded-sm bg-muted">
        <Show when={props.project} fallback={<Icon name="plus-add" />}>
          {(project) => (
            <ProjectThumbnail project={project()} ownerId={ownerId} source={dashboardProjectSource} />
          )}
        </Show>
      </span>
      <span class="min-w-0 flex-1 truncate">{props.project?.name ?? "New project"}</span>
      <Show
        when={isChosen()}
        fallback={<span class="text-muted-foreground text-xs">{timeOf(props.project)}</span>}
      >
        <Icon name="confirm-check" />
      </Show>
    </button>
  );
}
