import { ByteRoad } from "./byte-road";
import type { Session } from "./devtools";
import type { ToDocument } from "./in-page/bridge";

export interface FrameDocument {
  context: number;
  mainFrame: boolean;
  road: ByteRoad;
  /** What ends the consent to each screen that it is about to see. */
  consents: (() => void)[];
}

/** The documents in a page's frames, as far as their bridges have begun, and what they are told. */
export class PageDocuments {
  /** That of the main frame. */
  main: FrameDocument | null = null;
  private readonly all = new Map<number, FrameDocument>();

  constructor(
    private readonly session: () => Session,
    /** Where a document opens its end of the road for bytes. */
    private readonly addressOf: (road: ByteRoad) => string,
  ) {}

  add(context: number, mainFrame: boolean): FrameDocument {
    const document: FrameDocument = {
      context,
      mainFrame,
      road: new ByteRoad(() => this.offerRoad(document)),
      consents: [],
    };
    this.all.set(context, document);
    if (mainFrame) this.main = document;
    return document;
  }

  find(context: number): FrameDocument | undefined {
    return this.all.get(context);
  }

  has(document: FrameDocument): boolean {
    return this.all.get(document.context) === document;
  }

  drop(context: number): void {
    const document = this.all.get(context);
    if (!document) return;
    this.all.delete(context);
    document.road.close();
    for (const end of document.consents) end();
    if (this.main === document) this.main = null;
  }

  dropAll(): void {
    for (const context of [...this.all.keys()]) this.drop(context);
  }

  /** A message on one of its wires, unless it has gone. */
  tell(document: FrameDocument, wire: string, data: unknown): void {
    if (this.has(document)) void this.say(document, { wire, data: document.road.pack(data) });
  }

  offerRoad(document: FrameDocument): void {
    void this.say(document, { road: this.addressOf(document.road) });
  }

  sayAll(message: ToDocument): void {
    for (const document of this.all.values()) void this.say(document, message);
  }

  async say(document: FrameDocument, message: ToDocument): Promise<void> {
    await this.session()
      .send("Runtime.evaluate", {
        expression: `__fromProcess(${JSON.stringify(JSON.stringify(message))})`,
        contextId: document.context,
        silent: true,
      })
      .catch(() => {});
  }
}
