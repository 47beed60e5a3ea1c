/*
 * Checks how a sign-in is handed to Orvel, and how somebody gets back to the Orvel page they came
 * from. In the first two tests both sides are scripted: one helper plays back a run of sessions,
 * the other answers with status codes and notes the method and token of each call. The last test
 * writes a record into session storage and takes it back at chosen times.
 */
import { afterEach, expect, it } from "vitest";
import { takeOrvelReturn } from "./orvel-return";
import {
  confirmSessionUser,
  handOffSessionToOrvel,
  type OrvelAuth,
  OrvelSessionRefusedError,
  OrvelSignInEndedError,
} from "./orvel-session";
import { BackendError } from "./service";
import type { Session } from "./session";
import { userOf } from "./testing";

const sessionOf = (id: string, accessToken: string): Session => ({
  accessToken,
  refreshToken: "",
  expiresAt: Number.POSITIVE_INFINITY,
  user: userOf(id),
});
/** Answers its sessions one after the other, the last one for ever. */
const authOf = (sessions: (Session | null)[], refresh: OrvelAuth["refresh"]): OrvelAuth => ({
  // Shifts the caller's own array, so each scenario needs a fresh list.
  session: async () => ({
    data: (sessions.length > 1 ? sessions.shift() : sessions[0]) ?? null,
    error: null,
  }),
  refresh,
});
const noRefresh = async () => ({ data: null, error: null });

/** Orvel's side: answers with these codes, and notes whom it was given. */
function orvel(...codes: number[]) {
  const given: string[] = [];
  const fetcher = (async (_: string, { method, body }: RequestInit) => {
    given.push(`${method} ${body ? JSON.parse(String(body)).accessToken : ""}`.trim());
    // A Response with status 204 must have a null body. The codes 401, 204 answer 401 once and 204
    // from then on.
    return new Response(null, { status: codes.length > 1 ? codes.shift() : codes[0] });
  }) as typeof fetch;
  return { given, fetcher };
}

it("hands over again when the sign-in changed on the way, and tells Orvel of a sign-out", async () => {
  const [old, next] = [sessionOf("ada", "old"), sessionOf("ada", "next")];
  const changing = orvel(204);
  const result = await handOffSessionToOrvel(authOf([old, next], noRefresh), changing);
  // The session read after the first POST has another token, so a second POST follows and the
  // result carries "next".
  expect([result, changing.given]).toEqual([
    { userId: "ada", accessToken: "next" },
    ["POST old", "POST next"],
  ]);
  const leaving = orvel(204);
  await handOffSessionToOrvel(authOf([null], noRefresh), leaving);
  expect(leaving.given).toEqual(["DELETE"]);
});

it("renews a sign-in that Orvel refuses once, and says when it has ended", async () => {
  const old = sessionOf("ada", "old");
  const next = sessionOf("ada", "next");
  const auth = (refresh: OrvelAuth["refresh"]) => authOf([old, old, next], refresh);
  const renewed = async () => ({ data: next, error: null });
  expect(await confirmSessionUser(old, undefined, auth(renewed), orvel(401, 204))).toBe(true);

  const confirm = (refresh: OrvelAuth["refresh"]) =>
    confirmSessionUser(old, undefined, authOf([old], refresh), orvel(401));
  // The refresh works, but Orvel keeps answering 401: a refusal, not an ended sign-in.
  await expect(confirm(async () => ({ data: old, error: null }))).rejects.toThrow(OrvelSessionRefusedError);
  const ended = new BackendError("refresh_token_already_used", "");
  await expect(confirm(async () => ({ data: null, error: ended }))).rejects.toThrow(OrvelSignInEndedError);
});

const address = location.href;
afterEach(() => history.replaceState(null, "", address));

it("brings somebody who signed in from an Orvel page back there, for half an hour", () => {
  const remember = (record: object) =>
    sessionStorage.setItem("velk:orvel-login-return", JSON.stringify({ createdAt: 1000, ...record }));
  history.replaceState(null, "", "/");
  remember({ returnTo: "/orvel/media/1", solid: true, base: "/orvel-solid" });
  expect(takeOrvelReturn(2000)).toBe("/orvel-solid/media/1");
  // Taking the record uses it up.
  expect(takeOrvelReturn(2000)).toBeNull();
  remember({ returnTo: "/studio" });
  // A path outside Orvel isn't followed; the entry page gets "/orvel" instead.
  expect(takeOrvelReturn(2000)).toBe("/orvel-entry?return=%2Forvel");
  remember({ returnTo: "/orvel" });
  // The path is a good one, so only the age of 31 minutes can make this null.
  expect(takeOrvelReturn(1000 + 31 * 60_000)).toBeNull();
});
