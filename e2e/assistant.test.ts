import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect } from "vitest";
import { desktopRoad } from "./desktop-driver";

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
    const before = await loadedTools();

    const client = new Client({ name: "an AI app", version: "1" });
    const env = { ...process.env, ...velk.env, HOME: homeFolder };
    await client.connect(new StdioClientTransport({ ...velk, env }));
    try {
      const call = async (name: string, args = {}) => {
        const { content, isError } = await client.callTool({ name, arguments: args });
        const [{ text }] = content as [{ text: string }];
        if (isError) throw new Error(text);
        return JSON.parse(text);
      };
      expect((await client.listTools()).tools.map(({ name }) => name)).toContain("create_frame");
      const { frame_id } = await call("create_frame", { width: 640, height: 360, background: "#123456" });
      await call("add_text", { parent_id: frame_id, text: "Harbour lights" });
      await page.getByText("AI: add text").waitFor();
      // The editor does without them until an assistant comes.
      expect(await loadedTools()).toBeGreaterThan(before);
      await call("undo");
      expect((await call("get_project")).scenes).toMatchObject([{ eid: frame_id }]);
    } finally {
      await client.close();
    }
  },
  ({ facts }) => {
    homeFolder = facts.homeFolder;
  },
);
