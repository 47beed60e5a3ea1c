import { createEffect, createRoot, createSignal } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import {
  BoardOrderError,
  BoardRequestError,
  type MediaItem,
  type OrvelClient,
  OrvelResponseError,
} from "../client";
import { createOrvelRoutes } from "../root/routes";
import { createBoardComposer } from "./composer";
import { createBoardCreator } from "./creator";
import { createBoardLoader } from "./loader";
import { createBoardOrderController } from "./order";
import { safeAddress } from "./pictures";
import type { BoardRecord } from "./record";
import { parseBoardRoute } from "./route";
import { createSaveMutation } from "./save-mutation";
import { createSavedStateTracker } from "./saved-states";

const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const ADA = idOf(900);
const item = (at: number): MediaItem => ({
  ...{ id: idOf(at), mediaType: "image", title: "A", src: "/a", previewUrl: "/a", dominantColor: "#000000" },
  ...{ width: 3, height: 4, aspectRatio: 0.75 },
});
const boardOf = (at: number, more: Partial<BoardRecord> = {}): BoardRecord => ({
  ...{ id: idOf(at), slug: `b${at}`, name: `Board ${at}`, count: 0, visibility: "public", updatedAt: "1" },
  ...{ viewerRole: "owner", ownerId: ADA },
  ...more,
});

/** Boards and saves as the service keeps them; `isLost` says which of its answers never arrive. */
function createService(isLost: (asked: number) => boolean = () => false) {
  let boards: BoardRecord[] = [boardOf(0, { slug: "inbox", name: "Inbox" })];
  const saves = new Map<string, Set<string>>();
  const calls: string[] = [];
  const answer = async <T>(name: string, told: T): Promise<T> => {
    calls.push(name);
    if (isLost(calls.length)) throw new TypeError("Lost");
    return structuredClone(told);
  };
  const onBoard = (id: string) => [...saves].filter(([, on]) => on.has(id)).map(([media]) => media);
  interface Asked {
    operationId: string;
    name: string;
    visibility: "public" | "private";
  }
  function createBoard({ operationId: id, name, visibility }: Asked) {
    if (!boards.some((board) => board.id === id)) boards = [...boards, boardOf(0, { id, name, visibility })];
    return answer(
      "create",
      boards.find((board) => board.id === id),
    );
  }
  const client = {
    boards: () => answer("boards", boards),
    createBoard,
    composeBoard: async (body: Asked) => ({
      board: await createBoard(body),
      warning: undefined,
    }),
    editBoard(id: string, patch: Partial<BoardRecord>) {
      boards = boards.map((board) => (board.id === id ? { ...board, ...patch } : board));
      return answer(
        "edit",
        boards.find((board) => board.id === id),
      );
    },
    membership: (id: string) => answer("membership", [...(saves.get(id) ?? [])]),
    save(id: string, boardId: string, isSaved: boolean) {
      const on = saves.get(id) ?? new Set();
      saves.set(id, on);
      if (isSaved) on.add(boardId);
      else on.delete(boardId);
      return answer("save", {});
    },
    orderBoards({ boardIds, previousBoardIds }: { boardIds: string[]; previousBoardIds: string[] }) {
      if (boards.map(({ id }) => id).join() !== previousBoardIds.join()) throw new BoardOrderError(409);
      boards = boardIds.map((id) => boards.find((board) => board.id === id)!);
      return answer("order", { boardIds });
    },
    searchProfiles: async () => ({ profiles: [] }),
  };
  return {
    client: client as unknown as OrvelClient,
    calls,
    onBoard,
    boards: () => boards,
    setBoards: (next: BoardRecord[]) => {
      boards = next;
    },
  };
}

let dispose = () => {};
afterEach(() => {
  dispose();
  vi.useRealTimers();
});
const within = <T>(make: () => T): T =>
  createRoot((end) => {
    dispose = end;
    return make();
  });
const viewer = () => ADA;

