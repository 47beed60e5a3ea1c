/*
 * Drives the whole chat panel in a real browser against a scripted host, which plays the agent: a
 * test sets the host's answers and pushes its events, then checks what the person would see. Each
 * test gets a fresh canvas world and panel, but the host is one object for all of them and is
 * reset by hand. Host events arrive in the order in which a test writes them, so most steps wait
 * for a visible text before the next one.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { deleteLayers } from "@document/commands";
import { flushLiveReaders } from "@document/live";
import { setComponent } from "@document/world/core";
import { clearProjectCaches } from "@ground/basics";
import { signInHere } from "@service/session/testing";
import "@ui/theme/theme.css";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { velkAiCallTool } from "../../tools";
import { openChat } from "../host/chat-host";
import { missingAgent, readyAgent, ScriptedHost, showChatPanel } from "../testing";
import { openChatForFrame } from "./conversation";

const host = new ScriptedHost();
let stage: CanvasTest;
let panel: ReturnType<typeof showChatPanel>;

beforeEach(async () => {
  clearProjectCaches();
  // The host outlives each test, so answers, agents, chats and sent messages are all put back
  // here; what one test leaves behind would otherwise change the next.
  host.answers = {};
  host.harnesses = [readyAgent, missingAgent];
  host.chats.clear();
  host.sent.length = 0;
  // The stage comes first because the panel is mounted on its world.
  stage = await createCanvasTest(400, 300);
  panel = showChatPanel(stage.world);
});
afterEach(async () => {
  panel.dispose();
  stage.dispose();
  // The open chat is held by the chat host module and not by the panel, so disposing the panel
  // does not close it.
  await openChat(null);
});

/**
 * A locator looks the field up anew at each use, so it still works after a test has replaced the
 * panel.
 */
const field = page.getByLabelText("Message your AI");
const has = (text: string | RegExp) => expect.element(page.getByText(text).first()).toBeVisible();
const send = async (text: string) => {
  // The field is disabled until an agent has been chosen, which happens only after the connection
  // has brought the agents.
  await expect.element(field).toBeEnabled();
  await field.fill(text);
  await userEvent.keyboard("{Enter}");
};

test("a message, the steps, the answer, and all of it taken back with one press", async () => {
  const { world } = stage;
  const box = addBox(world, [100, 100, 200, 100]);
  // Forgets the step that added the box, so undo can't take the box itself away.
  world.history.clear();
  await send("make it wide");
  await has("Thinking");
  expect(host.sent).toMatchObject([{ text: "make it wide", harness: "claude", model: "opus" }]);

  const tool = { id: "a", kind: "tool", name: "mcp__velk__update_layer", title: "Update layer" } as const;
  host.start("chat-1", { ...tool, status: "running" });
  await has("Update layer");
  // Runs the real tool on the world while the step is still open on the host, so the width goes
  // from 200 to 300 within the turn.
  await velkAiCallTool(world, "update_layer", { layer_id: box, width: 300 }, "velk-chat");
  host.complete("chat-1", { ...tool, status: "done" });
  host.complete("chat-1", { id: "b", kind: "assistant", text: `Done, see id ${box}` });
  host.finish("chat-1");
  // Two items were completed, but only the tool counts as a step; the answer does not.
  await has("Worked | 1 step");
  await page.getByText("Undo 1 change").click();
  expect(world.components.Size.width[box]).toBe(200);
  await has("Undone |");
  await page.getByText("Redo 1 change").click();
  expect(world.components.Size.width[box]).toBe(300);
  // A change from outside the chat now lies on top of the turn's. The bar then points to Ctrl+Z in
  // place of its own button.
  setComponent(world, box, world.components.Name, "Mine");
  await has("1 change | undo with Ctrl+Z");
});

