import { createHash, randomBytes } from "node:crypto";
import { cpSync, readdirSync, rmSync, statSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { basename, join } from "node:path";
import { fillOnce, prepareDatabase } from "../scripts/database.mjs";
import { projectFolder } from "../scripts/run.mjs";
import { areas } from "./areas";
import { hashPassword } from "./auth/password";
import { startSession } from "./auth/sign-in";
import { openEmbedded } from "./db/embedded";
import { migrate } from "./db/migrate";
import { openServer } from "./db/server";
import { readSettings } from "./server";
import { startService } from "./start";
import { newFolder } from "./test-folder";

export { makeDataFolder } from "./test-folder";

export interface Asked {
  token?: string;
  /** Sent as JSON. */
  json?: unknown;
  bytes?: BodyInit;
  headers?: Record<string, string>;
}

/** By then the tables have mostly changed, and nobody needs the last ones. */
const OLD_MS = 2 * 24 * 60 * 60 * 1000;

/** The same with all tables: each start would spend a second on making them. */
async function makeReadyFolder(): Promise<string> {
  const empty = await prepareDatabase();
  const scripts = areas.map(({ name, migrations }) => [name, migrations]);
  const hash = createHash("sha256").update(JSON.stringify(scripts)).digest("hex").slice(0, 16);
  const all = `${projectFolder}out/databases`;
  const ready = await fillOnce(`${all}/${basename(empty)}-${hash}`, async (making) => {
    for (const name of readdirSync(all)) {
      const isOld = Date.now() - statSync(`${all}/${name}`).mtimeMs > OLD_MS;
      if (isOld) rmSync(`${all}/${name}`, { recursive: true, force: true });
    }
    cpSync(empty, join(making, "database"), { recursive: true });
    const db = await openEmbedded(making);
    await migrate(db, areas);
    await db.close();
  });
  const folder = newFolder();
  cpSync(ready, folder, { recursive: true });
  return folder;
}

/** An empty database on the PostgreSQL server that `VELK_TEST_DATABASE` names, where it does. */
async function makeServerDatabase(): Promise<Record<string, string>> {
  const server = process.env.VELK_TEST_DATABASE;
  if (!server) return {};
  const name = `velk_${randomBytes(8).toString("hex")}`;
  const db = await openServer(server);
  await db.run(`create database ${name}`);
  await db.close();
  return { VELK_DATABASE: new URL(`/${name}`, server).href };
}

/** From this machine, as all that tests ask. */
const OWN_REQUEST = { headers: {}, socket: { remoteAddress: "127.0.0.1" } } as IncomingMessage;
let passwordHash: Promise<string> | undefined;

/**
 * The service in a folder of its own, with everything it needs. Settings are given as environment variables. The same
 * tests run on a bucket, too: `VELK_TEST_BUCKET` names it as `VELK_BUCKET` would.
 */
export async function startTestService(env: Record<string, string> = {}) {
  const folder = await makeReadyFolder();
  const service = await startService(
    readSettings({
      VELK_SERVICE_DATA: folder,
      VELK_PAGES: folder,
      ...(await makeServerDatabase()),
      VELK_BUCKET: process.env.VELK_TEST_BUCKET,
      ...env,
    }),
  );
  const origin = `http://localhost:${service.port}`;

  const ask = (name: string, { token, json, bytes, headers }: Asked = {}) => {
    const [method, path] = name.split(" ") as [string, string];
    return fetch(path.startsWith("http") ? path : origin + path, {
      method,
      body: json === undefined ? bytes : JSON.stringify(json),
      headers: { ...(token && { Authorization: `Bearer ${token}` }), ...headers },
      redirect: "manual",
    });
  };
  const askJson = async (name: string, asked?: Asked) => {
    const answer = await ask(name, asked);
    const text = await answer.text();
    return { status: answer.status, ...(text && JSON.parse(text)) };
  };
  return {
    origin,
    folder,
    service,
    ask,
    /** The answer's fields, and its status. */
    askJson,
    /** As somebody does with the password "long enough". */
    async signUp(email: string) {
      const call = { ...(await service.wake()), request: OWN_REQUEST };
      // Each takes a quarter of a second.
      passwordHash ??= hashPassword(call, "long enough");
      const [made] = await call.db.query<{ id: string }>(
        "insert into people (id, email, password_hash) values (gen_random_uuid(), $1, $2) returning id",
        [email, await passwordHash],
      );
      const session = await startSession(call, made!.id);
      return { id: session.user.id, token: session.access_token, session };
    },
    /** The links of all mails to an address, the first one first. */
    async mailedLinks(to: string) {
      const { db } = await service.awake;
      const mails = await db.query<{ body: string }>(
        "select body from mails where recipient = $1 order by created_at, id",
        [to],
      );
      return mails.flatMap(({ body }) => body.match(/^http\S+$/gm) ?? []);
    },
    async close() {
      await service.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

export type TestService = Awaited<ReturnType<typeof startTestService>>;
