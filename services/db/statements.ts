import { type PGlite, protocol } from "@electric-sql/pglite";
import type { Database, Queries } from ".";

const { Parser, serialize } = protocol;
const { CommandCompleteMessage, DataRowMessage, DatabaseError } = protocol.messages;
const { NotificationResponseMessage, ParameterDescriptionMessage, RowDescriptionMessage } = protocol.messages;

type Answer = Parameters<Parameters<InstanceType<typeof Parser>["parse"]>[1]>[0];

/** How many statements the database keeps ready at once. */
const KEPT = 300;

interface Statement {
  name: string;
  valueTypes: readonly number[];
  columns: readonly { name: string; dataTypeID: number }[];
}

/** Ends each question, and what is left of it after a mistake. */
const SYNC = serialize.sync();

/**
 * Has the database read and plan each statement once, and from then on sends its name and values in one message. The
 * library sends several for each and waits in between, which takes as long as most of our statements do.
 */
export function openStatements(
  client: PGlite,
): Pick<Database, "query" | "run" | "transaction" | "listen" | "close"> {
  const parser = new Parser();
  const kept = new Map<string, Statement>();
  let made = 0;
  const listeners = new Map<string, Set<(text: string) => void>>();

  /** The database works in this very thread: all answers are there before anybody else can ask. */
  async function send(...messages: Uint8Array[]): Promise<Answer[]> {
    const answers: Answer[] = [];
    await client.execProtocolRawStream(Buffer.concat(messages), {
      syncToFs: false,
      onRawData: (bytes) => parser.parse(bytes, (answer) => answers.push(answer)),
    });
    for (const answer of answers) {
      if (!(answer instanceof NotificationResponseMessage)) continue;
      for (const tell of listeners.get(answer.channel) ?? []) queueMicrotask(() => tell(answer.payload));
    }
    const mistake = answers.find((answer) => answer instanceof DatabaseError);
    if (mistake) throw mistake;
    return answers;
  }

  async function prepare(text: string): Promise<Statement> {
    const [oldest] = kept;
    if (oldest && kept.size >= KEPT) {
      kept.delete(oldest[0]);
      await send(serialize.close({ type: "S", name: oldest[1].name }), SYNC);
    }
    const name = `s${made++}`;
    const answers = await send(
      serialize.parse({ name, text }),
      serialize.describe({ type: "S", name }),
      SYNC,
    );
    const values = answers.find((answer) => answer instanceof ParameterDescriptionMessage);
    const row = answers.find((answer) => answer instanceof RowDescriptionMessage);
    return { name, valueTypes: values?.dataTypeIDs ?? [], columns: row?.fields ?? [] };
  }

  /** `check` throws once it is too late to ask. */
  async function query<T>(text: string, values: readonly unknown[] = [], check = () => {}): Promise<T[]> {
    check();
    const statement = kept.get(text) ?? (await prepare(text));
    check();
    // The one that wasn't asked for longest stands first.
    kept.delete(text);
    kept.set(text, statement);
    const written = values.map((value, at) => {
      if (value === null || value === undefined) return null;
      return client.serializers[statement.valueTypes[at]!]?.(value) ?? String(value);
    });
    const bind = serialize.bind({ statement: statement.name, values: written });
    const answers = await send(bind, serialize.execute(), SYNC);
    const rows = answers.filter((answer) => answer instanceof DataRowMessage);
    return rows.map(({ fields }) => {
      const row: Record<string, unknown> = {};
      statement.columns.forEach(({ name, dataTypeID }, at) => {
        const field = fields[at]!;
        const parse = client.parsers[dataTypeID];
        row[name] = field === null || !parse ? field : parse(field, dataTypeID);
      });
      return row as T;
    });
  }

  async function run(script: string): Promise<void> {
    await send(serialize.query(script));
    // A statement that answers with all columns would fail once its table has others.
    if (!/\b(alter|create|drop)\b/i.test(script)) return;
    kept.clear();
    await send(serialize.query("deallocate all"));
  }

  async function transaction<T>(work: (queries: Queries) => Promise<T>): Promise<T> {
    let isOpen = true;
    const check = () => {
      if (!isOpen) throw new Error("This transaction has ended.");
    };
    await send(serialize.query("begin"));
    try {
      const result = await work({
        query: (text, values) => query(text, values, check),
        async run(script) {
          check();
          return run(script);
        },
      });
      isOpen = false;
      const [end] = await send(serialize.query("commit"));
      if (end instanceof CommandCompleteMessage && end.text === "COMMIT") return result;
    } catch (error) {
      isOpen = false;
      await send(serialize.query("rollback"));
      throw error;
    }
    throw new Error("Nothing of a transaction was kept, since it went on after a statement that failed.");
  }

  /** Whoever asks waits for an open transaction, which has the only connection. */
  const inTurn = <T>(work: () => Promise<T>): Promise<T> => client.runExclusive(work);

  return {
    query: (text, values) => inTurn(() => query(text, values)),
    run: (script) => inTurn(() => run(script)),
    transaction: (work) => inTurn(() => transaction(work)),
    async listen(channel, onNotice) {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(onNotice));
      await inTurn(() => run(`listen ${channel}`));
      return { stop: async () => void all.delete(onNotice) };
    },
    // It waits for its turn itself.
    close: () => client.close(),
  };
}
