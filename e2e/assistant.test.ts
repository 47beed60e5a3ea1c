/*
 * Starts the MCP server that the editor's own dialog describes, just as another AI app would, and
 * works in the open project through its tools. The setup is read from the page as JSON and handed
 * to a stdio client, whose calls make a frame with moving text. Rendered pictures then show
 * whether the movement is there and whether one undo takes it back. The callback at the end has to
 * store the home folder before the client starts, since the server gets it as HOME.
 */
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect } from "vitest";
import { desktopRoad } from "./desktop-driver";

/** As long as the application itself waits for an answer. */
const PATIENCE_MS = 180_000;

let homeFolder = "";

desktopRoad(
  "someone lets an AI app from outside work in their project",
  async ({ home, openTab }) => {
    const tab = await openTab(() => home.press(home.page.getByRole("button", { name: "Create a project" })));
    const { page } = tab;
    const loadedTools = () =>
      page.evaluate(
        () =>
          performance.getEntriesByType("resource").filter(({ name }) => /\/tools-[^/]*\.js/.test(name))
            .length,
      );
    await tab.press(page.getByRole("button", { name: "Open Studio menu" }));
    await page.getByRole("menuitem", { name: "Use another AI app…" }).click();
    const dialog = page.getByRole("dialog");
    await dialog.getByRole("switch").press("Space");
    await dialog.getByText("On — your AI can work here now.").waitFor();
    await dialog.getByRole("button", { name: "Setup for Claude Code, Cursor and other apps" }).click();
    const { velk } = JSON.parse(await dialog.getByText("mcpServers").innerText()).mcpServers;
    await tab.keys("Escape");
    // The page has loaded more than a browser remembers by itself.
    await page.evaluate(() => performance.setResourceTimingBufferSize(10_000));
    // Has to be counted before the client connects, as the later check compares with it. Entries
    // that were dropped before the buffer grew are missing from both counts alike.
    const before = await loadedTools();

    const client = new Client({ name: "an AI app", version: "1" });
    // Later spreads win, so HOME replaces the value of this process and any in the setup.
    const env = { ...process.env, ...velk.env, HOME: homeFolder };
    await client.connect(new StdioClientTransport({ ...velk, env }));
    try {
      // A failed tool comes back as an ordinary result with isError, so it is thrown here. The
      // timeout is given because the SDK's own is shorter.
      const ask = async (name: string, args = {}) => {
        const { content, isError } = await client.callTool({ name, arguments: args }, undefined, {
          timeout: PATIENCE_MS,
        });
        const parts = content as { text?: string; data?: string }[];
        if (isError) throw new Error(parts[0]!.text);
        return parts;
      };
      const call = async (name: string, args = {}) => JSON.parse((await ask(name, args))[0]!.text!);
      const toolNames = async () => (await client.listTools()).tools.map(({ name }) => name);
      await expect.poll(toolNames).toContain("create_frame");
      const { frame_id } = await call("create_frame", { width: 640, height: 360, background: "#123456" });
      const { layer_id } = await call("add_text", {
        parent_id: frame_id,
        text: "Harbour lights",
        x: 0,
        y: 90,
      });
      const keyframes = [
        { frame: 0, value: 0 },
        { frame: 30, value: 200 },
      ];
      await call("set_keyframes", { layer_id, property: "position.x", keyframes });
      // The editor does without them until an assistant comes.
      expect(await loadedTools()).toBeGreaterThan(before);
      // Parts without data, such as text, fall out through the empty array.
      const look = async () => {
        const pictures = await ask("render_frames", { frame_id, frames: [0, 30] });
        return pictures.flatMap(({ data }) => data ?? []);
      };
      const moving = await look();
      expect(new Set(moving).size).toBe(2);
      // One step back removes the keyframes but not the text, which then stands in both frames
      // where it stood at frame 0.
      await call("undo");
      const still = await look();
      expect(still).toEqual([moving[0], moving[0]]);
    } finally {
      await client.close();
    }
  },
  ({ facts }) => {
    homeFolder = facts.homeFolder;
  },
);
