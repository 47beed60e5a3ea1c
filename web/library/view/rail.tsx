/*
 * Draws the navigation column of the library, where the person picks the place whose files are
 * shown. It holds little state itself: the current place, the folders, the counts and the running
 * work come from the library context, and a click on a row calls show, openFolder or openBin
 * there, after which the marks of all rows follow from the changed place. Project, folder and bin
 * rows share one row component, and one context menu serves the folder rows of every home.
 * Dragging a folder row reorders it among its siblings.
 */
import { getProjectName } from "@document/store";
import type { CloudProject } from "@service/studio";
import { openSignIn, RetryButton } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuTrigger,
  cn,
  Notice,
  Spinner,
  TooltipIconButton,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createMemo, createResource, createSignal, For, type JSX, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { libraryListingStore } from "../account";
import { useLibrary } from "./context";
import type { FolderDrop } from "./folder-order";
import { LibraryFolderMenu } from "./menus";
import type { FolderHome } from "./places";
import { ProjectThumbImage } from "./project-picture";
import { FolderRenameField } from "./tiles";

/**
 * Both the number of projects listed at first and the step by which the button below them adds
 * more.
 */
const PROJECTS_SHOWN = 30;
/**
 * A type of its own, so that a dragged rail folder can be told from dragged files or text.
 */
const RAIL_DRAG_TYPE = "application/x-velk-rail-folder";

/** The places of the library: the open project, the account with its folders, other projects, and the bin. */
export function LibraryRail() {
  const library = useLibrary();
  const { mode, world, places, contents, files, folders, bin, pick, show } = library;
  // The context menu exists once for the whole rail, so the row that was pressed is noted here and
  // the menu's content is built from it.
  const [menuTarget, setMenuTarget] = createSignal<{ id: string; home: FolderHome } | null>(null);
  const later = useMenuActionAfterClose(library.focus);
  // A search or the open bin covers the place, so no row of a place is marked then, though
  // places.home() still names the one underneath.
  const isAt = (home: FolderHome) =>
    places.home() === home && !contents.search().trim() && !library.isBinOpen();
  // An Unorganized place has no folderId either, which is why the All media row also asks for
  // unorganized to be unset.
  const isAtTop = (home: FolderHome) => isAt(home) && !places.place()?.folderId;
  // While there is no listing, the counts made with it stay empty, so the account's rows show no
  // number instead of a misleading 0.
  const listing = () => libraryListingStore.listing();
  /** The content does that where it has nothing of the account to show. */
  const isAskedToSignIn = () =>
    libraryListingStore.error() === "signed-out" &&
    !listing() &&
    places.home() !== "project" &&
    !library.isBinOpen();
  // Counts the account's files that lie in no folder; placeOf has to give exactly null for them.
  const unorganized = () =>
    places.accountEntries().filter((entry) => places.folders.account.placeOf(entry) === null).length;
  // Without an open project the source is falsy and nothing is fetched. A failed lookup becomes an
  // empty name, so the row falls back to “This project” instead of throwing while it renders.
  const [name] = createResource(
    () => world && { id: world.projectId },
    ({ id }) => getProjectName(id).catch(() => ""),
    { initialValue: "" },
  );
  let input!: HTMLInputElement;

  return (
    <nav
      aria-label="Places"
      class={cn("flex shrink-0 flex-col bg-background", mode === "page" ? "w-66" : "w-56")}
    >
      <header class="flex h-12 shrink-0 items-center gap-1 pr-3 pl-2 font-medium text-base">
        {library.props.menu}
        <Dynamic component={mode === "page" ? "h1" : "span"} class={cn(mode !== "page" && "pl-1")}>
          Media library
        </Dynamic>
      </header>
      <Show when={files.problem()}>
        {(text) => (
          <div role="alert" class="px-2 pb-2">
            <Notice kind="error">{text()}</Notice>
          </div>
        )}
      </Show>
      <Show when={pick}>
        {(wanted) => (
          <div class="px-3 pb-2">
            <input
              ref={input}
              type="file"
              class="hidden"
              aria-label={wanted().input.label}
              multiple={wanted().input.multiple}
              accept={wanted().input.accept}
              onChange={() => {
                // The files are copied into an array before the input is reset, because resetting
                // its value also empties its file list.
                const chosen = [...(input.files ?? [])];
                // The same file can be chosen again.
                input.value = "";
                void files.importFromComputer(chosen);
              }}
            />
            <Button variant="secondary" class="w-full" disabled={files.busy()} onClick={() => input.click()}>
              Import from computer
            </Button>
          </div>
        )}
      </Show>
      <ContextMenu>
        <ContextMenuTrigger
          ref={(element: HTMLElement) =>
            element.addEventListener(
              "contextmenu",
              (event) => {
                // This listens in the capture phase, so it runs before the menu's own handler. A
                // press on a caption, on a project or on a folder whose home has no menu is
                // stopped here and never opens an empty menu. The row is found through the data
                // attributes that FolderRows puts on it.
                const row = (event.target as Element).closest<HTMLElement>("[data-rail-folder]");
                const home = row?.dataset.home as FolderHome | undefined;
                if (!row || !home || !folders.hasMenu(home)) return event.stopPropagation();
                // The target is set while the event is still on its way down, so the menu's
                // content already knows its folder when the menu opens.
                setMenuTarget({ id: row.dataset.railFolder!, home });
              },
              { capture: true },
            )
          }
          class="flex min-h-0 flex-1 flex-col gap-px overflow-y-auto px-2 pb-2"
        >
          <Show when={world}>
            <Caption>This project</Caption>
            <LibraryRailRow
              icon="project"
              projectId={world!.projectId}
              label={name.latest || "This project"}
              active={isAtTop("project")}
              count={places.projectEntries().length}
              onClick={() => show({ home: "project", folderId: null })}
            />
            <Show when={places.home() === "project"}>
              <FolderRows home="project" depth={1} />
            </Show>
          </Show>
          <Show when={mode !== "page"}>
            <Caption
              action={
                <Show when={folders.canChange("account") && listing()}>
                  <TooltipIconButton
                    icon="plus-add"
                    label="New folder"
                    disabled={files.busy()}
                    onClick={() => {
                      // The new folder goes into the account folder that is open. At the top of
                      // the account, or while a project is in sight, it goes to the top level.
                      const at = places.place();
                      void folders.createFolder(at?.home === "account" ? at.folderId : null);
                    }}
                  />
                </Show>
              }
            >
              Library
            </Caption>
            <LibraryRailRow
              icon="all-media-types"
              label="All media"
              active={isAtTop("account") && !places.place()?.unorganized}
              count={listing() && places.accountEntries().length}
              onClick={() => show({ home: "account", folderId: null })}
            />
            <LibraryRailRow
              icon="navigation.folder-open"
              label="Unorganized"
              active={isAt("account") && Boolean(places.place()?.unorganized)}
              count={listing() && unorganized()}
              onClick={() => show({ home: "account", folderId: null, unorganized: true })}
            />
            <FolderRows home="account" depth={0} />
          </Show>
          <Show when={!isAskedToSignIn()}>
            <OtherProjects />
          </Show>
        </ContextMenuTrigger>
        <ContextMenuContent class="min-w-50" onCloseAutoFocus={later.onCloseAutoFocus}>
          <Show when={menuTarget()} keyed>
            {(target) => <LibraryFolderMenu {...target} where="rail" later={later.arm} />}
          </Show>
        </ContextMenuContent>
      </ContextMenu>
      <Show when={bin}>
        {(kept) => (
          <footer class="border-t p-2">
            <LibraryRailRow
              icon="trash-outline"
              label="Recently deleted"
              active={library.isBinOpen()}
              count={kept().latest() ? kept().rows().length : null}
              onClick={library.openBin}
            />
          </footer>
        )}
      </Show>
    </nav>
  );
}

