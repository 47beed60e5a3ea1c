import { createRoot } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import type { BoardRecord } from "../../boards/record";
import type { BoardMember } from "../../boards/roster";
import { BoardRequestError, BoardUpdateError, type OrvelClient } from "../../client";
import { createBoardDeleter } from "./deleter";
import { createBoardEditor } from "./editor";
import { createBoardMembership } from "./membership";
import { placeBoardSettingsPopover } from "./placement";

const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const [ADA, BO, CY] = [idOf(900), idOf(901), idOf(902)];
const TRIPS: BoardRecord = {
  ...{ id: idOf(1), slug: "trips", name: "Trips", count: 3, visibility: "public", updatedAt: "1" },
  ...{ viewerRole: "owner", ownerId: ADA },
};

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

/** One board as the service keeps it. */
function createService() {
  let board: BoardRecord | null = TRIPS;
  const calls = {
    savesOnlyOn: async () => 2,
    boardSettings: vi.fn(async () => board ?? Promise.reject(new BoardRequestError(404))),
    editBoard: vi.fn(async (_id: string, patch: object) => {
      board = { ...board!, ...patch, updatedAt: "2" };
    }),
    deleteBoard: vi.fn(async (id: string) => {
      board = null;
      return { ok: true, deleted: true, id };
    }),
  };
  return {
    ...calls,
    client: calls as unknown as OrvelClient,
    change: (fields: Partial<BoardRecord>) => {
      board = { ...board!, ...fields };
    },
    board: () => board,
  };
}
const editorOf = (service: ReturnType<typeof createService>, onChanged = vi.fn()) => {
  const editor = within(() =>
    createBoardEditor(
      service.client,
      () => ADA,
      () => false,
      onChanged,
      () => {},
    ),
  );
  editor.show(TRIPS);
  return editor;
};

it("writes nothing over what somebody else has changed", async () => {
  const service = createService();
  const editor = editorOf(service);
  editor.edit("Travels", "public");
  service.change({ name: "Journeys", updatedAt: "2" });
  await editor.submit();
  expect(editor.state()).toMatchObject({
    conflict: true,
    error: "This board changed. Reload its latest settings before editing again.",
  });
  expect(service.editBoard).not.toHaveBeenCalled();
  await editor.reload();
  expect(editor.state()).toMatchObject({ conflict: false, name: "Journeys" });
});

it("makes a change once whose answer never comes", async () => {
  vi.useFakeTimers();
  const service = createService();
  const change = service.editBoard.getMockImplementation()!;
  service.editBoard.mockImplementation(async (id, patch) => {
    await change(id, patch);
    return new Promise(() => {});
  });
  const editor = editorOf(service);
  editor.edit(" Our   travels", "public");
  void editor.submit();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(editor.state()).toMatchObject({ pending: false, attempt: { name: "Our travels" } });
  editor.close();
  expect(editor.state()!.open).toBe(false);
  await editor.submit();
  expect([editor.state(), service.editBoard.mock.calls.length]).toEqual([undefined, 1]);
});

it("keeps a name that is being typed while only the privacy changes, and frees it when it is taken", async () => {
  const service = createService();
  const editor = editorOf(service);
  editor.edit("Half a na", "public");
  await editor.setPrivacy("private");
  expect(editor.state()).toMatchObject({
    name: "Half a na",
    board: { name: "Trips", visibility: "private" },
  });
  const taken = Object.assign(new BoardUpdateError(409), { nameTaken: true });
  service.editBoard.mockRejectedValueOnce(taken);
  await editor.submit();
  expect([editor.locked(), editor.state()!.nameInvalid]).toEqual([false, true]);
});

it("deletes a board only as the person has seen it, and then looks whether it has gone", async () => {
  const service = createService();
  const onDeleted = vi.fn();
  const deleter = within(() =>
    createBoardDeleter(
      service.client,
      () => ADA,
      () => false,
      onDeleted,
    ),
  );
  deleter.show(TRIPS);
  service.change({ count: 4, updatedAt: "2" });
  await deleter.submit();
  expect(deleter.state()!.error).toBe("This board is still available. Review it before confirming deletion.");
  service.deleteBoard.mockRejectedValueOnce(new TypeError("Lost"));
  await deleter.submit();
  expect(deleter.state()!.check).toBe(true);
  await deleter.submit();
  expect([deleter.state()!.check, service.deleteBoard.mock.calls.length]).toEqual([false, 1]);
  await deleter.submit();
  expect([deleter.state(), service.board()]).toEqual([undefined, null]);
  expect(onDeleted).toHaveBeenCalledWith(TRIPS.id, true);
});

const person = (id: string, role: "owner" | "editor"): BoardMember => ({ id, displayName: "Ann Lee", role });
const roster = (...members: BoardMember[]) => ({
  ...{ boardId: TRIPS.id, ownerId: ADA, viewerRole: "owner" as const },
  members: [person(ADA, "owner"), ...members],
});

it("looks once for whom somebody types, and adds nobody twice", async () => {
  vi.useFakeTimers();
  let people = roster(person(BO, "editor"));
  const searchProfiles = vi.fn(async () => ({ profiles: [person(BO, "editor"), person(CY, "editor")] }));
  const addBoardMember = vi.fn(async () => {
    people = roster(person(BO, "editor"), person(CY, "editor"));
    throw new TypeError("Lost");
  });
  const client = { searchProfiles, addBoardMember, boardMembers: async () => people };
  const membership = within(() =>
    createBoardMembership(
      client as unknown as OrvelClient,
      () => ADA,
      () => false,
      ...([vi.fn(), vi.fn(), vi.fn()] as const),
    ),
  );
  membership.show(TRIPS, people, "add");
  for (const typed of ["@a", "@ann ", "@मीरा  & lee"]) membership.query(typed);
  await vi.advanceTimersByTimeAsync(300);
  expect(searchProfiles.mock.calls.map(([query]: unknown[]) => query)).toEqual(["मीरा & lee"]);
  const [found, ...rest] = membership.search().people;
  expect([found!.id, rest]).toEqual([CY, []]);
  await membership.submit(found);
  expect(membership.state()).toMatchObject({
    check: true,
    error: "The result is uncertain. Check people before trying again.",
  });
  await membership.submit();
  expect([membership.notice(), addBoardMember.mock.calls.length]).toEqual([
    "This person is on the board.",
    1,
  ]);
});

const anchor = (left: number, right: number) => ({ left, right, top: 300, bottom: 328 });
const viewport = (width: number, height = 800, keyboard = false) => ({
  left: 0,
  top: 0,
  width,
  height,
  keyboard,
});
it.each([
  [anchor(200, 228), viewport(821), { placement: "right", left: 236, top: 293 }],
  [anchor(860, 900), viewport(1200), { placement: "left", left: 542 }],
  [anchor(200, 228), viewport(820), { placement: "mobile", left: 12, top: 502 }],
  [anchor(200, 228), viewport(390, 200, true), { placement: "mobile", maxHeight: 176, top: 12 }],
])("stands whole beside %j", (from, window, place) => {
  const width = window.width <= 820 ? window.width - 24 : 310;
  expect(placeBoardSettingsPopover(from, { width, height: 200 }, window)).toMatchObject(place);
});
