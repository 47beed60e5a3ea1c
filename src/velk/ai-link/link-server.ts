import { randomBytes, randomUUID } from "node:crypto";
import { chmod, mkdir } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join } from "node:path";
import { type AiLinkCall, type AiLinkReply, CHAT_CLIENT } from "@contracts/ai-link";
import { MAIN_CHANNELS } from "@contracts/channels";
import { DESKTOP_CHANNEL } from "../../brand";
import type { MainBridge } from "../../main/main-bridge";
import { type Owner, watchPages } from "../pages";
import { replaceFile } from "./replace-file";

const STAGING = DESKTOP_CHANNEL === "staging";
const PREFERRED_PORT = STAGING ? 47319 : 47318;
/** In the person's home folder: where the running application listens, and the word that it lets in. */
export const AI_LINK_FILE = join(".velk", STAGING ? "ai-link-staging.json" : "ai-link.json");
/** The longest that a tab may take for one answer. */
export const CALL_TIMEOUT_MS = 180_000;
const OWN_HOST = /^(127\.0\.0\.1|localhost)(:\d+)?$/;
/** In characters. */
const MAX_BODY = 8 * 1024 * 1024;

const NO_PROJECT = "No Velk project is connected. Open the project in Velk, then try again.";
const PROJECT_GONE =
  "The Velk window this chat works in is closed or no longer connected. Open it again in Velk, then try again.";
const TAB_GONE =
  "The Velk window working on this step closed or let go of the link before answering. The step may or may not have been applied — check (get_frame / get_layer_records) before trying again.";

const STOPPED = "The person has stopped this answer. Nothing was changed.";

export type LinkPage = Owner & Parameters<MainBridge["emit"]>[0];

interface AiLinkTarget {
  page: LinkPage;
  projectId: string;
  onlyChat: boolean;
}

interface WaitingCall {
  page: LinkPage;
  complete(reply: Omit<AiLinkReply, "id">): void;
}

/** Passes what outside assistants ask on this machine to the tab that shows the project, and its answer back. */
export class AiLinkServer {
  private readonly token = randomBytes(24).toString("base64url");
  private readonly server = createServer((request, response) => this.onRequest(request, response));
  /** Tabs that offer their project, the newest last. */
  private targets: AiLinkTarget[] = [];
  private readonly watch = watchPages<LinkPage>((page) => {
    this.targets = this.targets.filter((target) => target.page !== page);
    this.failPendingOf(page);
  });
  private readonly waiting = new Map<string, WaitingCall>();

  constructor(
    private readonly bridge: Pick<MainBridge, "emit">,
    private readonly linkFile: string,
    /** Whether the application's own chat is at work in a project, with this turn. */
    private readonly isAnswering: (projectId: unknown, turnKey: unknown) => boolean,
  ) {}

