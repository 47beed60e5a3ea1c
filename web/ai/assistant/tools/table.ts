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
import { getFrameTool } from "./project/get-frame";
import { getGuideTool } from "./project/get-guide";
import { getLayerRecordsTool } from "./project/get-layer-records";
import { getProjectTool } from "./project/get-project";
import { getTemplateTool } from "./project/get-template";
import { listMediaTool } from "./project/list-media";
import { listTemplatesTool } from "./project/list-templates";
import { renderFramesTool } from "./project/render-frames";
import type { Tool } from "./protocol/tool";

/** Everything that assistants can do, in the order in which they see it. */
export const AI_TOOLS: readonly Tool[] = [
  getProjectTool,
  getFrameTool,
  getLayerRecordsTool,
  renderFramesTool,
  listMediaTool,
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
  getGuideTool,
  addShotTool,
  makeReelTool,
  placeTemplateTool,
  updateTemplateTool,
  undoTool,
  redoTool,
  editRecordsTool,
];
