/*
 * Runs the real panel and relay in a browser against a scripted host. What the relay sends to
 * Orvel lands in a handler here, which records it and answers through fromOrvel, so both ends of
 * the conversation are under the test's control. The host, the view id and the recorded messages
 * are shared by the tests and reset before each one, along with a new relay. The first test
 * follows a suggestion from the tool call to its acceptance, the second the ways in which a relay
 * request can end without an answer.
 */
import { ScriptedHost } from "@ai/assistant/chat/testing";
import { MAIN_CHANNELS } from "@contracts/channels";
import type { OrvelOrganiseIn } from "@contracts/orvel-organise";
import { show } from "@ui/kit/testing";
import "@ui/theme/theme.css";
import { createRoot, createSignal, Show } from "solid-js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { OrvelChatPanel } from "./chat-panel";
import { createOrganiseRelay, type OrganiseRelay } from "./relay";

const { AI_LINK_ATTACH, AI_LINK_CALL, AI_LINK_REPLY, ORVEL_ORGANISE, ORVEL_ORGANISE_SEND } = MAIN_CHANNELS;
/**
 * A data URL, since readPictures drops pictures given by any other address.
 */
const PICTURE = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
/**
 * Its first six digits matter: the plan below names this save as "sabcdef", the letter s followed
 * by them.
 */
const SAVE = "abcdef00-0000-4000-8000-000000000000";

const host = new ScriptedHost();
const [viewId, setViewId] = createSignal<string | null>("view");
/** What the tab asks of the Orvel page, which answers unless it is told not to. */
let asked: OrvelOrganiseIn[] = [];
let isAnswering = true;
/**
 * Keyed by operation. One that is not listed, such as "search", would be answered with ok and
 * undefined data.
 */
const ANSWERS: Record<string, unknown> = {
  library: { boards: [], items: [{ id: SAVE, title: "Sea", type: "image", boards: [] }], truncated: false },
  pictures: { [SAVE]: PICTURE },
};
const fromOrvel = (message: object, id = "view") => host.emit(ORVEL_ORGANISE, { id, message });
// Answers in a microtask, so the result arrives after the sending call has returned. With
// isAnswering off the message is still recorded and the request stays open.
host.others[ORVEL_ORGANISE_SEND] = ({ message }: { message: OrvelOrganiseIn }) => {
  asked.push(message);
  const answer = { kind: "result", id: message.id, ok: true, data: ANSWERS[message.op] };
  if (isAnswering) queueMicrotask(() => fromOrvel(answer));
  return true;
};

let relay: OrganiseRelay;
let closeRelay: () => void;
beforeEach(() => {
  asked = [];
  isAnswering = true;
  host.sent.length = 0;
  host.chats.clear();
  setViewId("view");
  // The root gives the relay an owner outside any component; its dispose function is kept so that
  // afterEach can end it.
  createRoot((dispose) => {
    relay = createOrganiseRelay(viewId);
    closeRelay = dispose;
  });
});
afterEach(() => {
  // The second test fakes the timers, and restoring them here works even if it fails half way.
  vi.useRealTimers();
  closeRelay();
});

