/*
 * Fills a data folder by way of a running service, copies its rows and files to a second folder,
 * and asks a service started there for the same things. The token from the first sign-up is used
 * throughout, so the later answers also show that sign-ins have come along.
 */
import { cpSync, rmSync } from "node:fs";
import { join } from "node:path";
import { nanoid } from "nanoid";
import { expect, it } from "vitest";
import { openEmbedded } from "./db/embedded";
import { copyDatabase } from "./move";
import { readBook } from "./stock/book";
import { makeDataFolder, startTestService } from "./testing";

it("moves accounts, sign-ins, projects and saved pictures to another database", async () => {
  const folder = await makeDataFolder();
  // Both are embedded here, whatever else the tests run on.
  const old = await startTestService({ VELK_SERVICE_DATA: folder, VELK_DATABASE: "", VELK_BUCKET: "" });
  const { token } = await old.signUp("ada@example.com");
  const id = nanoid();
  // Saved upon version 0, the film is asked for as version 1 after the move.
  const asked = new URLSearchParams({ id, baseVersion: "0", sha256: "a", format: "3", name: "Film" });
  await old.ask(`POST /v1/studio/save?${asked}`, { token, bytes: "the film" });
  // Takes the service, so that one picture can be kept before the move and another after it.
  const keep = (service: typeof old, picture: number) =>
    service.askJson("POST /backend/rpc/set_image_saved", {
      token,
      json: { p_image_id: readBook()[picture]!.id, p_saved: true },
    });
  await keep(old, 0);
  const still = { kind: "image", format: "png", width: 10, height: 10, fps: null, durationSec: 0, bytes: 4 };
  const exported = { ...still, files: 1, projectId: null, projectName: "Film", sceneName: "Story" };
  const addExport = (service: typeof old) =>
    service.askJson("POST /v1/studio/exports", {
      token,
      json: { ...exported, platform: "web", version: "1", copy: "none" },
    });
  expect(await addExport(old)).toMatchObject({ id: 1 });
  await old.close();

  const target = await makeDataFolder();
  const [from, to] = [await openEmbedded(folder), await openEmbedded(target)];
  await copyDatabase(from, to);
  // The first copy has brought an account, so a second one must be refused.
  await expect(copyDatabase(from, to)).rejects.toThrow("holds accounts already");
  await Promise.all([from.close(), to.close()]);
  // `copyDatabase` moves rows alone; the files' bytes have to follow by hand.
  cpSync(join(folder, "files"), join(target, "files"), { recursive: true });
  const moved = await startTestService({ VELK_SERVICE_DATA: target, VELK_DATABASE: "", VELK_BUCKET: "" });
  const film = await moved.ask(`GET /v1/studio/version?id=${id}&version=1`, { token });
  expect(await film.text()).toBe("the film");
  // Two kept pictures at the end mean that the old one came along and that new ones can still be
  // added.
  await keep(moved, 1);
  const kept = await moved.askJson("POST /backend/rpc/get_saved_image_ids", { token, json: {} });
  expect(kept.data).toHaveLength(2);
  // What counts goes on counting.
  expect(await addExport(moved)).toMatchObject({ id: 2 });
  await moved.close();
  for (const used of [folder, target]) rmSync(used, { recursive: true });
});
