/**
 * The functions of this file run inside pages, as texts: they may use nothing but their own arguments and what
 * every page has.
 *
 * Bytes leave and reach a page's own world directly on a socket, because each crossing between worlds copies
 * them; the message that crosses holds a ticket in their place.
 */

export interface Crossing {
  /** The secret names of the events by which the two worlds of a document speak. */
  toBridge: string;
  toPage: string;
  /**
   * The browser shows the page in a window of its own, which a person may close past the application. The page's
   * own file pickers show the system's dialogs there; else they answer as if canceled.
   */
  windowed: boolean;
}

/**
 * How a page gets the picture of a screen: an area of the whole desktop, in pixels; by the system's own dialog; drawn,
 * where there is no screen; or not at all.
 */
export type Capture =
  | { desktop: { x: number; y: number; width: number; height: number } }
  | { drawn: { width: number; height: number } }
  | "system"
  | null;

export type ToBridge =
  | { hello: true }
  | { road: true }
  | { picking: boolean }
  | { capturing: boolean }
  | { fn: number; args: unknown[] };

export type ToPage =
  | { expose: string; members: Record<string, unknown> }
  | { run: number; args: unknown[] }
  | { road: string }
  | { mayPick: true }
  | { capture: Capture }
  | { screenGone: true }
  /** Where the filmed part begins from now on; null while there is nothing to film. */
  | { filmAt: { x: number; y: number } | null }
  | { result: unknown }
  | { error: string };

