/*
 * Claims temporary folders with claimFolder while a stranger's server already stands at a name the
 * claim uses. The first case takes only the lock's name, the second the very socket where the port
 * is told. In both, a later claim must learn 4871 from the one that won, never the stranger's
 * 6666.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { claimFolder } from "./place";

const folder = mkdtempSync(join(tmpdir(), "velk-place-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

it("tells the port of whoever serves a folder, and believes nobody outside it", async () => {
  const id = createHash("sha256").update(realpathSync(folder)).digest("hex").slice(0, 24);
  const stranger = createServer((socket) => socket.end("6666"));
  await new Promise<void>((done) => stranger.listen(`\0velk-service-${id}`, done));
  const first = claimFolder(folder, Promise.resolve(4871));
  // The stranger runs in this process, so isStrangers counts its lock as ours and the claim tries
  // again every 50 ms until the close.
  await new Promise((done) => setTimeout(done, 200));
  stranger.close();
  expect(await first).toBeNull();
  expect(await claimFolder(folder, Promise.resolve(4872))).toMatchObject({ port: 4871 });
});

it("asks for a proof where others can take the place", async () => {
  const { platform } = process;
  // placeOf reads the platform at each call, so this picks the socket file in the temporary folder
  // together with a secret.
  Object.defineProperty(process, "platform", { value: "darwin" });
  try {
    const other = mkdtempSync(join(tmpdir(), "velk-place-"));
    const id = createHash("sha256").update(realpathSync(other)).digest("hex").slice(0, 24);
    const stranger = createServer((socket) => socket.resume().end("6666"));
    await new Promise<void>((done) => stranger.listen(join(tmpdir(), `velk-service-${id}.sock`), done));
    await expect(claimFolder(other, Promise.resolve(4871))).rejects.toThrow("Another program answers");
    await new Promise((done) => stranger.close(done));
    expect(await claimFolder(other, Promise.resolve(4871))).toBeNull();
    expect(await claimFolder(other, Promise.resolve(4872))).toMatchObject({ port: 4871 });
    rmSync(other, { recursive: true });
  } finally {
    Object.defineProperty(process, "platform", { value: platform });
  }
});
