/*
 * Brings one asset's file into cloud storage and records where it went, so that a later call can
 * skip the transfer. The file is read and checked locally first, then sent whole or in parts
 * depending on its size. Failures in reading or sending come back as a reason, not as a rejection,
 * and callers tell from it whether another attempt makes sense.
 */
import { type AssetRecord, readAssetFile } from "@engine/media/source";
import {
  getRemoteMapping,
  putRemoteMapping,
  type RemoteMapping,
  remoteMappingMatches,
} from "@engine/store/projects";
import { StudioApiError } from "./studio-api";
import { uploadAssetFile, uploadAssetMultipart } from "./uploads";

const LIBRARY_MAX_FILE_BYTES = 2 * 2 ** 30;
const MULTIPART_THRESHOLD_BYTES = 64 * 2 ** 20;

export type UploadRefusal = "pending" | "unreadable" | "too_large" | "quota";

export type AssetUpload =
  | { assetId: string; ok: true; remote: RemoteMapping }
  /** "pending" may be tried again later. */
  | { assetId: string; ok: false; reason: UploadRefusal };

/**
 * Aborts, lost connections, missing sign-ins, 429 and 5xx count as temporary. Other errors from
 * 400 up, such as 403, are final, as is anything that isn't a StudioApiError. "too_large" splits
 * by the error's detail, since a full quota is not the file's fault.
 */
export function classifyUploadFailure(error: unknown): UploadRefusal {
  if ((error as Error)?.name === "AbortError") return "pending";
  if (!(error instanceof StudioApiError)) return "unreadable";
  const { kind, status, detail } = error;
  if (kind === "too_large") return detail?.error === "quota_exceeded" ? "quota" : "too_large";
  const mayPass =
    kind === "offline" || kind === "unauthenticated" || !status || status === 429 || status >= 500;
  return mayPass || status < 400 ? "pending" : "unreadable";
}

/** Puts an asset's file into the cloud, unless it lies there already. */
export async function uploadProjectAsset(
  projectId: string,
  asset: AssetRecord,
  signal?: AbortSignal,
): Promise<AssetUpload> {
  const assetId = asset.id;
  const refuse = (reason: UploadRefusal, text: string, ...error: unknown[]): AssetUpload => {
    console.warn(`[velk/cloud] ${asset.name} (${assetId}) was not uploaded: ${text}`, ...error);
    return { assetId, ok: false, reason };
  };
  const known = await getRemoteMapping(projectId, assetId);
  if (known && (await remoteMappingMatches(asset, known))) return { assetId, ok: true, remote: known };

  let file: File;
  try {
    file = await readAssetFile(asset);
  } catch (error) {
    return refuse("unreadable", "the file could not be read here", error);
  }
  if (file.size === 0) return refuse("unreadable", "the file here is empty");
  // A recorded size of 0 skips this comparison; otherwise a differing file must not be stored
  // under this asset's hash.
  if (asset.size > 0 && file.size !== asset.size) {
    return refuse("unreadable", `the file here is ${file.size} bytes, its record says ${asset.size}`);
  }
  if (file.size > LIBRARY_MAX_FILE_BYTES) {
    return refuse("too_large", `${file.size} bytes is over the library’s limit`);
  }
  // A file of exactly 64 MiB still goes in one piece.
  const upload = file.size > MULTIPART_THRESHOLD_BYTES ? uploadAssetMultipart : uploadAssetFile;
  const { width = 0, height = 0 } = asset;
  // Without both dimensions the ratio is left out, which also avoids dividing by zero.
  const meta = width > 0 && height > 0 ? { ar: width / height } : undefined;
  try {
    const { url, key } = await upload({ file, name: asset.name, mimeType: asset.mimeType, signal, meta });
    const remote = await putRemoteMapping({
      projectId,
      assetId,
      url,
      key,
      sourceHash: asset.hash,
      bytes: file.size,
      sourceModified: file.lastModified,
    });
    return { assetId, ok: true, remote };
  } catch (error) {
    const reason = classifyUploadFailure(error);
    // Returned without a warning, because a retry may still succeed.
    if (reason === "pending") return { assetId, ok: false, reason };
    return refuse(reason, "the account refused it", error);
  }
}
