import { type AssetRecord, readAssetFile } from "@document/sources";
import {
  findUploadedFile,
  forgetRemoteMappings,
  getRemoteMapping,
  listRemoteMappings,
  putRemoteMapping,
  type RemoteMapping,
  SCRATCH_PROJECT_ID,
  uploadMatchesAsset,
} from "@document/store/projects";
import { contentDigest } from "@ground/basics";
import { currentUser } from "@service/session/session";
import { describeRowSoon } from "./row-pictures";
import { StudioApiError } from "./studio-api";
import {
  type FileUpload,
  saveAssetRow,
  signMediaUrls,
  type UploadedFile,
  uploadAssetFile,
  uploadAssetMultipart,
} from "./uploads";

/** Sample media that anybody may read where it lies. */
export const PUBLIC_KEYS = "public/";
const LIBRARY_MAX_FILE_BYTES = 2 * 2 ** 30;
const MULTIPART_THRESHOLD_BYTES = 64 * 2 ** 20;

export type UploadRefusal = "pending" | "unreadable" | "too_large" | "quota";

export type AssetUpload =
  | { assetId: string; ok: true; remote: RemoteMapping }
  /** "pending" may be tried again later. */
  | { assetId: string; ok: false; reason: UploadRefusal };

export function classifyUploadFailure(error: unknown): UploadRefusal {
  if ((error as Error)?.name === "AbortError") return "pending";
  if (!(error instanceof StudioApiError)) return "unreadable";
  const { kind, status, detail } = error;
  if (kind === "too_large") return detail?.error === "quota_exceeded" ? "quota" : "too_large";
  const mayPass =
    kind === "offline" || kind === "unauthenticated" || !status || status === 429 || status >= 500;
  return mayPass || status < 400 ? "pending" : "unreadable";
}

/** Media of which the account has said that it has them, since this page was opened. */
const confirmed = new Set<string>();

/**
 * Where the account has a project's files. A file may be gone by now that no saved project has named for long, or that
 * was uploaded after the backup which the account went back to: it is uploaded again.
 */
export async function listPresentMedia(
  projectId: string,
  ownerId: string,
  signal?: AbortSignal,
): Promise<Map<string, RemoteMapping>> {
  const mappings = await listRemoteMappings(projectId);
  const keys = new Set(Array.from(mappings.values(), ({ key }) => key));
  const unsure = [...keys].filter((key) => !confirmed.has(key) && !key.startsWith(PUBLIC_KEYS));
  if (unsure.length === 0) return mappings;
  // Silence doesn't say that they are gone.
  const present = await signMediaUrls(unsure, { ownerId, signal }).catch(() => null);
  if (!present) return mappings;
  for (const key of present.keys()) confirmed.add(key);
  const lost = new Set(unsure.filter((key) => !present.has(key)));
  if (lost.size === 0) return mappings;
  await forgetRemoteMappings(projectId, lost);
  return listRemoteMappings(projectId);
}

/** Notes where the account has an asset's file already, so that it isn't uploaded once more. */
export async function linkAssetToLibrary(
  projectId: string,
  asset: AssetRecord,
  { url, key, bytes: cloudBytes }: UploadedFile & { bytes: number | null },
): Promise<void> {
  if (projectId === SCRATCH_PROJECT_ID) return;
  const file = await asset.handle.getFile();
  const { size: bytes, lastModified: sourceModified } = file;
  // Some pictures and films are changed on their way into a project: the account has the original.
  if (cloudBytes !== null && cloudBytes !== bytes) return;
  const [sourceHash, content] = [asset.hash, await contentDigest(file)];
  await putRemoteMapping({
    ...{ projectId, assetId: asset.id, url, key },
    ...{ sourceHash, bytes, sourceModified, content },
  });
}

/** The same file, if another project has brought it: it takes room once, and stands once in the library. */
async function findInAccount(
  { hash }: AssetRecord,
  upload: FileUpload,
  content: string,
): Promise<UploadedFile | null> {
  const personId = currentUser()?.id;
  const found = personId ? await findUploadedFile(personId, { hash, size: upload.file.size, content }) : null;
  if (!found) return null;
  try {
    return await saveAssetRow(found, upload);
  } catch (error) {
    // The account has lost it meanwhile.
    if (error instanceof StudioApiError && error.status === 400) return null;
    throw error;
  }
}

/** Puts an asset's file into the cloud, unless it lies there already. */
export async function uploadProjectAsset(
  projectId: string,
  asset: AssetRecord,
  signal?: AbortSignal,
  onShare?: (share: number) => void,
): Promise<AssetUpload> {
  const assetId = asset.id;
  const refuse = (reason: UploadRefusal, text: string, ...error: unknown[]): AssetUpload => {
    console.warn(`[velk/cloud] ${asset.name} (${assetId}) was not uploaded: ${text}`, ...error);
    return { assetId, ok: false, reason };
  };
  const known = await getRemoteMapping(projectId, assetId);
  if (known && (await uploadMatchesAsset(asset, known))) return { assetId, ok: true, remote: known };

  let file: File;
  try {
    file = await readAssetFile(asset);
  } catch (error) {
    return refuse("unreadable", "the file could not be read here", error);
  }
  if (file.size === 0) return refuse("unreadable", "the file here is empty");
  if (asset.size > 0 && file.size !== asset.size) {
    return refuse("unreadable", `the file here is ${file.size} bytes, its record says ${asset.size}`);
  }
  if (file.size > LIBRARY_MAX_FILE_BYTES) {
    return refuse("too_large", `${file.size} bytes is over the library’s limit`);
  }
  const { name, mimeType, width = 0, height = 0 } = asset;
  const meta = width > 0 && height > 0 ? { ar: width / height } : undefined;
  const upload: FileUpload = { file, name, mimeType, signal, meta, onShare };
  const send = file.size > MULTIPART_THRESHOLD_BYTES ? uploadAssetMultipart : uploadAssetFile;
  try {
    const content = await contentDigest(file);
    const { url, key, rowId } = (await findInAccount(asset, upload, content)) ?? (await send(upload));
    // Without a row the account may have kept an older copy, and not this file: the next save asks for it.
    if (rowId) {
      confirmed.add(key);
      describeRowSoon(rowId, asset, file);
    }
    const remote = await putRemoteMapping({
      projectId,
      assetId,
      url,
      key,
      sourceHash: asset.hash,
      bytes: file.size,
      sourceModified: file.lastModified,
      content,
    });
    return { assetId, ok: true, remote };
  } catch (error) {
    const reason = classifyUploadFailure(error);
    if (reason === "pending") return { assetId, ok: false, reason };
    return refuse(reason, "the account refused it", error);
  }
}
