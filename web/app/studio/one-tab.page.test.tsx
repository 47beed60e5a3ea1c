/*
 * Mounts `InOneTab` several times in one document, each mount standing for a tab, and follows one
 * project as it passes between them. The steps build on each other: a refused handover, a granted
 * one, a takeover by a focused tab, and the return to the one left over.
 */
import { newProjectId } from "@document/store";
import { setPrimaryLeaveHandler } from "@ground/page";
import { MemoryRouter, Route } from "@solidjs/router";
import { show } from "@ui/kit/testing";
import { expect, test, vi } from "vitest";
import { InOneTab } from "./one-tab";

test("a project stands in one tab, moves to the one that the person looks at, and comes back when that one closes", async () => {
  const projectId = newProjectId();
  const Project = () => <InOneTab projectId={projectId}>The project</InOneTab>;
  const openTab = () =>
    show(() => (
      <MemoryRouter>
        <Route path="*" component={Project} />
      </MemoryRouter>
    ));
  const continueHere = (tab: HTMLElement) =>
    [...tab.querySelectorAll("button")].find(({ textContent }) => textContent === "Continue here")?.click();
  const first = openTab();
  await expect.poll(() => first.textContent).toBe("The project");
  // Without focus the second tab is expected to show the notice instead of taking the project at
  // once.
  const isLookedAt = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  const second = openTab();
  await expect.poll(() => second.textContent).toContain("Open in another tab");

  // While this handler refuses to leave, the handover must fail: the second tab shows the waiting
  // text, then the notice again, and the first keeps the project.
  const allow = setPrimaryLeaveHandler(() => ({ ok: false, reason: "Busy" }));
  continueHere(second);
  expect(second.textContent).toContain("Picking up where the other tab left off.");
  await expect.poll(() => second.textContent).toContain("Open in another tab");
  expect(first.textContent).toBe("The project");
  allow();

  continueHere(second);
  await expect.poll(() => second.textContent).toBe("The project");
  expect(first.textContent).toContain("Open in another tab");

  // The first tab has waited longer, but the person looks at the third.
  isLookedAt.mockReturnValue(true);
  const third = openTab();
  await expect.poll(() => third.textContent).toBe("The project");
  expect([first, second].filter((tab) => tab.textContent === "The project")).toEqual([]);
  // With both others gone, the first tab should get the project without a click.
  second.dispose();
  third.dispose();
  await expect.poll(() => first.textContent).toBe("The project");
  first.dispose();
});
