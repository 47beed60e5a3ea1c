/*
 * Turns frames and optional sound that pages send piece by piece into ProRes films by way of an
 * encoder process. A job is made by start, takes its sound through addSound, then its frames
 * through addFrame, and ends in finish or abort; sound is refused once the encoder exists. The
 * jobs map is the shared state: a job that has left it is over, which is why methods look there
 * again after waiting.
 */
import { randomUUID } from "node:crypto";
import { type FileHandle, open, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { FileWrites } from "../file-writes/file-writes";
import type { UnfinishedFiles } from "../file-writes/unfinished-files";
import { type Owner, watchPages } from "../pages";
import { ProResEncoder, type ProResJobConfig } from "./encoder";

const PATIENCE_MS = 60_000;

interface ProResJob extends ProResJobConfig {
  owner: Owner;
  program: string;
  /** The open write that the film becomes once it is whole. */
  write: string;
  partial: string;
  wavPath: string;
  wav: FileHandle | null;
  proc: ProResEncoder | null;
}

/** Films that pages draw and an encoder outside them writes. Each ends with its page. */
export class ProResJobs {
  private readonly jobs = new Map<string, ProResJob>();
  /**
   * abort takes the entry out of the map before its first await, so this loop deletes while it
   * iterates, which a Map allows.
   */
  private readonly watch = watchPages<Owner>((owner) => {
    for (const [id, job] of this.jobs) if (job.owner === owner) void this.abort(owner, id);
  });

  constructor(
    private readonly writes: FileWrites,
    private readonly findEncoder: () => string | undefined,
    private readonly unfinished?: Pick<UnfinishedFiles, "add" | "delete">,
    private readonly patienceMs = PATIENCE_MS,
  ) {}

  get isAvailable(): boolean {
    return this.findEncoder() !== undefined;
  }

  async start(owner: Owner, film: ProResJobConfig): Promise<{ id: string }> {
    const program = this.findEncoder();
    if (!program) throw new Error("ProRes needs ffmpeg. Install it, then export again.");
    this.watch(owner);
    const { id: write } = await this.writes.open(owner, film.path, { atomic: true });
    const partial = this.writes.partialOf(owner, write);
    const id = randomUUID();
    const wavPath = join(tmpdir(), `velk-prores-${id}.wav`);
    this.jobs.set(id, { ...film, owner, program, write, partial, wavPath, wav: null, proc: null });
    return { id };
  }

  async addSound(owner: Owner, id: string, data: Uint8Array): Promise<void> {
    const job = this.find(owner, id);
    if (job.proc) throw new Error("Audio must be delivered before the first frame");
    if (!job.wav) {
      // The path is noted before the file exists, so the file is never there without being listed.
      this.unfinished?.add(job.wavPath);
      job.wav = await open(job.wavPath, "wx", 0o600);
      // The page may have gone while the file was made.
      if (!this.jobs.has(id)) return this.dropSound(job);
    }
    await job.wav.appendFile(data);
  }

  async addFrame(owner: Owner, id: string, data: Uint8Array): Promise<void> {
    const job = this.find(owner, id);
    // At 1920 by 1080 that is 8,294,400 bytes; any other length is refused before an encoder is
    // made.
    if (data.length !== job.width * job.height * 4)
      throw new Error("A frame needs four bytes for each pixel.");
    if (!job.proc) {
      // The first frame ends the sound, whose file is closed before the encoder gets its path. An
      // abort may come during that wait, and an encoder made after it would have nobody to kill
      // it.
      await job.wav?.close();
      job.wav = null;
      if (!this.jobs.has(id)) throw new Error(`No ProRes job ${id}`);
      const files = { sound: job.wavPath, output: job.partial };
      job.proc = new ProResEncoder(job.program, job, files, this.patienceMs);
    }
    await job.proc.writeFrame(data);
  }

  async finish(owner: Owner, id: string): Promise<{ size: number } | undefined> {
    const job = this.find(owner, id);
    try {
      if (!job.proc) throw new Error("No frames were delivered");
      await job.proc.finish();
    } catch (error) {
      await this.abort(owner, id);
      throw error;
    }
    // delete answers false when an abort came while the encoder was finishing; the write must not
    // then be closed as a whole film.
    if (!this.jobs.delete(id)) throw new Error(`No ProRes job ${id}`);
    await this.dropSound(job);
    return this.writes.close(owner, job.write);
  }

  /** Nothing for a film that has ended. */
  async abort(owner: Owner, id: string): Promise<void> {
    const job = this.jobs.get(id);
    if (job?.owner !== owner) return;
    // Leaving the map first makes a second abort do nothing, and tells an addSound still opening
    // its file to drop it.
    this.jobs.delete(id);
    await this.cleanupJob(job);
  }

  private async cleanupJob(job: ProResJob): Promise<void> {
    // The encoder ends first, since it works with the files that are removed next.
    await job.proc?.kill();
    await this.dropSound(job);
    await this.writes.abort(job.owner, job.write);
    // Where the write ended with its page, the encoder may have made the file anew before it ended, too.
    await rm(job.partial, { force: true }).catch(() => {});
  }

  private async dropSound(job: ProResJob): Promise<void> {
    await job.wav?.close().catch(() => {});
    job.wav = null;
    await rm(job.wavPath, { force: true }).catch(() => {});
    this.unfinished?.delete(job.wavPath);
  }

  /** Another tab's film is as good as none. */
  private find(owner: Owner, id: string): ProResJob {
    const job = this.jobs.get(id);
    if (job?.owner !== owner) throw new Error(`No ProRes job ${id}`);
    return job;
  }
}