test("an answer that streams is whole after a look into another chat", async () => {
  await send("first");
  await has("Thinking");
  host.start("chat-1", { id: "a", kind: "assistant", text: "" });
  // The answer comes in three pieces: one while the chat is open, one while another is, and one
  // after the return. Joined they must give the full sentence, with nothing lost or doubled.
  host.write("chat-1", "a", "Half an ans");
  await page.getByRole("button", { name: "New chat" }).click();
  host.write("chat-1", "a", "wer and ");
  await page.getByLabelText("Recent").getByText("first").click();
  host.write("chat-1", "a", "the rest");
  host.finish("chat-1");
  await has("Half an answer and the rest");
  // The message must stand there once: coming back may not add it again, and the list of recent
  // chats with its title must be gone.
  expect(panel.textContent!.match(/first/g)).toHaveLength(1);
});

test("whatever an agent writes is text: nothing runs, nothing is fetched, and the panel goes on", async () => {
  // The address is on the page's own origin, so any request to it would show up in the resource
  // timings read at the end.
  const trap = `${location.origin}/trap`;
  // The samples cover raw markup, script links, images, long runs of brackets, one unbroken word,
  // stacked combining marks, lone surrogates and deep nesting.
  const hostile = [
    `<img src="${trap}/1" onerror="window.trapped=1"> [run](javascript:window.trapped=1)`,
    `<script>window.trapped=1</script><iframe src="${trap}/2"></iframe>`,
    `![picture](${trap}/3.png) <svg onload="window.trapped=1">`,
    `<style>* { display: none }</style>${"[".repeat(50_000)}`,
    "W".repeat(100_000),
    `a${"\u0301".repeat(30_000)}`,
    "\ud83d half \udc00 \u202e turned \u0000",
    `# ${"# ".repeat(500)}\n${"> ".repeat(500)}\n${"- ".repeat(500)}`,
  ];
  await send("go on");
  await has("Thinking");
  const item = { kind: "tool", name: "<b>x</b>", title: "<b>tool</b>", status: "done" } as const;
  host.complete("chat-1", { ...item, id: "tool", output: "<img src=x onerror=window.trapped=1>" });
  for (const [at, text] of hostile.entries()) {
    // Shows the sample of the round before as the person's message too, so each but the last is
    // rendered in both roles.
    if (at > 0) host.complete("chat-1", { id: "u", kind: "user", text: hostile[at - 1]! });
    host.start("chat-1", { id: `a${at}`, kind: "assistant", text: "" });
    // Cuts the text into pieces of 20,000, so the 100,000 letters arrive in five writes and the
    // half-finished text gets rendered as well.
    for (let from = 0; from < text.length; from += 20_000)
      host.write("chat-1", `a${at}`, text.slice(from, from + 20_000));
    host.complete("chat-1", { id: `a${at}`, kind: "assistant", text });
    host.finish("chat-1");
    await has("Worked | 1 step");
    // This query does not wait, so it has to follow the line that does. Only an `svg` with an
    // `onload` counts, since a plain one may be an icon.
    expect(
      panel.querySelectorAll("img, script, iframe, style, svg[onload], a[href^=javascript]"),
    ).toHaveLength(0);
    // The unbroken word would push the content wider than this if it did not wrap.
    expect(panel.scrollWidth).toBeLessThanOrEqual(264);
  }
  expect((window as { trapped?: number }).trapped).toBeUndefined();
  expect(performance.getEntriesByType("resource").filter(({ name }) => name.startsWith(trap))).toEqual([]);
  await send("still there?");
  expect(host.sent.at(-1)!.text).toBe("still there?");
});

