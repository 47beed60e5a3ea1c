/*
 * Checks in a real browser how the create sheet behaves when it starts with the form for a new
 * board. Each test mounts the sheet with a client that has just the calls it needs, then works it
 * by click and keyboard. Results are awaited, since focus and views change some frames later. The
 * onClose mock is shared and tells whether the sheet asked to be closed.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { OrvelClient } from "../client";
import { CreateMenuSheet } from "./create-menu";

const ID = "00000000-0000-4000-8000-000000000001";
const BOARD = { id: ID, slug: "trips", name: "Trips", count: 0, visibility: "public" };
let page: ReturnType<typeof show>;
const onClose = vi.fn();

/**
 * Clears the shared mock first, so calls from an earlier test are not counted. Client methods that
 * are not given are simply absent.
 */
function open(client: Partial<Record<keyof OrvelClient, unknown>> = {}) {
  onClose.mockClear();
  page = show(() => (
    <CreateMenuSheet
      client={client as unknown as OrvelClient}
      trigger={document.body}
      initialView="board"
      onChooseFiles={() => {}}
      onChooseLink={() => {}}
      onCreated={() => {}}
      onClose={onClose}
    />
  ));
}
// The tests search the whole document, where a sheet left over from the test before would be found
// as well.
afterEach(() => page.dispose());
/**
 * Finds the first button or input whose label or trimmed text is exactly the name, and undefined
 * if there is none.
 */
const named = (name: string) =>
  [...document.querySelectorAll<HTMLElement>("button, input")].find(
    (one) => one.ariaLabel === name || one.textContent.trim() === name,
  );

it("goes back by one step for each Escape", async () => {
  open();
  (await vi.waitUntil(() => named("People who can add to it"))).click();
  (await vi.waitUntil(() => named("Search people"))).focus();
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(named("Search people")).toBeUndefined());
  expect(named("Board name")).toBeDefined();
  await userEvent.keyboard("{Escape}");
  // The page holds these words, too, and has the focus until then.
  const focused = () => document.activeElement?.closest("button")?.textContent;
  await vi.waitFor(() => expect(focused()).toContain("Upload media"));
  // Two Escapes have been used up within the sheet: one by the list of people, one by the form.
  // The third is the one that closes.
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});

it("says who could not be added to a new board before it closes", async () => {
  open({ composeBoard: async () => ({ board: BOARD, warning: "Some people could not be added." }) });
  await userEvent.fill((await vi.waitUntil(() => named("Board name")))!, "Trips");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(document.body.textContent).toContain("Some people could not be added."));
  expect(onClose).not.toHaveBeenCalled();
});

it("keeps the keyboard in the name that could not be used", async () => {
  // Fails after 100 ms rather than at once, so the form spends some time waiting before the error
  // arrives.
  open({ composeBoard: () => new Promise((_, fail) => setTimeout(fail, 100, new TypeError("Lost"))) });
  const name = (await vi.waitUntil(() => named("Board name")))!;
  await userEvent.fill(name, "Trips");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(document.querySelector("[role=alert]")).not.toBeNull());
  // Looks the field up again at each try, so it also holds if the element was replaced.
  await vi.waitFor(() => expect(document.activeElement).toBe(named("Board name")));
});
