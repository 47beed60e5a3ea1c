import { MAIN_CHANNELS } from "@contracts/channels";
import { downloadFile, mainBridgeClient } from "@ground/desktop";
import { mimeForFileName } from "./file-names";

export interface WriteChunk {
  type: "write";
  data: Uint8Array<ArrayBuffer>;
  position: number;
}

/** Whatever a file can be written to: a path of the desktop, a browser's file handle, a download. */
export interface FileTarget {
  createWritable(): Promise<WritableStream>;
}

const notFound = (message: string) => new DOMException(message, "NotFoundError");

/**
 * A file at a path, written by the desktop process. An atomic one appears at its path only with `finish`; one
 * that is not to be finished must be disposed.
 */
export class NativeFileTarget implements FileTarget {
  readonly atomic: boolean;
  /** Bytes, once the file is complete. */
  size: number | undefined;
  opened = false;
  openId: string | undefined;

  constructor(
    readonly path: string,
    options: { atomic?: boolean } = {},
  ) {
    this.atomic = options.atomic ?? false;
  }

  async createWritable(options: { exclusive?: boolean } = {}): Promise<WritableStream<WriteChunk>> {
    const { id } = await mainBridgeClient.call(MAIN_CHANNELS.FILE_WRITE_OPEN, {
      ...options,
      path: this.path,
      ...(this.atomic && { atomic: true }),
    });
    this.openId = id;
    this.opened = true;
    return new WritableStream<WriteChunk>({
      write: async ({ data, position }) => {
        await mainBridgeClient.call(MAIN_CHANNELS.FILE_WRITE_CHUNK, { id, data, position });
      },
      close: () => (this.atomic ? undefined : this.finish()),
      abort: () => this.abortWrite(),
    });
  }

  /** Completes the open write; an atomic file takes its place now. */
  async finish(): Promise<void> {
    const id = this.openId;
    if (id === undefined) return;
    this.openId = undefined;
    const reply = await mainBridgeClient.call(MAIN_CHANNELS.FILE_WRITE_CLOSE, {
      id,
    });
    this.size = reply?.size;
  }

  /** Drops an unfinished write, or the leave to replace the file when there was none. */
  async dispose(): Promise<void> {
    if (this.openId !== undefined) await this.abortWrite();
    else if (this.atomic && !this.opened) await releaseWriteGrant(this.path);
  }

  private async abortWrite(): Promise<void> {
    const id = this.openId;
    if (id === undefined) return;
    this.openId = undefined;
    await mainBridgeClient.call(MAIN_CHANNELS.FILE_WRITE_ABORT, { id });
  }
}

/** Gives back the leave to replace a file that the person chose in a dialog. */
export const releaseWriteGrant = (path: string): Promise<void> =>
  mainBridgeClient.call(MAIN_CHANNELS.EXPORT_RELEASE_GRANT, { path }).then(
    () => {},
    () => {},
  );

interface Piece {
  start: number;
  blob: Blob;
}

/** The pieces of a file that lie outside a range, cut where they reach into it. */
const outside = (pieces: Piece[], from: number, to: number): Piece[] =>
  pieces
    .flatMap(({ start, blob }) => [
      { start, blob: blob.slice(0, Math.max(0, from - start)) },
      { start: Math.max(start, to), blob: blob.slice(Math.max(0, to - start)) },
    ])
    .filter(({ blob }) => blob.size > 0);

/**
 * A file downloaded when it is finished. The browser takes each piece out of the page's memory, and puts them on
 * disk where they are many.
 */
export class DownloadFileTarget implements FileTarget {
  readonly kind = "file";
  file: File | undefined;

  constructor(readonly name: string) {}

  async createWritable(): Promise<WritableStream<WriteChunk>> {
    this.file = undefined;
    let pieces: Piece[] = [];
    let size = 0;
    return new WritableStream<WriteChunk>({
      write: ({ type, data, position }) => {
        if (type !== "write") return;
        const end = position + data.length;
        if (position < size) pieces = outside(pieces, position, end);
        // Downloads read the file from end to end: holes are filled at once.
        else if (position > size)
          pieces.push({ start: size, blob: new Blob([new Uint8Array(position - size)]) });
        pieces.push({ start: position, blob: new Blob([data]) });
        size = Math.max(size, end);
      },
      close: () => {
        const parts = pieces.sort((a, b) => a.start - b.start).map(({ blob }) => blob);
        this.file = new File(parts, this.name, { type: mimeForFileName(this.name) });
        pieces = [];
      },
      abort: () => {
        pieces = [];
      },
    });
  }

  async finish(): Promise<void> {
    if (this.file) await downloadFile(this.file, this.name);
  }

  async getFile(): Promise<File> {
    if (!this.file) throw notFound("The download has not finished.");
    return this.file;
  }
}

/** Stands in for a folder in browsers that have no folder picker. */
export const downloadsFolder = {
  kind: "directory",
  name: "Downloads",
  async getFileHandle(name: string, options: { create?: boolean } = {}): Promise<DownloadFileTarget> {
    if (!options.create) throw notFound(`${name} is not in this folder.`);
    return new DownloadFileTarget(name);
  },
  async removeEntry(_name: string): Promise<void> {},
} as const;

/** Completes what a target still holds back: an atomic file is committed, a download starts. */
export async function finishTarget(target: FileTarget | null | undefined): Promise<void> {
  if (target instanceof NativeFileTarget || target instanceof DownloadFileTarget) await target.finish();
}
