import { batch, createSignal, onCleanup, untrack } from "solid-js";
import type { MediaItem } from "../client";
import { sharedInOrvel } from "../root/context";
import { createBoardCreator } from "./creator";
import { BOARD_NEWS, createTabNews } from "./news";
import type { BoardRecord } from "./record";
import { createSaveMutation, type SaveResult } from "./save-mutation";
import { createSaveQueue, type SaveWish } from "./save-queue";
import { createSavedStateTracker } from "./saved-states";

/** Whoever shows boards or saves hears here what has changed. */
export interface BoardListener {
  /** The item is there where the page knows it. */
  saved?(result: SaveResult, item: MediaItem | undefined): void;
  created?(board: BoardRecord): void;
  /** The person's boards, as the service has just told them. */
  listed?(boards: readonly BoardRecord[]): void;
  /** Something has changed elsewhere. */
  stale?(): void;
}

interface Picked {
  item: MediaItem;
  trigger: HTMLElement;
  /** Tells the service where the person has seen it, if that was in the feed. */
  outcome?: (() => unknown) | undefined;
}

const PREVIEWED = 4;

/** The person's boards and saves, for all of Orvel. */
export const useBoards = sharedInOrvel((root) => {
  const { client, collection } = root;
  const viewerId = () => root.viewer().id as string | undefined;
  const listeners = new Set<BoardListener>();
  const [list, setList] = createSignal<readonly BoardRecord[]>([]);
  const [preview, setPreview] = createSignal<readonly MediaItem[]>([]);
  const [covers, setCovers] = createSignal<Readonly<Record<string, string>>>({});
  const [picked, setPicked] = createSignal<Picked | null>(null);

  function refresh(): void {
    // Something newer may stand on the boards.
    setCovers({});
    savedStates.invalidate();
    for (const listener of listeners) listener.stale?.();
  }
  const tabs = createTabNews(BOARD_NEWS, viewerId, refresh);
  const savedStates = createSavedStateTracker(client, viewerId);
  /** What the person has pressed in the picture's list of boards, if that is what changes now. */
  const wishFor = (id: string): SaveWish | undefined => {
    const [wish] = untrack(queue.waiting);
    return wish?.item.id === id ? wish : undefined;
  };
  const save: typeof client.save = (id, boardId, isSaved) =>
    client.save(id, boardId, isSaved, wishFor(id)?.outcome?.());
  const saves = createSaveMutation(
    { membership: client.membership, save },
    (id, saved) => {
      savedStates.confirm(id, saved);
      collection.patch(id, { viewerSaved: saved });
    },
    (result) => {
      const { boardId, inBoard } = result;
      // It may have shown what is no longer there.
      if (boardId && inBoard === false) setCovers(({ [boardId]: _, ...others }) => others);
      // Lists that don't have the picture can take it from here.
      const item = wishFor(result.itemId)?.item ?? untrack(() => collection.get(result.itemId));
      for (const listener of listeners) listener.saved?.(result, item);
      tabs.tell();
    },
  );
  const [unsaved, setUnsaved] = createSignal<{ item: MediaItem; error: string } | null>(null);
  const queue = createSaveQueue(
    saves,
    ({ item, boardId, saved, outcome }) =>
      void client.save(item.id, boardId, saved, outcome?.()).catch(() => {}),
    ({ item }, error) => {
      // The open list of boards says so itself, unless it goes on with another one.
      if (picked()?.item.id !== item.id || queue.waiting().length > 0) setUnsaved({ item, error });
    },
  );
  function created(board: BoardRecord): void {
    setList((boards) => [board, ...boards.filter(({ id }) => id !== board.id)]);
    for (const listener of listeners) listener.created?.(board);
    tabs.tell();
  }
  const creator = createBoardCreator(
    client,
    viewerId,
    () => saves.state().pending,
    (board, item) => {
      created(board);
      if (item) saves.createdSaveConfirmed(item.id);
    },
  );

  return {
    list,
    /** Somebody has renamed the board, or changed who sees it. */
    updated(board: BoardRecord): void {
      setList((boards) => boards.map((old) => (old.id === board.id ? { ...old, ...board } : old)));
      tabs.tell();
    },
    /** The board has gone, at least for this person: what only it held is saved no more. */
    removed(id: string): void {
      setList((boards) => boards.filter((board) => board.id !== id));
      savedStates.invalidate();
      saves.boardsRemoved();
      tabs.tell();
    },
    /** Takes what the service has told of all the person's boards. */
    installList(boards: readonly BoardRecord[]): void {
      batch(() => {
        setList(boards);
        for (const listener of listeners) listener.listed?.(boards);
      });
    },
    read: (signal?: AbortSignal): Promise<BoardRecord[]> => client.boards(signal),
    /** The last saves, without what the person has deleted since. */
    preview: () => collection.reconcile(preview()),
    /** Its last saves, the newest first. */
    setPreview: (items: readonly MediaItem[]) => void setPreview(items.slice(0, PREVIEWED)),
    async readPreview(signal: AbortSignal): Promise<void> {
      const items = await client.profileLibrary("saves", PREVIEWED, signal);
      if (!signal.aborted) setPreview(items);
    },
    covers,
    setCover: (boardId: string, address: string) => setCovers((all) => ({ ...all, [boardId]: address })),
    saves,
    queue,
    /** A picture for which a change went wrong that nothing else tells of. */
    unsaved,
    clearUnsaved: () => void setUnsaved(null),
    savedStates,
    /** Whether the picture is on any board, or will be once the person's presses have been sent. */
    isSaved: (id: string, fallback: boolean | undefined): boolean =>
      queue.waiting().some(({ item, saved }) => saved && item.id === id) || !!savedStates.value(id, fallback),
    creator,
    created,
    /** The service has saved something by itself, such as an upload. */
    changed(): void {
      refresh();
      tabs.tell();
    },
    tellTabs: tabs.tell,
    /** The picture that the person is choosing boards for. */
    picked,
    pickerOpen: (id: string) => picked()?.item.id === id,
    pick(item: MediaItem, trigger: HTMLElement, outcome?: () => unknown): void {
      setPicked((now) => (now?.trigger === trigger ? null : { item, trigger, outcome }));
    },
    closePicker: () => void setPicked(null),
    /** As long as the caller is shown. */
    listen(listener: BoardListener): void {
      listeners.add(listener);
      onCleanup(() => listeners.delete(listener));
    },
  };
});
export type Boards = ReturnType<typeof useBoards>;