/** In the page's own world, before its scripts: builds what the bridge script exposes. */
export function pageRuntime({ toBridge, toPage, windowed }: Crossing) {
  // The page may replace any of these later.
  const { freeze, entries, fromEntries, getPrototypeOf, defineProperty, prototype } = Object;
  const SocketType = WebSocket;
  const EventType = CustomEvent;
  const fire = dispatchEvent.bind(window);
  const say = (detail: ToBridge) => fire(new EventType(toBridge, { detail }));

  let socket: WebSocket | null = null;
  let roadAsked = false;
  let unsent: (string | ArrayBufferView<ArrayBuffer>)[] = [];
  const arrived = new Map<number, Uint8Array>();
  const awaited = new Map<number, (bytes: Uint8Array) => void>();

  const askRoad = () => {
    if (roadAsked) return;
    roadAsked = true;
    say({ road: true });
  };
  const openRoad = (address: string) => {
    roadAsked = true;
    const opening = new SocketType(address);
    opening.binaryType = "arraybuffer";
    let ticket = 0;
    opening.onopen = () => {
      socket = opening;
      for (const part of unsent) opening.send(part);
      unsent = [];
    };
    opening.onmessage = ({ data }) => {
      if (typeof data === "string") {
        ticket = Number(data);
        return;
      }
      const bytes = new Uint8Array(data);
      const take = awaited.get(ticket);
      awaited.delete(ticket);
      if (take) take(bytes);
      else arrived.set(ticket, bytes);
    };
    opening.onclose = () => {
      socket = null;
      roadAsked = false;
    };
  };
  const post = (part: string | ArrayBufferView<ArrayBuffer>) => {
    if (socket) {
      socket.send(part);
      return;
    }
    // The caller may reuse its buffer before the road is open.
    unsent.push(
      typeof part === "string" ? part : new Uint8Array(part.buffer, part.byteOffset, part.byteLength).slice(),
    );
    askRoad();
  };

  let lastTicket = 0;
  /** The same data with tickets in place of its byte arrays. */
  const pack = (value: unknown): unknown => {
    if (value instanceof ArrayBuffer) return pack(new Uint8Array(value));
    if (ArrayBuffer.isView(value)) {
      post(String(++lastTicket));
      post(value as ArrayBufferView<ArrayBuffer>);
      return { $ticket: lastTicket };
    }
    if (Array.isArray(value)) return value.map(pack);
    if (value && typeof value === "object" && getPrototypeOf(value) === prototype) {
      return fromEntries(entries(value).map(([key, part]) => [key, pack(part)]));
    }
    return value;
  };
  /** Puts the byte arrays back; a promise only while some are still on their way. */
  const unpack = (value: unknown): unknown => {
    const late: Promise<void>[] = [];
    const fill = (holder: Record<string, unknown>, key: string) => {
      const part = holder[key] as { $ticket?: number } | null;
      if (!part || typeof part !== "object" || part instanceof Uint8Array) return;
      const ticket = part.$ticket;
      if (typeof ticket !== "number") {
        for (const inner of Object.keys(part)) fill(part as Record<string, unknown>, inner);
        return;
      }
      const bytes = arrived.get(ticket);
      arrived.delete(ticket);
      if (bytes) holder[key] = bytes;
      else {
        late.push(
          new Promise((done) =>
            awaited.set(ticket, (found) => {
              holder[key] = found;
              done();
            }),
          ),
        );
      }
    };
    const whole = { value };
    fill(whole, "value");
    return late.length ? Promise.all(late).then(() => whole.value) : whole.value;
  };

  const callbacks = new Map<number, (...args: unknown[]) => void>();
  let lastCallback = 0;
  let answer: ToPage | null = null;
  const stub =
    (fn: number) =>
    (...args: unknown[]): unknown => {
      answer = null;
      say({
        fn,
        args: args.map((argument) => {
          if (typeof argument !== "function") return pack(argument);
          callbacks.set(++lastCallback, argument as () => void);
          return { $callback: lastCallback };
        }),
      });
      // The other world has answered before the event's dispatch returns.
      const given = answer as ToPage | null;
      answer = null;
      if (given && "error" in given) throw new Error(given.error);
      return given && "result" in given ? real(given.result) : undefined;
    };
  const real = (value: unknown) => {
    const fn = (value as { $fn?: number } | null)?.$fn;
    return typeof fn === "number" ? stub(fn) : value;
  };

  /** While something is asked, what is typed is for the dialog, not for the page. */
  const withoutKeys = async <T>(action: () => Promise<T>): Promise<T> => {
    const swallow = (event: Event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const kinds = ["keydown", "keypress", "keyup"];
    for (const kind of kinds) addEventListener(kind, swallow, true);
    try {
      return await action();
    } finally {
      for (const kind of kinds) removeEventListener(kind, swallow, true);
    }
  };

  // The process takes over file inputs to learn the chosen paths. It must let go while a picker of the page's own
  // is open.
  const waitingPicks: (() => void)[] = [];
  const pages = window as unknown as Record<string, ((...args: unknown[]) => Promise<unknown>) | undefined>;
  for (const name of windowed ? ["showOpenFilePicker", "showSaveFilePicker", "showDirectoryPicker"] : []) {
    const show = pages[name]?.bind(window);
    if (!show) continue;
    pages[name] = (...args) =>
      withoutKeys(async () => {
        await new Promise<void>((ready) => {
          waitingPicks.push(ready);
          say({ picking: true });
        });
        return show(...args).finally(() => say({ picking: false }));
      });
  }

  const devices = navigator.mediaDevices as MediaDevices | undefined;
  const waitingCaptures: ((how: Capture) => void)[] = [];
  const endsOfFilms = new Set<() => void>();
  const stills = new Set<() => void>();
  /** Until the process knows of a window that has vanished, and has said so. */
  const VANISHED_MS = 150;
  let filmAt: { x: number; y: number } | null | undefined;
  if (devices?.getDisplayMedia) {
    const askSystem = devices.getDisplayMedia.bind(devices);
    const askDevice = devices.getUserMedia.bind(devices);
    const { MediaStreamTrackProcessor: Processor, MediaStreamTrackGenerator: Generator } =
      window as unknown as {
        MediaStreamTrackProcessor: new (from: { track: MediaStreamTrack }) => { readable: ReadableStream };
        MediaStreamTrackGenerator: new (of: {
          kind: "video";
        }) => MediaStreamTrack & {
          writable: WritableStream;
        };
      };
    const openDesktop = async () => {
      const mandatory = {
        chromeMediaSource: "screen",
        maxWidth: 16384,
        maxHeight: 16384,
        minFrameRate: 60,
        maxFrameRate: 60,
      };
      const wanted = { video: { mandatory } } as unknown as MediaStreamConstraints;
      // The engine asks whether to share the screen; the process answers with a key that no page may hear.
      const [track] = (await withoutKeys(() => askDevice(wanted))).getVideoTracks();
      return track!;
    };
    /** Colours have half as many pixels, so that an area begins and ends on even ones. */
    const cut = (track: MediaStreamTrack, area: { x: number; y: number; width: number; height: number }) => {
      const even = (length: number) => Math.floor(length / 2) * 2;
      const visibleRect = {
        x: even(area.x),
        y: even(area.y),
        width: even(area.width),
        height: even(area.height),
      };
      const size = { displayWidth: visibleRect.width, displayHeight: visibleRect.height };
      const output = new Generator({ kind: "video" });
      // Of a window that vanishes, the newest picture may show what lay behind it. The one before stays instead.
      const last: VideoFrame[] = [];
      let keptAt = 0;
      let latest = 0;
      const keep = (picture: VideoFrame) => {
        latest = picture.timestamp;
        if (!filmAt || performance.now() - keptAt < VANISHED_MS) return;
        keptAt = performance.now();
        last.push(picture.clone());
        if (last.length > 2) last.shift()!.close();
      };
      let controller: TransformStreamDefaultController<VideoFrame> | undefined;
      const standStill = () => {
        if (last[0]) controller?.enqueue(new VideoFrame(last[0], { timestamp: latest + 1 }));
      };
      stills.add(standStill);
      const part = new TransformStream<VideoFrame, VideoFrame>({
        start(next) {
          controller = next;
        },
        transform(frame, next) {
          try {
            if (filmAt === null) return;
            const isWhole =
              frame.codedWidth === visibleRect.width && frame.codedHeight === visibleRect.height;
            if (filmAt) {
              const inside = (at: number, most: number) => even(Math.max(0, Math.min(at, most)));
              visibleRect.x = inside(filmAt.x, frame.codedWidth - visibleRect.width);
              visibleRect.y = inside(filmAt.y, frame.codedHeight - visibleRect.height);
            }
            const picture = isWhole ? frame.clone() : new VideoFrame(frame, { visibleRect, ...size });
            keep(picture);
            next.enqueue(picture);
          } finally {
            frame.close();
          }
        },
      });
      const stop = output.stop.bind(output);
      output.stop = () => {
        stop();
        track.stop();
      };
      const ending = new AbortController();
      const end = () => ending.abort();
      endsOfFilms.add(end);
      new Processor({ track }).readable
        .pipeThrough(part)
        .pipeTo(output.writable, { signal: ending.signal })
        // The page has stopped the picture, or the screen has gone.
        .catch(() => {})
        .finally(() => {
          endsOfFilms.delete(end);
          stills.delete(standStill);
          for (const picture of last.splice(0)) picture.close();
          track.stop();
          if (output.readyState === "live") {
            stop();
            output.dispatchEvent(new Event("ended"));
          }
        });
      return output;
    };
    /** Without a screen: a clock that runs, so that each picture differs. */
    const draw = ({ width, height }: { width: number; height: number }) => {
      const canvas = document.createElement("canvas");
      Object.assign(canvas, { width, height });
      const context = canvas.getContext("2d")!;
      const [track] = canvas.captureStream(30).getVideoTracks();
      const timer = setInterval(() => {
        if (track!.readyState === "ended") return clearInterval(timer);
        const now = Date.now();
        context.fillStyle = "#204060";
        context.fillRect(0, 0, width, height);
        context.fillStyle = "#ffffff";
        context.fillRect(((now % 2000) / 2000) * width, height / 3, width / 20, height / 3);
      }, 33);
      return track!;
    };
    defineProperty(devices, "getDisplayMedia", {
      configurable: true,
      writable: true,
      value: async (options?: DisplayMediaStreamOptions) => {
        const how = await new Promise<Capture>((told) => {
          waitingCaptures.push(told);
          say({ capturing: true });
        });
        if (!how) throw new DOMException("Permission denied", "NotAllowedError");
        filmAt = undefined;
        if (how === "system") return askSystem(options);
        if ("drawn" in how) return new MediaStream([draw(how.drawn)]);
        try {
          return new MediaStream([cut(await openDesktop(), how.desktop)]);
        } finally {
          say({ capturing: false });
        }
      },
    });
  }

  addEventListener(
    toPage,
    (event) => {
      event.stopImmediatePropagation();
      const told = (event as CustomEvent<ToPage>).detail;
      if ("expose" in told) {
        if (told.expose in window) return;
        defineProperty(window, told.expose, {
          value: freeze(fromEntries(entries(told.members).map(([key, member]) => [key, real(member)]))),
          enumerable: true,
        });
      } else if ("run" in told) {
        const run = callbacks.get(told.run);
        const args = unpack(told.args);
        if (args instanceof Promise) args.then((filled) => run?.(...(filled as unknown[])));
        else run?.(...(args as unknown[]));
      } else if ("road" in told) openRoad(told.road);
      else if ("mayPick" in told) for (const pick of waitingPicks.splice(0)) pick();
      else if ("capture" in told) waitingCaptures.shift()?.(told.capture);
      else if ("screenGone" in told) for (const end of [...endsOfFilms]) end();
      else if ("filmAt" in told) {
        filmAt = told.filmAt;
        if (!filmAt) for (const standStill of stills) standStill();
      } else answer = told;
    },
    true,
  );
  say({ hello: true });
}

/**
 * In the page's own world: the browser around the page has commands of its own, such as a new window, its history, a
 * reload without a question. The page still gets the event, and only what the page itself does about it shows in it.
 */
export function withoutBrowserCommands() {
  const { defineProperty } = Object;
  const keepFromBrowser = (event: Event) => {
    event.preventDefault();
    let prevented = false;
    defineProperty(event, "defaultPrevented", { configurable: true, get: () => prevented });
    defineProperty(event, "preventDefault", {
      configurable: true,
      value: () => {
        prevented = true;
      },
    });
  };
  const isMac = navigator.platform.startsWith("Mac");
  const isBrowserCommand = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) => {
    if (/^F([13567]|1[01])$/.test(key)) return true;
    if (altKey) return !isMac && !ctrlKey && /^[def]$/i.test(key);
    if (!(isMac ? metaKey : ctrlKey)) return false;
    return (shiftKey ? /^([abdghmnoprst]|Delete|Tab)$/i : /^([defghjklnoprstuw1-9]|Tab|Page.*|F4)$/i).test(
      key,
    );
  };
  addEventListener("keydown", (event) => isBrowserCommand(event) && keepFromBrowser(event), true);
  addEventListener(
    "contextmenu",
    (event) => {
      const [target] = event.composedPath();
      const isText =
        target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
      if (!isText) keepFromBrowser(event);
    },
    true,
  );
}

