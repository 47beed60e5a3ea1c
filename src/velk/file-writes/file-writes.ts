import { randomUUID } from "node:crypto";
import { type FileHandle, open, rm, stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { type Owner, whenPageLeaves } from "../pages";
import { commitPartial, exists, partialPathFor } from "./atomic-write";
import type { UnfinishedFiles } from "./unfinished-files";
import { fileWriteGranted, fileWriteMode, grantFileWrite } from "./write-grants";

interface OpenWrite {
  handle: FileHandle;
  /** What the page asked for. */
  path: string;
  /** Where an atomic write goes until it is complete. */
  partial: string | null;
  replace: boolean;
  owner: number;
}

const refusal = (path: string) =>
  new Error(
    `Refusing to overwrite ${path}: replacing an existing file needs a native save dialog. Export to a new name or remove the file first.`,
  );

const unasked = (path: string) =>
  new Error(`Refusing to create ${path}: choose the file or its folder in a dialog first.`);

const beingWritten = (path: string) =>
  new Error(`Another export is writing ${path}. Wait for it, or export to another name.`);

/**
 * Pages stream files to disk through this. A write belongs to the document that opened it, and goes only where the
 * person's choice in a dialog allows it.
 */
export class FileWrites {
  private readonly openWrites = new Map<string, OpenWrite>();
  /** The second of two exports to one path would fail only once its whole film is made. */
  private readonly busyPaths = new Set<string>();
  /** How many documents each page has left; a write must not outlive its own. */
  private readonly departures = new WeakMap<Owner, { count: number }>();

  /** `finished` hears of each file that a page has written to its end. */
  constructor(
    private readonly unfinished?: Pick<UnfinishedFiles, "add" | "delete">,
    private readonly finished: (owner: number, path: string) => void = () => {},
  ) {}

  async open(view: Owner, path: string, { exclusive = false, atomic = false } = {}): Promise<{ id: string }> {
    if (!isAbsolute(path)) throw new Error(`The file's path must be absolute: ${path}`);
    const departures = this.watch(view);
    const documentNow = departures.count;
    const leave = fileWriteGranted(view, path);
    const replace = !exclusive && leave === "replace";
    if (!leave) throw (await exists(path)) && !exclusive ? refusal(path) : unasked(path);
    if (this.busyPaths.has(path)) throw beingWritten(path);
    this.busyPaths.add(path);
    const id = randomUUID();
    const partial = atomic ? partialPathFor(path, id) : null;
    let handle: FileHandle;
    try {
      if (partial && !replace && (await exists(path))) throw refusal(path);
      if (partial) this.unfinished?.add(partial);
      handle = await open(partial ?? path, partial ? "wx" : fileWriteMode(exclusive, replace));
    } catch (error) {
      this.busyPaths.delete(path);
      if (partial) this.unfinished?.delete(partial);
      const isTaken = (error as NodeJS.ErrnoException).code === "EEXIST";
      throw isTaken && !partial && !exclusive && !replace ? refusal(path) : error;
    }
    const write = { handle, path, partial, replace, owner: view.id };
    if (view.gone || departures.count !== documentNow) {
      await this.discard(write);
      throw new Error("The page that asked for the file has gone.");
    }
    if (replace) grantFileWrite(view, path, "create");
    this.openWrites.set(id, write);
    return { id };
  }

  async write(view: Owner, id: string, data: Uint8Array, position: number): Promise<void> {
    const write = this.find(view, id);
    if (!write) throw new Error(`No open file for write id ${id}`);
    for (let done = 0; done < data.length; ) {
      const { bytesWritten } = await write.handle.write(data, done, data.length - done, position + done);
      done += bytesWritten;
    }
  }

  /** Where an atomic write goes until it is complete, for another program that writes it. */
  partialOf(view: Owner, id: string): string {
    const partial = this.find(view, id)?.partial;
    if (!partial) throw new Error(`No open file for write id ${id}`);
    return partial;
  }

  /** Nothing for a write that is not open. */
  async close(view: Owner, id: string): Promise<{ size: number } | undefined> {
    const write = this.find(view, id);
    if (!write) return undefined;
    this.openWrites.delete(id);
    const { handle, path, partial, replace, owner } = write;
    try {
      await handle.close();
    } catch (error) {
      await this.discard(write);
      throw error;
    }
    const size = await (partial
      ? commitPartial(partial, path, replace).finally(() => this.unfinished?.delete(partial))
      : stat(path).then(
          (facts) => facts.size,
          () => 0,
        )
    ).finally(() => this.busyPaths.delete(path));
    this.finished(owner, path);
    return { size };
  }

  async abort(view: Owner, id: string): Promise<void> {
    const write = this.find(view, id);
    if (!write) return;
    this.openWrites.delete(id);
    await this.discard(write);
  }

  /** Another tab's write is as good as none. */
  private find(view: Owner, id: string): OpenWrite | undefined {
    const write = this.openWrites.get(id);
    return write?.owner === view.id ? write : undefined;
  }

  private watch(view: Owner): { count: number } {
    const known = this.departures.get(view);
    if (known) return known;
    const departures = { count: 0 };
    this.departures.set(view, departures);
    whenPageLeaves(view, () => {
      departures.count++;
      this.abortWritesOf(view.id);
    });
    return departures;
  }

  private abortWritesOf(owner: number) {
    for (const [id, write] of this.openWrites) {
      if (write.owner !== owner) continue;
      this.openWrites.delete(id);
      this.discard(write);
    }
  }

  private async discard({ handle, path, partial }: OpenWrite) {
    await handle.close().catch(() => {});
    await rm(partial ?? path, { force: true }).catch(() => {});
    if (partial) this.unfinished?.delete(partial);
    this.busyPaths.delete(path);
  }
}
