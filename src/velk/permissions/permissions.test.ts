/*
 * Checks two rules on plain address strings: which address a permission request is judged by, and
 * where a bare `file:` path leads. The policy is put on a small object and asked through it, and
 * the redirect gets its own test for existing files, so nothing is read from disk.
 */
import { expect, it } from "vitest";
import type { PermissionAsk } from "../../ground";
import { installPermissionPolicy, type OwnPages } from "./permission-policy";
import { publicAssetRedirect } from "./public-assets";

const packaged: OwnPages = { webDir: "/app/web", files: () => ["/data/recorder/camera-bubble.html"] };
/**
 * `webDir` has to be cleared after the spread, or packaged pages would still pass in development;
 * `files` stays.
 */
const development: OwnPages = { ...packaged, webDir: undefined, devOrigin: "http://localhost:5173" };

function decide(pages: OwnPages, address: string, pageAddress: string, what = "camera") {
  // The policy overwrites this `decide`, so the call below never gets this refusal.
  const store = { decide: (_: PermissionAsk) => false };
  installPermissionPolicy(store, pages);
  return store.decide({ what, address, pageAddress });
}

const own = "file:///app/web/index.html";
// An address with an identity of its own decides alone, so an outside frame is refused even inside
// an own page. `data:`, `about:` and `blob:file:` addresses take the page's identity.
// `/app/web-evil` fails because the compared prefix ends with a separator.
it.each<[string, OwnPages, string, string, boolean]>([
  ["its own page", packaged, own, own, true],
  ["an outside page in a frame", packaged, "https://site.example/", own, false],
  ["a data frame of its own", packaged, "data:text/html,x", own, true],
  ["a blank frame of an outside page", packaged, "about:blank", "https://site.example/", false],
  ["its own blob", packaged, "blob:file:///1", own, true],
  ["an outside blob", packaged, "blob:https://site.example/1", own, false],
  ["a page beside the web folder", packaged, "file:///app/web-evil/index.html", "", false],
  ["a page that climbs out", packaged, "file:///app/web/../../etc/x.html", "", false],
  ["a file of another host", packaged, "file://server/app/web/index.html", "", false],
  ["nobody", packaged, "", "", false],
  ["the camera bubble", packaged, "file:///data/recorder/camera-bubble.html", "", true],
  ["the camera bubble in development", development, "file:///data/recorder/camera-bubble.html", "", true],
  ["the development server", development, "http://localhost:5173/x", "", true],
  ["another port", development, "http://localhost:5174/", "", false],
  ["a packaged page in development", development, own, "", false],
])("decides over %s", (_, pages, address, pageAddress, allowed) => {
  expect(decide(pages, address, pageAddress)).toBe(allowed);
});

it("lets a packaged origin use files without a page", () => {
  expect(decide(packaged, "file:///", "", "fileSystem")).toBe(true);
  expect(decide(development, "file:///", "", "fileSystem")).toBe(false);
});

// A path already inside the web folder needs no redirect, hence null. The encoded slash in `..%2F`
// makes `fileURLToPath` throw, which counts as null too.
it.each([
  ["file:///images/a.png", "file:///app/web/images/a.png"],
  ["file:///images/gone.png", null],
  ["file:///app/web/images/a.png", null],
  ["file:///..%2Fimages/a.png", null],
  ["https://site.example/images/a.png", null],
  ["nonsense", null],
])("leads %s to %s", (address, target) => {
  expect(publicAssetRedirect(address, "/app/web", (path) => path === "/app/web/images/a.png")).toBe(target);
});
