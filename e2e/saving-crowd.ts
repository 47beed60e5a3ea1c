/*
 * Starts one or more copies of the service on a temporary folder, lets many devices save to it at
 * once while connections are cut and programs killed, and then compares what the service kept with
 * what it confirmed. Saves that were answered with 200 go into a shared map of promises, which the
 * final pass over the stored versions empties; whatever is left there was lost. Killed programs
 * are started again by their own exit handler until the end is announced.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { Agent, request } from "node:http";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

export interface Crowd {
  people: number;
  /** Each person saves so often from either of two devices, which know nothing of each other. */
  saves: number;
  /**
   * An upper bound: killing stops when the saves are done first, so the result tells how many
   * there were.
   */
  kills: number;
  /** Programs that share one database and one folder; more than one needs a database server. */
  copies?: number;
  /**
   * Repeats the sequence of random numbers, not the run: concurrent requests draw from one
   * generator, so timing decides who gets which number.
   */
  seed: number;
  /**
   * Laid over the other settings, so it can replace the data folder and the port, too.
   */
  env?: Record<string, string>;
}

interface Answer {
  status: number;
  body: Buffer;
}

/** Below those that the system gives to connections, so that a killed program finds its port free again. */
async function findPort(): Promise<number> {
  for (;;) {
    const port = 16_384 + Math.floor(Math.random() * 16_384);
    const isFree = await new Promise<boolean>((done) => {
      // An occupied port raises the error event. A free one is closed before the answer, so that
      // the program can take it.
      const server = createServer().on("error", () => done(false));
      server.listen(port, "127.0.0.1", () => server.close(() => done(true)));
    });
    if (isFree) return port;
  }
}

