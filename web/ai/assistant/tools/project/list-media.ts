import { readAssetFile } from "@engine/media/source";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const LISTED: ReadonlySet<string> = new Set(["IMAGE", "VIDEO", "SEQUENCE", "AUDIO"]);
const MISSING = "the file is gone from this device — it draws empty; ask the user to import it again";

export const listMediaTool: Tool = {
  name: "list_media",
  description:
    "The pictures, videos and sounds in the project's Media. Use an id with add_image or in a template's images.",
  inputSchema: objectSchema(),
  async run(world) {
    const assets = [...world.assets.values()].filter(({ type }) => LISTED.has(type));
    const list = assets.map(async (asset) => {
      const { id, name, type, width = null, height = null, duration = null } = asset;
      const isSequence = type === "SEQUENCE";
      const isThere = isSequence || (await readAssetFile(asset).catch(() => null)) !== null;
      return { id, name, type, width, height, duration, ...(!isThere && { missing: MISSING }) };
    });
    return toolTextResult(await Promise.all(list));
  },
};
