/*
 * Mounts the gallery and the placer in a real document and follows a chosen template through
 * localStorage. The first two cases drive the gallery by buttons and keys, then read either the
 * pending entry it leaves or the choices it restores. The last case starts from such an entry and
 * checks what the placer adds to a stage's world. Placing and menus finish asynchronously, so
 * those results are polled for.
 */
import { addScene, createStage } from "@canvas/offline/testing";
import type { EditorEngine } from "@canvas/run";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { EngineContext } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { afterEach, expect, test, vi } from "vitest";
import { FeaturedTemplatePlacer } from "./featured-template-placer";
import { storePendingTemplate } from "./pending-template";
import TemplateBrowser from "./template-browser";

// Pending entries and remembered gallery choices share localStorage, so one left behind would
// change what the next test starts with.
afterEach(() => localStorage.clear());

/**
 * A missing key is read as JSON null, so an entry that has been taken compares equal to null.
 */
const pending = () => JSON.parse(localStorage.getItem("velk:pending-template") ?? "null");
/**
 * Looks again until a button or menu item has exactly this name, its aria-label going before its
 * text. A miss returns undefined, which keeps waitUntil going, so a click happens only once the
 * button is there.
 */
const press = (name: string) =>
  vi.waitUntil(() => {
    const button = [...document.querySelectorAll<HTMLElement>("button, [role=menuitem]")].find(
      (candidate) => (candidate.ariaLabel ?? candidate.textContent) === name,
    );
    // A scripted click does not move the focus, and the dialog can hand focus back to the tile
    // only if the tile had it.
    button?.focus();
    button?.click();
    return button;
  });

function openGallery() {
  const visited: string[] = [];
  const project = { id: "harbour", name: "Harbour", lastActiveAt: "2026-01-01T00:00:00Z", cloud: null };
  const projects = {
    listing: { projects: [project], offline: false },
    isLoading: false,
    ownerId: null,
    source: { projects: async () => ({ projects: [], offline: false }) },
    onMenuOpen: () => {},
    onRetry: () => {},
  };
  // The fixed height with its own overflow gives the gallery an ancestor that scrolls.
  const page = show(() => (
    <div style={{ height: "600px", "overflow-y": "auto" }}>
      <TemplateBrowser projects={projects} onNavigate={(path) => visited.push(path)} />
    </div>
  ));
  return { page, visited, title: () => document.querySelector("[role=dialog] h2")?.textContent };
}

test("a template is looked at, stepped on from, and taken into a new project or one that is there", async () => {
  const { page, visited, title } = openGallery();
  const tile = await press("Preview template Marquee 01");
  await expect.poll(title).toBe("Marquee 01");
  const step = (key: string) =>
    document.activeElement!.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
    );
  // One step back from Marquee 01 and two forward pass it again and end at Marquee 02, so both
  // directions are covered.
  step("ArrowLeft");
  expect(title()).toBe("Screen recording");
  step("ArrowRight");
  step("ArrowRight");
  expect(title()).toBe("Marquee 02");
  await press("Use in new project");
  expect(pending()).toMatchObject({ slug: "marquee-02", fresh: true });
  expect(visited).toEqual([`/studio?project=${pending().projectId}`]);
  await expect.poll(() => document.activeElement).toBe(tile);

  await press("Preview template Marquee 03");
  const menu = await vi.waitUntil(() => document.querySelector<HTMLElement>("[role=dialog] [aria-haspopup]"));
  menu.focus();
  menu.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
  const item = await vi.waitUntil(() => document.querySelector<HTMLElement>("[role=menuitem]"));
  expect(item.textContent).toContain("Harbour");
  item.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
  // Only one entry is kept, so this choice has replaced marquee-02, and fresh is false because
  // Harbour was there before.
  await expect.poll(pending).toMatchObject({ projectId: "harbour", slug: "marquee-03", fresh: false });
  page.dispose();
});

test("what was chosen is there again, and a word that means nothing is no choice", async () => {
  // Both choices must be stored before the gallery is mounted. The tab is a known one and is
  // restored; the view "x" is not, so the sort control shows Collections.
  localStorage.setItem("velk.dashboard.templatesTab", "mockups");
  localStorage.setItem("velk.dashboard.templatesView", "x");
  const { page } = openGallery();
  expect(page.querySelector("[aria-label='Template kinds'] [aria-pressed=true]")?.textContent).toBe(
    "Mockups",
  );
  expect(page.querySelector("[aria-label='Sort templates']")?.textContent).toContain("Collections");
  expect(page.querySelector("[data-template]")?.textContent).toContain("iPhone");
  page.dispose();
});

const framesOf = (world: EditorWorld) => {
  const { Deleted, Name, Scene } = world.components;
  return queryEntities(world, [Scene, noneOf(Deleted)]).map((eid) => Name[eid]);
};

test("a project gets the template that was chosen for it once, beside what it has", async () => {
  const { world } = await createStage();
  addScene(world);
  // Counted after the first scene is added, so that the difference below holds only what placing
  // adds to the undo history.
  const steps = world.history.undoCount;
  storePendingTemplate("stage", "flicker-01", true);
  // Two placers compete for one entry. Taking it removes it, so the second finds nothing: two
  // scenes in all and one undo step.
  const page = show(() => (
    <EngineContext.Provider value={{ initialized: true, world } as unknown as EditorEngine}>
      <FeaturedTemplatePlacer />
      <FeaturedTemplatePlacer />
    </EngineContext.Provider>
  ));
  await expect.poll(() => framesOf(world).length).toBe(2);
  expect([framesOf(world).at(-1), pending(), world.history.undoCount - steps]).toEqual([
    "Flicker 01",
    null,
    1,
  ]);

  // Storing an entry tells a mounted placer nothing; the visibilitychange event is what makes it
  // look again.
  storePendingTemplate("stage", "flicker-02", false);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => framesOf(world).at(-1)).toBe("Flicker 02");
  expect(framesOf(world).length).toBe(3);
  page.dispose();
});
