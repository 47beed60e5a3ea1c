/*
 * Drives one road through the desktop setup: a signed-up person opens Orvel in a tab, sends tool
 * calls through the chat, and sees a board made, deleted and restored. The message field and Send
 * belong to the page around the iframe, while questions and results are read inside it. Every step
 * builds on the one before, so each result is awaited before the next message or press.
 */
import { resolve } from "node:path";
import { vi } from "vitest";
import { signUp, withAccounts } from "./accounts";
import { desktopRoad } from "./desktop-driver";

const accounts = withAccounts();

desktopRoad(
  "someone has their own agent fill a board in Orvel and delete it, and takes that back",
  async ({ home, openTab }) => {
    await signUp(home, "ines@example.com", "a long password");
    const { page } = await openTab(() => home.page.getByRole("button", { name: "Orvel" }).first().click());
    const orvel = page.frameLocator('iframe[title="Orvel"]');
    const press = (name: string) => orvel.getByRole("button", { name, exact: true }).click();
    const ask = async (...lines: string[]) => {
      await page.getByLabel("Message your AI").fill(lines.join("\n"));
      await page.getByRole("button", { name: "Send" }).click();
    };
    await orvel.getByRole("link", { name: "Profile and saved boards" }).first().click();
    await orvel.getByRole("tab", { name: "Chat" }).click();
    // Both calls travel in one message, one to a line. The two items become the 2 saves that later
    // texts count.
    await ask(
      '/call orvel_search {"query": "chair"}',
      '/call orvel_apply {"summary": "Chairs.", "create": [{"name": "Chairs", "items": ["$1", "$2"]}]}',
    );
    await orvel.getByText("Made 1 board and sorted 2 saves.").waitFor();
    await ask("/call orvel_library {}", '/call orvel_apply {"summary": "Tidies up.", "delete": ["$b1"]}');
    await orvel.getByText("Delete “Chairs”? 2 saves are only on it").waitFor();
    await press("Delete");
    await orvel.getByText("Deleted 1 board.").waitFor();
    await press("Undo");
    await orvel.getByText("Undone. Your boards are back as they were.").waitFor();
    await orvel.getByRole("tab", { name: "Boards" }).click();
    await orvel.getByRole("button", { name: "Chairs 2 saves" }).waitFor();
  },
  (ground) => {
    accounts.serve(ground);
    vi.stubEnv("HOME", ground.facts.homeFolder);
    // The path is made absolute from the working directory, so the run must start in the folder
    // that holds `tools`.
    vi.stubEnv("VELK_AGENT_PATH_PREFIX", resolve("tools/stand-in-agents"));
  },
);
