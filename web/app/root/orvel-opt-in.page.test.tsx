/*
 * Runs the opt-in provider inside a memory router and reads the link from a button's text, through
 * two mounts that share one history and the tab's session storage.
 */
import { createMemoryHistory, MemoryRouter, Route } from "@solidjs/router";
import { show } from "@ui/kit/testing";
import { expect, it, vi } from "vitest";
import { ORVEL_OPT_IN_STORAGE_KEY, OrvelOptInProvider, orvelLink, useOrvelOptIn } from "./orvel-opt-in";

it("leads past Orvel's entry page until an address says otherwise, and again after a visit", async () => {
  const history = createMemoryHistory();
  // Each call mounts a new provider, which reads the stored choice afresh.
  const open = () =>
    show(() => (
      <MemoryRouter
        history={history}
        root={(props) => <OrvelOptInProvider>{props.children}</OrvelOptInProvider>}
      >
        <Route
          path="*"
          component={() => {
            const choice = useOrvelOptIn();
            return (
              <button type="button" onClick={choice?.optIn}>
                {orvelLink(choice)}
              </button>
            );
          }}
        />
      </MemoryRouter>
    ));
  const entry = "/orvel-entry?return=%2Forvel";
  const first = open();
  expect(first.textContent).toBe("/orvel");
  history.set({ value: "/?orvel-app=off" });
  await vi.waitFor(() => expect(first.textContent).toBe(entry));
  // The parameter must be gone before the second mount. Otherwise the address would switch the
  // choice off again, and the stored "0" would prove nothing.
  history.set({ value: "/" });
  first.dispose();
  const second = open();
  expect(second.textContent).toBe(entry);
  second.querySelector("button")!.click();
  expect([second.textContent, sessionStorage.getItem(ORVEL_OPT_IN_STORAGE_KEY)]).toEqual(["/orvel", "1"]);
  second.dispose();
  // Leaves no choice behind for tests that follow.
  sessionStorage.removeItem(ORVEL_OPT_IN_STORAGE_KEY);
});
