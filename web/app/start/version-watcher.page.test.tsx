/*
 * Follows the version watcher through one story in a real page: a part fails to load while the
 * service is away, then again when another build is there, and at last the hidden page reloads
 * itself. Each stage builds on the watcher's state from the one before, so their order matters.
 */
import { addLeaveHandler } from "@ground/page";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { expect, it, onTestFinished, vi } from "vitest";
import { page } from "vitest/browser";
import { VersionWatcher } from "./version-watcher";

it("tells of a new version when a part is missing there, and not while the service is away", async () => {
  // Only intervals are faked: the five-minute check can be stepped by hand while promises and the
  // waiting of expect.poll run in real time.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const reload = vi.fn();
  const shown = show(() => (
    <ThemePreferenceProvider>
      <VersionWatcher reload={reload} />
      <Toaster />
    </ThemePreferenceProvider>
  ));
  // Stands for the program of the running build; the page answered further down names a different
  // script.
  const program = document.createElement("script");
  program.type = "module";
  program.src = "data:text/javascript,'this build'";
  document.head.append(program);
  const reach = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  onTestFinished(() => {
    reach.mockRestore();
    program.remove();
    shown.dispose();
  });
  const news = page.getByText("A new version is available");
  dispatchEvent(new Event("vite:preloadError"));
  await expect.element(page.getByText("Velk can’t be reached just now")).toBeVisible();
  await expect.element(news).not.toBeInTheDocument();
  reach.mockImplementation(async () => new Response("<script type=module src=another-build.js></script>"));
  dispatchEvent(new Event("vite:preloadError"));
  await expect.element(news).toBeVisible();
  expect(reload).not.toHaveBeenCalled();

  // Nobody looks at it any more, but something has yet to be saved.
  let isSaved = false;
  // A refusing leave handler holds the reload back although the page is hidden and a newer build
  // is known.
  onTestFinished(addLeaveHandler(() => (isSaved ? { ok: true } : { ok: false, reason: "Not yet" })));
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  onTestFinished(() => visibility.mockRestore());
  await vi.advanceTimersByTimeAsync(300_000);
  expect(reload).not.toHaveBeenCalled();
  isSaved = true;
  await vi.advanceTimersByTimeAsync(300_000);
  // The reload comes after an awaited leave check, so it is polled for.
  await expect.poll(() => reload.mock.calls.length).toBe(1);
});
