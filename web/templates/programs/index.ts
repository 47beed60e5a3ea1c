import { documentSlots, type EditorWorld } from "@document/world/core";
import { isTemplateLayer, templates } from "@document/world/templates";
import { provide } from "@ground/basics";
import { FAMILIES } from "../families/index";
import { resolveScreenrecBackground } from "../families/recording/params";
import { readSlotTrims, SLOT_TRIMS_KEY } from "../slots/edits";
import { velkVideoSourceTime } from "../slots/timing";
import { isLeftToTemplate } from "./among-cards";
import { showClips } from "./clips";
import { framesShownBy, wouldShowItself } from "./connections";
import { describeCopied, showCopies, writeDescribed } from "./copies";
import { persistTemplateHost, setTemplateDuration } from "./edit";
import "./followed-frames";
import { followFile } from "./replaced-files";
import { countFailedTemplatesUnder, shownTemplate, showTemplates } from "./run";
import { persistTemplateNow, resumeSaving } from "./save";
import { currentTemplate, isWholeFrame } from "./settings";
import { noteFrameChange, shareFrames } from "./shown-frames";
import { canSplitFilm, splitScreenVideo } from "./split";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";

// What a placed template is called here:
// - its host, or mount, is the entity that shows it: a frame of its own, or a layer of another frame (`surfaces.ts`)
// - its surface is the layer with the fill that it draws into
// - its settings are the component `Template` of the host (`settings.ts`), which people change in steps (`edit.ts`)
// - its program is a text that says the same; stored projects of earlier versions have nothing else (`text.ts`, read in
//   `read.ts`, written in `save.ts`)
// - its run is the painter at work (`run.ts`)

export { ownGradient, withBackdrop } from "./backdrop";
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
  mountTemplatePreset,
  type PlaceOptions,
  readyFrame,
  readyLayer,
  showPlaced,
} from "./create";
export { editTemplate } from "./edit";
export { isFilmSound } from "./film-sound";
export { paramChannel, withKeyframes } from "./keyed-params";
export { clearLiveTemplateParams, hasLiveParams, setLiveTemplateParams } from "./live-params";
export {
  addMediaToTemplate,
  fillShownTemplates,
  isSlotMedia,
  isTemplateFull,
  replaceTemplateMedia,
  templateInSlot,
} from "./media";
export { withPictures } from "./media-params";
export { drawTemplateFrame, openFamily } from "./painter";
export { paramsAtPlayhead, shownParams } from "./param-keyframes";
export { type LayerPlacement, placeLayer, placementOf, placementsFor } from "./placement";
export { replaceTemplate } from "./replace";
export { isTemplateMissing, shownTemplate } from "./run";
export { persistTemplateNow } from "./save";
export { loadedFamily } from "./settings";
export {
  findTemplateMountsInSubtree,
  moveGroupOfShotsToOwnFrame,
  moveShotOutOfFrame,
  moveTemplateIntoFrame,
  nestFrame,
  planMoveIntoShot,
  warnLayersOutsideShotClip,
} from "./shots";
export { holdPart, type ShownCard, shownCards, templateCardsOf } from "./shown-cards";
export { listTemplateMounts, restoreTemplateSurface } from "./surfaces";
export { DEFAULT_TEMPLATE_SIZE, isTemplateCutOut } from "./surroundings";
export { checkTemplateUpdate, updateTemplate } from "./updates";

// What lies on a template layer is picked by itself.
provide(documentSlots, { passesPointerThrough: isTemplateLayer });

const due = new WeakSet<EditorWorld>();
const opened = new WeakSet<EditorWorld>();

provide(templates, {
  getTemplateDrawingSurface: getTemplateDrawingSurface,
  hostKind,
  isOwnClip: isWholeFrame,
  missingIn: countFailedTemplatesUnder,
  setDuration: setTemplateDuration,
  backgroundOf: resolveScreenrecBackground,
  followFile,
  takesBackgrounds: (world, layer) =>
    FAMILIES.get(shownTemplate(world, layer)?.template ?? "")?.backgroundOf !== undefined,
  split: splitScreenVideo,
  canSplitScreen: canSplitFilm,
  persistTemplateHost,
  persistTemplateNow,
  recordingParams(world, host) {
    const template = currentTemplate(world, host);
    return template && FAMILIES.get(template.template)?.soundOf ? template.params : null;
  },
  slotTrims: (params) => {
    const stored = params[SLOT_TRIMS_KEY];
    return readSlotTrims(params, Array.isArray(stored) ? stored.length : 0);
  },
  velkVideoSourceTime,
  async realizeMounts(world) {
    await showTemplates(world);
    if (world.mode === "realtime" && !opened.has(world)) {
      opened.add(world);
      void resumeSaving(world);
    }
    showClips(world);
  },
  shownFrames: framesShownBy,
  wouldShowItself,
  copied: (world, copies, keys) => void showCopies(world, copies, keys),
  shareFrames,
  isDrawnByTemplate: isLeftToTemplate,
  keyChanged: noteFrameChange,
  writeProgram: writeDescribed,
  describe: describeCopied,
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
