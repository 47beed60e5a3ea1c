/*
 * Drives the whole path in a browser: a request is posted to the window as the desktop would do
 * it, the bridge answers, and the panel shows questions, results and Undo. A model of the service
 * stands behind the client, so the tests can compare its boards before and after. Each test gets a
 * new model, organiser and bridge. propose may wait for the person, so tests that expect a
 * question keep its promise, press a button or key, and await the answer afterwards.
 */
import "@ui/theme/theme.css";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { onCleanup, Show } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { fitLibrary, installOrganiseBridge } from "./bridge";
import { createOrganiser, type Organiser } from "./organiser";
import { OrganisePanel } from "./panel";
import type { OrganiseItem } from "./record";
import { createServiceModel, type Fault, INBOX, idOf, type ModelBoard, VIEWER } from "./testing";

/**
 * Has to equal the channel that the bridge listens for, or requests would go unanswered.
 */
const CHANNEL = "velk-orvel-desktop-v1";
const boardOf = (at: number, name: string, saves: string[] = []): ModelBoard => ({
  ...{ id: idOf(at), name, saves, people: [], visibility: "public" },
});
const saves = (count: number) => Array.from({ length: count }, (_, at) => idOf(100 + at));

let page: ReturnType<typeof show>;
let organiser: Organiser;
let service: ReturnType<typeof createServiceModel>;
let fault: Fault | undefined;
beforeEach(() => {
  fault = undefined;
  const boards = [boardOf(0, "Inbox"), boardOf(1, "Trips", saves(9)), boardOf(2, "Food", [idOf(100)])];
  // The fault is passed as a function, so a test can set and clear it while the page is running.
  service = createServiceModel(boards, () => fault);
  // Must come before the page is shown: installOrganiseBridge looks at the mode once and wouldn't
  // listen without it.
  vi.stubGlobal("velkOrvelDesktop", { organiseEnabled: true, organiseDock: true });
  page = show(() => {
    organiser = createOrganiser(
      service.client,
      () => VIEWER,
      () => {},
    );
    // Disposing of the page takes the listener away; otherwise the bridges of earlier tests would
    // answer later requests as well.
    onCleanup(installOrganiseBridge(service.client, organiser));
    return (
      <ThemePreferenceProvider>
        <Show when={organiser.state()}>
          <OrganisePanel organiser={organiser} />
        </Show>
        <Toaster />
      </ThemePreferenceProvider>
    );
  });
});
afterEach(() => {
  page.dispose();
  vi.unstubAllGlobals();
});

/**
 * Isn't reset between tests, so an answer can't be taken for that of an earlier request.
 */
let asked = 0;
/** As the bridge script hands it over, and back. */
function ask(op: string, input?: object): Promise<Record<string, unknown>> {
  const id = `request-${asked++}`;
  const answer = new Promise<Record<string, unknown>>((resolve) => {
    addEventListener("message", function hear({ data }) {
      // The request itself and messages about the dock pass through the same window, so type and
      // id are both compared.
      if (data.type !== "organise-out" || data.message.id !== id) return;
      removeEventListener("message", hear);
      resolve(data.message);
    });
  });
  const message = { kind: "request", id, op, ...(input && { input }) };
  postMessage({ channel: CHANNEL, type: "organise-in", message }, location.origin);
  return answer;
}
const propose = (plan: object) => ask("propose", { plan: { summary: "Sorts them.", ...plan }, known: [] });
async function press(label: string): Promise<void> {
  // Searches again on each call, since the button may appear later or be drawn anew.
  const button = () =>
    [...document.querySelectorAll("button")].find(({ textContent }) => textContent === label);
  await expect.poll(button).toBeTruthy();
  button()!.click();
}
const sees = (text: string) => expect.poll(() => document.body.textContent).toContain(text);

