import { execFile } from "node:child_process";
import { createPublicKey, type KeyObject, verify } from "node:crypto";
import { accessSync, constants, createWriteStream } from "node:fs";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import type { Facts } from "./facts";
import type { Installation } from "./installation";
import type { Life } from "./life";
import { signalSource } from "./signal";

const FEED_TIMEOUT_MS = 60_000;
const MAX_FEED_BYTES = 100_000;
const MAX_RELEASE_BYTES = 2 ** 31;

export type UpdateNews =
  | { kind: "checking" }
  /** Nothing newer is there. */
  | { kind: "none" }
  /** A newer version is on its way. */
  | { kind: "found" }
  /** It lies beside this one and starts next. */
  | { kind: "ready"; name: string }
  | { kind: "failed"; message: string };

/** What a feed says of the newest version. Only the signature makes anything of it true. */
interface Release {
  version: string;
  name: string;
  url: URL;
  size: number;
  signature: Buffer;
}

/** Whether "0.10.0" comes after "0.9.1". */
export function isNewer(version: string, than: string): boolean {
  const [one, other] = [version, than].map((name) => name.split(".").map(Number)) as [number[], number[]];
  const at = one.findIndex((number, place) => number !== other[place]);
  return at >= 0 && one[at]! > other[at]!;
}

async function* atMost(bytes: AsyncIterable<Uint8Array>, most: number) {
  let size = 0;
  for await (const piece of bytes) {
    if ((size += piece.length) > most) throw new Error(`more than the expected ${most} bytes came`);
    yield piece;
  }
}

/** The error of a request itself only says that it failed. */
const reasonOf = ({ cause, message }: Error) => (cause instanceof Error ? cause.message : message);

async function ask(url: URL, signal: AbortSignal | null = null) {
  const answer = await fetch(url, { cache: "no-store", signal }).catch((error: Error) => {
    throw new Error(`${url} can't be reached: ${reasonOf(error)}`);
  });
  if (!answer.ok && answer.status !== 404) throw new Error(`${url} answered ${answer.status}`);
  return answer.ok ? answer.body! : null;
}

/** Null where no version has been released yet. */
async function readFeed(feed: URL): Promise<Release | null> {
  const body = await ask(feed, AbortSignal.timeout(FEED_TIMEOUT_MS));
  if (!body) return null;
  const said = await text(atMost(body, MAX_FEED_BYTES));
  try {
    const { version, name, url, size, signature } = JSON.parse(said);
    const isRelease =
      /^\d{1,9}\.\d{1,9}\.\d{1,9}$/.test(version) &&
      [name, url, signature].every((field) => typeof field === "string") &&
      Number.isInteger(size) &&
      size <= MAX_RELEASE_BYTES;
    if (isRelease) {
      return { version, name, url: new URL(url, feed), size, signature: Buffer.from(signature, "base64") };
    }
  } catch {
    // Said below.
  }
  throw new Error(`${feed} holds no release`);
}

const runInstaller = (file: string, ...args: string[]) =>
  promisify(execFile)("sh", [file, ...args]).catch((error: { stderr: string }) => {
    throw new Error(error.stderr.trim().replaceAll("\n", " ") || String(error));
  });

/** Keeps an installed application up to date from a feed of signed releases. */
export class Updates {
  private readonly news = signalSource<UpdateNews>();
  readonly onNews = this.news.on;
  private source: { feed: URL; key: KeyObject } | null = null;

  constructor(
    private readonly installation: Installation,
    private readonly facts: Facts,
    private readonly life: Pick<Life, "restart">,
  ) {}

  get folder(): string {
    return this.installation.folder;
  }

  get isWritable(): boolean {
    try {
      accessSync(join(this.folder, "versions"), constants.W_OK);
      return true;
    } catch {
      return false;
    }
  }

  /** A newer version that was tried and didn't get as far as its first window. */
  get givenUp(): string | null {
    const { givenUp } = this.installation;
    return givenUp && isNewer(givenUp, this.facts.version) ? givenUp : null;
  }

  /** `key` is the public half, in base64, of the one that signs the feed's releases. */
  begin(feed: string, key: string): void {
    this.source = {
      feed: new URL(feed),
      key: createPublicKey({ key: Buffer.from(key, "base64"), format: "der", type: "spki" }),
    };
  }

  /** Looks for a newer version and brings it; `again` also one that was given up. */
  check(again: boolean): void {
    const { source } = this;
    if (!source) throw new Error("There is no feed.");
    this.news.tell({ kind: "checking" });
    this.bringNewest(source.feed, source.key, again).then(this.news.tell, (error: Error) =>
      this.news.tell({ kind: "failed", message: error.message }),
    );
  }

  /** Ends this version and starts the new one. */
  install(): void {
    this.life.restart(this.installation.command);
  }

  /** Installs this version where its person can write, and goes on there. */
  async move(): Promise<void> {
    await runInstaller(join(this.installation.own, "install"));
    const { name, homeFolder } = this.facts;
    const shared = process.env.XDG_DATA_HOME || join(homeFolder, ".local", "share");
    this.life.restart([join(shared, name.toLowerCase().replace(" ", "-"), "velk")]);
  }

  private async bringNewest(feed: URL, key: KeyObject, again: boolean): Promise<UpdateNews> {
    const { next, givenUp } = this.installation;
    const isLaid = next !== null && isNewer(next, this.facts.version);
    const release = await readFeed(feed);
    const isWanted = release && (again || release.version !== givenUp);
    if (!isWanted || !isNewer(release.version, isLaid ? next : this.facts.version)) {
      return isLaid ? { kind: "ready", name: next } : { kind: "none" };
    }
    this.news.tell({ kind: "found" });
    // One that is left behind goes with the old versions.
    const folder = await mkdtemp(join(this.folder, "versions", "fetched-"));
    try {
      const file = join(folder, "release.sh");
      await this.fetchRelease(release, file, key);
      await runInstaller(file, "--beside", this.folder);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
    return { kind: "ready", name: release.name };
  }

  /** Nothing of the file runs before its signature has been found right. */
  private async fetchRelease({ url, version, size, signature }: Release, file: string, key: KeyObject) {
    const body = await ask(url);
    if (!body) throw new Error(`${url} isn't there`);
    await pipeline(atMost(body, size), createWriteStream(file)).catch((error: Error) => {
      throw new Error(`${url} didn't arrive whole: ${reasonOf(error)}`);
    });
    const bytes = await readFile(file);
    if (bytes.length < size) throw new Error(`${url} has only ${bytes.length} of ${size} bytes`);
    if (!(await promisify(verify)(null, bytes, key, signature))) {
      throw new Error(`${url} isn't signed by whoever made this version`);
    }
    // An old release has a right signature, too, whatever a feed calls it.
    const { name, platform, arch } = this.facts;
    const title = `# ${name} ${version} for ${platform}-${arch}`;
    if (bytes.subarray(0, 200).toString().split("\n")[1] !== title) {
      throw new Error(`${url} isn't ${title.slice(2)}`);
    }
  }
}