test("what the assistant suggests is made with one press, also after the panel went to another place", async () => {
  const attached: unknown[] = [];
  const replies: { id: string; result?: { content: { text: string }[] }; error?: string }[] = [];
  host.others[AI_LINK_ATTACH] = (offer) => void attached.push(offer);
  host.others[AI_LINK_REPLY] = (reply) => void replies.push(reply);
  // The id joins the name and the number of replies so far, here "orvel_library-0",
  // "orvel_library-1" and "orvel_suggest-2". That is unique only while calls are awaited one after
  // another.
  const callTool = async (name: string, args = {}, project = "orvel:ann") => {
    const id = `${name}-${replies.length}`;
    host.emit(AI_LINK_CALL, { id, method: "call_tool", params: { name, arguments: args, project } });
    return vi.waitUntil(() => replies.find((reply) => reply.id === id));
  };
  // Flipping this removes one panel and mounts another, as when the chat moves between its
  // floating and its docked place.
  const [isDocked, setIsDocked] = createSignal(false);
  const panel = show(() => (
    <Show when={isDocked()} fallback={<OrvelChatPanel userId="ann" link={relay} />}>
      <OrvelChatPanel userId="ann" link={relay} docked />
    </Show>
  ));
  const field = page.getByLabelText("Message your AI");
  await expect.element(field).toBeEnabled();
  await page.getByRole("button", { name: "Suggest boards for my saves" }).click();
  await vi.waitUntil(() => host.chats.get("chat-1"));
  expect(host.sent).toMatchObject([{ projectId: "orvel:ann", text: "Suggest boards for my saves" }]);

  expect((await callTool("orvel_library", {}, "orvel:bob")).error).toBe(
    "This chat belongs to another Velk window. Nothing was changed.",
  );
  await callTool("orvel_library");
  const plan = { summary: "S", create: [{ name: "By the sea", items: ["sabcdef"] }] };
  const output = (await callTool("orvel_suggest", plan)).result!.content[0]!.text;
  // The panel finds the plan by the end of the tool's name and by the mark in its output, so the
  // real output from the call above is passed on when the step is done.
  const step = { id: "a", kind: "tool", name: "mcp__velk__orvel_suggest", title: "Orvel suggest" } as const;
  host.start("chat-1", { ...step, status: "running" });
  await expect.element(page.getByText("Suggesting boards")).toBeVisible();
  host.complete("chat-1", { ...step, status: "done", output });
  host.complete("chat-1", { id: "b", kind: "assistant", text: "Shall I?" });
  host.finish("chat-1");
  await expect.element(page.getByText("By the sea")).toBeVisible();
  await vi.waitUntil(() => panel.querySelector(`img[src="${PICTURE}"]`));

  await field.fill("half a sentence");
  setIsDocked(true);
  await expect.element(field).toHaveValue("half a sentence");
  // Moving the panel must not report the tools as gone. That message is expected only at the end,
  // after the panel is disposed.
  expect(attached.filter((offer) => !(offer as { on: boolean }).on)).toEqual([]);
  await page.getByRole("button", { name: "Make these boards" }).click();
  await vi.waitUntil(() => host.sent.length === 2);
  expect(host.sent[1]).toMatchObject({ chatId: "chat-1", text: "Yes, make these boards." });
  await expect.element(field).toHaveValue("half a sentence");
  await expect.element(page.getByRole("button", { name: "Make these boards" })).not.toBeInTheDocument();

  // The turn has to end first, because nothing can be sent while the chat is running.
  host.finish("chat-1");
  host.answers = { "turn.send": () => Promise.reject(new Error("No room left")) };
  await field.click();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("No room left")).toBeVisible();
  await expect.element(field).toHaveValue("half a sentence");
  panel.dispose();
  await vi.waitUntil(() => (attached.at(-1) as { on: boolean }).on === false);
});

test("a request ends with its answer, with the page it went to, or with a word about what may go on", async () => {
  // Turns a rejection into its message, so a request that wrongly succeeds shows up as a different
  // text.
  const failure = (request: Promise<unknown>) => request.then(String, ({ message }: Error) => message);
  isAnswering = false;
  const first = failure(relay.ask("search", { query: "sea" }));
  fromOrvel({ kind: "dock", rect: { x: 1, y: 2, width: 300, height: 400 } });
  // Comes from a view that is not the current one, so the count of open requests must stay at 0.
  fromOrvel({ kind: "open" }, "another view");
  expect([relay.dock()?.width, relay.openRequest()]).toEqual([300, 0]);
  setViewId("next");
  expect(relay.dock()).toBeNull();
  expect(await first).toBe("Orvel reopened. Read the library again.");

  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const late = [failure(relay.ask("library")), failure(relay.ask("propose", {}))];
  // At 20 seconds the reading has given up, while the change is given until 170 in all. Its
  // message differs because Orvel may still be carrying it out.
  vi.advanceTimersByTime(20_000);
  expect(await late[0]).toBe("Orvel did not answer in time. Try again.");
  vi.advanceTimersByTime(150_000);
  expect(await late[1]).toMatch(/^The change is still running in Orvel/);
  // A result that comes after its request has ended must do no harm.
  fromOrvel({ kind: "result", id: asked.at(-1)!.id, ok: true }, "next");

  // The timers are still faked and nobody advances them, so this refusal has to come without
  // waiting for one.
  setViewId(null);
  expect(await failure(relay.ask("library"))).toMatch(/^Orvel is not open/);
});
