/*
 * Checks that a component reading the home projects draws at once with its own placeholder, and
 * fills in the count when the lookup is done.
 */
import { show } from "@ui/kit/testing";
import { Show, Suspense } from "solid-js";
import { expect, it } from "vitest";
import { createHomeProjects } from "./home-projects";

it("leaves the rest of the page there while the projects are looked up", async () => {
  const Page = () => {
    const projects = createHomeProjects(() => null);
    return (
      <Show when={!projects.isFirstLoad()} fallback="Templates, and grey cards">
        Templates, and {projects.all().length} projects
      </Show>
    );
  };
  const shown = show(() => (
    <Suspense fallback="Nothing">
      <Page />
    </Suspense>
  ));
  // Read right after mounting, before any lookup can finish. “Nothing” here would mean that the
  // lookup had suspended everything.
  expect(shown.textContent).toBe("Templates, and grey cards");
  // Other tests may have left some in this browser.
  await expect.poll(() => shown.textContent).toMatch(/^Templates, and \d+ projects$/);
});