/**
 * The action sits beside the caption's text and can be left out; the top margin separates a
 * caption from the rows before it, so the first one has none.
 */
const Caption = (props: { children: string; action?: JSX.Element }) => (
  <h2 class="flex h-7 shrink-0 items-center pl-1 text-muted-foreground not-first:mt-2">
    <span class="flex-1">{props.children}</span>
    {props.action}
  </h2>
);

/**
 * Lists the projects besides the open one, a batch at a time, and unfolds the folders of the
 * chosen one beneath its row. The list's state is shown below the rows: loading only while there
 * is nothing to list yet, an error with a way to sign in or retry, or a line that there are none.
 * An error can therefore stand under projects that were loaded before.
 */
function OtherProjects() {
  const { places, contents, world, mode, show, isBinOpen, openProjectInStudio } = useLibrary();
  const { projects } = places;
  const [limit, setLimit] = createSignal(PROJECTS_SHOWN);
  // The open project has its own row at the top of the rail and would appear twice without this.
  // When no project is open, world is missing and nothing is filtered out.
  const others = createMemo(() => projects.projects().filter(({ id }) => id !== world?.projectId));
  const chosen = () => places.place()?.projectId;
  // The chosen one stays in sight though it stands further down.
  const listed = () => others().filter(({ id }, at) => at < limit() || id === chosen());
  // With 70 projects and a limit of 30, 40 are hidden and the button offers 30 more. After a press
  // the limit is 60, 10 are hidden and it offers 10; after the next, the limit of 90 exceeds 70,
  // the result is held at 0 and the button goes.
  const hidden = () => Math.max(0, others().length - limit());
  const more = () => Math.min(PROJECTS_SHOWN, hidden());
  // Once the chosen project's files are shown, they are counted directly, so the number agrees
  // with what is in sight. For the others it is the count the project store has, and an unknown
  // one becomes null, which the row leaves out.
  const countOf = (project: CloudProject) =>
    project.id === chosen() && projects.shown()
      ? places.entriesOf("other").length
      : (projects.countOf(project) ?? null);
  return (
    <>
      <Caption>{world ? "Other projects" : "Projects"}</Caption>
      <For each={listed()}>
        {(project) => (
          <>
            <LibraryRailRow
              icon="project"
              projectId={project.id}
              label={project.name}
              active={
                project.id === chosen() &&
                !places.place()?.folderId &&
                !contents.search().trim() &&
                !isBinOpen()
              }
              count={countOf(project)}
              onClick={() => show({ home: "other", projectId: project.id, folderId: null })}
              onIntent={() => void projects.prefetch(project)}
              action={
                <Show when={mode === "page"}>
                  <TooltipIconButton
                    icon="external-link"
                    label="Open in Studio"
                    aria-label={`Open ${project.name} in Studio`}
                    class="absolute top-0.5 right-8 size-6 opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100"
                    onClick={() => openProjectInStudio(project.id)}
                  />
                </Show>
              }
            />
            <Show when={project.id === chosen() && projects.shown()}>
              <FolderRows home="other" depth={1} />
            </Show>
          </>
        )}
      </For>
      <Show when={more()}>
        <Button
          variant="link"
          class="self-start px-1"
          onClick={() => setLimit((shown) => shown + PROJECTS_SHOWN)}
        >
          {`Show ${more()} more ${more() === 1 ? "project" : "projects"}`}
        </Button>
      </Show>
      <Show when={projects.areLoading() && others().length === 0}>
        <p class="flex h-7 items-center gap-1 text-muted-foreground">
          <Spinner /> Loading projects
        </p>
      </Show>
      <Show when={!projects.areLoading() && projects.listError()}>
        {(text) => (
          <div class="px-1 text-muted-foreground">
            {text()}{" "}
            <Show
              when={projects.isSignedOut()}
              fallback={<RetryButton variant="link" onRetry={() => void projects.loadProjectList()} />}
            >
              <Button variant="link" onClick={openSignIn}>
                Sign in
              </Button>
            </Show>
          </div>
        )}
      </Show>
      <Show when={!projects.areLoading() && !projects.listError() && others().length === 0}>
        <p class="px-1 py-1 text-muted-foreground">No other projects yet</p>
      </Show>
    </>
  );
}

