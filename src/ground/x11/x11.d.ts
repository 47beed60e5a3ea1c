/** What this application calls of the X11 client, which comes without types. */
declare module "x11" {
  // Exactly the shape that `asked` turns into a promise: an error rejects, anything else resolves.
  type Answer<T> = (error: Error | null, reply: T) => void;

  // One type for all events; which fields are filled depends on the name.
  export interface XEvent {
    name: string;
    wid: number;
    /**
     * In notices about a window's changes this is the window itself, and `wid` the one where the
     * notice was selected. The top layer therefore looks here first.
     */
    wid1?: number;
    parent?: number;
    x: number;
    y: number;
    width: number;
    height: number;
    overrideRedirect?: boolean | number;
    keycode: number;
    /**
     * Modifier and lock bits in the low byte, pointer buttons above them.
     */
    buttons: number;
    detail: number;
  }

  export interface Tree {
    /**
     * From the lowest to the highest, so the last ones are on top.
     */
    children: number[];
  }
  export interface Attributes {
    /**
     * 0 is unmapped, 1 mapped inside an unmapped parent, 2 viewable.
     */
    mapState: number;
  }
  export interface Geometry {
    width: number;
    height: number;
  }
  export interface Pointer {
    /**
     * In pixels; the pointer's follower divides by the scale to get points.
     */
    rootX: number;
    rootY: number;
    keyMask: number;
  }
  export interface Picture {
    depth: number;
    data: Buffer;
  }

  interface Names {
    [name: string]: number;
  }

  export interface XClient {
    atoms: Names;
    stream: { on(event: "error", hear: () => void): void };
    /**
     * Must go up by one with each request written by hand, or later replies reach the wrong
     * reader.
     */
    seq_num: number;
    pack_stream: { put(request: Buffer): void; submit(flush?: boolean): void };
    /**
     * Keyed by request number: the first function decodes the reply, the second receives the
     * result.
     */
    replies: Record<number, [read: (reply: Buffer) => unknown, answer: Answer<never>]>;
    on(event: "event", hear: (event: XEvent) => void): void;
    on(event: "error" | "end", hear: () => void): void;
    off(event: "event", hear: (event: XEvent) => void): void;
    terminate(): void;
    require(extension: string, answer: Answer<unknown>): void;
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetAtomName(atom: number, answer: Answer<string>): void;
    /**
     * Type 0 accepts any type, and the length counts units of four bytes, so 100,000 allows
     * 400,000 bytes.
     */
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      from: number,
      length: number,
      answer: Answer<{ data?: Buffer }>,
    ): void;
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      bits: number,
      data: string | number[] | Buffer,
    ): void;
    QueryTree(window: number, answer: Answer<Tree>): void;
    GetWindowAttributes(window: number, answer: Answer<Attributes>): void;
    GetGeometry(window: number, answer: Answer<Geometry>): void;
    /**
     * Asking for 0, 0 of a window against the root gives its place on the desktop, without the
     * manager's frame.
     */
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      answer: Answer<{ destX: number; destY: number }>,
    ): void;
    ChangeWindowAttributes(window: number, attributes: Record<string, number>): void;
    /**
     * Only the fields that are given change, so a window can be restacked without being moved.
     */
    ConfigureWindow(window: number, to: Record<string, number>): void;
    QueryPointer(window: number, answer: Answer<Pointer>): void;
    /**
     * One row for each keycode from `first` on, holding the symbols that the key gives with
     * different modifiers.
     */
    GetKeyboardMapping(first: number, count: number, answer: Answer<number[][]>): void;
    /**
     * The callback's error is how `hold` learns that the key is taken.
     */
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      keycode: number,
      pointerMode: number,
      keyboardMode: number,
      answer: Answer<void>,
    ): void;
    /**
     * Keycode comes before modifiers here, the other way round than in `GrabKey`.
     */
    UngrabKey(window: number, keycode: number, modifiers: number): void;
    SendEvent(window: number, propagate: number, mask: number, event: object): void;
    /** What a program asks of the window manager about one of its windows. */
    SendClientMessage(to: number, window: number, kind: number, bits: number, data: number[]): void;
    SetInputFocus(window: number, revertTo: number): void;
    AllocID(): number;
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: number,
      depth: number,
      kind: number,
      visual: number,
      attributes: Record<string, number>,
    ): void;
    /**
     * The position counts from the new parent's corner. A mapped window is unmapped and mapped
     * again by the server on the way.
     */
    ReparentWindow(window: number, parent: number, x: number, y: number): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    GetImage(
      format: number,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: Answer<Picture>,
    ): void;
  }

  export interface Shape {
    Op: { Set: number };
    Kind: { Bounding: number; Input: number };
    /**
     * An empty list leaves no region at all: nothing visible for Bounding, no presses taken for
     * Input.
     */
    Rectangles(op: number, kind: number, window: number, x: number, y: number, parts: number[][]): void;
    /**
     * Bitmap 0 removes the shape, so the window has its default region again.
     */
    Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: number): void;
  }
  export interface Randr {
    /**
     * Given out by each server for itself, so a handwritten request has to read it from here.
     */
    majorOpcode: number;
    QueryVersion(major: number, minor: number, answer: Answer<unknown>): void;
  }
  export interface Fixes {
    CursorNotifyMask: { DisplayCursor: number };
    /**
     * A mask of 0 ends the notices.
     */
    SelectCursorInput(window: number, mask: number): void;
    GetCursorImage(answer: Answer<{ width: number; height: number; cursorImage: Buffer }>): void;
  }
  export interface XInput {
    AllMasterDevices: number;
    XISelectEvents(window: number, masks: { deviceId: number; mask: string[] }): void;
  }

  interface Connection {
    client: XClient;
    screen: { root: number; pixel_width: number; pixel_height: number }[];
  }
  const x11: {
    createClient(options: { display?: string }, answer: Answer<Connection>): void;
    eventMask: { SubstructureNotify: number; StructureNotify: number; PropertyChange: number };
    /**
     * Undefined for a name that the table lacks, which `hold` answers with false.
     */
    keySyms: Record<string, { code: number } | undefined>;
  };
  export default x11;
}
