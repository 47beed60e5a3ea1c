import { relativeTimeText } from "@engine/basics";
import { currentUser } from "@engine/cloud";
import type { ProjectChoice } from "@recorder/session";
import { SearchField } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Spinner,
} from "@ui/kit";
import { createMemo, createResource, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import {
  type DashboardProject,
  dashboardProjectSource,
  isOpenForEdits,
  type ProjectListing,
} from "../dashboard/project-list";
import { ProjectThumbnail } from "../dashboard/project-thumbnail";

const PAGE = 40;

function complaintOf({ offline, unreadable }: ProjectListing): string | null {
  if (offline && unreadable) return "Projects could not be loaded.";
  if (offline) return "Cloud projects could not be loaded. Showing projects available on this device.";
  return unreadable ? "Projects on this device could not be loaded. Showing cloud projects." : null;
}

/** Asks where a finished recording or a screenshot goes. It is mounted while it asks. */
export function AddToStudioDialog(props: {
  kind: "recording" | "screenshot";
  /** Shown on top, so that one sees what one has. */
  preview?: JSX.Element;
  /** Stands beside the projects: what can still be done to a recording. */
  editor?: JSX.Element;
  /** Above the projects. */
  name?: JSX.Element;
  /** Other places to go to. */
  others?: JSX.Element;
  /** The project into which it was on its way already. */
  begunIn?: string | undefined;
  needsRender?: boolean;
  /** Something is under way that has to end first. */
  isBusy?: boolean;
  onClose(): void;
  onChoose(project: ProjectChoice | null): void;
}) {
  const ownerId = currentUser()?.id ?? null;
  const [query, setQuery] = createSignal("");
  const [shown, setShown] = createSignal(PAGE);
  /** Undefined until the person has chosen. */
  const [choice, setChosen] = createSignal<ProjectChoice | null>();
  const ending = new AbortController();
  onCleanup(() => ending.abort());
  const [listing, { refetch }] = createResource<ProjectListing | null>(
    () => dashboardProjectSource.projects(ownerId, ending.signal),
    // Without a first value the dialog would hear no key until the list is there.
    { initialValue: null },
  );
  const chosen = (): ProjectChoice | null => {
    const made = choice();
    if (made !== undefined) return made;
    const begun = listing.latest?.projects.filter(isOpenForEdits).find(({ id }) => id === props.begunIn);
    return begun ? { id: begun.id, name: begun.name } : null;
  };
  const found = createMemo(() => {
    const wanted = query().trim().toLowerCase();
    return (listing.latest?.projects ?? [])
      .filter(isOpenForEdits)
      .filter(({ name }) => name.toLowerCase().includes(wanted));
  });
  const isScreenshot = () => props.kind === "screenshot";
  const complaint = () => {
    if (listing.error) return "Projects could not be loaded.";
    return listing.latest ? complaintOf(listing.latest) : null;
  };

  const Row = (row: { project: DashboardProject | null }) => {
    const isChosen = () => (chosen()?.id ?? null) === (row.project?.id ?? null);
    return (
      <button
        type="button"
        role="option"
        aria-selected={isChosen()}
        class={cn(
          "flex h-9 w-full shrink-0 items-center gap-3 rounded-md px-2 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring",
          isChosen() && "bg-accent",
        )}
        onClick={() => setChosen(row.project && { id: row.project.id, name: row.project.name })}
        onDblClick={() => !props.isBusy && props.onChoose(row.project)}
      >
        <span class="grid h-6 w-10 shrink-0 place-items-center overflow-hidden rounded-sm bg-muted">
          <Show when={row.project} fallback={<Icon name="plus-add" />}>
            {(project) => (
              <ProjectThumbnail project={project()} ownerId={ownerId} source={dashboardProjectSource} />
            )}
          </Show>
        </span>
        <span class="min-w-0 flex-1 truncate">{row.project?.name ?? "New project"}</span>
        <Show
          when={isChosen()}
          fallback={<span class="text-muted-foreground text-xs">{timeOf(row.project)}</span>}
        >
          <Icon name="confirm-check" />
        </Show>
      </button>
    );
  };

  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()}>
      <DialogContent
        class={cn("gap-0 overflow-hidden p-0", isScreenshot() ? "w-100" : "max-w-240")}
        showCloseButton={false}
      >
        <Show when={isScreenshot()}>
          <div class="relative aspect-video bg-black">{props.preview}</div>
        </Show>
        <div class={cn("flex min-h-0", isScreenshot() && "flex-col")}>
          <Show when={!isScreenshot()}>
            <div class="min-w-0 flex-1 border-r">{props.editor}</div>
          </Show>
          <div class={cn("flex min-h-0 flex-col", !isScreenshot() && "w-80 shrink-0")}>
            <DialogHeader class="px-4 pt-4">
              <DialogTitle>
                {isScreenshot() ? "Add screenshot to Studio" : "Add recording to Studio"}
              </DialogTitle>
              <DialogDescription>
                {isScreenshot()
                  ? "Choose a project. The screenshot arrives as an image layer."
                  : "Choose a project. The recording arrives as a screen recording layer, so you can still change its frame, cursor and zooms in Studio."}
                {props.needsRender && " It is prepared first, which takes a moment."}
              </DialogDescription>
            </DialogHeader>
            <Show when={!isScreenshot()}>
              <div class="px-4 pt-3">{props.name}</div>
            </Show>
            <div class="px-4 pt-3">
              <SearchField
                value={query()}
                onValue={(text) => {
                  setQuery(text);
                  setShown(PAGE);
                }}
                placeholder="Search projects"
              />
            </div>
            <div
              class={cn(
                "flex flex-col gap-0.5 overflow-y-auto p-2",
                isScreenshot() ? "h-52" : "h-0 min-h-24 flex-1",
              )}
              role="listbox"
              aria-label="Projects"
            >
              <Row project={null} />
              <For each={found().slice(0, shown())}>{(project) => <Row project={project} />}</For>
              <Show when={listing.loading && !listing.latest}>
                <p class="flex items-center gap-2 p-2 text-muted-foreground text-sm">
                  <Spinner /> Loading projects…
                </p>
              </Show>
              <Show when={listing.latest && !found().length && !complaint()}>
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
                    <Button variant="secondary" onClick={() => void refetch()}>
                      Retry loading projects
                    </Button>
                  </div>
                )}
              </Show>
            </div>
          </div>
        </div>
        <DialogFooter class="border-t px-4 py-3">
          {props.others}
          <Button variant="secondary" onClick={() => props.onClose()}>
            {isScreenshot() ? "Discard" : "Cancel"}
          </Button>
          <Button disabled={props.isBusy} onClick={() => props.onChoose(chosen())}>
            {props.needsRender ? "Render and add" : "Add to project"}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

const timeOf = (project: DashboardProject | null): string => {
  if (!project) return "";
  return project.cloud ? relativeTimeText(project.lastActiveAt) : "On this device";
};
