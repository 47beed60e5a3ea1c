import type { EditorWorld } from "@document/world/core";
import { FAMILIES } from "../families/index";
import { editTemplate } from "./edit";
import { currentTemplate } from "./settings";
import { listTemplateMounts } from "./surfaces";
import { fitHeight, isAsHighAsNeeded } from "./surroundings";

/**
 * Templates are as high as their pictures need, and slides last as long as their films. Call it before the file of an
 * asset is exchanged, and the answer afterwards. The file can't be brought back by an undo: neither can this.
 */
export function followFile(world: EditorWorld, assetId: string): () => void {
  const before = world.assets.get(assetId)?.size;
  const shown = listTemplateMounts(world).flatMap((host) => {
    const template = currentTemplate(world, host);
    return template?.images.includes(assetId)
      ? [{ host, isFitted: isAsHighAsNeeded(world, host, template) }]
      : [];
  });
  return () =>
    world.history.untrack(() => {
      for (const { host, isFitted } of shown) {
        const asset = world.assets.get(assetId);
        // The same file again, which had gone missing, keeps what was set for it.
        const isOther = asset?.size !== before;
        editTemplate(world, host, "Replace media", ({ template: id, params, images }) => {
          const { mediaParams } = FAMILIES.get(id) ?? {};
          const follows = asset && isOther && images[0] === assetId;
          return { images, params: (follows && mediaParams?.(params, asset, true)) || params };
        });
        const template = currentTemplate(world, host);
        if (template && isFitted) fitHeight(world, host, template, template, true);
      }
    });
}