it("agrees with a service that loses every third answer, and makes no board twice", async () => {
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const service = createService((asked) => asked % 3 === 0);
  const shown = new Map<string, Set<string>>();
  const known: string[] = [idOf(0)];
  const { saves, creator } = within(() => {
    const saves = createSaveMutation(service.client, () => {});
    const creator = createBoardCreator(
      service.client,
      viewer,
      () => saves.state().pending,
      (board, media) => {
        known.push(board.id);
        if (media) shown.set(media.id, new Set([...(shown.get(media.id) ?? []), board.id]));
      },
    );
    return { saves, creator };
  });
  for (let step = 0; step < 200; step++) {
    const media = item(random(5) + 1);
    if (random(5) === 0) {
      creator.show(random(2) ? media : undefined);
      creator.edit(`Board ${step}`, "private");
      while (creator.state()) await creator.submit();
      continue;
    }
    const boardId = known[random(known.length)]!;
    const isSaved = !shown.get(media.id)?.has(boardId);
    let now = await saves.toggle(media.id, boardId, isSaved);
    // What couldn't be read is read when the person looks again.
    while (!now)
      now = (await service.client.membership(media.id).catch(() => undefined)) as string[] | undefined;
    shown.set(media.id, new Set(now));
  }
  expect(service.boards().map(({ id }) => id)).toEqual(known);
  for (const board of known) {
    const onPage = [...shown].filter(([, on]) => on.has(board)).map(([media]) => media);
    expect(onPage.sort()).toEqual(service.onBoard(board).sort());
  }
});

it("believes what is on the board, not what a request was answered", async () => {
  const service = createService();
  const saves = within(() => createSaveMutation(service.client, () => {}));
  const { save } = service.client;
  const stored = vi.spyOn(service.client, "save").mockImplementation(async (...asked) => {
    await save(...asked);
    throw new Error("500");
  });
  await saves.toggle(idOf(1), idOf(0), true);
  expect(saves.state().error).toBe("");
  stored.mockRejectedValue(new OrvelResponseError(403));
  await saves.toggle(idOf(2), idOf(0), true);
  expect(saves.state().error).toMatch(/^This picture is private/);
  // Taken off the board meanwhile, the person isn't told any more what is on it.
  const { membership } = service.client;
  stored.mockRejectedValue(new OrvelResponseError(404));
  service.client.membership = async () => [];
  await saves.toggle(idOf(1), idOf(0), false);
  expect(saves.state()).toMatchObject({ errorKind: "write", error: expect.stringMatching(/still there/) });
  service.client.membership = membership;
  stored.mockResolvedValue({ persisted: false, didMutate: false });
  await saves.toggle(idOf(1), idOf(0), false);
  expect(saves.state()).toMatchObject({ errorKind: "write", error: "Could not remove this. Try again." });
});

it("looks at the board when a save is never answered", async () => {
  vi.useFakeTimers();
  const service = createService();
  const saves = within(() => createSaveMutation(service.client, () => {}));
  const { save } = service.client;
  vi.spyOn(service.client, "save").mockImplementation((...asked) => {
    void save(...asked);
    return new Promise(() => {});
  });
  const saving = saves.toggle(idOf(1), idOf(0), true);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await saving).toEqual([idOf(0)]);
  expect(saves.state()).toMatchObject({ pending: false, error: "" });
});

it("asks again for the same board when no answer came", async () => {
  vi.useFakeTimers();
  const service = createService();
  const ids: string[] = [];
  const { createBoard } = service.client;
  vi.spyOn(service.client, "createBoard").mockImplementation(async (body, signal) => {
    ids.push((body as { operationId: string }).operationId);
    const answer = await createBoard(body, signal);
    return ids.length === 1 ? new Promise(() => {}) : answer;
  });
  const creator = within(() =>
    createBoardCreator(
      service.client,
      viewer,
      () => false,
      () => {},
    ),
  );
  creator.show();
  creator.edit("  My   board ", "public");
  void creator.submit();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(creator.state()).toMatchObject({ pending: false, name: "My board", attempt: { name: "My board" } });
  await creator.submit();
  expect(creator.state()).toBeUndefined();
  expect(new Set(ids).size).toBe(1);
  expect(service.boards().map(({ name }) => name)).toEqual(["Inbox", "My board"]);
});

