import {
  MAIN_WIRE,
  type MainEvent,
  type MainRequest,
  type MainRequestEnvelope,
  type MainResponseEnvelope,
} from "@contracts/channels";
import type { PageView, Sender, Store } from "../ground";

/** Gets what the page sent, unchecked, and who sent it. A thrown error's message is the page's answer. */
export type RequestHandler = (data: unknown, from: Sender) => unknown;

const isRequest = (value: unknown): value is MainRequestEnvelope =>
  !!value &&
  typeof value === "object" &&
  typeof (value as MainRequestEnvelope).id === "string" &&
  typeof (value as MainRequestEnvelope).channel === "string";

/** The desktop process's end of the bridge: one handler for each channel. */
export class MainBridge {
  private readonly requestHandlers = new Map<string, RequestHandler>();
  private authorize: ((from: Sender) => boolean) | undefined;

  constructor(store: Pick<Store, "onWire">) {
    store.onWire(MAIN_WIRE.REQUEST, (message, from) => this.answer(message, from));
  }

  /** Whoever this refuses gets no answer at all. */
  setAuthorization(authorize: (from: Sender) => boolean): void {
    this.authorize = authorize;
  }

  handle(channel: MainRequest, handler: RequestHandler): void {
    this.requestHandlers.set(channel, handler);
  }

  /** Tells one page; nothing happens when it has gone. */
  emit(view: Pick<PageView, "tell"> | null | undefined, channel: MainEvent, data?: unknown): void {
    view?.tell(MAIN_WIRE.EVENT, { channel, data });
  }

  private async answer(message: unknown, from: Sender) {
    if (this.authorize && !this.authorize(from)) return;
    if (!isRequest(message)) return;
    const { id, channel, data } = message;
    let response: MainResponseEnvelope;
    try {
      const handler = this.requestHandlers.get(channel);
      if (!handler) throw new Error(`No handler for request "${channel}"`);
      response = { id, ok: true, data: await handler(data, from) };
    } catch (error) {
      response = { id, ok: false, error: error instanceof Error ? error.message : String(error) };
    }
    from.answer(MAIN_WIRE.RESPONSE, response);
  }
}
