import { addAnimationTool } from "./animation/add-animation";
import { editAnimationTool, removeAnimationTool } from "./animation/edit-animation";
import { listAnimationPresetsTool } from "./animation/list-presets";
import { composeFrameTool } from "./compose/compose-frame";
import { checkDesignTool } from "./design-check/check-design";
import { addEffectTool } from "./effects/add-effect";
import { listEffectsTool } from "./effects/list-effects";
import { removeEffectTool } from "./effects/remove-effect";
import { addAudioTool } from "./layers/add-audio";
import { addImageTool } from "./layers/add-image";
import { addShapeTool } from "./layers/add-shape";
import { addShotTool } from "./layers/add-shot";
import { addTextTool } from "./layers/add-text";
import { createFrameTool } from "./layers/create-frame";
import { deleteLayerTool } from "./layers/delete-layer";
import { duplicateTool } from "./layers/duplicate";
import { editRecordsTool } from "./layers/edit-records";
import { redoTool, undoTool } from "./layers/history";
import { makeReelTool } from "./layers/make-reel";
import { placeTemplateTool, updateTemplateTool } from "./layers/place-template";
import { setKeyframesTool } from "./layers/set-keyframes";
import { setStrokeTool } from "./layers/set-stroke";
import { updateLayerTool } from "./layers/update-layer";
import { arrangeFramesTool } from "./layout/arrange-frames";
import { groupLayersTool, ungroupTool } from "./layout/group-layers";
import { recolorTool } from "./layout/recolor";
import { reorderLayersTool } from "./layout/reorder-layers";
import { setCardTimingTool } from "./layout/set-card-timing";
import { setTransitionTool } from "./layout/set-transition";
import { splitLayersTool } from "./layout/split-layers";
import { getVideoFramesTool, importAttachmentTool } from "./media/attachment-tools";
import { getFilmstripTool, getMediaFramesTool } from "./media/film-tools";
import { addCaptionsTool, getSoundOffsetTool, getTranscriptTool, getWaveformTool } from "./media/sound-tools";
import { placePresentationTool } from "./presentation/place-presentation";
import { getFrameTool } from "./project/get-frame";
import { getGuideTool } from "./project/get-guide";
import { getLayerRecordsTool } from "./project/get-layer-records";
import { getProjectTool } from "./project/get-project";
import { getTemplateTool } from "./project/get-template";
import { listMediaTool } from "./project/list-media";
import { listTemplatesTool } from "./project/list-templates";
import { renderFramesTool } from "./project/render-frames";
import type { Tool } from "./protocol/tool";
import { addStockImageTool, searchStockTool } from "./stock/stock-tools";
import { citeReferenceTool } from "./taste/cite-reference";
import { getTasteTool } from "./taste/get-taste";
import { listFontsTool } from "./text/list-fonts";
import { placeTypographyTool } from "./text/place-typography";
import { styleTextRangeTool, styleTextTool } from "./text/style-text";

/** Everything that assistants can do, in the order in which they see it. */
export const AI_TOOLS: readonly Tool[] = [
  getProjectTool,
  getFrameTool,
  getLayerRecordsTool,
  renderFramesTool,
  listMediaTool,
  importAttachmentTool,
  getVideoFramesTool,
  listTemplatesTool,
  getTemplateTool,
  createFrameTool,
  addTextTool,
  addShapeTool,
  setStrokeTool,
  addAudioTool,
  addImageTool,
  updateLayerTool,
  deleteLayerTool,
  duplicateTool,
  setKeyframesTool,
  listAnimationPresetsTool,
  addAnimationTool,
  editAnimationTool,
  removeAnimationTool,
  styleTextTool,
  styleTextRangeTool,
  listFontsTool,
  placeTypographyTool,
  reorderLayersTool,
  splitLayersTool,
  setCardTimingTool,
  arrangeFramesTool,
  groupLayersTool,
  ungroupTool,
  setTransitionTool,
  recolorTool,
  listEffectsTool,
  addEffectTool,
  removeEffectTool,
  checkDesignTool,
  citeReferenceTool,
  getTasteTool,
  searchStockTool,
  addStockImageTool,
  composeFrameTool,
  placePresentationTool,
  getGuideTool,
  addShotTool,
  makeReelTool,
  placeTemplateTool,
  updateTemplateTool,
  undoTool,
  redoTool,
  editRecordsTool,
  getFilmstripTool,
  getMediaFramesTool,
  getWaveformTool,
  getSoundOffsetTool,
  getTranscriptTool,
  addCaptionsTool,
];
