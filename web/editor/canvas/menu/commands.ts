/*
 * Registers commands for text animations, layout guides, media, adjustment layers, fitting and
 * thumbnails as soon as it is loaded. Most pair a question, `enabled`, with a `perform` that takes
 * its answer for granted: some use `!` on a scene or an asset, or take the first text without
 * looking. So `perform` must not run where `enabled` says no.
 */
import { selectedLayerAssetId } from "@canvas/edit/media-uses";
import { copyLayoutGuides, hasCopiedLayoutGuides, hasLayoutGuides, pasteLayoutGuides } from "@canvas/guides";
import { canFitToScene, fitToScene } from "@canvas/tools";
import { addAdjustmentLayer, canAddAdjustmentLayer } from "@document/clips";
import { registerCommands } from "@document/commands";
import {
  copiedAnimations,
  copyAllAnimations,
  listLayerAnimators,
  replaceWithClipboardAnimations,
} from "@document/text-animator";
import { type EditorWorld, GeometryKind, noneOf, queryEntities } from "@document/world/core";
import { revealAssetInMedia } from "@editor/media/panel";
import { openSidePanelTab } from "@editor/side-panel";
import { notices } from "@ground/page";
import { canRenderScenes, setSceneAsThumbnail } from "../scene-thumbnail";

/**
 * The query can ask whether an entity has a geometry, but not of which kind, so the texts are
 * picked out afterwards.
 */
const selectedTexts = (world: EditorWorld): number[] => {
  const { Selected, Geometry, Deleted } = world.components;
  return queryEntities(world, [Selected, Geometry, noneOf(Deleted)]).filter(
    (eid) => Geometry[eid] === GeometryKind.TEXT,
  );
};

/** The selected scenes, or else the open one. */
function scenesForGuides(world: EditorWorld): readonly number[] {
  // Selected scenes win over the open one. With neither, the list is empty and pasting guides is
  // disabled.
  const { Selected, Scene, Deleted } = world.components;
  const selected = queryEntities(world, [Selected, Scene, noneOf(Deleted)]);
  if (selected.length) return selected;
  return world.selection.scene === null ? [] : [world.selection.scene];
}

/**
 * Ends a notice: 3 texts give " on 3 texts", a single one adds nothing.
 */
const isMany = (count: number, things: string) => (count > 1 ? ` on ${count} ${things}` : "");

registerCommands([
  {
    name: "copy-animation",
    label: "Copy animation",
    enabled(world) {
      // The first selected text counts, here as in `perform`, even if a later one has animations
      // too.
      const [text] = selectedTexts(world);
      return text !== undefined && listLayerAnimators(world, text).length > 0;
    },
    perform(world) {
      copyAllAnimations(world, selectedTexts(world)[0]);
      notices.success("Animation copied");
    },
  },
  {
    name: "paste-animation",
    label: "Paste animation",
    enabled: (world) => copiedAnimations() !== null && selectedTexts(world).length > 0,
    perform(world) {
      const texts = selectedTexts(world);
      // One transaction around the loop, so a single undo takes the animations back from all the
      // texts.
      world.history.transaction("Paste animation", () => {
        for (const text of texts) replaceWithClipboardAnimations(world, text);
      });
      notices.success(`Animation pasted${isMany(texts.length, "texts")}`);
    },
  },
  {
    name: "reveal-in-media",
    label: "Reveal in Media",
    enabled: (world) => selectedLayerAssetId(world) !== null,
    perform(world) {
      // The tab is opened first, so that the asset is revealed in a panel that is in front.
      openSidePanelTab("media");
      revealAssetInMedia(world, selectedLayerAssetId(world)!);
    },
  },
  {
    name: "add-adjustment-layer",
    label: "Add adjustment layer",
    enabled: canAddAdjustmentLayer,
    perform: addAdjustmentLayer,
  },
  {
    name: "fit-to-scene",
    label: "Fit to scene",
    keys: ["Shift+F"],
    enabled: canFitToScene,
    perform: fitToScene,
  },
  {
    name: "set-thumbnail",
    label: "Set as thumbnail",
    enabled: (world) => canRenderScenes() && world.selection.scene !== null,
    perform: (world) => void setSceneAsThumbnail(world, world.selection.scene!),
  },
  {
    name: "copy-layout-guides",
    label: "Copy layout guides",
    enabled: (world) => world.selection.scene !== null && hasLayoutGuides(world, world.selection.scene),
    perform(world) {
      // The notice depends on what the copying returns, so it does not claim a copy that was not
      // made.
      if (copyLayoutGuides(world, world.selection.scene!)) notices.success("Layout guides copied");
    },
  },
  {
    name: "paste-layout-guides",
    label: "Paste layout guides",
    enabled: (world) => hasCopiedLayoutGuides() && scenesForGuides(world).length > 0,
    perform(world) {
      // Kept in a variable, so that the notice counts the same scenes that got the guides.
      const scenes = scenesForGuides(world);
      pasteLayoutGuides(world, scenes);
      notices.success(`Layout guides pasted${isMany(scenes.length, "scenes")}`);
    },
  },
]);
