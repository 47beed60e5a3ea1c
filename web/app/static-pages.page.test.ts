import { afterEach, expect, it } from "vitest";
import applicationPage from "./index.html?raw";
import callbackPage from "./public/auth/callback.html?raw";

const scriptOf = (page: string) => [...page.matchAll(/<script[^>]*>([\s\S]*?)<\/script>/g)][0]![1]!;
/**
 * The order counts: the table below fills the keys by position, and the first is also where the
 * script leaves the chosen mode.
 */
const KEYS = ["kb-color-mode", "velk-orvel:theme", "velk:theme-default"];

afterEach(() => {
  for (const key of KEYS) localStorage.removeItem(key);
  delete document.documentElement.dataset.kbTheme;
});

const system = matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light";
// A "dark" under the first key alone gives way to the system; with "system" under the third key it
// stands.
it.each([
  [[null, null, null], "system", system],
  [["dark", null, null], "system", system],
  [["dark", null, "system"], "dark", "dark"],
  [["nonsense", "light", null], "light", "light"],
  [["light", "dark", null], "light", "light"],
])("starts with the stored colour mode %j as %s", (stored, mode, theme) => {
  for (const [at, key] of KEYS.entries()) if (stored[at]) localStorage.setItem(key, stored[at]);
  new Function(scriptOf(applicationPage))();
  expect([localStorage.getItem(KEYS[0]!), document.documentElement.dataset.kbTheme]).toEqual([mode, theme]);
});

it("hands a finished sign-in to the application", () => {
  const link = { href: "" };
  const replaced: string[] = [];
  const location = {
    search: "?code=old&state=s",
    hash: "#code=new",
    replace: (url: string) => replaced.push(url),
  };
  const document = { getElementById: (id: string) => (id === "link" ? link : null) };
  // Parameters of these names hide the globals, so the script can't navigate the test page away.
  new Function("location", "document", scriptOf(callbackPage))(location, document);
  // The code in the hash wins over the one in the query, the state is still taken from the query,
  // and the link and the redirect get the same address.
  expect([link.href, ...replaced]).toEqual(Array(2).fill("velk://auth/callback?code=new&state=s"));
});
