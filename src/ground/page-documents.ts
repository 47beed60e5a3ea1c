import { randomBytes } from "node:crypto";
import { ByteRoad } from "./byte-road";
import type { Session } from "./devtools";
import { bridgeScript, type FromDocument, type ToDocument } from "./in-page/bridge";
import type { KeyPress } from "./in-page/keyboard";
import { type Crossing, pageScript } from "./in-page/page";

export interface FrameDocument {
  context: number;
  mainFrame: boolean;
  road: ByteRoad;
  /** What ends the consent to each screen that it is about to see. */
  consents: (() => void)[];
}

/** What a document says that concerns more than its bridge. */
export type Said = Exclude<FromDocument, { want: "road" } | { picking: boolean }>;

interface DocumentsHost {
  /** Whether the frame is the page's main one. */
  isMain(frame: string): boolean;
  /** Where a document opens its end of the road for bytes. */
  addressOf(road: ByteRoad): string;
  hear(document: FrameDocument, said: Said): void;
}

export const BRIDGE_WORLD = "velk-bridge";

/** The documents in a page's frames, as far as their bridges have begun: what they say, and what they are told. */
export class PageDocuments {
  /** That of the main frame. */
  main: FrameDocument | null = null;
  /** What the person presses there is not for the page. */
  claimed: readonly KeyPress[] = [];
  private readonly all = new Map<number, FrameDocument>();
  private session!: Session;

  constructor(private readonly host: DocumentsHost) {}

  /** Everything that must stand before the page's first document. */
  async prepare(
    session: Session,
    windowed: boolean,
    { bridgeScript: script, startArgs = [] }: { bridgeScript?: string; startArgs?: readonly string[] },
  ): Promise<void> {
    this.session = session;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name === BRIDGE_WORLD) this.add(context.id, this.host.isMain(context.auxData.frameId));
    });
    session.on("Runtime.executionContextDestroyed", (told) => this.drop(told.executionContextId));
    session.on("Runtime.executionContextsCleared", () => this.dropAll());
    session.on("Runtime.bindingCalled", (told) => {
      const document = this.all.get(told.executionContextId);
      if (document && told.name === "__ground") void this.take(document, JSON.parse(told.payload));
    });
    const crossing: Crossing = {
      toBridge: randomBytes(12).toString("hex"),
      toPage: randomBytes(12).toString("hex"),
      windowed,
    };
    await Promise.all([
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: "__ground", executionContextName: BRIDGE_WORLD }),
      session.send("Page.setInterceptFileChooserDialog", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        worldName: BRIDGE_WORLD,
        source: bridgeScript(crossing, startArgs, script),
      }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: pageScript(crossing) }),
    ]);
  }

  has(document: FrameDocument): boolean {
    return this.all.get(document.context) === document;
  }

  dropAll(): void {
    for (const context of [...this.all.keys()]) this.drop(context);
  }

  claimKeys(keys: readonly KeyPress[]): void {
    this.claimed = keys;
    void this.sayToMain({ keys: [...keys] });
  }

  /** A message on one of its wires, unless it has gone. */
  tell(document: FrameDocument, wire: string, data: unknown): void {
    if (this.has(document)) void this.say(document, { wire, data: document.road.pack(data) });
  }

  async sayToMain(message: ToDocument): Promise<void> {
    if (this.main) await this.say(this.main, message);
  }

  sayAll(message: ToDocument): void {
    for (const document of this.all.values()) void this.say(document, message);
  }

  async say(document: FrameDocument, message: ToDocument): Promise<void> {
    await this.session
      .send("Runtime.evaluate", {
        expression: `__fromProcess(${JSON.stringify(JSON.stringify(message))})`,
        contextId: document.context,
        silent: true,
      })
      .catch(() => {});
  }

  private add(context: number, mainFrame: boolean) {
    const document: FrameDocument = {
      context,
      mainFrame,
      road: new ByteRoad(() => this.offerRoad(document)),
      consents: [],
    };
    this.all.set(context, document);
    if (!mainFrame) return;
    this.main = document;
    if (this.claimed.length) void this.say(document, { keys: [...this.claimed] });
  }

  private drop(context: number) {
    const document = this.all.get(context);
    if (!document) return;
    this.all.delete(context);
    document.road.close();
    for (const end of document.consents) end();
    if (this.main === document) this.main = null;
  }

  private async take(document: FrameDocument, told: FromDocument) {
    if ("want" in told) this.offerRoad(document);
    else if ("picking" in told) {
      await this.session
        .send("Page.setInterceptFileChooserDialog", { enabled: !told.picking })
        .catch(() => {});
      if (told.picking) void this.say(document, { mayPick: true });
    } else this.host.hear(document, told);
  }

  private offerRoad(document: FrameDocument) {
    void this.say(document, { road: this.host.addressOf(document.road) });
  }
}