export interface KeyPress {
  /** In lower case. */
  key: string;
  ctrl: boolean;
  meta: boolean;
  alt: boolean;
  shift: boolean;
}

/** What a bridge script works with. Byte arrays pass through it as tickets. */
export interface BridgeGround {
  platform: string;
  /** The extra start arguments that the page view was opened with. */
  args: readonly string[];
  send(wire: string, data?: unknown): void;
  on(wire: string, hear: (data: unknown) => void): () => void;
  /** Gives the page an object of plain values and functions under a global name. */
  expose(name: string, members: Record<string, unknown>): void;
  /** The view's own window goes with the pointer until the person lets go. */
  drag(): void;
  /** The path of a file that was chosen in this document; "" when unknown. */
  pathOf(file: File): string;
}

/** What the process tells a document. */
export type ToDocument =
  | { wire: string; data?: unknown }
  | { road: string }
  | { mayPick: true }
  | { capture: Capture }
  | { screenGone: true }
  /** Where the filmed part begins from now on; null while there is nothing to film. */
  | { filmAt: { x: number; y: number } | null }
  | { mayClose: boolean }
  | { files: { key: string; path: string }[] }
  | { keys: KeyPress[] };

/** What a document tells the process. */
export type FromDocument =
  | { wire: string; data?: unknown }
  | { want: "road" }
  | { picking: boolean }
  | { capturing: boolean }
  | { drag: true }
  | { key: KeyPress }
  | { focus: boolean }
  | { failed: string };

