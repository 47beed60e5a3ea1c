/*
 * Opens a page while the downloads link leads nowhere, expecting its title and no exits.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { evaluate, startTestGround } from "./testing";

it("starts also when the folder for downloads lies on a disk that isn't there", async () => {
  const ground = await startTestGround({ "index.html": "<!doctype html><title>One</title>" });
  // The test never creates "unplugged", so the name "downloads" is taken but has no folder behind
  // it.
  symlinkSync(join(ground.folder, "unplugged", "downloads"), join(ground.folder, "downloads"));
  const view = ground.store().openView({});
  await view.open(ground.page("index.html"));
  expect([await evaluate(view, "document.title"), ground.exits]).toEqual(["One", []]);
  await ground.finish();
});
