import { provide } from "@engine/basics";
import { spaceProjection } from "@engine/canvas/camera";
import { focusedScene, joinFocus, leaveFocus } from "@engine/canvas/focus";
import {
  followLayers,
  gestureServices,
  handleCanvasGesture,
  handleSelectGesture,
  liftedLayer,
  passesBehindScene,
  passesSelectionFrame,
  passesUnseenLayer,
} from "@engine/canvas/gestures";
import { joinGradient } from "@engine/canvas/gradient";
import { joinGuides, layoutGuideSnapTargets, toggleGuides } from "@engine/canvas/guides";
import { drawHud, joinHud, labelFacts, setCanvasCursor } from "@engine/canvas/hud";
import { dispatchCanvasInput, registerPassThrough, registerPickRules } from "@engine/canvas/input";
import { isDrawingAsMask, joinMask, maskCommands, maskPass } from "@engine/canvas/mask";
import { joinPaths, pathCommands, penDraft } from "@engine/canvas/path";
import { joinRotateRing } from "@engine/canvas/rotate-ring";
import { sceneFocus } from "@engine/canvas/scene-focus";
import { guideSnapping, isExcludedFromCanvas } from "@engine/canvas/snap";
import {
  drawTextSelectionHighlight,
  hoveredTextLayer,
  joinTextTool,
  labelInputOf,
  textResizing,
  wordCommands,
} from "@engine/canvas/tools/text";
import { toolHover } from "@engine/canvas/tools/text/display";
import { CaptionStyle } from "@engine/captions";
import { joinClipboard, writeCopies } from "@engine/clipboard";
import { duplicateSelection, togglePlayback, updateEndAnchors } from "@engine/clips";
import { keepKeyedValue, registerPropertyFamily } from "@engine/edit/animated-value";
import { toggleKeyframeAtPlayhead, toggleTextKeyframe } from "@engine/edit/keyframes";
import { SHADER_CHANNEL_PREFIX } from "@engine/effects";
import { adjustingLayers, adjustmentOpacity, effectsOf } from "@engine/effects/document/adjustments";
import { followLayerOrigin } from "@engine/effects/document/layer-effects";
import { shaderParams } from "@engine/effects/document/property-family";
import { dropUnusedHosts, paintChanged, shaders } from "@engine/effects/painters/hosts";
import { dropUnusedPainters } from "@engine/effects/pass/cpu-painters";
import { effectPass } from "@engine/effects/pass/effect-pass";
import { dropUnusedResults } from "@engine/effects/pass/kept-steps";
import { collectEffectReadiness } from "@engine/effects/pass/readiness";
import { filtersOf, hasRunningEffects } from "@engine/effects/pass/running-effects";
import {
  contentAlpha,
  migratePathPoints,
  outlinedLetters,
  pathEffectDrawing,
} from "@engine/effects/path-visualizer";
import { copiesOf, getRepeatPeriod, repeatPass } from "@engine/effects/repeat/repeat-pass";
import { flushLiveReaders } from "@engine/live";
import { copyClipPeaks, loadedAssetPeaks } from "@engine/media/audio";
import { pickFullFrame } from "@engine/media/decode";
import { drawHooks, drawPasses, renderWorld } from "@engine/render/draw";
import { displacements, reachesCanvas } from "@engine/render/extent";
import { flatPlane } from "@engine/render/hit";
import { layerMotion, markActivity } from "@engine/render/loop";
import { runMotionSystem } from "@engine/render/loop/motion-pass";
import { engineServices, frameSystems } from "@engine/render/loop/registry";
import {
  captionStyles,
  refreshMediaBinding,
  releaseDecoders,
  shaderReadiness,
  syncEntityMedia,
} from "@engine/render/media";
import { getLayerWindow, motionEvaluation } from "@engine/render/motion";
import { adjustments, fullFrames, shaderFills, waveforms } from "@engine/render/paint";
import { endDepthSortedGroup } from "@engine/render/pose/depth-group";
import { mapPointThroughTargetPose, setDragTargetPose } from "@engine/render/pose/drag-pose";
import { perspectiveEyeInLocalSpace, standsInSpace } from "@engine/render/pose/entity-pose";
import {
  beginDepthGroup,
  flushTiltedLayers,
  layer3dPass,
  passesToNearer,
  poseProjection,
  textWarpRenderer,
} from "@engine/render/pose/in-space";
import { projectedEntityBounds } from "@engine/render/pose/layer-pass";
import { hasPosedEntities, unprojectPointToEntity } from "@engine/render/pose/posed-points";
import { pathEffects } from "@engine/render/shape";
import { createProjectStore } from "@engine/store";
import { glyphOutlines, layoutText, textSurroundings, textWarp } from "@engine/text";
import { keepTextInPlace } from "@engine/text/style";
import { previewActivity } from "@engine/text-animator";
import { adjustmentLayers, effectPlaces, seenBeyondBox } from "@engine/transforms";
import { draft, registerBaseCommands } from "@engine/world/commands";
import {
  clipboardWriter,
  editorCommands,
  joinCommands,
  registerEditorCommands,
} from "@engine/world/commands/editor";
import { type DocumentSlots, documentSlots, notePictureChange, onWorldCreated } from "@engine/world/core";
import { mediaSync, runTimeSystem } from "@engine/world/time";
import { measureTexts } from "./text-pass";
import { runTransformSystem } from "./transform-pass";

