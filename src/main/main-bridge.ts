import {
  MAIN_WIRE,
  type MainAnswer,
  type MainEvent,
  type MainEvents,
  type MainRequest,
  type MainRequestEnvelope,
  type MainResponseEnvelope,
} from "@contracts/channels";
import type { PageView, Sender, Store } from "../ground";

type Answering<Answer> = [Answer] extends [undefined] ? void | Promise<void> : Answer | Promise<Answer>;
/** Gets what the page sent, unchecked, and who sent it. A thrown error's message is the page's answer. */
export type RequestHandler<Answer = unknown> = (data: unknown, from: Sender) => Answer;
/** What answers pages, by channel. */
export type Handlers = {
  readonly [Channel in MainRequest]?: RequestHandler<Answering<MainAnswer<Channel>>>;
};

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

  handleAll(handlers: Handlers): void {
    for (const [channel, handler] of Object.entries(handlers)) this.handle(channel as MainRequest, handler);
  }

  /** Tells one page; nothing happens when it has gone. */
  emit<Channel extends MainEvent>(
    view: Pick<PageView, "tell"> | null | undefined,
    channel: Channel,
    data?: MainEvents[Channel],
  ): void {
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