/**
 * Draws the folder tree of one home as a flat run of rows, indented by depth. Each instance keeps
 * its own drag state, so a folder can't be dropped among the rows of another home.
 */
function FolderRows(props: { home: FolderHome; depth: number }) {
  const { places, folders, contents, openFolder, show, isBinOpen } = useLibrary();
  const isOpen = (id: string) => places.home() === props.home && places.place()?.folderId === id;
  const tree = () => places.folders[props.home].flat();
  // The rows are keyed by id and not by folder object. When the tree is rebuilt with new objects,
  // the strings are still equal, so For keeps the existing rows, and with them a rename field or a
  // drag under way.
  const rows = createMemo(() => tree().map(({ folder }) => folder.id));
  /** The folder that is being put elsewhere among its siblings. */
  const [dragged, setDragged] = createSignal<{ id: string; parent: string | null } | null>(null);
  // Names the row under the pointer and the side of it where the folder would land; that row draws
  // its line from this.
  const [dropAt, setDropAt] = createSignal<FolderDrop | null>(null);
  return (
    <For each={rows()}>
      {(id) => {
        // Looks the folder up again whenever the tree changes, so a new name or depth reaches the
        // kept row. It can be undefined for a moment when the folder is gone, hence the fallbacks
        // below.
        const node = createMemo(() => tree().find(({ folder }) => folder.id === id));
        const folder = () => node()?.folder;
        // Only a sibling can be dropped here, and not on itself: this reorders folders and never
        // moves one to another parent. At the top level both parents are null and therefore match.
        const canDrop = () => {
          const moved = dragged();
          return moved !== null && moved.parent === folder()?.parent_id && moved.id !== id;
        };
        // Serves the drop and the end of the drag alike, so a drag that is given up elsewhere
        // leaves no line behind.
        const end = () => {
          setDragged(null);
          setDropAt(null);
        };
        return (
          <LibraryRailRow
            icon={isOpen(id) ? "navigation.folder-open" : "navigation.folder"}
            label={folder()?.name ?? ""}
            active={isOpen(id) && !contents.search().trim() && !isBinOpen()}
            count={places.folders[props.home].countIn(id)}
            indent={props.depth + (node()?.depth ?? 0)}
            onClick={() =>
              props.home === "account" ? show({ home: "account", folderId: id }) : openFolder(id)
            }
            rename={
              folders.isRenamingFolder(id, "rail") && <FolderRenameField id={id} name={folder()!.name} />
            }
            dropLine={dropAt()?.id === id ? dropAt()!.where : undefined}
            data={{
              "data-rail-folder": id,
              "data-home": props.home,
              draggable: folders.canChange(props.home) && !folders.renaming(),
              onDragStart: (event: DragEvent) => {
                event.dataTransfer?.setData(RAIL_DRAG_TYPE, id);
                // The id and parent are kept in the signal too, because browsers don't let the
                // dragged data be read during dragover, when canDrop has to decide.
                setDragged({ id, parent: folder()?.parent_id ?? null });
              },
              onDragOver: (event: DragEvent) => {
                if (!canDrop()) return;
                // Browsers refuse a drop unless dragover is cancelled, so this runs only for a row
                // that can take the folder.
                event.preventDefault();
                const { top, height } = (event.currentTarget as Element).getBoundingClientRect();
                // The row's middle decides the side: for a row 28 pixels high whose top is at 100,
                // a pointer at 113 means before and one at 114 means after.
                setDropAt({ id, where: event.clientY < top + height / 2 ? "before" : "after" });
              },
              onDragLeave: () => setDropAt(null),
              onDrop: (event: DragEvent) => {
                // Both are read before end() clears them, since the reorder below needs them.
                const [moved, place] = [dragged(), dropAt()];
                if (!canDrop() || !moved || !place) return;
                event.preventDefault();
                // The drop is dealt with here and must not reach a drop handler further up as
                // well.
                event.stopPropagation();
                end();
                folders.reorderLibraryFolder({ id: moved.id, home: props.home }, place);
              },
              onDragEnd: end,
            }}
          />
        );
      }}
    </For>
  );
}