test("without an agent the chat says so, installs one and goes straight on to its sign-in", async () => {
  // The panel from the setup has already met a ready agent, so it makes way for one that connects
  // after the agents were changed.
  panel.dispose();
  host.harnesses = [{ ...readyAgent, status: "not-installed", canInstall: true, models: [] }, missingAgent];
  panel = showChatPanel(stage.world);
  await has("Set up Claude or ChatGPT above to chat");
  await expect.element(field).toBeDisabled();
  const step = { id: "claude", phase: "done" } as const;
  host.answers = {
    "setup.install": () => {
      host.push({ type: "setup", state: { ...step, step: "install", phase: "working" } });
      // Pushed before the install answers, so the panel knows the agent is signed out by the time
      // it goes on to the sign-in without another click.
      host.push({ type: "harnesses", harnesses: [{ ...readyAgent, status: "signed-out" }, missingAgent] });
      return { ...step, step: "install" };
    },
    "setup.signIn": () => {
      const state = { ...step, step: "sign-in", phase: "waiting-browser", needsCode: true } as const;
      host.push({ type: "setup", state: { ...state, url: "https://sign.in" } });
      // Never settles, so the sign-in can only end through the events that the right code pushes.
      return new Promise(() => {});
    },
    "setup.code": ({ code }) => {
      if (code !== "right") throw new Error("Nothing is waiting for a code");
      host.push({ type: "setup", state: { ...step, step: "sign-in" } });
      host.push({ type: "harnesses", harnesses: [readyAgent, missingAgent] });
    },
  };
  await page.getByRole("button", { name: "Install" }).first().click();
  await has("Sign in in your browser");
  await page.getByLabelText("Code").fill("wrong");
  await userEvent.keyboard("{Enter}");
  await has("Nothing is waiting for a code");
  await page.getByLabelText("Code").fill("right");
  await page.getByRole("button", { name: "Continue" }).click();
  await expect.element(field).toBeEnabled();
  expect(panel.textContent).not.toContain("Connect your AI");
});

test("an agent that was signed in elsewhere is there when the person comes back", async () => {
  panel.dispose();
  host.harnesses = [{ ...readyAgent, status: "signed-out", models: [] }, missingAgent];
  panel = showChatPanel(stage.world);
  await has("Connect your AI");
  await has("npm install -g @openai/codex");
  expect(page.getByRole("button", { name: "Install", exact: true }).elements()).toEqual([]);
  host.harnesses = [readyAgent, missingAgent];
  // Changing the host's list tells the panel nothing. The focus event makes `useChatConnection`
  // look again, which it does only while no agent is ready and no setup is running.
  window.dispatchEvent(new Event("focus"));
  await expect.element(field).toBeEnabled();
});

test("a message that can't be sent comes back in front of what was typed since", async () => {
  // The real `reject` is put in here when the message is sent; until then a call does nothing.
  let fail = (_: Error) => {};
  host.answers = { "turn.send": () => new Promise((_, reject) => (fail = reject)) };
  await send("first");
  await field.fill("second");
  fail(new Error("This chat is still working — stop it or wait"));
  await has("This chat is still working — stop it or wait");
  await expect.element(field).toHaveValue("first\nsecond");
});

test("what somebody was writing waits for them, and for nobody else", async () => {
  onTestFinished(() => signInHere(null));
  signInHere("ada");
  await field.fill("Make it louder");
  // Signing out brings no user id, so the writer is still taken to be "ada" and the text stays.
  // Only a different id, such as "ben", clears it.
  signInHere(null);
  signInHere("ada");
  await expect.element(field).toHaveValue("Make it louder");
  signInHere("ben");
  await expect.element(field).toHaveValue("");
});

test("what can't be asked for at once waits in front of what somebody was writing", async () => {
  await expect.element(field).toBeEnabled();
  await field.fill("and make it loud");
  // The agents are known but none is ready, so the request below can't be sent and goes through
  // `offerText`, which joins it to the typed text with a line break.
  host.push({ type: "harnesses", harnesses: [{ ...readyAgent, status: "signed-out" }, missingAgent] });
  await has("Connect your AI");
  const id = addBox(stage.world, [100, 100, 200, 100], { scene: true });
  openChatForFrame({ frame: { id, name: "Opening" }, fresh: true, sendNow: "Clean up" });
  await expect.element(field).toHaveValue("Clean up\nand make it loud");
});

test("the chat is about a frame for as long as that is there", async () => {
  const { world } = stage;
  const id = addBox(world, [100, 100, 200, 100], { scene: true });
  openChatForFrame({ frame: { id, name: "Opening" }, fresh: true });
  const chip = page.getByTitle("Opening");
  await expect.element(chip).toBeVisible();
  deleteLayers(world, [id]);
  flushLiveReaders(world);
  await expect.element(chip).not.toBeInTheDocument();
  // Undo brings the layer back under the same id, and the frame context was never cleared, so the
  // chip returns by itself.
  world.history.undo();
  flushLiveReaders(world);
  await expect.element(chip).toBeVisible();
});
