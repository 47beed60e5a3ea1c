/*
 * Lists the project's media and tries each file by reading its first byte, since a record can
 * outlast its file. The reads run side by side, and one that fails marks only its own entry.
 */
import { type AssetRecord, isFileAwaited, readAssetFile } from "@document/sources";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/**
 * Records of other types are in the same map and are left out of the list.
 */
const LISTED: ReadonlySet<string> = new Set(["IMAGE", "VIDEO", "SEQUENCE", "AUDIO"]);
const MISSING = "the file is gone from this device — it draws empty; ask the user to import it again";
const COMING = "the file is still on its way to this device — it draws empty until it is here";

/** A file that was opened before may be gone since. */
const canRead = (asset: AssetRecord): Promise<boolean> =>
  readAssetFile(asset)
    .then((file) => file.slice(0, 1).arrayBuffer())
    .then(
      ({ byteLength }) => byteLength > 0,
      () => false,
    );

export const listMediaTool: Tool = {
  name: "list_media",
  kind: "reads",
  description:
    "The pictures, videos and sounds in the project's Media. Use an id with add_image or in a template's images.",
  inputSchema: objectSchema(),
  async run(world) {
    const assets = [...world.assets.values()].filter(({ type }) => LISTED.has(type));
    const list = assets.map(async (asset) => {
      const { id, name, type, width, height, duration } = asset;
      const isComing = isFileAwaited(asset);
      const isThere = await canRead(asset);
      // `missing` appears only when the read fails; whether the file is still awaited decides
      // which of the two explanations it gives.
      return {
        id,
        name,
        type,
        width,
        height,
        duration,
        ...(!isThere && { missing: isComing ? COMING : MISSING }),
      };
    });
    return toolTextResult(await Promise.all(list));
  },
};
