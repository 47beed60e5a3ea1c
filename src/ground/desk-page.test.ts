/*
 * Drives the file dialog of the desk page in Chromium and checks which paths its answers hold. A
 * small desk object keeps one question open and collects answers, while `serveDesk` serves the
 * page and reads a temporary folder. The page fetches its state at intervals, so the checks poll
 * as well.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { findChromium } from "./browser";
import type { Desk } from "./desk";
import { serveDesk } from "./desk-page";

test("many files are chosen with Ctrl+A, from one to another with Shift, and with their folder", async () => {
  const home = mkdtempSync(join(tmpdir(), "velk-files-"));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const takes = join(home, "takes");
  mkdirSync(join(takes, "more"), { recursive: true });
  // The order counts: an answer to Ctrl+A follows the rows, so the last check also needs 10.mp4 to
  // be listed after 3.mp4.
  const films = ["1.mp4", "2.mp4", "3.mp4", "10.mp4"].map((name) => join(takes, name));
  const inner = join(takes, "more", "inner.mp4");
  for (const file of [...films, inner, join(takes, "notes.txt")]) writeFileSync(file, "");

  const answers: unknown[] = [];
  let question = 1;
  const desk = {
    state: () => ({
      questions: [{ id: `${question}`, kind: "files", many: true, accept: "video/*" }],
      notifications: [],
      keys: [],
      downloads: [],
    }),
    answer(answer: unknown) {
      // `push` returns the new length, so the first answer turns the id from 1 to 2, and the page
      // builds a new dialog for it.
      question = answers.push(answer) + 1;
      return true;
    },
  } as unknown as Desk;
  const around = { name: "Velk", dataFolder: home, panes: [], behind: null, fontCss: () => "" };
  const serve = serveDesk("key", desk, around);
  const server = createServer((request, response) => void serve(request, response)).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  const browser = await chromium.launch({ executablePath: findChromium() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/~desk?key=key&dialog`);

  await page.getByLabel("Folder").fill(takes);
  await page.keyboard.press("Enter");
  await page.getByText("1.mp4").click();
  await page.getByText("3.mp4").click({ modifiers: ["Shift"] });
  await page.getByText("more").click({ modifiers: ["Control"] });
  // Three files and one folder make four; the folder is exchanged for its fitting files only when
  // the answer is made.
  await page.getByRole("button", { name: "Open 4" }).click();
  await expect.poll(() => answers).toEqual([[...films.slice(0, 3), inner]]);

  // The next dialog begins in the folder that was looked at.
  await expect.poll(() => page.getByRole("button", { name: "Open", exact: true }).count()).toBe(1);
  await page.getByText("10.mp4").waitFor();
  // Ctrl+A moves the focus to the Open button, which Enter then presses.
  await page.getByRole("button", { name: "Up" }).press("Control+a");
  await page.keyboard.press("Enter");
  await expect.poll(() => answers[1]).toEqual(films);
});
