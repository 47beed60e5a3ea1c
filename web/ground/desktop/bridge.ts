import {
  type DesktopBridge,
  MAIN_WIRE,
  type MainAnswer,
  type MainEvent,
  type MainEventEnvelope,
  type MainEvents,
  type MainQuestion,
  type MainRequest,
  type MainResponseEnvelope,
} from "@contracts/channels";

type EventHandler = (data: never) => void;

/** The desktop process's end in this page; an ordinary browser has none. */
export const desktopBridge = (): DesktopBridge | undefined =>
  (globalThis as { desktop?: DesktopBridge }).desktop;

/** A page's road to the desktop process. */
export class MainBridgeClient {
  private readonly pending = new Map<string, { resolve(data: unknown): void; reject(error: Error): void }>();
  private readonly eventHandlers = new Map<string, EventHandler>();
  private bound = false;

  private bind(desktop: DesktopBridge) {
    if (this.bound) return;
    this.bound = true;
    desktop.on(MAIN_WIRE.RESPONSE, (response: MainResponseEnvelope) => {
      const waiting = this.pending.get(response.id);
      if (!waiting) return;
      this.pending.delete(response.id);
      if (response.ok) waiting.resolve(response.data);
      else waiting.reject(new Error(response.error));
    });
    desktop.on(MAIN_WIRE.EVENT, ({ channel, data }: MainEventEnvelope) => {
      try {
        this.eventHandlers.get(channel)?.(data as never);
      } catch (error) {
        console.error("[main-bridge] handler for", channel, "threw", error);
      }
    });
  }

  /** Asks the desktop process; without an answer the promise stays open for the page's life. */
  call<Channel extends MainRequest>(
    channel: Channel,
    ...[data]: MainQuestion<Channel>
  ): Promise<MainAnswer<Channel>> {
    const desktop = desktopBridge();
    if (!desktop) return Promise.reject(new Error("Main bridge unavailable: not running in desktop"));
    this.bind(desktop);
    return new Promise((resolve, reject) => {
      const id = crypto.randomUUID();
      this.pending.set(id, { resolve: resolve as (data: unknown) => void, reject });
      desktop.send(MAIN_WIRE.REQUEST, { id, channel, data });
    });
  }

  /**
   * Hears an event. A channel has one handler in a page: a later one replaces it, so several listeners must
   * share a store. Answers the function that removes this handler.
   */
  handle<Channel extends MainEvent>(
    channel: Channel,
    handler: (data: MainEvents[Channel]) => void,
  ): () => void {
    const desktop = desktopBridge();
    if (!desktop) return () => {};
    this.bind(desktop);
    this.eventHandlers.set(channel, handler as EventHandler);
    return () => {
      if (this.eventHandlers.get(channel) === handler) this.eventHandlers.delete(channel);
    };
  }
}

export const mainBridgeClient = new MainBridgeClient();
