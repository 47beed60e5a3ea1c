import { spawn } from "node:child_process";
import { pause } from "./talk.mjs";

const START_LIMIT_MS = 10_000;

/**
 * Starts a tool server and speaks the Model Context Protocol with it.
 * @param {{ command: string, args: string[], env: Record<string, string> }} server
 */
export async function startToolServer({ command, args, env }) {
  const child = spawn(command, args, { env: { ...process.env, ...env }, stdio: ["pipe", "pipe", "inherit"] });
  /** @type {Map<number, (answer: any) => void>} */
  const waiting = new Map();
  let asked = 0;
  let isClosed = false;
  let unfinished = "";
  const close = () => {
    isClosed = true;
    for (const answer of waiting.values()) answer({ error: { message: "The tool server has ended." } });
    waiting.clear();
  };
  child.on("error", close);
  child.on("close", close);
  child.stdin.on("error", () => {});
  child.stdout.setEncoding("utf8").on("data", (piece) => {
    const lines = (unfinished + piece).split("\n");
    unfinished = lines.pop() ?? "";
    for (const line of lines) {
      const message = JSON.parse(line);
      waiting.get(message.id)?.(message);
      waiting.delete(message.id);
    }
  });
  /** @param {object} message */
  const send = (message) => child.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  /** @param {string} method @param {object} params @returns {Promise<any>} */
  const ask = (method, params) =>
    new Promise((answer) => {
      if (isClosed) return answer({ error: { message: "The tool server has ended." } });
      const id = ++asked;
      waiting.set(id, answer);
      send({ id, method, params });
    });

  const hello = {
    protocolVersion: "2025-06-18",
    capabilities: {},
    clientInfo: { name: "stand-in", version: "1" },
  };
  const welcome = await Promise.race([ask("initialize", hello), pause(START_LIMIT_MS, { error: {} })]);
  if (!welcome.error) send({ method: "notifications/initialized" });
  return {
    isConnected: !welcome.error,
    /** @param {string} name @param {object} input @returns {Promise<{ content: any[], isError?: boolean }>} */
    async call(name, input) {
      const { result, error } = await ask("tools/call", { name, arguments: input });
      return result ?? { content: [{ type: "text", text: error.message }], isError: true };
    },
    stop() {
      child.stdin.end();
    },
  };
}