  /** Resolves when assistants can find it, or never will. */
  start(port: number = PREFERRED_PORT): Promise<void> {
    return new Promise((done) => {
      this.server.on("error", (error: NodeJS.ErrnoException) => {
        if (error.code === "EADDRINUSE") this.server.listen(0, "127.0.0.1");
        else {
          console.error("[ai-link] server error", error);
          done();
        }
      });
      this.server.on("listening", () =>
        this.writeLinkFile()
          .catch((error) => console.error("[ai-link] assistants can't find Velk:", error))
          .then(done),
      );
      this.server.listen(port, "127.0.0.1");
    });
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  /** A tab's project is open to assistants from now on, or no longer. */
  attach(page: LinkPage, on: boolean, projectId: string, onlyChat = false): void {
    const before = this.targets.find((target) => target.page === page);
    this.targets = this.targets.filter((target) => target.page !== page);
    if (before && !(on && before.projectId === projectId)) this.failPendingOf(page);
    if (!on || page.gone) return;
    this.targets.push({ page, projectId, onlyChat });
    this.watch(page);
  }

  reply(page: LinkPage, { id, ...reply }: AiLinkReply): void {
    const call = this.waiting.get(id);
    if (call?.page !== page) return;
    this.waiting.delete(id);
    call.complete(reply);
  }

  private failPendingOf(page: LinkPage) {
    for (const [id, call] of this.waiting) if (call.page === page) this.reply(page, { id, error: TAB_GONE });
  }

  private async writeLinkFile() {
    const folder = dirname(this.linkFile);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    // It may be older and open to others.
    await chmod(folder, 0o700);
    const { port } = this.server.address() as AddressInfo;
    const link = { url: `http://127.0.0.1:${port}`, token: this.token, pid: process.pid };
    await replaceFile(this.linkFile, JSON.stringify(link, null, 2));
  }

  /** Never another project's tab than the one that is named, nor one that doesn't let this client in. */
  private targetFor({ project, client }: AiLinkCall["params"] = {}): AiLinkTarget | undefined {
    const isNamed = typeof project === "string" && project !== "";
    return this.targets.findLast(
      ({ projectId, onlyChat }) =>
        (!isNamed || projectId === project) && (!onlyChat || client === CHAT_CLIENT),
    );
  }

  private onRequest(request: IncomingMessage, response: ServerResponse) {
    const answer = (status: number, body: object) => {
      response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
    };
    const { method, url, headers } = request;
    // A page whose name is led to this machine names no origin when it only reads.
    if (headers.origin !== undefined || !OWN_HOST.test(headers.host ?? ""))
      return answer(403, { error: "Browsers may not call the Velk AI link." });
    if (method === "GET" && url === "/status") {
      const target = this.targetFor();
      return answer(200, { connected: !!target, projectId: target?.projectId ?? null });
    }
    if (method !== "POST" || url !== "/call") return answer(404, { error: "POST /call" });
    if (headers.authorization !== `Bearer ${this.token}`) return answer(401, { error: "Bad token" });
    let text = "";
    request.setEncoding("utf8");
    request.on("data", (piece: string) => {
      text += piece;
      if (text.length > MAX_BODY) request.destroy();
    });
    request.on("error", () => {});
    request.on("end", () => {
      const call = parseCall(text);
      if (call) this.forward(call, answer);
      else answer(400, { error: "Body must be JSON" });
    });
  }

  private forward(call: Omit<AiLinkCall, "id">, answer: (status: number, body: object) => void) {
    const { turn, ...params } = call.params;
    const { project, client } = params;
    // It was on its way when the person stopped the answer.
    if (client === CHAT_CLIENT && call.method === "call_tool" && !this.isAnswering(project, turn))
      return answer(409, { error: STOPPED });
    const target = this.targetFor(params);
    if (!target) return answer(503, { error: project ? PROJECT_GONE : NO_PROJECT });
    const id = randomUUID();
    const timeout = setTimeout(() => {
      this.waiting.delete(id);
      answer(504, { error: "Velk did not answer in time." });
    }, CALL_TIMEOUT_MS);
    this.waiting.set(id, {
      page: target.page,
      complete(reply) {
        clearTimeout(timeout);
        if (reply.error) answer(400, { error: reply.error });
        else answer(200, { result: reply.result });
      },
    });
    this.bridge.emit(target.page, MAIN_CHANNELS.AI_LINK_CALL, { ...call, id, params } satisfies AiLinkCall);
  }
}

/** Null for what is no call. */
function parseCall(text: string): Omit<AiLinkCall, "id"> | null {
  let body: { method?: unknown; params?: unknown } | null;
  try {
    body = JSON.parse(text || "{}");
  } catch {
    return null;
  }
  if (!body || typeof body !== "object") return null;
  const { method = "", params } = body;
  return {
    method: typeof method === "string" ? method : JSON.stringify(method),
    params: params && typeof params === "object" ? (params as AiLinkCall["params"]) : {},
  };
}
