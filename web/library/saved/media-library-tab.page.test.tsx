/*
 * Mounts the whole library tab in a browser page against a faked service and works it as a person
 * would, by its labels and buttons. `open` renders the tab and returns helpers that read tile
 * names, press buttons and choose options. Each test signs in under its own name and sets up the
 * service before it opens the tab. Results that arrive later are polled for, the others are read
 * at once.
 */
import type { LibraryFileRow } from "@document/store";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { render } from "solid-js/web";
import { afterEach, expect, test, vi } from "vitest";
import { MediaLibraryTab } from ".";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
  // `press` and `choose` look through the whole document, so a button left over from an earlier
  // test could be found first.
  document.body.replaceChildren();
});

/**
 * Even numbers are images and odd ones audio, none with a small picture, so turning a page has
 * nothing to load beforehand. Each number is a minute later than the one before, and the first
 * test expects the newest, Shot 29, in front.
 */
const row = (number: number, folder_id: string | null = null): LibraryFileRow => ({
  id: `${number}`,
  name: `Shot ${number}.txt`,
  mime: number % 2 ? "audio/x" : "image/x",
  path: `files/${number}`,
  url: "",
  thumb_url: null,
  size_bytes: 1e9,
  folder_id,
  created_at: new Date(2026, 0, 1, 0, number).toISOString(),
});
const folder = { id: "trips", parent_id: null, name: "Trips", sort: 0, created_at: "2026-01-01" };

function open(projects: Parameters<typeof MediaLibraryTab>[0]["projects"] = []) {
  const onOpen = vi.fn();
  const place = document.body.appendChild(document.createElement("div"));
  render(() => <MediaLibraryTab projects={projects} projectsOffline={false} onOpen={onOpen} />, place);
  // Only buttons inside list items count, which leaves out the toolbar and the page buttons.
  const names = () => [...place.querySelectorAll("li button")].map((tile) => tile.ariaLabel);
  const press = (name: string) => {
    const found = [...document.querySelectorAll<HTMLElement>("button")].find(
      (button) => (button.ariaLabel ?? button.textContent) === name,
    );
    found!.click();
  };
  const choose = async (select: string, option: string) => {
    const trigger = place.querySelector<HTMLElement>(`[aria-label="${select}"]`)!;
    trigger.focus();
    trigger.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
    // Options are looked for in the whole document, as they need not be inside `place`.
    const item = () =>
      [...document.querySelectorAll<HTMLElement>("[role=option]")].find(
        ({ textContent }) => textContent?.trim() === option,
      );
    await expect.poll(item).toBeTruthy();
    item()!.dispatchEvent(new PointerEvent("pointerup", { bubbles: true, pointerType: "mouse" }));
  };
  return { place, names, press, choose, onOpen };
}

test("looks through the account's files by page, folder and name without asking again", async () => {
  signInHere("ada");
  const rows = Array.from({ length: 30 }, (_, i) => row(i, i < 3 ? "trips" : null));
  const asked = fakeService({
    "GET /v1/library": () => ({ rows, removed: [], next: null, total: 30, at: "", folders: [folder] }),
  });
  const { place, names, press, choose } = open();
  await expect.poll(() => names().length).toBe(20);
  expect(names()[0]).toBe("View Shot 29.txt");
  press("Next media");
  // Polled, because a page turns only after an awaited step.
  await expect.poll(() => names().length).toBe(10);
  expect(place.textContent).toContain("21–30 of 30 files");
  await choose("Media scope", "Trips");
  await expect.poll(names).toEqual(["View Shot 2.txt", "View Shot 1.txt", "View Shot 0.txt"]);
  const search = place.querySelector("input")!;
  search.value = "nothing";
  search.dispatchEvent(new InputEvent("input", { bubbles: true }));
  expect(place.textContent).toContain("No matching media");
  // Clearing resets the search and the type but not the folder, so the three files of Trips come
  // back.
  press("Clear filters");
  expect(names().length).toBe(3);
  expect(asked.filter((route) => route === "GET /v1/library").length).toBe(1);
});

test("says what can't be had, and tries again", async () => {
  signInHere("ben");
  // Read anew at each request, so flipping it changes what the retry gets.
  let isDown = true;
  fakeService({
    "GET /v1/library": () =>
      isDown
        ? answer(500, { error: "internal" })
        : { rows: [], removed: [], next: null, total: 0, at: "", folders: [] },
  });
  // Version 0 makes the tab say that the project hasn't synced, whatever its rows are.
  const projects = [{ id: "new", name: "New", updated_at: "", version: 0 }];
  const { place, press, choose, onOpen } = open(projects);
  await expect.poll(() => place.textContent).toContain("Couldn’t load your media");
  isDown = false;
  press("Try again");
  await expect.poll(() => place.textContent).toContain("No saved media yet");
  await choose("Media scope", "New");
  await expect.poll(() => place.textContent).toContain("hasn’t synced yet");
  press("Open project");
  expect(onOpen).toHaveBeenCalledWith("new");
});
