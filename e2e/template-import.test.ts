/*
 * Writes templates of the first generation straight into the database of its own service and
 * checks that the page makes projects of them. The first page is crashed as soon as one project is
 * listed, and a second page in the same profile has to finish the rest. The result is read from
 * the service's list and then looked at in the editor.
 */
import { randomUUID } from "node:crypto";
import { resolve } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startTestService } from "../services/testing";
import { signUp } from "./accounts";
import { newProfile, PATIENCE_MS, Person } from "./driver";

/** Grey, of 8 × 8 pixels. */
const PICTURE = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAgAAAAICAIAAABLbSncAAAAD0lEQVR42mNowAEYhpYEAILzYAEllbNjAAAAAElFTkSuQmCC",
  "base64",
);

test("what somebody saved in the first generation becomes projects, though the page ends in the midst of it", async () => {
  const velk = await startTestService({ VELK_PAGES: resolve("dist/web") });
  onTestFinished(() => velk.close());
  const context = await newProfile();
  const first = new Person(await context.newPage(), velk.origin);
  await first.open();
  await signUp(first, "ines@example.com", "long enough");
  const stored = await first.page.evaluate(() => localStorage.getItem("velk.session"));
  const { accessToken: token, user } = JSON.parse(stored!);

  const wish = { filename: "a.png", contentType: "image/png", size: PICTURE.length, assetType: "assets" };
  // The order matters: this answer gives the key, the bytes go to its address, and only then is
  // the asset saved under that key. The row's id is what the templates refer to.
  const { putUrl, key } = await velk.askJson("POST /v1/upload-presign", { token, json: wish });
  await velk.ask(`PUT ${putUrl}`, { bytes: PICTURE, headers: { "Content-Type": "image/png" } });
  const asset = { key, name: "a.png", mime: "image/png" };
  const { row } = await velk.askJson("POST /v1/save-asset", { token, json: asset });
  const { db } = await velk.service.awake;
  const ads = randomUUID();
  await db.query("insert into first_generation_folders values ($1, $2, 'Ads')", [ads, user.id]);
  // The first 21 belong to the folder and the last one to none. One project holds up to 20 here,
  // so the folder becomes Ads with 20 and Ads 2 with 1, and the last goes to Saved templates. Each
  // has its own second as its time, which makes Ad 21 the one left over.
  for (let at = 0; at < 22; at++) {
    const manifest = { v: 1, assets: [{ rowId: row.id }] };
    const settings = { mode: "stack01", manifest, ...(at < 21 && { projectId: ads }) };
    await db.query(
      "insert into first_generation_templates values ($1, $2, $3, $4::text::jsonb, to_timestamp($5::int))",
      [randomUUID(), user.id, `Ad ${at + 1}`, JSON.stringify(settings), at],
    );
  }

  const listed = async (): Promise<Record<string, unknown>[]> =>
    (await velk.askJson("GET /v1/studio/projects?provisional=1", { token })).projects;
  // The page may have asked when there was nothing yet, and wouldn't do so again today.
  const forget = (key: string) => localStorage.removeItem(key);
  await first.page.addInitScript(forget, `velk:import:empty:${user.id}`);
  await first.page.reload();
  await expect.poll(async () => (await listed()).length, { timeout: PATIENCE_MS }).toBeGreaterThan(0);
  const debugging = await context.newCDPSession(first.page);
  // The dying page may never answer this, so it isn't awaited and its failure is dropped. The
  // crash event tells when it is over.
  void debugging.send("Page.crash").catch(() => {});
  await first.page.waitForEvent("crash");

  // A page of the same context shares its localStorage, so the session is still there without
  // signing in again.
  const again = new Person(await context.newPage(), velk.origin);
  await again.open();
  const open = (name: string) => again.page.getByRole("button", { name: `Open ${name}`, exact: true });
  for (const name of ["Ads", "Ads 2", "Saved templates"]) await open(name).first().waitFor();
  const projects = (await listed()).map((one) => {
    const templates = String(one.source_mode_key).split(",").length;
    return [one.name, { version: one.version, isFinished: one.provisional_since === null, templates }];
  });
  const finished = { version: 1, isFinished: true };
  // The length is checked first, because fromEntries would merge two projects of the same name
  // into one and hide a duplicate.
  expect(projects).toHaveLength(3);
  expect(Object.fromEntries(projects)).toEqual({
    Ads: { ...finished, templates: 20 },
    "Ads 2": { ...finished, templates: 1 },
    "Saved templates": { ...finished, templates: 1 },
  });

  await open("Ads 2").first().click();
  await again.page.getByLabel("Canvas", { exact: true }).waitFor();
  await again.page.getByText("Ad 21").first().waitFor();
  expect(again.errors).toEqual([]);
});
