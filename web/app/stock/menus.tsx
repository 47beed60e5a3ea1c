/*
 * Offers the menus for saving a picture to boards, downloading it and adding it to a project, with
 * the small board parts that go with them. The save menu keeps its own copy of the picture's
 * state: opening it saves the picture at once, and its writes go through change, which tells the
 * person, reports to the owner and loads the boards again. The other two menus choose a size or a
 * target and leave the work to the queue that adding and downloading share.
 */
import { STOCK_SIZES, type StockQuality } from "@contracts/stock";
import { apiStockSource, type StockBoard, type StockImage, type StockSaveState } from "@library/stock";
import { currentUser } from "@service/session";
import { useNavigate } from "@solidjs/router";
import { openSignIn } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  Input,
  Popover,
  PopoverContent,
  PopoverTitle,
  PopoverTrigger,
  Separator,
  Spinner,
  TooltipIconButton,
  toast,
} from "@ui/kit";
import { createSignal, For, type JSX, Show } from "solid-js";
import { type DashboardProject, dashboardProjectSource, isOpenForEdits } from "../projects/project-list";
import { addStockImageToProject, downloadStockImage, type StockAddToProjectTarget } from "./add-to-project";

export const BOARD_NAME_LENGTH = 40;
/**
 * Counted after the projects that can't be edited are left out, so those don't use up places.
 */
const RECENT_PROJECTS = 8;

/** On pictures the buttons bring their own ground, in a bar they need none. */
type TriggerLook = { ghost?: boolean };
const triggerVariant = (props: TriggerLook) => (props.ghost ? "ghost" : "secondary");

/** Keeps a picture among all assets as soon as it opens, and puts it on boards. */
export function StockSaveMenu(
  props: TriggerLook & {
    image: StockImage;
    saved: boolean;
    onChanged(id: string, state: StockSaveState): void;
    onOpenChanged?(open: boolean): void;
  },
) {
  const [isOpen, setOpen] = createSignal(false);
  // The menu needs its own copy, as the saved prop tells nothing of boards. Each successful write
  // replaces it with the answer.
  const [state, setState] = createSignal<StockSaveState>({ saved: false, boardIds: [] });
  const [boards, setBoards] = createSignal<StockBoard[]>([]);
  const [isNaming, setNaming] = createSignal(false);
  const [isBusy, setBusy] = createSignal(false);

  const loadBoards = async () => {
    const found = await apiStockSource.listBoards().catch(() => null);
    if (found) setBoards(found);
  };

  /**
   * One change at a time; `told` says in a word what came of it. The page may show another picture before the answer is
   * there.
   */
  async function change(
    write: (imageId: string) => Promise<StockSaveState>,
    told: (next: StockSaveState) => string | null,
    failure: string,
  ): Promise<void> {
    // A click during a write is dropped and not queued, since the state it was judged by may
    // change with the answer.
    if (isBusy()) return;
    setBusy(true);
    const { id } = props.image;
    try {
      const next = await write(id);
      // If another picture is shown by now, the menu keeps that one's state. The owner still hears
      // of the change below, under the id that was written.
      if (props.image.id === id) setState(next);
      const text = told(next);
      if (text) toast.success(text);
      props.onChanged(id, next);
    } catch {
      toast.error(failure);
    } finally {
      setBusy(false);
    }
    // Runs after a failure too, and once the menu is free again, so the next click needn't wait
    // for the list.
    await loadBoards();
  }

  const toggleAll = () => {
    // Settled before the write, so that the request and the message agree.
    const wanted = !state().saved;
    return change(
      (image) => apiStockSource.setSaved(image, wanted),
      () => (wanted ? "Added to All assets" : "Removed from All assets"),
      "Couldn’t update the save",
    );
  };
  const toggleBoard = ({ id, name }: StockBoard) => {
    const wanted = !state().boardIds.includes(id);
    return change(
      (image) => apiStockSource.toggleImageInBoard(image, id, wanted),
      () => (wanted ? `Added to ${name}` : `Removed from ${name}`),
      "Couldn’t update the board",
    );
  };
  const create = (typed: string) => {
    const name = typed.trim();
    if (!name) return;
    void change(
      async (image) => {
        const board = await apiStockSource.createBoard(name);
        // Only once the board exists, so a failed creation leaves the field open with its text.
        setNaming(false);
        return apiStockSource.toggleImageInBoard(image, board.id, true);
      },
      () => `Added to ${name}`,
      "Couldn’t create the board",
    );
  };

  // Opening is itself a save. Without a signed-in user the sign-in opens instead, and the menu
  // stays closed because isOpen isn't touched.
  function toggleMenu(open: boolean) {
    if (open && !currentUser()) return openSignIn();
    setOpen(open);
    props.onOpenChanged?.(open);
    setNaming(false);
    if (!open) return;
    // Read before the write can change the prop: a picture that was saved already gets no toast,
    // as null gives no text.
    const wasSaved = props.saved;
    setState({ saved: wasSaved, boardIds: [] });
    // Sent even for a picture that is saved already, because the answer also brings the boards it
    // is on.
    void change(
      (image) => apiStockSource.setSaved(image, true),
      () => (wasSaved ? null : "Added to All assets"),
      "Couldn’t save the image",
    );
  }

  return (
    <Popover open={isOpen()} onOpenChange={toggleMenu} placement="bottom-end">
      <PopoverTrigger
        as={TooltipIconButton}
        icon={props.saved ? "bookmarked" : "bookmark"}
        label="Save to board"
        variant={triggerVariant(props)}
        size="icon-square"
      />
      <PopoverContent class="w-55 rounded-lg p-[3px]">
        <div class="flex h-7 items-center pl-2">
          <PopoverTitle class="flex-1 text-muted-foreground">Boards</PopoverTitle>
          <TooltipIconButton
            icon="plus-add-small"
            label="New board"
            aria-expanded={isNaming()}
            onClick={() => setNaming(!isNaming())}
          />
        </div>
        <Show when={isNaming()}>
          <BoardNameInput class="mx-1 mb-1 w-auto" onCreate={create} onCancel={() => setNaming(false)} />
        </Show>
        <Separator class="-mx-[3px] my-1 w-auto" />
        <SaveRow
          mark={<Icon name={state().saved ? "bookmarked" : "bookmark"} />}
          name="All assets"
          isIn={state().saved}
          onClick={() => void toggleAll()}
        />
        <div class="max-h-60 overflow-y-auto">
          <For each={boards()}>
            {(board) => (
              <SaveRow
                mark={<BoardCover board={board} class="mx-0.5 size-5 rounded-xs" />}
                name={board.name}
                isIn={state().boardIds.includes(board.id)}
                onClick={() => void toggleBoard(board)}
              />
            )}
          </For>
        </div>
      </PopoverContent>
    </Popover>
  );
}

