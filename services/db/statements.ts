import { type PGlite, protocol } from "@electric-sql/pglite";

const { serialize } = protocol;

/** How many statements the database keeps ready at once. */
const KEPT = 300;

type Answers = Awaited<ReturnType<PGlite["execProtocolStream"]>>;

interface Kept {
  name: string;
  /** What the database said of its values. */
  values: Answers;
}

/** A message that means the nameless statement, made to mean the one of this name. */
function withName(message: Uint8Array, at: number, name: string): Uint8Array {
  const named = new Uint8Array(message.length + name.length);
  named.set(message.subarray(0, at));
  new TextEncoder().encodeInto(name, named.subarray(at));
  named.set(message.subarray(at), at + name.length);
  // The length that the message says of itself leaves out its first letter.
  new DataView(named.buffer).setUint32(1, named.length - 1);
  return named;
}

const textOf = (message: Uint8Array) => Buffer.from(message.subarray(5)).toString("latin1");

/**
 * Has the database read and plan each statement once, instead of each time that it is asked.
 * A query sends "P" (read this text), "D" (of what types are its values), "B" (take these values), and
 * then has it run. "P" and "D" go out once for each text, "B" says the text's name. Scripts come as "Q".
 */
export function keepStatements(client: PGlite): void {
  const send = client.execProtocolStream.bind(client);
  const kept = new Map<string, Kept>();
  let [made, text] = [0, ""];
  /** From "B" on, a query's messages go out together with "S", its last one. */
  let held: Uint8Array[] = [];
  const hold = (message: Uint8Array): Answers => {
    held.push(message);
    return [];
  };
  client.execProtocolStream = async (message, options) => {
    const kind = String.fromCharCode(message[0]!);
    if (held.length > 0 && kind !== "S") return hold(message);
    const statement = kept.get(text);
    switch (kind) {
      case "P": {
        text = textOf(message);
        const known = kept.get(text);
        if (known) {
          // The one that wasn't asked for longest stands first.
          kept.delete(text);
          kept.set(text, known);
          return [];
        }
        const [oldest] = kept;
        if (oldest && kept.size >= KEPT) {
          kept.delete(oldest[0]);
          await send(serialize.close({ type: "S", name: oldest[1].name }), options);
        }
        const name = `s${made++}`;
        const answers = await send(withName(message, 5, name), options);
        kept.set(text, { name, values: [] });
        return answers;
      }
      case "D":
        if (message[5] !== "S".charCodeAt(0) || !statement) break;
        if (statement.values.length === 0)
          statement.values = await send(withName(message, 6, statement.name), options);
        return statement.values;
      case "B":
        if (!statement) break;
        return hold(withName(message, 6, statement.name));
      case "S": {
        const all = Buffer.concat([...held, message]);
        held = [];
        return send(all, options);
      }
      case "Q": {
        const answers = await send(message, options);
        // A statement that answers with all columns would fail once its table has others.
        if (/\b(alter|create|drop)\b/i.test(textOf(message))) {
          kept.clear();
          await send(serialize.query("deallocate all"), options);
        }
        return answers;
      }
    }
    return send(message, options);
  };
}
