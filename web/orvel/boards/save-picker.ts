/*
 * Holds what the save list of one picture shows: the boards, the ids of those that hold the
 * picture, and the wishes still waiting in the shared queue. Membership and list are read side by
 * side; the reading stops when a board change begins and starts anew once none is left. A press
 * becomes a wish in the queue, and the membership that comes back replaces the one held here.
 * Until then the wish decides what a row says. Effects and cleanups hang on the Solid owner, so
 * this has to be created inside a component or root.
 */
import { createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { createLatestRun, READ_MS } from "../changes/latest";
import type { MediaItem } from "../client";
import { mediaSources } from "../pictures/sources";
import { useOrvel } from "../root/context";
import { type BoardComposer, createBoardComposer } from "./composer";
import { type BoardRecord, isInbox } from "./record";
import { CREATED_SAVE_FAILED, readMembership } from "./save-mutation";
import { useBoards } from "./state";

/** The person's boards, on which of them a picture is, and how that is changed. */
export function createSavePicker(item: MediaItem) {
  const { client, collection, viewer } = useOrvel();
  const boards = useBoards();
  const { saves, queue, creator } = boards;
  // Rows stay where they are while the list is told anew.
  const [list, setList] = createStore<BoardRecord[]>(boards.list().map((board) => ({ ...board })));
  const [membership, setMembership] = createSignal<readonly string[]>([]);
  const [status, setStatus] = createSignal<"loading" | "ready" | "error">("loading");
  const [composer, setComposer] = createSignal<BoardComposer>();
  const [isComposing, setComposing] = createSignal(false);
  const [notice, setNotice] = createSignal("");
  const latest = createLatestRun(() => viewer().id);
  const life = new AbortController();
  onCleanup(() => life.abort());
  // The list works without the preview, so a failed read is swallowed instead of becoming an
  // unhandled rejection.
  boards.readPreview(life.signal).catch(() => {});

  const load = () =>
    latest.run(
      async (signal) => {
        setStatus("loading");
        const asked = boards.read(signal);
        const readMine = async () => {
          const ids = await readMembership(client, item.id, signal);
          if (signal.aborted) return;
          setMembership(ids);
          saves.membershipConfirmed(item.id);
          // Tiles and pages may not know yet what was saved on another device.
          boards.savedStates.confirm(item.id, ids.length > 0);
          // Boards copied from the shared state can be used as soon as the membership is known.
          // With an empty list there is nothing to show yet, so "ready" waits for both reads.
          if (list.length > 0) setStatus("ready");
        };
        await Promise.all([
          readMine(),
          asked.then((told) => {
            if (signal.aborted) return;
            // Matching by id keeps the store objects of boards that are still there, so their rows
            // are updated in place rather than built again.
            setList(reconcile(told, { key: "id" }));
            boards.installList(told);
          }),
        ]);
        if (!signal.aborted) setStatus("ready");
      },
      () => status() !== "ready" && setStatus("error"),
      READ_MS,
    );
  // The memo folds three sources into one boolean, so going from three waiting wishes to two does
  // not run this again. The first run does the first load. Stopping matters because a read begun
  // before a change could answer with the older membership and overwrite the newer one.
  createEffect(
    on(
      createMemo(() => saves.state().pending || queue.waiting().length > 0 || creator.locked()),
      (isChanging) => {
        if (isChanging) latest.stop();
        else void load();
      },
    ),
  );

  const isOwnChange = () => saves.state().itemId === item.id;
  /** What the person wants of a board, until it is so. */
  const wishOf = (board: BoardRecord) =>
    queue.waiting().findLast((wish) => wish.item.id === item.id && wish.boardId === board.id);
  // The latest wish beats the known membership. A wish to remove gives false, which `??` keeps, so
  // the row is unmarked although the id is still in the membership.
  const isIn = (board: BoardRecord) => wishOf(board)?.saved ?? membership().includes(board.id);
  const inOrder = createMemo(() => [...list.filter(isInbox), ...list.filter((board) => !isInbox(board))]);

  async function toggle(board: BoardRecord, failureText?: string): Promise<void> {
    // Worked out before anything is awaited and with waiting wishes counted: two quick presses on
    // an unmarked board queue true, then false.
    const saved = !isIn(board);
    const outcome = boards.picked()?.outcome;
    const now = await queue.add({ item, boardId: board.id, saved, outcome }, failureText);
    // Without an answer the old membership stays. The steps further down are only for a save that
    // the answer confirms; a removal ends once the membership is set.
    if (!now) return;
    setMembership(now);
    if (!now.includes(board.id) || !saved) return;
    // Its own person makes a private picture public by that.
    const isOwn = item.ownerId === viewer().id;
    if (isOwn && collection.current(item)?.isPrivate && board.visibility === "public") {
      setNotice("Everybody can see it now.");
      collection.update(item.id, { isPrivate: false });
    }
    boards.setCover(board.id, mediaSources.layerSource(item));
    const newest = { ...item, savedAt: new Date().toISOString() };
    // The picture moves to the front, and its older entry goes, so that it is in the preview once.
    boards.setPreview([newest, ...boards.preview().filter(({ id }) => id !== item.id)]);
  }

  return {
    status,
    load,
    isEmpty: () => list.length === 0,
    mine: createMemo(() => inOrder().filter(({ viewerRole }) => viewerRole !== "editor")),
    shared: createMemo(() => inOrder().filter(({ viewerRole }) => viewerRole === "editor")),
    isBusy: (board: BoardRecord) => !!wishOf(board),
    isIn,
    /** Also before it is known where the picture is: it then is where the person wants it. */
    canToggle: () => status() !== "error" && !creator.locked() && !isComposing(),
    toggle,
    // The save state is shared by all pictures, so an error counts here only if it belongs to this
    // one.
    error: () => (isOwnChange() ? saves.state().error : ""),
    notice,
    composer,
    isComposing,
    /** Asks for a new board, which then gets the picture. */
    compose({ onMade, onClosed }: { onMade(): void; onClosed(): void }): void {
      setNotice("");
      setComposer(
        createBoardComposer({
          client,
          takenNames: () => list.map(({ name }) => name),
          onBusy: setComposing,
          onNotice: setNotice,
          onCreated(board) {
            boards.created(board);
            // Dropping a row with the same id first keeps the board from being listed twice. The
            // row has to exist before the save starts, because its mark and busy state are drawn
            // there.
            setList((before) => [board, ...before.filter(({ id }) => id !== board.id)]);
            onMade();
            void toggle(board, CREATED_SAVE_FAILED);
          },
          onCancel() {
            setComposer(undefined);
            onClosed();
          },
        }),
      );
    },
  };
}
export type SavePicker = ReturnType<typeof createSavePicker>;
