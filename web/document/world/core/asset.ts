/** A file as the project keeps it: the page's own handle, or one that reads through the desktop process. */
export interface StoredFileHandle {
  readonly kind: "file";
  readonly name: string;
  getFile(): Promise<File>;
  createWritable?(options?: FileSystemCreateWritableOptions): Promise<FileSystemWritableFileStream>;
  /** Forgets a file read before, so that the next `getFile` reads it again. */
  invalidate?(): void;
}

export type AssetType = "IMAGE" | "VIDEO" | "AUDIO" | "SEQUENCE" | "TRANSCRIPT" | "SCRIPT";

export interface TranscriptWord {
  text: string;
  /** Seconds. */
  start: number;
  end: number;
}

/** One media file of a project: a member of `world.assets` and a row of the project's "assets" store. */
export interface AssetRecord {
  id: string;
  /** Import key: equal keys mean the same source. */
  hash: string;
  createdAt: string;
  /** Milliseconds since the epoch, of the stored file. */
  lastModified: number;
  name: string;
  mimeType: string;
  /** Bytes of the stored file. */
  size: number;
  handle: StoredFileHandle;
  generationId: string | null;
  generationKey: string | null;
  generationOutputIndex?: number | null;
  folderId: string | null;
  velkStarterFingerprint?: string;
  type: AssetType;

  /** Pictures, videos (as displayed) and sequences (their first frame). */
  width?: number;
  height?: number;
  frameRate?: number;
  bitRate?: number;
  /** Seconds. */
  duration?: number;
  sampleRate?: number;
  channels?: number;
  /** The folder of frames of a SEQUENCE. */
  directoryHandle?: FileSystemDirectoryHandle;

  /** Present while the file is not available on this device. */
  velkGap?: { reason: string; [detail: string]: unknown };
  transcript?: TranscriptWord[];
  /** The films of a screen and of the camera beside it have the same id. `take` names what the recorder has sent. */
  velkRecording?: { id: string; part: "screen" | "camera"; take: string };
}

/** Lists show a recording as one file. These are the films of cameras, by the ids of those of their screens. */
export function recordingCompanions<Asset extends Pick<AssetRecord, "id" | "velkRecording">>(
  assets: Iterable<Asset>,
): Map<string, Asset> {
  const all = [...assets].filter(({ velkRecording }) => velkRecording);
  return new Map(
    all.flatMap((camera) => {
      const { id, part } = camera.velkRecording!;
      const screen = all.find(
        ({ velkRecording }) => velkRecording?.id === id && velkRecording.part === "screen",
      );
      return part === "camera" && screen ? [[screen.id, camera]] : [];
    }),
  );
}

/** The asset's file. Rejects when it can't be read on this device. */
export async function readAssetFile(asset: Pick<AssetRecord, "handle" | "name">): Promise<File> {
  if (!asset.handle) throw new Error(`The file of ${asset.name} is not on this device.`);
  return asset.handle.getFile();
}

/** A file that isn't on this device, or not yet. */
export class EmptyFileError extends Error {}

/** The asset's file for whoever keeps a copy. Rejects with a sentence when there is no whole one on this device. */
export async function readWholeFile(asset: AssetRecord): Promise<File> {
  const { name, type, velkGap } = asset;
  if (type === "SEQUENCE") throw new Error(`${name} is a folder of pictures, not a file.`);
  const file = velkGap ? null : await readAssetFile(asset);
  if (file?.size) return file;
  throw new EmptyFileError(`${name} didn’t finish downloading to this device, so there’s nothing to save.`);
}

/** Whether an asset's file is still to come to this device, and not lost. */
export const isFileAwaited = (asset: Pick<AssetRecord, "velkGap"> | undefined): boolean =>
  asset?.velkGap?.reason === "pending";

/** Drops what is held for a handle, so that its next reader sees the file as it is now. */
export function forgetAssetFile(handle: StoredFileHandle | undefined): void {
  handle?.invalidate?.();
}

/** Tells the console what went wrong with an asset's file. One that is still on its way to this device is no fault. */
export function noteMediaFault({ velkGap }: AssetRecord, what: string, cause: unknown): void {
  if (!velkGap) console.error(what, cause);
}