it("takes no name that the person has already, however it is written", async () => {
  const service = createService();
  const onCancel = vi.fn();
  const composer = within(() =>
    createBoardComposer({
      ...{ client: service.client, onCreated: () => {}, onCancel },
      takenNames: () => ["Warm rooms"],
    }),
  );
  composer.setName(" WARM   rooms ");
  await composer.submit();
  expect([composer.nameTaken(), service.calls]).toEqual([true, []]);
  const { composeBoard } = service.client;
  vi.spyOn(service.client, "composeBoard").mockImplementationOnce(async (body) => {
    await composeBoard(body);
    throw new TypeError("Lost");
  });
  composer.setName("Cold rooms");
  await composer.submit();
  composer.setName("Cool rooms");
  composer.togglePrivate();
  await composer.submit();
  expect(service.boards().map(({ name }) => name)).toEqual(["Inbox", "Cool rooms"]);
  expect(service.boards()[1]!.visibility).toBe("private");
  expect(onCancel).toHaveBeenCalledTimes(1);
});

it("reads a board page by page, and never patches two versions of it together", async () => {
  const board = boardOf(1, { count: 100 });
  const media = Array.from({ length: 100 }, (_, at) => item(at + 1));
  const pages: Record<string, object> = {
    first: { board, media: media.slice(0, 72), hasMore: true, nextCursor: "next" },
    next: { board, media: media.slice(72), hasMore: false, nextCursor: null },
  };
  const client = {
    board: async (_: unknown, __: unknown, cursor?: string | null) => pages[cursor ?? "first"],
  };
  const loader = within(() => createBoardLoader(client as never, viewer));
  const target = { id: board.id, slug: board.slug, publicOnly: false };
  const settled = () => vi.waitFor(() => expect(loader.page().pending).toBe(false));
  loader.select({ kind: "board", target });
  await settled();
  expect(loader.page().items).toHaveLength(72);
  await loader.load(true);
  expect(loader.slots()).toHaveLength(100);
  loader.saveChanged(board.id, idOf(3), false);
  expect(loader.slots()).toHaveLength(99);
  await settled();
  await loader.load(true);
  loader.ensure([idOf(100)]);
  // Somebody else changes it while it is read anew.
  const before = { ...pages };
  pages.first = { ...pages.first, media: media.slice(0, 5) };
  pages.next = { ...pages.next, board: { ...board, count: 33 } };
  await loader.refresh();
  expect([loader.slots().length, loader.page().error]).toEqual([100, ""]);
  Object.assign(pages, before);
  await loader.load();

  pages.next = { ...pages.next, board: { ...board, name: "Renamed" } };
  await loader.load(true);
  expect(loader.page()).toMatchObject({ items: [], error: "This board changed. Reload it to continue." });
  client.board = () => Promise.reject(new BoardRequestError(404));
  loader.select({ kind: "board", target: { ...target, publicOnly: true } });
  await loader.load();
  expect(loader.page().error).toBe("This board is unavailable or you no longer have access.");
});

it("goes on through a board that somebody else changes meanwhile", async () => {
  const media = Array.from({ length: 100 }, (_, at) => item(at + 1));
  let board = boardOf(1, { count: 100 });
  const client = {
    board: async (_: unknown, __: unknown, cursor?: string | null) => {
      const at = Number(cursor ?? 0);
      const next = at + 40 < media.length ? String(at + 40) : null;
      return { board, media: media.slice(at, at + 40), hasMore: next !== null, nextCursor: next };
    },
  };
  const loader = within(() => createBoardLoader(client as never, viewer));
  const seen: number[] = [];
  within(() => createEffect(() => void seen.push(loader.slots().length)));
  loader.select({ kind: "board", target: { id: board.id, slug: board.slug, publicOnly: false } });
  await vi.waitFor(() => expect(loader.page().pending).toBe(false));
  media.splice(3, 1);
  board = { ...board, count: 99, updatedAt: "later" };
  await loader.load(true);
  await loader.load(true);
  expect([loader.slots().length, loader.has(idOf(4)), seen.at(-1)]).toEqual([99, false, 99]);
});