it("sorts the boards for an assistant, and takes it back at one press", async () => {
  // A deep copy, because changes to the model's boards would show in a mere reference too.
  const before = structuredClone(service.boards);
  expect(await ask("library")).toMatchObject({
    ok: true,
    data: { boards: [{ name: "Trips", count: 9 }, { name: "Food" }], truncated: false },
  });
  const create = [{ name: "Sea", items: saves(2) }];
  // The two boards swap names, so for a moment one name may be wanted by both; the end result has
  // to be right all the same.
  const rename = [
    { board: idOf(1), name: "Food" },
    { board: idOf(2), name: "Trips" },
  ];
  // Three boards are the new one and the two renamed; placed adds up saves put on boards and taken
  // off them, here 2 + 0.
  expect(await propose({ create, rename })).toMatchObject({
    ok: true,
    data: { applied: true, boards: 3, placements: 2, created: 1, placed: 2, deleted: 0 },
  });
  await sees("Made 1 board and sorted 2 saves.");
  expect(service.boards.map(({ name }) => name)).toEqual(["Inbox", "Sea", "Food", "Trips"]);
  await press("Undo");
  await sees("Undone. Your boards are back as they were.");
  expect(service.boards).toEqual(before);
});

it("asks before saves leave the library, by what the boards hold now", async () => {
  await ask("library");
  // Since the assistant has read them.
  service.boards[2]!.saves = [];
  const answer = propose({ remove: [{ board: idOf(1), items: saves(1) }] });
  await sees("1 save is on no other board, so it’ll be gone from All saves.");
  await press("Cancel");
  expect(await answer).toMatchObject({ ok: true, data: { applied: false, declined: true, lost: 1 } });
  // No board has this id, so the plan is refused with the place of the mistake in it, before
  // anybody is asked.
  expect(await propose({ delete: [idOf(9)] })).toMatchObject({ ok: false, error: /^delete\[0\]: / });
  expect(service.writes).toEqual([]);
  expect(organiser.state()).toBeUndefined();
});

it("can take back the last plan after a question about the next one was closed", async () => {
  const before = structuredClone(service.boards);
  await propose({ create: [{ name: "Sea" }] });
  // Save 101 is on Trips alone, so removing it brings up the question while the first plan can
  // still be undone.
  const answer = propose({ remove: [{ board: idOf(1), items: [idOf(101)] }] });
  await sees("1 save is on no other board");
  // Closing the question by key counts as declining, and the state of the plan applied before must
  // survive it.
  await userEvent.keyboard("{Escape}");
  expect(await answer).toMatchObject({ ok: true, data: { applied: false, declined: true } });
  await press("Undo");
  await sees("Undone. Your boards are back as they were.");
  expect(service.boards).toEqual(before);
});

it("leaves the plan to the person when nothing came of it", async () => {
  // The failed plan goes back to its preview with an error: the assistant hears the error, and the
  // person can still press Apply once the service answers again.
  fault = "lost";
  const answer = await propose({ create: [{ name: "Sea" }] });
  expect(answer).toMatchObject({ ok: false, error: /^Orvel could not be reached/ });
  fault = undefined;
  await press("Apply");
  await sees("Made 1 board.");
});

it("makes a long library fit into a message", () => {
  const item: OrganiseItem = {
    ...{ id: idOf(1), title: "A", type: "image", colors: [], boards: [INBOX] },
    ...{ description: "d".repeat(300), tags: Array.from({ length: 24 }, (_, at) => `${at}`.padEnd(40, "t")) },
  };
  const library = { boards: [], items: Array.from({ length: 3000 }, () => item), truncated: false };
  const fitted = fitLibrary(library);
  // Leaving out the descriptions is enough here, so the tags and all 3000 items stay. toEqual
  // treats the undefined description as absent.
  expect(fitted.items[0]).toEqual({ ...item, description: undefined });
  expect(fitted).toMatchObject({ truncated: false, items: { length: 3000 } });
  const cut = fitLibrary(library, 100_000);
  expect(cut.truncated).toBe(true);
  // A round takes about a tenth off a text that was still longer than 100,000, so the first one
  // that fits stays well above 80,000; a lower figure would mean that too much was dropped.
  expect(JSON.stringify(cut).length).toBeGreaterThan(80_000);
});
