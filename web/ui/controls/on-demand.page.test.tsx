import { show } from "@ui/kit/testing";
import { expect, it, onTestFinished, vi } from "vitest";
import { laterPage } from "./on-demand";

it("reloads for a missing page only where there is another build, which may have it", async () => {
  const program = document.createElement("script");
  program.type = "module";
  program.src = "data:text/javascript,'this build'";
  document.head.append(program);
  onTestFinished(() => program.remove());
  const pageNow = document.documentElement.outerHTML;
  const reloads = vi.fn((event: NavigateEvent) => event.preventDefault());
  navigation.addEventListener("navigate", reloads);
  onTestFinished(() => navigation.removeEventListener("navigate", reloads));
  const reach = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  onTestFinished(() => reach.mockRestore());
  let isThere = false;
  const load = vi.fn(async () => {
    if (!isThere) throw new TypeError("Failed to fetch dynamically imported module");
    return { default: () => <>The page</> };
  });
  const Page = laterPage(load, (props) => (
    <button type="button" disabled={props.isRetrying} onClick={() => props.onRetry()}>
      Try again
    </button>
  ));
  const shown = show(() => <Page />);
  const retry = async () => {
    const button = await vi.waitUntil(() => shown.querySelector<HTMLButtonElement>("button:enabled"));
    button.click();
  };
  await retry();
  await retry();
  expect(reloads).not.toHaveBeenCalled();
  reach.mockImplementation(async () => new Response(pageNow));
  await retry();
  await retry();
  expect(reloads).not.toHaveBeenCalled();
  reach.mockImplementation(async () => new Response("<script type=module src=another-build.js></script>"));
  await retry();
  await expect.poll(() => reloads.mock.calls.length).toBe(1);
  isThere = true;
  await retry();
  await expect.poll(() => shown.textContent).toBe("The page");
});
