import { provide } from "@engine/basics";
import { childrenInOrder, type EditorWorld, parentOf, services } from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { resolveScreenrecBackground } from "../families/recording/params";
import { FAMILIES } from "../registry/families";
import { readSlotTrims, SLOT_TRIMS_KEY } from "../slots/edits";
import { videoSourceTime } from "../slots/timing";
import { isLeftToTemplate } from "./among-cards";
import { showClips } from "./clips";
import { showCopies, writeDescribed } from "./copies";
import {
  countFailedTemplatesUnder,
  currentTemplate,
  readProgramTemplate,
  shownTemplate,
  showTemplates,
  unsavedChange,
} from "./run";
import { finishSaving, resumeSaving, saveTemplateParams, setTemplateDuration } from "./save";
import { noteFrameChange, shareFrames } from "./shown-frames";
import { canSplitFilm, splitScreenVideo } from "./split";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";

export {
  canConnectScene,
  connectScenes,
  disconnectScenes,
  listSceneConnections,
  moveSceneConnections,
  reaches,
  type SceneConnection,
} from "./connections";
export {
  addTemplateLayer,
  DEFAULT_TEMPLATE_SIZE,
  mountTemplatePreset,
  type PlaceOptions,
  readyFrame,
  readyLayer,
  showPlaced,
} from "./create";
export { isFilmSound } from "./film-sound";
export { paramChannel, withKeyframes } from "./keyed-params";
export { addMediaToTemplate, isSlotMedia, isTemplateFull, replaceTemplateMedia } from "./media";
export { drawTemplateFrame, openFamily } from "./painter";
export { paramsAtPlayhead, shownParams } from "./param-keyframes";
export { type LayerPlacement, placeLayer, placementOf, placementsFor } from "./placement";
export { isPreviewed, previewTemplate } from "./previews";
export { isTemplateMissing, loadedFamily, shownTemplate } from "./run";
export { editTemplate, finishSaving, replaceTemplate } from "./save";
export {
  moveGroupOfShotsToOwnFrame,
  moveShotOutOfFrame,
  moveTemplateIntoFrame,
  planMoveIntoShot,
  shotsWithin,
} from "./shots";
export { holdPart, type ShownCard, shownCards, templateCardsOf } from "./shown-cards";
export { listTemplateMounts, restoreTemplateSurface } from "./surfaces";
export { checkTemplateUpdate, updateTemplate } from "./updates";

// What lies on a template layer is picked by itself.
provide(services, { passesPointerThrough: (world, eid) => hostKind(world, eid) === "layer" });

/** Whether a layer came with its frame and is still all that stands in it, such as a dock before its wallpaper. */
function isWholeFrame(world: EditorWorld, layer: number): boolean {
  const frame = parentOf(world, layer);
  const template = currentTemplate(world, layer);
  const bringsFrame = template && FAMILIES.get(template.template)?.bringsFrame?.(template.params);
  if (frame === null || !bringsFrame) return false;
  return childrenInOrder(world, frame, [world.components.Geometry]).length === 1;
}

const due = new WeakSet<EditorWorld>();

provide(templates, {
  getTemplateDrawingSurface: getTemplateDrawingSurface,
  hostKind,
  isOwnClip: isWholeFrame,
  missingIn: countFailedTemplatesUnder,
  setDuration: setTemplateDuration,
  backgroundOf: resolveScreenrecBackground,
  takesBackgrounds: (world, layer) =>
    FAMILIES.get(shownTemplate(world, layer)?.template ?? "")?.backgroundOf !== undefined,
  split: splitScreenVideo,
  canSplitScreen: canSplitFilm,
  persist: saveTemplateParams,
  finishSaving,
  slotTrims: (params) => {
    const stored = params[SLOT_TRIMS_KEY];
    return readSlotTrims(params, Array.isArray(stored) ? stored.length : 0);
  },
  videoSourceTime,
  async realizeMounts(world) {
    await showTemplates(world);
    showClips(world);
    resumeSaving(world);
  },
  copied: (world, copies, keys) => void showCopies(world, copies, keys),
  shareFrames,
  isDrawnByTemplate: isLeftToTemplate,
  keyChanged: noteFrameChange,
  writeProgram: writeDescribed,
  describe: async (world, key, program) =>
    unsavedChange(key, program) ?? (await readProgramTemplate(world, program)),
  scriptInUse(world) {
    // An undo or another device brings it together with the layers that it needs.
    if (world.suspended.rows || world.mode !== "realtime" || due.has(world)) return;
    due.add(world);
    setTimeout(() => {
      due.delete(world);
      void showTemplates(world).then(() => showClips(world));
    });
  },
});