/**
 * What the engine is made of. Its modules leave places open for those that lie above them: here stands who fills each,
 * and the compiler names one that is forgotten. Places that rooms above the engine fill are theirs. What follows from each
 * step stands in `@engine/clips/upkeep`: it also holds where no engine is.
 */

/** For places that are all filled here. */
const fill = <T extends object>(slots: T, members: NoInfer<T>) => provide(slots, members);

// The frame

fill(frameSystems, {
  input: dispatchCanvasInput,
  playback: runTimeSystem,
  velkEndAnchor: updateEndAnchors,
  motion: runMotionSystem,
  velkTextMeasure: measureTexts,
  transform: runTransformSystem,
  render: renderWorld,
  hud: drawHud,
  syncDom: flushLiveReaders,
});
fill(mediaSync, { sync: { syncEntityMedia } });
provide(engineServices, { createCommandLayer: registerEditorCommands });

// The document

provide(documentSlots, {
  layoutText,
  keepTextInPlace,
  releaseDecoders,
  copyClipPeaks,
  refreshMediaBinding,
  paintChanged,
  setCanvasCursor,
  toggleTextKeyframe,
  toggleKeyframeAtPlayhead,
  keepKeyedValue,
  migratePathPoints,
  createProjectStore,
} satisfies Omit<DocumentSlots, "recordUserAction" | "passesPointerThrough">);
fill(draft, penDraft);
fill(clipboardWriter, { writeCopies });

// Drawing

fill(drawPasses, {
  repeat: repeatPass,
  layer3d: layer3dPass,
  mask: maskPass,
  effects: effectPass,
});
fill(drawHooks, {
  onLayerPointer: handleSelectGesture,
  onCanvasPointer: handleCanvasGesture,
  isExcluded: isExcludedFromCanvas,
  isDrawingAsMask,
  layerWindow: getLayerWindow,
  contentAlpha,
  drawTextSelection: drawTextSelectionHighlight,
  lifted: liftedLayer,
  beginDepthSortedGroup: beginDepthGroup,
  endDepthSortedGroup,
  flushCompositeBatch: flushTiltedLayers,
});
fill(adjustments, {
  effectsWithAdjustments: effectsOf,
  filtersOf,
  opacityOf: adjustmentOpacity,
  needPicture: hasRunningEffects,
});
fill(adjustmentLayers, adjustingLayers);
fill(layerMotion, { evaluation: motionEvaluation });
fill(displacements, { tilted: projectedEntityBounds, copies: copiesOf });
fill(seenBeyondBox, { isSeen: reachesCanvas });
fill(effectPlaces, { isTilted: standsInSpace, followOrigin: followLayerOrigin });
fill(pathEffects, pathEffectDrawing);
fill(shaderFills, { shaders });
fill(shaderReadiness, { collectEffectReadiness });
fill(captionStyles, {
  createDecoder: (type, asset) => new CaptionStyle(type, asset),
});
fill(fullFrames, { requestFullFrame: pickFullFrame });
fill(waveforms, { peaksOf: loadedAssetPeaks });
fill(textWarp, { renderer: textWarpRenderer });
fill(glyphOutlines, { sink: outlinedLetters });
fill(textSurroundings, {
  eyeOf: perspectiveEyeInLocalSpace,
  repeatPeriod: getRepeatPeriod,
});
fill(previewActivity, {
  markActivity() {
    markActivity();
    notePictureChange();
  },
});
onWorldCreated(dropUnusedHosts);
onWorldCreated(dropUnusedPainters);
onWorldCreated(dropUnusedResults);

// The canvas

fill(flatPlane, {
  unproject: unprojectPointToEntity,
  isNeeded: hasPosedEntities,
});
fill(spaceProjection, { projection: poseProjection });
provide(gestureServices, {
  duplicateInPlace: (world) => duplicateSelection(world, { offset: false }),
  togglePlayback,
  textResizing,
  setDragTargetPose,
  mapPointThroughTargetPose,
} satisfies Omit<typeof gestureServices, "beginContentScale">);
fill(sceneFocus, { focusedScene });
fill(labelFacts, { nameInput: labelInputOf });
fill(guideSnapping, { targetsOf: layoutGuideSnapTargets });
fill(toolHover, { hoveredText: hoveredTextLayer });
registerPassThrough(passesSelectionFrame);
registerPassThrough(passesUnseenLayer);
registerPassThrough(passesBehindScene);
registerPassThrough(passesToNearer);
registerPickRules(followLayers);
registerPropertyFamily(SHADER_CHANNEL_PREFIX, shaderParams);

// Of several on the same keys the first is asked first; of those that go before all others, the last.
registerBaseCommands([
  ...editorCommands,
  toggleGuides,
  leaveFocus,
  ...maskCommands,
  ...pathCommands,
  ...wordCommands,
]);

/** Each adds its drawing over the picture and its rules for the pointer; the first is asked first. */
const features: readonly (() => void)[] = [
  joinHud,
  joinCommands,
  joinTextTool,
  joinGuides,
  joinFocus,
  joinMask,
  joinGradient,
  joinPaths,
  joinRotateRing,
  joinClipboard,
];
for (const join of features) join();
