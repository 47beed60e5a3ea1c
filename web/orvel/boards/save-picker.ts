import { createEffect, createMemo, createRoot, createSignal, on, onCleanup } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { useOrvel } from "../app/context";
import { createLatestRun, READ_MS } from "../changes/latest";
import type { MediaItem } from "../client";
import { mediaSources } from "../media/sources";
import { type BoardComposer, createBoardComposer } from "./composer";
import { type BoardRecord, isInbox } from "./record";
import { CREATED_SAVE_FAILED, readMembership } from "./save-mutation";
import { useBoards } from "./state";

/** The person's boards, on which of them a picture is, and how that is changed. */
export function createSavePicker(item: MediaItem) {
  const { client, viewer } = useOrvel();
  const boards = useBoards();
  const { saves, creator } = boards;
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
          if (list.length > 0) setStatus("ready");
        };
        await Promise.all([
          readMine(),
          asked.then((told) => {
            if (signal.aborted) return;
            setList(reconcile(told, { key: "id" }));
            boards.installList(told);
          }),
        ]);
        if (!signal.aborted) setStatus("ready");
      },
      () => status() !== "ready" && setStatus("error"),
      READ_MS,
    );
  createEffect(
    on([() => saves.state().pending, creator.locked], ([isPending, isLocked]) => {
      if (isPending || isLocked) latest.stop();
      else void load();
    }),
  );

  const isOwnChange = () => saves.state().itemId === item.id;
  const isBusy = (board: BoardRecord) =>
    isOwnChange() && saves.state().pending && saves.state().boardId === board.id;
  const inOrder = createMemo(() => [...list.filter(isInbox), ...list.filter((board) => !isInbox(board))]);

  /** One change at a time: another that is asked for meanwhile would be dropped. */
  const changeEnded = () =>
    new Promise<void>((done) =>
      createRoot((dispose) =>
        createEffect(() => {
          if (saves.state().pending) return;
          dispose();
          done();
        }),
      ),
    );
  async function toggle(board: BoardRecord, failureText?: string): Promise<void> {
    const isSaved = !membership().includes(board.id);
    const now = await saves.toggle(item.id, board.id, isSaved, failureText);
    if (life.signal.aborted || !now) return;
    setMembership(now);
    if (!now.includes(board.id) || !isSaved) return;
    if (!board.coverUrl) boards.setCover(board.id, mediaSources.layerSource(item));
    const saved = { ...item, savedAt: new Date().toISOString() };
    boards.setPreview([saved, ...boards.preview().filter(({ id }) => id !== item.id)]);
  }

  return {
    status,
    load,
    isEmpty: () => list.length === 0,
    mine: createMemo(() => inOrder().filter(({ viewerRole }) => viewerRole !== "editor")),
    shared: createMemo(() => inOrder().filter(({ viewerRole }) => viewerRole === "editor")),
    isBusy,
    isIn: (board: BoardRecord) => (isBusy(board) ? saves.state().saved : membership().includes(board.id)),
    canToggle: () => status() === "ready" && !saves.state().pending && !creator.locked() && !isComposing(),
    toggle,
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
          async onCreated(board) {
            boards.created(board);
            setList((before) => [board, ...before.filter(({ id }) => id !== board.id)]);
            onMade();
            await changeEnded();
            await toggle(board, CREATED_SAVE_FAILED);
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
