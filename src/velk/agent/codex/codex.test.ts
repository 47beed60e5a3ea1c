/*
 * Checks the Codex side of the chat: the prompt and arguments for a run, the shutting out of other
 * tool servers, the model list and the event reader. Most cases pass plain data to one function.
 * The lockdown case instead runs a small shell script in the agent's place, so it needs a system
 * with /bin/sh.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ItemEvent } from "@contracts/agent";
import { expect, it } from "vitest";
import { codexArgs, codexReferences } from "./codex";
import { codexLockdown, disableServersArgs } from "./lockdown";
import { codexModels } from "./models";
import { codexReader } from "./reader";

it("numbers the pictures of all attachments", () => {
  const image = { mediaType: "image/png", data: "QQ==" } as const;
  // Numbers run on across attachments: A has one picture and gets 1, B has three and gets 2 to 4.
  const references = [
    { label: "A", images: [image] },
    { label: "B", images: [image, image, image] },
  ];
  const { prompt, pictures } = codexReferences({ prompt: "Look", references });
  expect(prompt).toBe("Look\n\nThe attached images, in order:\nImage 1: A\nImages 2–4: B");
  expect(pictures).toHaveLength(4);
});

it("gives settings as the agent reads them, and a folder only to a new session", () => {
  // The quote in the argument and the line break in the instructions must come out escaped, or the
  // setting's value would end too early or break in two.
  const mcp = { command: "/My apps/velk", args: ['a"b'], env: { VELK_MCP_CLIENT: "velk-chat" } };
  const options = { resume: null, mcp, instructions: "One\nTwo", model: "default", cwd: "/w" };
  const args = codexArgs(options, ["--lock"], ["/w/01.png"]);
  expect(args.slice(0, 4)).toEqual(["exec", "--json", "--skip-git-repo-check", "--lock"]);
  expect(args).toContain('mcp_servers.velk.args=["a\\"b"]');
  expect(args).toContain('developer_instructions="One\\nTwo"');
  // The lone "-" stays last, after the folder and the pictures.
  expect(args.slice(-5)).toEqual(["-C", "/w", "--image", "/w/01.png", "-"]);
  // When resuming, the session id directly follows "resume", and no folder is given. A model other
  // than "default" adds -m.
  const resumed = codexArgs({ ...options, resume: "t", model: "m" }, [], []);
  expect(resumed.slice(0, 3)).toEqual(["exec", "resume", "t"]);
  expect(resumed).not.toContain("-C");
  expect(resumed.slice(-3)).toEqual(["-m", "m", "-"]);
});

it("leaves out the person's other tool servers", () => {
  // Velk's own server, the row without a name and the null give no arguments. The name with a dot
  // needs quotes, since a bare dot would separate two keys.
  const servers = [{ name: "velk" }, { name: "a.b" }, { name: "docs" }, {}, null];
  expect(disableServersArgs(`Servers: ${JSON.stringify(servers)}`)).toEqual([
    "-c",
    'mcp_servers."a.b".enabled=false',
    "-c",
    "mcp_servers.docs.enabled=false",
  ]);
  // Output without a readable list gives null, which differs from the empty array for a list with
  // no servers.
  for (const out of ["", "[", "{}"]) expect(disableServersArgs(out)).toBeNull();
});

it("leaves out a tool server that was added after the last turn", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velk-agent-"));
  const [agent, servers] = [join(folder, "agent"), join(folder, "servers.json")];
  // Prints the servers file when its first argument is "mcp", and "--json" otherwise. The mode
  // makes it executable.
  writeFileSync(agent, `#!/bin/sh\n[ "$1" = mcp ] && exec cat "${servers}"\necho "--json"\n`, {
    mode: 0o755,
  });
  // Rewrites the list before each call but keeps the agent's path, so an answer remembered from
  // the first call would fail the second check.
  const lockdown = (names: string[]) => {
    writeFileSync(servers, JSON.stringify(names.map((name) => ({ name }))));
    return codexLockdown(agent, { env: process.env } as Parameters<typeof codexLockdown>[1]);
  };
  expect(await lockdown([])).toEqual([]);
  expect(await lockdown(["docs"])).toEqual(["-c", "mcp_servers.docs.enabled=false"]);
  rmSync(folder, { recursive: true });
});

it("lists models that others took the place of last", () => {
  // The row with an upgrade comes first here and must end up last, marked as older. The hidden row
  // and the one without an id disappear. Without a display name the label comes from the id:
  // "gpt-5-codex" becomes "gpt-5 codex".
  const rows = [
    { id: "v-4-old", upgrade: "x" },
    { id: "secret", hidden: true },
    {},
    { id: "gpt-5-codex" },
    { id: "b", displayName: "B", isDefault: true },
  ];
  expect(codexModels(rows)).toEqual({
    models: [
      { id: "gpt-5-codex", label: "gpt-5 codex" },
      { id: "b", label: "B" },
      { id: "v-4-old", label: "v-4 old", older: true },
    ],
    defaultModel: "b",
  });
});

it("tells a turn from the agent's events", () => {
  const events: ItemEvent[] = [];
  const reader = codexReader((event) => events.push(event));
  for (const odd of [null, {}, { type: "item.started" }, { type: "item.completed", item: 3 }])
    reader.read(odd);
  reader.read({ type: "thread.started", thread_id: "t" });
  const done = (item: object) => reader.read({ type: "item.completed", item });
  const command = { id: "1", type: "command_execution", command: "ls" };
  reader.read({ type: "item.started", item: command });
  expect(reader.unfinished).toHaveLength(1);
  // The event says completed, but the error makes the item failed, and its message becomes the
  // output.
  done({ ...command, error: { message: "Not allowed" } });
  // The id is a number and is expected back as text. This call was never announced as started, yet
  // its completion alone must give a full item.
  const call = { id: 2, type: "mcp_tool_call", tool: "add_text", arguments: { text: "Hi" } };
  done({
    ...call,
    result: {
      content: [
        { type: "text", text: "a" },
        { type: "text", text: "b" },
      ],
    },
  });
  // This message must produce no notice, unlike the next one of the same type.
  done({ type: "error", message: "Under-development features enabled: x" });
  done({ type: "error", message: "Slow today" });
  reader.read({ type: "turn.completed" });
  // Leaves out the first event. The lengths must match as well, so exactly three events may follow
  // it.
  expect(events.slice(1).map((event) => "item" in event && event.item)).toMatchObject([
    { id: "1", title: "ls", status: "failed", output: "Not allowed" },
    {
      id: "2",
      name: "mcp__velk__add_text",
      title: "Add text",
      status: "done",
      detail: "text Hi",
      output: "a\nb",
    },
    { kind: "notice", text: "Slow today" },
  ]);
  expect([reader.session, reader.result?.ok, reader.unfinished]).toEqual(["t", true, []]);
  // Carries no message, so a fixed text is used, and it replaces the good result from before.
  reader.read({ type: "turn.failed" });
  expect(reader.result).toEqual({ ok: false, failure: "Codex failed" });
});
