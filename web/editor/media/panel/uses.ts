import { type MediaUse, mediaUsesOf, scanMediaInUse } from "@canvas/edit/media-uses";
import type { EditorEngine } from "@canvas/run";
import { revealMediaUse } from "@editor/media/reveal-use";
import { tellFailure, toast } from "@ui/kit";
import { createSignal } from "solid-js";

/** Where the files of the project are used. */
export function createMediaUses(engine: EditorEngine) {
  const { world } = engine;
  /** Read when a menu opens; null when it can't be told. */
  const [uses, setUses] = createSignal<ReadonlyMap<string, MediaUse[]> | null>(null);
  const [usesShown, setUsesShown] = createSignal<{ assetId: string; name: string; uses: MediaUse[] } | null>(
    null,
  );
  const revealUse = (use: MediaUse) => revealMediaUse(world, use, () => engine.camera.fitToSelection());

  return {
    readUses: () => void scanMediaInUse(world).then(setUses, () => setUses(null)),
    /** True only when it is certain that no layer shows the file. */
    isUnused: (assetId: string) =>
      uses() !== null &&
      !uses()!
        .get(assetId)
        ?.some(({ deleted }) => !deleted),
    usesShown,
    setUsesShown,
    revealUse,
    async revealAssetUse(assetId: string) {
      setUsesShown(null);
      const name = world.assets.get(assetId)?.name ?? "This file";
      try {
        const found = await mediaUsesOf(world, assetId);
        if (found.length === 0) toast.info(`${name} isn’t used in any scene`);
        else if (found.length === 1) revealUse(found[0]!);
        else setUsesShown({ assetId, name, uses: found });
      } catch (error) {
        tellFailure("Couldn’t check where this media is used")(error);
      }
    },
  };
}
