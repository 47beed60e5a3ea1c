import { execFileSync } from "node:child_process";
import { resolve } from "node:path";
import { expect } from "vitest";
import { desktopRoad } from "./desktop-driver";

let homeFolder = "";
/** This person's agents at work, and what they have started. */
const programs = () =>
  execFileSync("ps", ["axeww", "-o", "stat,args"], { encoding: "utf8", maxBuffer: 100_000_000 })
    .split("\n")
    .filter(
      (line) =>
        line.includes(`HOME=${homeFolder}`) && /^[^Z].*(stand-in\.mjs |main\.js --velk-mcp)/.test(line),
    );

desktopRoad(
  "someone has their own agent work beside the canvas, takes back what it did, and stops it",
  async ({ home, openTab }) => {
    const tab = await openTab(() => home.press(home.page.getByRole("button", { name: "Create a project" })));
    const { page } = tab;
    await page.getByRole("tab", { name: "Chat" }).click();
    const message = page.getByLabel("Message your AI");
    const send = async (...lines: string[]) => {
      await message.fill(lines.join("\n"));
      await page.getByRole("button", { name: "Send" }).click();
    };
    await send(
      '/call create_frame {"width": 640, "height": 360, "name": "Harbour"}',
      "/say It is **there**.",
    );
    await page.getByText("It is there.").waitFor();
    const undoButton = page.getByRole("button", { name: "Undo 1 change" });
    await undoButton.click();
    await page.getByRole("button", { name: "Redo 1 change" }).click();
    await undoButton.waitFor();

    await send("/wait 600000");
    await expect.poll(programs).not.toEqual([]);
    await page.getByRole("button", { name: "Stop" }).click();
    await page.getByRole("button", { name: "Stop" }).waitFor({ state: "hidden" });
    await page.getByText("Stopped.", { exact: true }).waitFor();
    expect(programs()).toEqual([]);

    await tab.page.reload();
    await page.getByRole("tab", { name: "Chat" }).click();
    await page.getByRole("button", { name: /history/i }).click();
    await page
      .getByText(/create_frame/)
      .first()
      .click();
    await page.getByText("It is there.").waitFor();
    await send("/say And on we go");
    await page.getByText("And on we go", { exact: true }).waitFor();
  },
  ({ facts }) => {
    homeFolder = facts.homeFolder;
    process.env.HOME = homeFolder;
    process.env.VELK_AGENT_PATH_PREFIX = resolve("tools/stand-in-agents");
  },
);
