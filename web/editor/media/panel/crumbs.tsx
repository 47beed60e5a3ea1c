/*
 * Draws a row of folder links from the state of the media panel, and sends clicks back to that
 * state. Outside a search, the last folders of the path stand as links and the earlier ones fold
 * into a menu. During a search, one link with the number of results and a button that clears the
 * search take their place. All the links are one component, which also handles drops where it is
 * asked to.
 */
import { Icon } from "@ui/icons";
import {
  Button,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { useFolderDrop } from "./folder-drop";
import { useMediaPanel } from "./state";

/**
 * Folders at the end of the path that keep a link of their own; the top level has its link besides
 * these.
 */
const SHOWN = 2;

/** The way from the top level to the open folder. Media can be dropped on each part. */
export function MediaBreadcrumbs() {
  const panel = useMediaPanel();
  const path = () => panel.tree.path();
  // The negative end cuts the last folders off: a path of five leaves the first three for the
  // menu, and a path of two or fewer leaves none, so the menu isn't drawn.
  const hidden = () => path().slice(0, -SHOWN);
  return (
    <nav aria-label="Folder" class="-ml-1 flex h-6 min-w-0 items-center text-muted-foreground">
      <MediaFolderCrumb label="Media" folderId={null} takesDrops />
      <Show
        when={!panel.searching()}
        fallback={
          <>
            <Slash />
            <MediaFolderCrumb
              label={`Results (${panel.filtered().length})`}
              folderId={panel.tree.currentId()}
              current
            />
            <TooltipIconButton
              icon="close-remove-small"
              label="Clear search"
              class="-mr-1 ml-auto h-6"
              onClick={panel.goBack}
            />
          </>
        }
      >
        <Show when={hidden().length}>
          <Slash />
          <DropdownMenu>
            <DropdownMenuTrigger
              as={Button}
              variant="ghost"
              size="icon"
              class="h-6 text-muted-foreground"
              aria-label="Show parent folders"
            >
              <Icon name="more-three-dots" />
            </DropdownMenuTrigger>
            <DropdownMenuContent>
              <For each={hidden()}>
                {({ id, name }) => (
                  <DropdownMenuItem onSelect={() => panel.goTo(id)}>{name}</DropdownMenuItem>
                )}
              </For>
            </DropdownMenuContent>
          </DropdownMenu>
        </Show>
        <For each={path().slice(-SHOWN)}>
          {({ id, name }) => (
            <>
              <Slash />
              <MediaFolderCrumb
                label={name}
                folderId={id}
                current={id === panel.tree.currentId()}
                takesDrops
              />
            </>
          )}
        </For>
      </Show>
    </nav>
  );
}

const Slash = () => <span class="px-0.5">/</span>;

function MediaFolderCrumb(props: {
  label: string;
  /**
   * Null stands for the top level, both for going there and for dropping.
   */
  folderId: string | null;
  current?: boolean;
  /**
   * Without this the drop handlers aren't attached, so the link neither lights up under a drag nor
   * takes anything. The link for search results leaves it out.
   */
  takesDrops?: boolean;
}) {
  const panel = useMediaPanel();
  // Only media of the project is taken here. A drag of files from outside is left alone and goes
  // on to the elements around the link. The folder is passed as a function, so that each drag
  // event reads the present one.
  const { isOver, handlers } = useFolderDrop(panel, () => props.folderId, { files: false });
  return (
    <button
      type="button"
      aria-current={props.current ? "location" : undefined}
      title={props.label}
      class={cn(
        "h-5 truncate rounded-sm px-1 hover:text-foreground",
        props.folderId === null ? "shrink-0" : "min-w-8",
        props.current ? "text-foreground" : "max-w-32 shrink-4",
        isOver() && "bg-accent text-foreground outline-1 outline-ring",
      )}
      onClick={() => panel.goTo(props.folderId)}
      {...(props.takesDrops ? handlers : {})}
    >
      {props.label}
    </button>
  );
}
