/*
 * Tests the session against a fake service: refreshing across tabs, an unreachable service, an
 * ended sign-in, signing out midway and an unknown code. Each test starts signed out with an empty
 * event list, and mostly signs in with a token that is already over, so that freshSession has to
 * ask the service.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { serviceTrouble } from "./service";
import {
  currentUser,
  exchangeSignInCode,
  freshSession,
  onAuthEvent,
  signInHasEnded,
  signOutLocally,
} from "./session";
import { answer, fakeService, signInHere, userOf } from "./testing";

const over = { expiresAt: Date.now() - 1000 };
let stop = () => {};
const events: string[] = [];
beforeEach(() => {
  // The first read opens the session and adds its storage listener, which the test of another
  // tab's news relies on.
  currentUser();
  signInHere(null);
  events.length = 0;
  // Listens only after the reset above, so that events holds just what the test itself causes.
  stop = onAuthEvent((event) => events.push(event));
});
afterEach(() => {
  stop();
  signInHere(null);
  vi.unstubAllGlobals();
});

/** Takes each refresh token once, as the service does, and answers after a while. */
function serveRefreshes(after = () => new Promise<void>((pass) => setTimeout(pass, 30))) {
  const used = new Set<string>();
  return fakeService({
    "POST /backend/auth/refresh": async ({ json: { refresh_token: token } }) => {
      // Waits before looking at the token, so that requests overlap: a second one with the same
      // token would get the 400.
      await after();
      if (used.has(token)) return answer(400, { error: "refresh_token_already_used" });
      used.add(token);
      const next = `${token}+`;
      return { session: { access_token: next, refresh_token: next, expires_in: 3600, user: userOf("ada") } };
    },
  });
}

it("uses a refresh token once, however many tabs need a new session", async () => {
  const asked = serveRefreshes();
  // A module of its own for the second tab, as its page would have.
  const otherTab = (await import(/* @vite-ignore */ "./session.ts?second-tab" as string)) as {
    freshSession: typeof freshSession;
  };
  signInHere("ada", over);
  const answers = await Promise.all([freshSession(), otherTab.freshSession(), freshSession()]);
  expect(answers.map(({ data }) => data?.accessToken)).toEqual(Array(3).fill("refresh of ada+"));
  expect(asked).toHaveLength(1);
  // The later callers wait for the lock and find the new token stored. Adopting the same token
  // again raises no event.
  expect(events).toEqual(["SIGNED_IN", "TOKEN_REFRESHED"]);
});

it("keeps who is signed in while the service is away, and signs out when the sign-in has ended", async () => {
  signInHere("ada", over);
  fakeService({
    "POST /backend/auth/refresh": () => {
      throw new TypeError("Failed to fetch");
    },
  });
  expect((await freshSession()).error?.code).toBe("offline");
  // "offline" isn't among the codes that end a session, so the stored one stays.
  expect([currentUser()?.id, serviceTrouble()]).toEqual(["ada", "offline"]);

  fakeService({ "POST /backend/auth/refresh": () => answer(400, { error: "session_expired" }) });
  expect((await freshSession()).error?.code).toBe("session_expired");
  expect([currentUser(), serviceTrouble(), signInHasEnded()]).toEqual([null, null, true]);
  expect(events).toEqual(["SIGNED_IN", "SIGNED_OUT"]);
  const newValue = localStorage.getItem("velk.session");
  signInHere("ben");
  expect(signInHasEnded()).toBe(false);
  // Another tab found out.
  localStorage.setItem("velk.session", newValue!);
  // Browsers send storage events only to other pages, so the test sends its own.
  dispatchEvent(new StorageEvent("storage", { key: "velk.session", newValue }));
  expect([currentUser(), signInHasEnded()]).toEqual([null, true]);
  signInHere("ben");
  await signOutLocally();
  expect(signInHasEnded()).toBe(false);
});

it("stays signed out when somebody signs out during a refresh", async () => {
  let answerNow = () => {};
  const asked = serveRefreshes(() => new Promise((pass) => (answerNow = pass)));
  signInHere("ada", over);
  const refreshing = freshSession();
  // Signing out before the request is sent would leave nothing to refresh, and the race would go
  // untested.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  await signOutLocally();
  answerNow();
  expect((await refreshing).data).toBeNull();
  // After the answer, renew reads the storage again, sees that the refresh token is gone and drops
  // the new session.
  expect(localStorage.getItem("velk.session")).toBeNull();
});

it("refuses a code that this device hasn't asked for", async () => {
  const asked = fakeService({});
  // No verifier is stored here, so the code is refused before any request.
  expect((await exchangeSignInCode("a stranger's")).error?.code).toBe("unknown_sign_in");
  expect(asked).toEqual([]);
});