it.each([
  ["/orvel/boards", { kind: "boards" }],
  [`/orvel/media/${idOf(1)}`, { kind: "grid" }],
  [
    `/orvel/boards/warm?id=${idOf(1)}`,
    { kind: "board", target: { id: idOf(1), slug: "warm", publicOnly: false } },
  ],
  [
    `/orvel/media/${idOf(2)}?boardId=${idOf(1)}&boardSlug=warm&publicOnly=1`,
    { kind: "board", target: { id: idOf(1), slug: "warm", publicOnly: true } },
  ],
  [`/orvel/boards/%E0%A4%A?id=${idOf(1)}`, { kind: "board", target: null }],
])("reads a board from %s", (address, route) => {
  expect(parseBoardRoute(new URL(address, location.origin), createOrvelRoutes("/orvel"))).toEqual(route);
});

it("puts boards in order, and says so when somebody else was faster", async () => {
  const service = createService();
  const [inbox, a, b, c] = [service.boards()[0]!, ...[1, 2, 3].map((at) => boardOf(at))] as BoardRecord[];
  service.setBoards([inbox!, a!, b!, c!]);
  let installed: readonly BoardRecord[] = [];
  const order = within(() =>
    createBoardOrderController(
      service.client,
      viewer,
      () => false,
      (boards) => {
        installed = boards;
      },
    ),
  );
  const listed = service.boards();
  const moving = order.move(listed, c!.id, 0);
  expect(order.visible(listed).map(({ name }) => name)).toEqual(["Inbox", "Board 3", "Board 1", "Board 2"]);
  await moving;
  expect([order.state(), installed]).toEqual([undefined, [inbox, c, a, b]]);

  // Another page has the old order still, and moves a board in it.
  await order.move(listed, a!.id, 1);
  expect(order.notice()).toBe("Your boards changed elsewhere. The latest order is shown.");
  expect(service.boards()).toEqual([inbox, c, a, b]);

  vi.spyOn(service.client, "boards").mockRejectedValueOnce(new BoardRequestError(500));
  await order.move(service.boards(), b!.id, 0);
  expect(order.state()).toMatchObject({ pending: false, error: expect.stringContaining("Check and retry") });
  await order.retry();
  expect(service.boards()).toEqual([inbox, b, c, a]);
});

it("asks about four pictures at a time whether they are saved", async () => {
  const waiting: ((ids: string[]) => void)[] = [];
  const client = { membership: () => new Promise<string[]>((resolve) => waiting.push(resolve)) };
  const [id, setId] = createSignal(ADA);
  const tracker = within(() => createSavedStateTracker(client, id));
  const ids = Array.from({ length: 10 }, (_, at) => idOf(at));
  for (const one of ids) tracker.watch(one);
  expect([tracker.value(ids[0]!, true), waiting.length]).toEqual([true, 0]);
  tracker.invalidate();
  expect([tracker.value(ids[0]!, true), waiting.length]).toEqual([undefined, 4]);
  waiting[0]!([idOf(50)]);
  await vi.waitFor(() => expect(waiting).toHaveLength(5));
  expect(tracker.value(ids[0]!, false)).toBe(true);
  setId(idOf(901));
  expect(tracker.value(ids[0]!, false)).toBeUndefined();
});

it.each([
  ["https://example.org/a.png", "https://example.org/a.png"],
  ["https://ada:secret@example.org/a.png", null],
  ["https://ada@example.org/a.png", null],
  ["javascript:alert(1)", null],
])("shows a picture from %s only if nothing secret goes there", (address, shown) => {
  expect(safeAddress(address)).toBe(shown);
});