/**
 * Serves both All assets and the boards. What aria-pressed says to a screen reader, the last icon
 * shows as a check or a plus.
 */
function SaveRow(props: { mark: JSX.Element; name: string; isIn: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      aria-pressed={props.isIn}
      class="group flex h-7 w-full items-center gap-1 rounded-sm pr-1 pl-1 text-left outline-none hover:bg-primary hover:text-primary-foreground focus-visible:bg-primary focus-visible:text-primary-foreground"
      onClick={() => props.onClick()}
    >
      {props.mark}
      <span class="min-w-0 flex-1 truncate">{props.name}</span>
      <Icon
        name={props.isIn ? "confirm-check" : "plus-add-small"}
        class="text-muted-foreground group-hover:text-inherit group-focus-visible:text-inherit"
      />
    </button>
  );
}

/** The newest picture on a board. */
export function BoardCover(props: { board: StockBoard; class?: string }) {
  // A function, so that a later change of the class prop still reaches the image and its fallback.
  const look = () => cn("shrink-0 bg-muted", props.class);
  return (
    <Show
      when={props.board.cover}
      fallback={
        <span class={cn("grid place-items-center text-muted-foreground", look())}>
          <Icon name="plus-add-small" />
        </span>
      }
    >
      {(cover) => <img src={cover()} alt="" draggable={false} class={cn("object-cover", look())} />}
    </Show>
  );
}

/** Takes the name of a new board. Leaving it calls `onLeave`, or gives up. */
export function BoardNameInput(props: {
  class?: string;
  onCreate(name: string): void;
  onCancel(): void;
  onLeave?(name: string): void;
}) {
  // Taking the field away after Enter or Escape can blur it. This flag keeps that blur from
  // handing over the name a second time, or one that was given up.
  let isDone = false;
  // The focus waits for a microtask, since a ref runs before the input is in the document. The key
  // handler is a native one through on:keydown, because Solid's delegated handlers run at the
  // document, too late to stop listeners on the way there.
  return (
    <Input
      ref={(input) => queueMicrotask(() => input.focus())}
      maxLength={BOARD_NAME_LENGTH}
      placeholder="Board name"
      aria-label="Board name"
      autocomplete="off"
      class={props.class}
      on:keydown={(event: KeyboardEvent & { currentTarget: HTMLInputElement }) => {
        // Keeps typing away from whatever listens around the field. Escape would otherwise also
        // reach the window listener that closes an open picture.
        event.stopPropagation();
        // While an input method is composing, Enter confirms its text and isn't yet the end of the
        // name.
        if (event.isComposing) return;
        if (event.key === "Enter") {
          // Enter on a blank name leaves this false, so going away from the field afterwards still
          // calls onLeave.
          isDone = event.currentTarget.value.trim() !== "";
          props.onCreate(event.currentTarget.value);
        }
        if (event.key === "Escape") {
          // Set before the call, which may take the field away and blur it at once.
          isDone = true;
          props.onCancel();
        }
      }}
      onBlur={(event) => !isDone && props.onLeave?.(event.currentTarget.value)}
    />
  );
}