/**
 * In a bridge's world: tells of claimed keys, which the page doesn't get, and whether the person types here. Answers
 * what claims keys.
 */
export function keyboard(
  tell: (message: { key: KeyPress } | { focus: boolean }) => void,
): (keys: readonly KeyPress[]) => void {
  let claimed: readonly KeyPress[] = [];
  addEventListener(
    "keydown",
    (event) => {
      // Pages can make such events, too.
      if (event.isComposing || !event.isTrusted) return;
      const press: KeyPress = {
        key: event.key.toLowerCase(),
        ctrl: event.ctrlKey,
        meta: event.metaKey,
        alt: event.altKey,
        shift: event.shiftKey,
      };
      const same = (other: KeyPress) =>
        (Object.keys(press) as (keyof KeyPress)[]).every((part) => other[part] === press[part]);
      if (!claimed.some(same)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      tell({ key: press });
    },
    true,
  );
  addEventListener("focus", (event) => event.target === window && tell({ focus: true }), true);
  addEventListener("blur", (event) => event.target === window && tell({ focus: false }), true);
  return (keys) => {
    claimed = keys;
  };
}

/** In the isolated world of every document, before anything else. */
export function bridgeRuntime(
  { toBridge, toPage, windowed }: Crossing,
  start: { platform: string; args: readonly string[] },
  script: ((ground: BridgeGround) => void) | null,
  watchKeyboard: typeof keyboard,
) {
  const world = globalThis as unknown as {
    __ground?: (text: string) => void;
    __fromProcess(text: string): void;
  };
  const call = world.__ground!;
  delete world.__ground;
  const tell = (message: FromDocument) => call(JSON.stringify(message));
  const say = (detail: ToPage) => dispatchEvent(new CustomEvent(toPage, { detail }));

  const heard = new Map<string, Set<(data: unknown) => void>>();
  const paths = new Map<string, string>();
  let claim = (_: readonly KeyPress[]) => {};
  // The window's own close is held back until the application has asked its pages.
  let mayClose = !windowed;

  world.__fromProcess = (text) => {
    const told: ToDocument = JSON.parse(text);
    if ("wire" in told) for (const hear of [...(heard.get(told.wire) ?? [])]) hear(told.data);
    else if ("road" in told || "mayPick" in told || "capture" in told) say(told);
    else if ("screenGone" in told || "filmAt" in told) say(told);
    else if ("keys" in told) claim(told.keys);
    else if ("mayClose" in told) mayClose = told.mayClose;
    else {
      for (const { key, path } of told.files) {
        // Two files that look the same: better no path than the wrong one.
        paths.set(key, (paths.get(key) ?? path) === path ? path : "");
      }
    }
  };

  const functions = new Map<number, (...args: unknown[]) => unknown>();
  const wrap = (value: unknown) => {
    if (typeof value !== "function") return value;
    functions.set(functions.size + 1, value as () => unknown);
    return { $fn: functions.size };
  };
  const exposed: ToPage[] = [];
  addEventListener(
    toBridge,
    (event) => {
      event.stopImmediatePropagation();
      const asked = (event as CustomEvent<ToBridge>).detail;
      if ("hello" in asked) {
        for (const entry of exposed) say(entry);
        return;
      }
      if ("road" in asked) {
        tell({ want: "road" });
        return;
      }
      if ("picking" in asked || "capturing" in asked) {
        tell(asked);
        return;
      }
      const args = asked.args.map((argument) => {
        const run = (argument as { $callback?: number } | null)?.$callback;
        return typeof run === "number" ? (...given: unknown[]) => say({ run, args: given }) : argument;
      });
      try {
        say({ result: wrap(functions.get(asked.fn)?.(...args)) });
      } catch (error) {
        say({ error: String((error as Error)?.message ?? error) });
      }
    },
    true,
  );

  if (top === window) {
    addEventListener("beforeunload", (event) => !mayClose && event.preventDefault());
    claim = watchKeyboard(tell);
  }

  try {
    script?.({
      ...start,
      send: (wire, data) => tell({ wire, data }),
      on(wire, hear) {
        const listeners = heard.get(wire) ?? new Set();
        heard.set(wire, listeners.add(hear));
        return () => listeners.delete(hear);
      },
      expose(name, members) {
        const entry: ToPage = {
          expose: name,
          members: Object.fromEntries(Object.entries(members).map(([key, member]) => [key, wrap(member)])),
        };
        exposed.push(entry);
        say(entry);
      },
      drag: () => tell({ drag: true }),
      pathOf: (file) => paths.get(`${file.name}|${file.size}|${file.lastModified}`) ?? "",
    });
  } catch (error) {
    tell({ failed: String((error as Error)?.message ?? error) });
  }
}

/** What the bridge script of a guest works with. */
export interface GuestGround {
  send(wire: string, data?: unknown): void;
  /** Bytes come beside the data. */
  on(wire: string, hear: (data: unknown, bytes?: ArrayBuffer) => void): void;
}

/** What the process tells a guest's document. */
export type ToGuest =
  { wire: string; data?: unknown; hasBytes?: true } | { road: string } | { keys: readonly KeyPress[] };

/** What a guest's document tells the process, which believes none of it. */
export type FromGuest = { wire: string; data?: unknown } | { key: KeyPress } | { focus: boolean };

/** In an isolated world of every document in a guest's frame, before the page's scripts. */
export function guestRuntime(
  script: (ground: GuestGround) => void,
  watchKeyboard: typeof keyboard,
  longestMessage: number,
) {
  const world = globalThis as unknown as {
    __guest?: (text: string) => void;
    __fromProcess(text: string): void;
  };
  const call = world.__guest!;
  delete world.__guest;
  // A frame inside the guest's page speaks for nobody.
  if (top === window || parent !== top) return;
  const tell = (message: FromGuest) => {
    let room = longestMessage;
    // What is far too long is given up before it has been written.
    const weigh = (_: string, value: unknown) => {
      room -= typeof value === "string" ? value.length : 1;
      if (room < 0 || ArrayBuffer.isView(value)) throw new RangeError();
      return value;
    };
    try {
      const text = JSON.stringify(message, weigh);
      if (text.length <= longestMessage) call(text);
    } catch {
      // The page said what can't be written down.
    }
  };
  const claim = watchKeyboard(tell);
  const heard = new Map<string, (data: unknown, bytes?: ArrayBuffer) => void>();
  // Bytes come in the order of their messages.
  const arrived: ArrayBuffer[] = [];
  const awaited: ((bytes: ArrayBuffer) => void)[] = [];
  const openRoad = (address: string) => {
    const { pathname, search } = new URL(address);
    // The page's policy holds for this world, too, and allows sockets to the page's own host only.
    const socket = new WebSocket(`ws://${location.host}${pathname}${search}`);
    socket.binaryType = "arraybuffer";
    socket.onmessage = ({ data }) => {
      if (typeof data === "string") return;
      const take = awaited.shift();
      if (take) take(data);
      else arrived.push(data);
    };
  };
  world.__fromProcess = async (text) => {
    const told: ToGuest = JSON.parse(text);
    if ("road" in told) openRoad(told.road);
    else if ("keys" in told) claim(told.keys);
    else {
      const { wire, data, hasBytes } = told;
      const bytes =
        hasBytes && (arrived.shift() ?? (await new Promise<ArrayBuffer>((take) => awaited.push(take))));
      heard.get(wire)?.(data, bytes || undefined);
    }
  };
  script({ send: (wire, data) => tell({ wire, data }), on: (wire, hear) => heard.set(wire, hear) });
}
