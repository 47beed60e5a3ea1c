import {
  acceptsOrvelLibraryFile,
  ORVEL_DESKTOP_CHUNK_BYTES,
  ORVEL_LIBRARY_MAX_BYTES,
  ORVEL_LIBRARY_MAX_FILES,
  type OrvelLibraryFile,
  type OrvelLibraryMedia,
  type OrvelLibraryPacket,
  validDesktopOrvelMetadata,
} from "@contracts/orvel-desktop";

const LONGEST_NAME = 255;
/** In the library a name may be any text. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they may not stand in a file's name.
const fileNameOf = (name: string) => name.replace(/[/\\\0-\x1f]/g, "-").slice(-LONGEST_NAME) || "file";

/** Why Orvel can't have these files together; null when it can. */
function refusalOf(files: readonly File[], media: OrvelLibraryMedia): string | null {
  const kinds = media === "images" ? "images" : "images or videos";
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  const isFitting =
    files.length > 0 &&
    files.length <= ORVEL_LIBRARY_MAX_FILES &&
    bytes <= ORVEL_LIBRARY_MAX_BYTES &&
    files.every((file) => file.size > 0 && acceptsOrvelLibraryFile(file, media));
  return isFitting ? null : `Choose supported ${kinds}, up to 200 MB at a time.`;
}

/** How files are announced to Orvel's page; throws when it can't have them. */
export function describeFiles(files: readonly File[], media: OrvelLibraryMedia): OrvelLibraryFile[] {
  const refusal = refusalOf(files, media);
  if (refusal) throw new Error(refusal);
  const described = files.map(({ name, type, lastModified, size }) => ({
    name: fileNameOf(name),
    ...{ type, lastModified, size },
  }));
  if (!validDesktopOrvelMetadata(described, media)) {
    throw new Error(
      `The selected ${media === "images" ? "images" : "images or videos"} could not be opened.`,
    );
  }
  return described;
}

/**
 * Cuts files into the packets of a transfer, and sends each once the last one was taken. False when one was refused or
 * could not be read, or when nobody waits for them any more.
 */
export async function sendFilesToOrvel(
  files: readonly File[],
  described: OrvelLibraryFile[],
  send: (packet: OrvelLibraryPacket) => Promise<boolean>,
  isWanted: () => boolean,
): Promise<boolean> {
  let sequence = 0;
  try {
    if (!(await send({ kind: "start", sequence, files: described }))) return false;
    for (const [at, file] of files.entries()) {
      for (let offset = 0; offset < file.size; offset += ORVEL_DESKTOP_CHUNK_BYTES) {
        if (!isWanted()) return false;
        const bytes = await file.slice(offset, offset + ORVEL_DESKTOP_CHUNK_BYTES).arrayBuffer();
        if (!isWanted()) return false;
        if (!(await send({ kind: "chunk", sequence: ++sequence, file: at, offset, bytes }))) return false;
      }
    }
    return true;
  } catch (error) {
    console.error("[velk/orvel] files could not be sent", error);
    return false;
  }
}
