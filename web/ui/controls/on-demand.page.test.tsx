/*
 * Checks what onDemand and laterPage do when an import fails. Each test first makes fetch fail
 * through leaveService, then decides when the service answers again and with which HTML. Mocked
 * loaders stand for the imports, so a test can count calls and choose which of them fail.
 */
import { notices } from "@ground/page";
import { show } from "@ui/kit/testing";
import { type Component, createSignal, Show } from "solid-js";
import { expect, it, onTestFinished, vi } from "vitest";
import { laterPage, onDemand } from "./on-demand";

/** A service that is away, and this page as it has it. */
function leaveService() {
  const program = document.createElement("script");
  program.type = "module";
  program.src = "data:text/javascript,'this build'";
  document.head.append(program);
  onTestFinished(() => program.remove());
  const reach = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  onTestFinished(() => reach.mockRestore());
  // Taken after the script is appended, so a response made of this HTML names the same module
  // script as the live page.
  return { pageNow: document.documentElement.outerHTML, reach };
}

it("opens a part once the service that was away for a moment is back", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { pageNow, reach } = leaveService();
  const load = vi.fn(async () => () => <>The part</>);
  load.mockRejectedValueOnce(new TypeError("Failed to fetch dynamically imported module"));
  const Part = onDemand(load);
  const shown = show(() => <Part />);
  await vi.advanceTimersByTimeAsync(20_000);
  // A second call to load would succeed, so the empty text and the count of 1 show that nothing
  // was tried again while fetch kept failing.
  expect([shown.textContent, load.mock.calls.length]).toEqual(["", 1]);
  reach.mockImplementation(async () => new Response(pageNow));
  await vi.advanceTimersByTimeAsync(20_000);
  await expect.poll(() => shown.textContent).toBe("The part");
});

it("tells of a part that the service doesn't have, and looks for it again when it is opened once more", async () => {
  const { pageNow, reach } = leaveService();
  reach.mockImplementation(async () => new Response(pageNow));
  const tell = vi.spyOn(notices, "error");
  const load = vi.fn(async (): Promise<Component<{ onClose(): void }>> => () => <>The part</>);
  // Three refusals are queued ahead of the working loader, so the fourth call is the first to
  // succeed.
  for (let tries = 0; tries < 3; tries++) load.mockRejectedValueOnce(new TypeError("Not found"));
  const Part = onDemand(load);
  const [isOpen, setOpen] = createSignal(true);
  const shown = show(() => (
    <>
      The rest{" "}
      <Show when={isOpen()}>
        <Part onClose={() => setOpen(false)} />
      </Show>
    </>
  ));
  await expect.poll(() => tell.mock.calls.length).toBe(1);
  await expect.poll(isOpen).toBe(false);
  expect(shown.textContent).toBe("The rest ");
  setOpen(true);
  await expect.poll(() => shown.textContent).toBe("The rest The part");
  expect(tell).toHaveBeenCalledOnce();
});

it("reloads for a missing page only where there is another build, which may have it", async () => {
  const { pageNow, reach } = leaveService();
  // Cancelling the navigation keeps the test page alive while the reload is still counted.
  const reloads = vi.fn((event: NavigateEvent) => event.preventDefault());
  navigation.addEventListener("navigate", reloads);
  onTestFinished(() => navigation.removeEventListener("navigate", reloads));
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
    // The button is disabled while a retry runs, so a second call also waits until the first has
    // come to its end.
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
  // This HTML names a module script that the page doesn't have, and now one reload must follow.
  reach.mockImplementation(async () => new Response("<script type=module src=another-build.js></script>"));
  await retry();
  await expect.poll(() => reloads.mock.calls.length).toBe(1);
  // The cancelled reload left the fallback mounted, so the same button can still bring the page
  // in.
  isThere = true;
  await retry();
  await expect.poll(() => shown.textContent).toBe("The page");
});
