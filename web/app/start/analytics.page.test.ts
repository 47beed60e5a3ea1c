/*
 * Checks when an installation is counted and which language tags are passed on. The pings run
 * against a fake service that records each authorization header.
 */
import { answer, fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, it, vi } from "vitest";
import { languageTag, pingInstall } from "./install-ping";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
  localStorage.removeItem("velk.desktop.install-ping");
});

it("counts an installation once a day, and again for another person", async () => {
  // The refused first ping leaves no note of the day, so the next one is sent too.
  let status = 503;
  const people: (string | undefined)[] = [];
  fakeService({
    "POST /analytics/desktop/ping": ({ init }) => {
      people.push((init.headers as Record<string, string>).Authorization);
      return answer(status, {});
    },
  });
  const ping = () => pingInstall("/analytics");
  await ping();
  status = 200;
  // The second call joins the first and asks for a repeat, which finds the day noted and sends
  // nothing.
  await Promise.all([ping(), ping()]);
  signInHere("ada");
  await ping();
  await ping();
  expect(people).toEqual([undefined, undefined, "Bearer token of ada"]);
});

it.each([
  ["en-US", "en-US"],
  [" de ", "de"],
  ["x-my-very-own-language", null],
  ["en_US", null],
])("tells the language %j as %j", (given, tag) => expect(languageTag(given)).toBe(tag));
