import { execFileSync } from "node:child_process";
import { resolve } from "node:path";
import { expect, vi } from "vitest";
import { desktopRoad } from "./desktop-driver";
import { fixture } from "./fixtures.mjs";

/**
 * Has to be filled before programs is called, which finds this person's processes by HOME in the
 * environment that ps prints. Zombies, with a state beginning with Z, don't count as running.
 */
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
    await page.getByLabel("Create the first scene").waitFor();
    await tab.dropFiles({ x: 700, y: 400 }, [await fixture("picture.png")]);
    // Held over the tab, a photo comes into the chat.
    const chatTab = page.getByRole("tab", { name: "Chat" });
    const photo = (await page.locator("[draggable=true]").first().boundingBox())!;
    const chat = (await chatTab.boundingBox())!;
    // The drag is made of single mouse steps because the button must stay down while the chat
    // opens under it.
    await page.mouse.move(photo.x + 20, photo.y + 20);
    await page.mouse.down();
    await page.mouse.move(chat.x + 8, chat.y + 8, { steps: 5 });
    await expect
      .poll(async () => {
        // Each try moves over the tab again, still holding the photo.
        await page.mouse.move(chat.x + 9, chat.y + 8, { steps: 2 });
        return chatTab.getAttribute("aria-selected");
      })
      .toBe("true");
    await page.getByLabel("Message your AI").waitFor();
    await page.mouse.move(chat.x + 8, chat.y + 150, { steps: 5 });
    await page.mouse.up();
    const message = page.getByLabel("Message your AI");
    const send = async (...lines: string[]) => {
      await message.fill(lines.join("\n"));
      await page.getByRole("button", { name: "Send" }).click();
    };
    await page.getByLabel("Attachments").getByRole("img", { name: "picture.png", exact: true }).waitFor();
    await send("/look");
    await page.getByText("I see 1 picture.").waitFor();
    // Both lines go as one message. The answer is awaited without its asterisks, so the Markdown
    // must have been rendered.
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
    // Without seeing a program first, the empty list after the stop would prove nothing.
    await expect.poll(programs).not.toEqual([]);
    await page.getByRole("button", { name: "Stop" }).click();
    await page.getByRole("button", { name: "Stop" }).waitFor({ state: "hidden" });
    await page.getByText("Stopped.", { exact: true }).waitFor();
    // Asked once and not polled: when "Stopped." shows, the programs must already be gone.
    expect(programs()).toEqual([]);

    await tab.page.reload();
    await page.getByRole("tab", { name: "Chat" }).click();
    await page.getByRole("button", { name: /history/i }).click();
    await page.getByText("/look").first().click();
    await page.getByText("It is there.").waitFor();
    // The conversation from the history has to take new messages, not just show the old ones.
    await send("/say And on we go");
    await page.getByText("And on we go", { exact: true }).waitFor();
  },
  ({ facts }) => {
    homeFolder = facts.homeFolder;
    vi.stubEnv("HOME", homeFolder);
    vi.stubEnv("VELK_AGENT_PATH_PREFIX", resolve("tools/stand-in-agents"));
  },
);
