import type { Readable, Writable } from "node:stream";

type Params = Record<string, unknown>;
// biome-ignore lint/suspicious/noExplicitAny: the protocol's records are read where they arrive.
type Reply = any;
type Listener = (params: Reply) => void;

/** One page of the browser, or the browser itself. */
export class Session {
  private readonly listeners = new Map<string, Listener[]>();

  constructor(
    private readonly connection: DevTools,
    readonly id?: string,
  ) {}

  send(method: string, params: Params = {}): Promise<Reply> {
    return this.connection.send(method, params, this.id);
  }

  /** Another page or frame of the same browser. */
  other(id: string): Session {
    return this.connection.session(id);
  }

  on(method: string, listener: Listener): void {
    const present = this.listeners.get(method);
    if (present) present.push(listener);
    else this.listeners.set(method, [listener]);
  }

  /** One listener's failure keeps nothing from the others, nor what the browser has said since. */
  hear(method: string, params: Reply): void {
    for (const listener of this.listeners.get(method) ?? []) {
      try {
        listener(params);
      } catch (error) {
        console.error(`[ground] a listener to ${method} failed`, error);
      }
    }
  }
}

interface Waiting {
  method: string;
  sessionId?: string;
  resolve(result: Reply): void;
  reject(error: Error): void;
}

/** The DevTools protocol over the browser's pipe: texts that end in a zero byte. */
export class DevTools {
  readonly browser = new Session(this);
  private readonly sessions = new Map<string, Session>();
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private ended = "";

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
  ) {
    toBrowser.on("error", () => {});
    fromBrowser.on("error", () => {});
    let parts: Buffer[] = [];
    fromBrowser.on("data", (chunk: Buffer) => {
      let from = 0;
      for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, from)) {
        parts.push(chunk.subarray(from, end));
        const text = Buffer.concat(parts).toString();
        parts = [];
        from = end + 1;
        this.receive(JSON.parse(text));
      }
      if (from < chunk.length) parts.push(chunk.subarray(from));
    });
  }

  session(id: string): Session {
    let session = this.sessions.get(id);
    if (!session) this.sessions.set(id, (session = new Session(this, id)));
    return session;
  }

  send(method: string, params: Params, sessionId?: string): Promise<Reply> {
    if (this.ended) return Promise.reject(new Error(`${method}: ${this.ended}`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { method, resolve, reject, ...(sessionId && { sessionId }) });
      this.toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** Every open command, and every later one, fails with the reason. */
  end(reason: string): void {
    this.ended = reason;
    for (const { method, reject } of this.waiting.values()) reject(new Error(`${method}: ${reason}`));
    this.waiting.clear();
  }

  private receive(message: {
    id?: number;
    sessionId?: string;
    method: string;
    params: Reply;
    result: Reply;
    error?: { message: string };
  }) {
    if (message.id !== undefined) {
      const waiting = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`));
      else waiting?.resolve(message.result);
      return;
    }
    const session = message.sessionId ? this.sessions.get(message.sessionId) : this.browser;
    session?.hear(message.method, message.params);
    if (message.method === "Target.detachedFromTarget") this.forget(message.params.sessionId);
  }

  /** The browser answers nothing for a page that has gone. */
  private forget(gone: string) {
    this.sessions.delete(gone);
    for (const [id, { method, reject, sessionId }] of this.waiting) {
      if (sessionId !== gone) continue;
      this.waiting.delete(id);
      reject(new Error(`${method}: the page has gone`));
    }
  }
}
