/*
 * Mounts the whole creations page for one owner after another in the same history entry and checks
 * that the search text comes back to its owner alone.
 */
import "@ui/theme/theme.css";
import { fakeService } from "@service/session/testing";
import { show } from "@ui/kit/testing";
import { afterEach, expect, it, vi } from "vitest";
import { CreationsPage } from "../page";

afterEach(() => {
  vi.unstubAllGlobals();
  // Clears the state of the history entry, where the gallery keeps its search, so the next test
  // starts without it.
  history.replaceState(null, "");
});

it("keeps what somebody has searched for from whoever signs in after them", async () => {
  fakeService({});
  const open = (ownerId: string) =>
    show(() => (
      <CreationsPage ownerId={ownerId} mode="image" onMode={() => {}} navigation="" track={() => {}} />
    ));
  const field = (page: HTMLElement) =>
    vi.waitUntil(() => page.querySelector<HTMLInputElement>("input[placeholder*=earch]"));
  const searched: string[] = [];
  for (const owner of ["ada", "bo", "ada"]) {
    const page = open(owner);
    const input = await field(page);
    searched.push(input.value);
    // Types on the first visit only; the third must find the text there.
    if (owner === "ada" && !input.value) {
      input.value = "A secret";
      input.dispatchEvent(new InputEvent("input", { bubbles: true }));
    }
    page.dispose();
  }
  expect(searched).toEqual(["", "", "A secret"]);
});