/** Numbers from 0 to 1 that are the same for the same seed. */
function seeded(seed: number) {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by zero makes the signed number unsigned, so the quotient can be 0 but stays below
    // 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

const hashOf = (bytes: Buffer | string) => createHash("sha256").update(bytes).digest("hex");

/**
 * People save at once, one connection in twenty is cut and the program is killed again and again. Gives a sentence for
 * each version that was lost, has no body or was won twice, and how much was done.
 */
export async function saveTogether({ people, saves, kills, copies = 1, seed, env }: Crowd) {
  const random = seeded(seed);
  const ports = await Promise.all(Array.from({ length: copies }, findPort));
  const folder = mkdtempSync(join(tmpdir(), "velk-crowd-"));
  // One connection for each device that saves, so that saves need not queue for a socket.
  const agent = new Agent({ keepAlive: true, maxSockets: 2 * people });
  let isOver = false;
  const programs: ChildProcess[] = [];
  const start = (copy: number) => {
    const settings = { VELK_SERVICE_DATA: folder, VELK_SERVICE_PORT: `${ports[copy]}`, ...env };
    const program = spawn(process.execPath, ["dist/desktop/service.js"], {
      env: { ...process.env, ...settings },
      stdio: ["ignore", "ignore", "inherit"],
    });
    programs[copy] = program;
    // The next program gets the same port and folder, so clients find it where the killed one was.
    program.on("exit", () => !isOver && start(copy));
  };
  for (let copy = 0; copy < copies; copy++) start(copy);

  const end = async () => {
    // Has to come before the kill, or the exit handler would start new programs. The folder goes
    // once the old ones have left.
    isOver = true;
    agent.destroy();
    const ended = programs.map((program) => new Promise((ended) => program.on("exit", ended)));
    for (const program of programs) program.kill("SIGTERM");
    await Promise.all(ended);
    rmSync(folder, { recursive: true, force: true });
  };

  /** Null when the connection broke, on its own or because it was cut. */
  const ask = (
    method: string,
    path: string,
    token = "",
    body: Buffer | string = "",
    cut: "no" | "early" | "late" = "no",
  ) =>
    new Promise<Answer | null>((done) => {
      // The full length is declared even when an early cut sends half of the body, which lets the
      // service notice that the rest is missing.
      const headers = { Authorization: `Bearer ${token}`, "Content-Length": Buffer.byteLength(body) };
      const port = ports[Math.floor(random() * copies)];
      const asked = request({ host: "127.0.0.1", port, method, path, headers, agent }, (answer) => {
        const pieces: Buffer[] = [];
        answer.on("data", (piece) => pieces.push(piece));
        answer.on("end", () => done({ status: answer.statusCode!, body: Buffer.concat(pieces) }));
        answer.on("error", () => done(null));
      });
      // A promise settles once, so an error after a complete answer changes nothing.
      asked.on("error", () => done(null));
      if (cut === "early") {
        asked.write(body.slice(0, body.length / 2));
        setTimeout(() => asked.destroy(), 5);
      } else asked.end(body);
      // Up to 30 ms later the service may have stored the save already, although the caller gets
      // null.
      if (cut === "late") setTimeout(() => asked.destroy(), random() * 30);
    });
  /** Asks until the program is there to answer. */
  const askSurely = async (...asked: Parameters<typeof ask>) => {
    for (;;) {
      const answer = await ask(...asked);
      // Refusals such as 409 are returned, while broken connections and answers from 500 up are
      // repeated without limit. A request may thus be carried out twice.
      if (answer && answer.status < 500) return answer;
      await wait(100);
    }
  };

  async function saveAndCheck() {
    const faults: string[] = [];
    const counts = { saved: 0, conflicts: 0, broken: 0 };
    /** What was promised to be kept, by project and version. */
    const promised = new Map<string, string>();
    const projects: { id: string; token: string }[] = [];
    for (let person = 0; person < people; person++) {
      const json = JSON.stringify({ email: `person${person}@example.com`, password: "long enough" });
      const enter = async (way: string) =>
        JSON.parse(String((await askSurely("POST", `/backend/auth/${way}`, "", json)).body)).session;
      // Whoever asks again since the answer was lost has an account already.
      const session = (await enter("sign-up")) ?? (await enter("sign-in"));
      const project = { id: randomBytes(21).toString("hex").slice(0, 21), token: session.access_token };
      const first = JSON.stringify({ id: project.id, name: "Film" });
      await askSurely("POST", "/v1/studio/project", project.token, first);
      projects.push(project);
    }

    async function saveFrom(device: number, { id, token }: (typeof projects)[number]) {
      let version = 0;
      for (let save = 0; save < saves; save++) {
        // The id in front lets the final check tell whose body it is. The length lies between
        // 1,000 and 201,000 characters.
        const body = `${id} ${device} ${save} `.padEnd(1000 + random() * 200_000, "film ");
        const cut = random() < 0.05 ? (random() < 0.5 ? "early" : "late") : "no";
        const query = `id=${id}&baseVersion=${version}&sha256=${hashOf(body)}&format=3&name=Film`;
        const answer = await ask("POST", `/v1/studio/save?${query}`, token, body, cut);
        if (answer?.status === 200) {
          version = JSON.parse(String(answer.body)).project.version;
          const name = `${id} ${version}`;
          if (promised.has(name)) faults.push(`${name} was won twice`);
          promised.set(name, hashOf(body));
          counts.saved++;
        } else if (answer?.status === 409) {
          // The refusal names the current version, on which the next save builds. The other device
          // got there first, so this is no fault.
          version = JSON.parse(String(answer.body)).project.version;
          counts.conflicts++;
        } else {
          if (answer && answer.status !== 503) faults.push(`A save got ${answer.status} ${answer.body}`);
          counts.broken++;
          // A lost answer leaves open whether the save was stored, so the head is asked for before
          // going on.
          const head = await askSurely("GET", `/v1/studio/project?id=${id}`, token);
          version = JSON.parse(String(head.body)).project?.version ?? 0;
        }
      }
    }
    let isSaving = true;
    const saving = Promise.all(projects.flatMap((project) => [saveFrom(1, project), saveFrom(2, project)]));
    saving.finally(() => (isSaving = false));
    let killed = 0;
    while (killed < kills && isSaving) {
      // Each time it gets to work again first.
      await askSurely("GET", "/v1/studio/projects", projects[0]!.token);
      await wait(100 + random() * 400);
      // SIGKILL cannot be caught, so the program gets no chance to finish its work. With several
      // copies they take turns.
      programs[killed % copies]!.kill("SIGKILL");
      killed++;
      await wait(50);
    }
    await saving;

    let versions = 0;
    for (const { id, token } of projects) {
      const head = JSON.parse(
        String((await askSurely("GET", `/v1/studio/project?id=${id}`, token)).body),
      ).project;
      const list = JSON.parse(
        String((await askSurely("GET", `/v1/studio/versions?id=${id}`, token)).body),
      ).versions;
      // Versions count from 1 without gaps, so a head at 9 needs nine of them.
      if (list.length !== head.version)
        faults.push(`${id} has ${list.length} versions, its head is ${head.version}`);
      for (let version = 1; version <= head.version; version++) {
        const { status, body } = await askSurely(
          "GET",
          `/v1/studio/version?id=${id}&version=${version}`,
          token,
        );
        const hash = hashOf(body);
        // A confirmed version must have the promised hash. An unconfirmed head is held against the
        // hash that the service names. An older unconfirmed one is compared with itself, so for it
        // the status and the id in front decide.
        const wanted =
          promised.get(`${id} ${version}`) ?? (version === head.version ? head.doc_sha256 : hash);
        if (status !== 200 || !String(body).startsWith(id) || hash !== wanted)
          faults.push(`${id} ${version} is damaged`);
        promised.delete(`${id} ${version}`);
        versions++;
      }
    }
    // Versions up to the head were taken out above, so these lie beyond it.
    for (const name of promised.keys()) faults.push(`${name} is lost`);
    return { faults, ...counts, killed, versions };
  }

  try {
    // The await matters: without it the programs would be ended while the check still runs.
    return await saveAndCheck();
  } finally {
    await end();
  }
}
