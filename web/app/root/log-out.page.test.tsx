/*
 * Checks when logOut may end the session and when the person must stay signed in. It has to ask
 * first if the device holds work that isn't elsewhere, and to leave the session alone while long
 * work runs or another tab refuses. The tests sign in through signInHere and put session and stubs
 * back when they finish.
 */
import { MAIN_WIRE, type MainRequestEnvelope } from "@contracts/channels";
import { createProject, deleteProject, openProjectDatabase } from "@document/store";
import { beginLongWork, findLongWork, type LongWork } from "@ground/page";
import { currentUser } from "@service/session";
import { addProjectToAccount } from "@service/session/project-access";
import { signInHere } from "@service/session/testing";
import { render } from "solid-js/web";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { logOut } from "./log-out";
import { QuestionDialog } from "./question";

test("asks before logging out from work that only this device has", async () => {
  signInHere("ada");
  // With every request failing, the project's work can't reach the service.
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  const { id } = await createProject("Harbour");
  await openProjectDatabase(id);
  await addProjectToAccount(id);
  const remove = render(() => <QuestionDialog />, document.body);
  onTestFinished(async () => {
    remove();
    signInHere(null);
    await deleteProject(id);
    vi.unstubAllGlobals();
  });
  const answer = (name: string) => page.getByRole("button", { name, exact: true }).click({ timeout: 30_000 });

  // Not awaited yet, since logOut stays pending until the question is answered.
  const first = logOut();
  await expect
    .element(page.getByText(/“Harbour” has work that only this device has/), { timeout: 30_000 })
    .toBeVisible();
  await answer("Stay signed in");
  await first;
  expect(currentUser()?.id).toBe("ada");
  const second = logOut();
  await answer("Log out");
  await second;
  expect(currentUser()).toBe(null);
});

test.each<LongWork>(["film", "import", "upload"])(
  "ends no %s in another tab of the browser",
  async (work) => {
    signInHere("ada");
    onTestFinished(() => signInHere(null));
    const end = beginLongWork(work);
    await logOut();
    expect(currentUser()?.id).toBe("ada");
    end();
    // The end of the work may take a moment to be seen, so the next logOut waits for that.
    await vi.waitFor(async () => expect(await findLongWork()).toBeUndefined());
    await logOut();
    expect(currentUser()).toBe(null);
  },
);

test("stays signed in while another tab is at work", async () => {
  signInHere("ada");
  let hear = (_: object) => {};
  const agrees = vi.fn(() => false);
  // Plays the desktop bridge: on keeps the response listener, and send answers through it at once.
  // The channel tabs:prepare-all gets false from agrees, as if another tab refused.
  vi.stubGlobal("desktop", {
    tabs: true,
    on: (wire: string, listener: typeof hear) => {
      if (wire === MAIN_WIRE.RESPONSE) hear = listener;
    },
    send: (_wire: string, { id, channel }: MainRequestEnvelope) =>
      hear({ id, ok: true, data: channel === "tabs:prepare-all" && agrees() }),
  });
  onTestFinished(() => {
    signInHere(null);
    vi.unstubAllGlobals();
  });
  await logOut();
  expect(agrees).toHaveBeenCalled();
  expect(currentUser()?.id).toBe("ada");
});