/**
 * Draws a row as a button, or, while it is renamed, as a plain line with the field in it, since a
 * text field can't properly stand inside a button. The action lies outside the button for the same
 * reason, over its right end.
 */
function LibraryRailRow(props: {
  icon: IconName;
  /** Its picture stands in the icon's place. */
  projectId?: string;
  label: string;
  active: boolean;
  /**
   * Null leaves the number out, while 0 is shown.
   */
  count: number | null;
  indent?: number;
  onClick: () => void;
  /** The person is about to press it. */
  onIntent?: () => void;
  /** The field that stands in the name's place. */
  rename?: JSX.Element;
  action?: JSX.Element;
  dropLine?: "before" | "after";
  /**
   * Spread on the outer element, so the drag handlers and the attributes that the context menu
   * looks for also hold while the row is being renamed.
   */
  data?: JSX.HTMLAttributes<HTMLDivElement> & Record<`data-${string}`, string>;
}) {
  // Each level adds 12 pixels to a base of 4, so depth 0 starts at 4px, depth 1 at 16px and depth
  // 2 at 28px. The drop line uses the same start and so shows the level it belongs to.
  const from = () => `${(props.indent ?? 0) * 12 + 4}px`;
  const picture = () => (
    <Show
      when={props.projectId}
      fallback={<Icon name={props.icon} class={cn(!props.active && "text-muted-foreground")} />}
    >
      {(id) => <ProjectThumbImage projectId={id()} active={props.active} />}
    </Show>
  );
  return (
    <div class="group/row relative shrink-0" {...props.data}>
      <Show
        when={!props.rename}
        fallback={
          <div class="flex h-7 items-center gap-1 pr-2" style={{ "padding-left": from() }}>
            {picture()}
            {props.rename}
          </div>
        }
      >
        <button
          type="button"
          aria-current={props.active ? "true" : undefined}
          class={cn(
            "flex h-7 w-full items-center gap-1 rounded-sm pr-2 text-left",
            props.active ? "bg-accent text-accent-foreground" : "hover:bg-accent/70",
          )}
          style={{ "padding-left": from() }}
          onFocus={() => props.onIntent?.()}
          onPointerEnter={() => props.onIntent?.()}
          onClick={() => props.onClick()}
        >
          {picture()}
          <span class="min-w-0 flex-1 truncate" title={props.label}>
            {props.label}
          </span>
          <Show when={props.count !== null}>
            <span class="text-muted-foreground">{props.count}</span>
          </Show>
        </button>
      </Show>
      {props.action}
      <Show when={props.dropLine}>
        <i
          class={cn(
            "pointer-events-none absolute right-0 h-0.5 rounded-full bg-ring",
            props.dropLine === "before" ? "-top-px" : "-bottom-px",
          )}
          style={{ left: from() }}
        />
      </Show>
    </div>
  );
}
