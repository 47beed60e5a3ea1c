import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { expect, it, onTestFinished, vi } from "vitest";
import { page } from "vitest/browser";
import { VersionWatcher } from "./version-watcher";

it("tells of a new version when a part is missing there, and not while the service is away", async () => {
  const shown = show(() => (
    <ThemePreferenceProvider>
      <VersionWatcher />
      <Toaster />
    </ThemePreferenceProvider>
  ));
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
});
