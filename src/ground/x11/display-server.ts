import x11, { type Fixes, type Randr, type Shape, type XClient, type XInput } from "x11";

/** Promises the reply of one of the client's requests. */
export const asked = <T>(request: (answer: (error: Error | null, reply: T) => void) => void): Promise<T> =>
  new Promise((done, failed) => request((error, reply) => (error ? failed(error) : done(reply))));

export interface DisplayServer {
  X: XClient;
  root: number;
  shape: Shape;
  randr: Randr;
  fixes: Fixes;
  input: XInput;
  atom(name: string): Promise<number>;
  /** The property's bytes; empty when the window has none of that name. */
  property(window: number, name: string): Promise<Buffer>;
  /** Settings that the whole desktop shares. */
  resource(name: string): Promise<string | undefined>;
  onEnd(ended: () => void): void;
  close(): void;
}

/** A connection to the X server, with the extensions that recording needs. */
export async function connectDisplayServer(display = process.env.DISPLAY): Promise<DisplayServer> {
  const { client: X, screen } = await asked<Parameters<Parameters<typeof x11.createClient>[1]>[1]>((answer) =>
    x11.createClient({ ...(display && { display }) }, answer),
  );
  // The package remembers names' numbers for all connections together, but each server numbers them anew.
  X.atoms = { ...X.atoms };
  // A window may vanish between two requests about it; nobody waits for those answers.
  X.on("error", () => {});
  // The server may end before this application, as when the person logs out.
  X.stream.on("error", () => {});
  const extension = <T>(name: string) => asked<unknown>((answer) => X.require(name, answer)) as Promise<T>;
  const [shape, randr, fixes, input] = await Promise.all([
    extension<Shape>("shape"),
    extension<Randr>("randr"),
    extension<Fixes>("fixes"),
    extension<XInput>("xinput"),
  ]);
  const { root } = screen[0]!;
  const atom = (name: string) => asked<number>((answer) => X.InternAtom(false, name, answer));
  const property = async (window: number, name: string) => {
    const number = await atom(name);
    const { data } = await asked<{ data?: Buffer }>((answer) =>
      X.GetProperty(0, window, number, 0, 0, 100_000, answer),
    );
    return data ?? Buffer.alloc(0);
  };
  return {
    X,
    root,
    shape,
    randr,
    fixes,
    input,
    atom,
    property,
    async resource(name) {
      const lines = (await property(root, "RESOURCE_MANAGER")).toString("latin1").split("\n");
      return lines
        .find((line) => line.startsWith(`${name}:`))
        ?.slice(name.length + 1)
        .trim();
    },
    onEnd: (ended) => X.on("end", ended),
    close: () => X.terminate(),
  };
}
