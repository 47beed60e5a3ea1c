import { type ExportFormat, type FastStart, factsOfFormat } from "@export/formats";
import { BufferTarget, type OutputFormat, StreamTarget, type StreamTargetChunk } from "mediabunny";
import type { FileTarget } from "./file-targets";

/** What is gathered before it is written. Several such pieces wait in memory at a time. */
const CHUNK_BYTES = 1_048_576;

/**
 * Brings a container's bytes to a file target, or keeps them in memory. The library closes its stream also
 * when it is cancelled or fails, and closing a file would commit it: so only `close` closes the target, after
 * the container is whole, and `abort` leaves the file that was there before.
 */
export class ExportFileWriter {
  readonly target: StreamTarget | BufferTarget;
  readonly fastStart: FastStart;
  private file: WritableStreamDefaultWriter | null = null;
  private written = 0;

  private constructor(
    readonly handle: FileTarget | null,
    stream: WritableStream | null,
  ) {
    if (!stream) {
      this.target = new BufferTarget();
      this.fastStart = "in-memory";
      return;
    }
    const file = stream.getWriter();
    // Who writes hears of a failure; nobody else has to.
    file.closed.catch(() => {});
    this.file = file;
    this.target = new StreamTarget(
      new WritableStream<StreamTargetChunk>({
        write: (chunk) => {
          this.written += chunk.data.byteLength;
          return file.write(chunk);
        },
        abort: () => this.abort(),
      }),
      { chunked: true, chunkSize: CHUNK_BYTES },
    );
    this.fastStart = false;
  }

  static async open(handle?: FileTarget | null): Promise<ExportFileWriter> {
    return new ExportFileWriter(handle ?? null, handle ? await handle.createWritable() : null);
  }

  /** Completes the file. The blob of a file kept in memory; null for a target or an empty file. */
  async close(format: ExportFormat): Promise<Blob | null> {
    if (this.target instanceof BufferTarget) {
      const { buffer } = this.target;
      return buffer?.byteLength ? new Blob([buffer], { type: factsOfFormat(format).mime }) : null;
    }
    const start = performance.now();
    const { file } = this;
    this.file = null;
    await file?.close();
    const ms = Math.round(performance.now() - start);
    console.log(`[velk] export file close took ${ms}ms for ${(this.written / 1_000_000).toFixed(1)} MB`);
    return null;
  }

  /** Drops what was written. */
  async abort(): Promise<void> {
    const { file } = this;
    this.file = null;
    await file?.abort().catch(() => {});
  }
}

export async function createOutputFormat(
  { fastStart }: ExportFileWriter,
  format: ExportFormat,
): Promise<OutputFormat> {
  const { label, writer } = factsOfFormat(format);
  if ("openContainer" in writer) return writer.openContainer(fastStart);
  throw new Error(`${label} has an encoder of its own.`);
}