const STOCK_DOWNLOAD_SIZES: readonly { id: StockQuality; label: string; pixels: number }[] = [
  { id: "small", label: "Small", pixels: STOCK_SIZES.small },
  { id: "medium", label: "Medium", pixels: STOCK_SIZES.medium },
  { id: "large", label: "Large", pixels: STOCK_SIZES.large },
];

/** The sizes that a picture really has, the largest as it is. */
export function stockDownloadSizes({ width, height }: Pick<StockImage, "width" | "height">) {
  // The longer side decides. A picture of 3000 by 4000 has its original marked 4K, as 4000 is at
  // least 3840; one of 3000 by 2000 reads 3000px.
  const pixels = Math.max(width, height);
  // Strictly smaller sizes only: one equal to the picture would repeat the original, and a larger
  // one would promise pixels that it doesn't have. A very small picture is left with the original
  // alone.
  return [
    ...STOCK_DOWNLOAD_SIZES.filter((size) => size.pixels < pixels),
    { id: "original" as StockQuality, label: "Original", pixels },
  ].map((size) => ({ ...size, hint: size.pixels >= 3840 ? "4K" : `${size.pixels}px` }));
}

export function StockDownloadMenu(
  props: TriggerLook & { image: StockImage; onOpenChanged?(open: boolean): void },
) {
  return (
    <DropdownMenu placement="bottom-end" onOpenChange={(open) => props.onOpenChanged?.(open)}>
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon="download"
        label="Download"
        variant={triggerVariant(props)}
        size="icon-square"
      />
      <DropdownMenuContent class="min-w-40">
        <For each={stockDownloadSizes(props.image)}>
          {({ id, label, hint }) => (
            <DropdownMenuItem onSelect={() => void downloadStockImage(props.image, id)}>
              {label}
              <DropdownMenuShortcut>{hint}</DropdownMenuShortcut>
            </DropdownMenuItem>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

export function StockAddToProjectMenu(props: { image: StockImage }) {
  const navigate = useNavigate();
  const [isAdding, setAdding] = createSignal(false);
  // Asked for at each opening and kept in between, so the last list shows until the answer comes.
  // A failure empties it, which leaves New project as the sole choice.
  const [projects, setProjects] = createSignal<DashboardProject[]>([]);

  async function add(target?: StockAddToProjectTarget) {
    // Disables the button during the whole turn, including the wait for pictures that were asked
    // for earlier. Without a target the picture goes into a new project.
    setAdding(true);
    await addStockImageToProject(props.image, target, navigate);
    setAdding(false);
  }

  /** All that the person may change, their own and their team's, also those that this device hasn't opened yet. */
  const listProjects = () =>
    dashboardProjectSource.projects(currentUser()?.id ?? null, new AbortController().signal).then(
      (listing) => setProjects(listing.projects.filter(isOpenForEdits).slice(0, RECENT_PROJECTS)),
      () => setProjects([]),
    );

  return (
    <DropdownMenu placement="bottom-end" onOpenChange={(open) => open && void listProjects()}>
      <DropdownMenuTrigger as={Button} variant="secondary" class="gap-1.5 pl-2" disabled={isAdding()}>
        <Show when={!isAdding()} fallback={<Spinner class="size-4 p-0" />}>
          <Icon name="plus-add" class="size-4 p-0" />
        </Show>
        {isAdding() ? "Adding…" : "Add to project"}
      </DropdownMenuTrigger>
      <DropdownMenuContent class="max-w-72">
        <DropdownMenuItem onSelect={() => void add()}>
          <Icon name="plus-add" />
          New project
        </DropdownMenuItem>
        <Show when={projects().length > 0}>
          <DropdownMenuSeparator />
          <For each={projects()}>
            {(project) => (
              <DropdownMenuItem onSelect={() => void add(project)}>
                <Icon name="project" />
                <span class="truncate">{project.name}</span>
              </DropdownMenuItem>
            )}
          </For>
        </Show>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
