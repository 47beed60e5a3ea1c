/*
 * Keeps up the talk between this process and the bridge script in a guest's document. `prepare`
 * installs the script and the binding `__guest` in a world of their own; after that, contexts that
 * come and go set and clear `present`, without which nothing is sent or heard. Messages go in as
 * evaluated calls and come out as payloads of the binding, while bytes take a road that lasts as
 * long as the document.
 */
import { ByteRoad } from "./byte-road";
import type { Session } from "./devtools";
import type { GuestHost, GuestLook } from "./guest";
import { guestScript, type ToGuest } from "./in-page/guest";
import type { KeyPress } from "./in-page/keyboard";
import { signalSource } from "./signal";

const BRIDGE_WORLD = "velk-guest";

/** The document that a guest's frame shows, once its bridge has begun. */
export class GuestDocument {
  private readonly sources = {
    message: signalSource<{ wire: string; data: unknown }>(),
    begun: signalSource(),
    ended: signalSource(),
  };
  readonly onMessage = this.sources.message.on;
  /** It hears, and has loaded nothing yet. */
  readonly onBegun = this.sources.begun.on;
  readonly onEnded = this.sources.ended.on;

  private session: Session | null = null;
  private present: { context: number; road: ByteRoad } | null = null;

  constructor(
    private readonly look: GuestLook,
    private readonly host: GuestHost,
  ) {}

  /** Before the first one. Frames inside the guest's have contexts of the same name, and none of them is `isOwn`. */
  async prepare(session: Session, isOwn: (origin: string, frame: string) => boolean): Promise<void> {
    this.session = session;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name !== BRIDGE_WORLD || !isOwn(context.origin, context.auxData.frameId)) return;
      // Closes the road of the document before, in case its end wasn't reported, so `onEnded`
      // comes before the next `onBegun`.
      this.drop();
      this.present = { context: context.id, road: new ByteRoad(() => this.offerRoad(), "out") };
      // Goes out before `onBegun`, so the claimed keys precede whatever its listeners send.
      this.say({ keys: this.host.claimed() });
      this.sources.begun.tell();
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      if (executionContextId === this.present?.context) this.drop();
    });
    session.on("Runtime.executionContextsCleared", () => this.drop());
    session.on("Runtime.bindingCalled", ({ executionContextId, payload }) => {
      if (executionContextId === this.present?.context) this.hear(payload);
    });
    // Comes after the listeners, because enabling the runtime reports contexts that exist already.
    await Promise.all([
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: "__guest", executionContextName: BRIDGE_WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        worldName: BRIDGE_WORLD,
        source: guestScript(this.look.bridgeScript, this.look.longestMessage),
      }),
    ]);
  }

  /** False when nobody hears it. */
  tell(wire: string, data?: unknown, bytes?: Uint8Array): boolean {
    if (!this.present) return false;
    if (bytes) this.present.road.pack(bytes);
    this.say({ wire, data, ...(bytes && { hasBytes: true }) });
    return true;
  }

  /**
   * Does nothing without a document; the next one gets the host's claimed keys when it begins.
   */
  claimKeys(keys: readonly KeyPress[]): void {
    this.say({ keys });
  }

  drop(): void {
    const { present } = this;
    if (!present) return;
    // Cleared before the signal, so a listener that calls `tell` gets false and a second `drop`
    // ends at once.
    this.present = null;
    present.road.close();
    this.sources.ended.tell();
  }

  /** Once its process has been broken into, the page can say anything here. */
  private hear(text: string) {
    const told = text.length <= this.look.longestMessage ? parseRecord(text) : null;
    if (!told) return;
    const { wire, data, key, focus } = told;
    if (typeof wire === "string") this.sources.message.tell({ wire, data });
    else if (typeof focus === "boolean") this.host.tellFocus(focus);
    else {
      // Passes on the host's own object, and only for a claimed press. Comparing as JSON needs the
      // same fields in the same order.
      const press = this.host.claimed().find((one) => JSON.stringify(one) === JSON.stringify(key));
      if (press) this.host.tellKey(press);
    }
  }

  private offerRoad() {
    if (this.present) this.say({ road: this.host.store.roadAddress(this.present.road) });
  }

  /**
   * Encoded twice: once as the message, once more as a string literal within the expression.
   * Failures are dropped, since the document can go at any moment.
   */
  private say(message: ToGuest) {
    if (!this.present) return;
    this.session
      ?.send("Runtime.evaluate", {
        expression: `__fromProcess(${JSON.stringify(JSON.stringify(message))})`,
        contextId: this.present.context,
        silent: true,
      })
      .catch(() => {});
  }
}

/**
 * Null for broken JSON and for plain values such as `7`.
 */
function parseRecord(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return value && typeof value === "object" ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}
