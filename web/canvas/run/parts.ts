/*
 * Connects the engine simply by being run: its body puts functions of the canvas, document and
 * picture rooms into the slots that other modules call through, and it exports nothing. It goes
 * from the steps of a frame over the document and drawing to the canvas, then registers the base
 * commands and lets each feature join. `fill` takes its type from the slots alone, so a missing
 * member is a compile error, while plain `provide` allows members to be left out. Until this has
 * run, a slot holds at most its default, such as the null of `sceneFocus.focusedScene`.
 */
import { joinClipboard, writeCopies } from "@canvas/clipboard";
import { clipboardWriter, editorCommands, joinCommands, registerEditorCommands } from "@canvas/commands";
import { keepKeyedValue, registerPropertyFamily } from "@canvas/edit/animated-value";
import { shaderParams } from "@canvas/edit/shader-params";
import { focusedScene, joinFocus, leaveFocus } from "@canvas/focus";
import {
  followLayers,
  gestureServices,
  handleCanvasGesture,
  handleSelectGesture,
  liftedLayer,
  passesBehindScene,
  passesSelectionFrame,
  passesUnseenLayer,
} from "@canvas/gestures";
import { joinGradient } from "@canvas/gradient";
import { joinGuides, layoutGuideSnapTargets, toggleGuides } from "@canvas/guides";
import { drawHud, joinHud, labelFacts, setCanvasCursor } from "@canvas/hud";
import { dispatchCanvasInput, registerPassThrough, registerPickRules } from "@canvas/input";
import { isDrawingAsMask, joinMask, maskCommands, maskPass } from "@canvas/mask";
import { joinPaths, pathCommands, penDraft } from "@canvas/path";
import { joinRotateRing } from "@canvas/rotate-ring";
import { sceneFocus } from "@canvas/scene-focus";
import { guideSnapping, isExcludedFromCanvas } from "@canvas/snap";
import {
  drawTextSelectionHighlight,
  hoveredTextLayer,
  joinTextTool,
  labelInputOf,
  textResizing,
  wordCommands,
} from "@canvas/tools/text";
import { toolHover } from "@canvas/tools/text/display";
import { spaceProjection } from "@document/camera";
import { duplicateSelection, togglePlayback, updateEndAnchors } from "@document/clips";
import { draft, registerBaseCommands } from "@document/commands";
import { toggleKeyframeAtPlayhead, toggleTextKeyframe } from "@document/keyframes";
import { flushLiveReaders } from "@document/live";
import { layerMotion, markActivity } from "@document/loop";
import { runMotionSystem } from "@document/loop/motion-pass";
import { engineServices, frameSystems } from "@document/loop/registry";
import { createProjectStore } from "@document/store";
import { previewActivity } from "@document/text-animator";
import { mediaSync, runTimeSystem } from "@document/time";
import { adjustmentLayers, effectPlaces, seenBeyondBox } from "@document/transforms";
import { type DocumentSlots, documentSlots, notePictureChange, onWorldCreated } from "@document/world/core";
import { provide } from "@ground/basics";
import { SHADER_CHANNEL_PREFIX } from "@picture/effects";
import { adjustingLayers, adjustmentOpacity, effectsOf } from "@picture/effects/document/adjustments";
import { followLayerOrigin } from "@picture/effects/document/layer-effects";
import { dropUnusedHosts, paintChanged, shaders } from "@picture/effects/painters/hosts";
import { dropUnusedPainters } from "@picture/effects/pass/cpu-painters";
import { effectPass } from "@picture/effects/pass/effect-pass";
import { dropUnusedResults } from "@picture/effects/pass/kept-steps";
import { collectEffectReadiness } from "@picture/effects/pass/readiness";
import { filtersOf, hasRunningEffects } from "@picture/effects/pass/running-effects";
import {
  contentAlpha,
  migratePathPoints,
  outlinedLetters,
  pathEffectDrawing,
} from "@picture/effects/path-visualizer";
import { copiesOf, getRepeatPeriod, repeatPass } from "@picture/effects/repeat/repeat-pass";
import { copyClipPeaks, loadedAssetPeaks } from "@picture/media/audio";
import { CaptionStyle } from "@picture/media/captions";
import { pickFullFrame } from "@picture/media/decode";
import {
  captionStyles,
  refreshMediaBinding,
  releaseDecoders,
  shaderReadiness,
  syncEntityMedia,
} from "@picture/media/shown";
import { adjustments, fullFrames, shaderFills, waveforms } from "@picture/paint";
import { endDepthSortedGroup } from "@picture/pose/depth-group";
import { mapPointThroughTargetPose, setDragTargetPose } from "@picture/pose/drag-pose";
import { perspectiveEyeInLocalSpace, standsInSpace } from "@picture/pose/entity-pose";
import {
  beginDepthGroup,
  flushTiltedLayers,
  layer3dPass,
  passesToNearer,
  poseProjection,
  textWarpRenderer,
} from "@picture/pose/in-space";
import { projectedEntityBounds } from "@picture/pose/layer-pass";
import { hasPosedEntities, unprojectPointToEntity } from "@picture/pose/posed-points";
import { drawHooks, drawPasses, renderWorld } from "@picture/render/draw";
import { displacements, reachesCanvas } from "@picture/render/extent";
import { flatPlane } from "@picture/render/hit";
import { getLayerWindow, motionEvaluation } from "@picture/render/motion";
import { pathEffects } from "@picture/shape";
import { glyphOutlines, layoutText, textSurroundings, textWarp } from "@picture/text";
import { keepTextInPlace } from "@picture/text/style";
import { measureTexts } from "./text-pass";
import { runTransformSystem } from "./transform-pass";

/**
 * What the engine is made of. Its modules leave places open for those that lie above them: here stands who fills each,
 * and the compiler names one that is forgotten. Places that rooms above the engine fill are theirs. What follows from each
 * step stands in `@document/clips/upkeep`: it also holds where no engine is.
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
// The member is an object in its own right, so the inner braces are needed: the function is
// reached as `sync.syncEntityMedia`.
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
// Handed over whole, as `penDraft` already has the shape of the slots. A member added to `draft`
// has to be added there, or this line stops compiling.
fill(draft, penDraft);
// The clipboard comes in at two places: the commands write copies through this slot, and
// `joinClipboard` joins as the last feature below.
fill(clipboardWriter, { writeCopies });

// Drawing

fill(drawPasses, {
  repeat: repeatPass,
  layer3d: layer3dPass,
  mask: maskPass,
  effects: effectPass,
});
// `isExcluded` is the test that `framedLayers` uses as well, so a layer kept off by
// `registerCanvasExclusion` counts as excluded for drawing and for the selection frame alike.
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
// `copiesOf` comes from the same module as the repeat pass. A change to where copies lie has to
// keep the two in step, or the extent of a layer no longer fits what is drawn.
fill(displacements, { tilted: projectedEntityBounds, copies: copiesOf });
fill(seenBeyondBox, { isSeen: reachesCanvas });
fill(effectPlaces, { isTilted: standsInSpace, followOrigin: followLayerOrigin });
fill(pathEffects, pathEffectDrawing);
fill(shaderFills, { shaders });
fill(shaderReadiness, { collectEffectReadiness });
// A class can't be called without `new`, hence the arrow. Each call makes a `CaptionStyle` of its
// own.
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
    // This is the imported function, not the method around it: the name of a method is not in
    // scope in its own body, so nothing calls itself here.
    markActivity();
    // Activity alone is not enough for a preview: the change of the picture is noted separately,
    // as `renewLostPictures` does too.
    notePictureChange();
  },
});
// Only registered here; these three run when a world is made. That is why the parts have to be
// loaded before the first world, as `createStage` does.
onWorldCreated(dropUnusedHosts);
onWorldCreated(dropUnusedPainters);
onWorldCreated(dropUnusedResults);

// The canvas

fill(flatPlane, {
  unproject: unprojectPointToEntity,
  isNeeded: hasPosedEntities,
});
// Tilted poses belong to the picture rooms, so the camera of the document gets their projection
// through this slot.
fill(spaceProjection, { projection: poseProjection });
// `beginContentScale` is not supplied here, so this can't be a `fill`. The `satisfies` clause
// still has the compiler check that all the other members are present.
provide(gestureServices, {
  // Wrapped to fix the option: a gesture hands over the world alone, and the copy is made without
  // an offset from its original.
  duplicateInPlace: (world) => duplicateSelection(world, { offset: false }),
  togglePlayback,
  textResizing,
  setDragTargetPose,
  mapPointThroughTargetPose,
} satisfies Omit<typeof gestureServices, "beginContentScale">);
// Without this the default answers null, and `isFocusedScene` is false for every layer.
fill(sceneFocus, { focusedScene });
fill(labelFacts, { nameInput: labelInputOf });
// Asked by `collectSnapTargets` once the boxes of neighbours are in, and only when there is a
// parent to ask about. The default gives null, which leaves just the boxes to snap to.
fill(guideSnapping, { targetsOf: layoutGuideSnapTargets });
fill(toolHover, { hoveredText: hoveredTextLayer });
registerPassThrough(passesSelectionFrame);
registerPassThrough(passesUnseenLayer);
registerPassThrough(passesBehindScene);
registerPassThrough(passesToNearer);
registerPickRules(followLayers);
// Registered under a prefix instead of a full name, so the single channels needn't be listed here.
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
// Comes last, when the slots are filled and the base commands registered. An error thrown by one
// feature leaves those after it unjoined and makes the import of this module fail.
for (const join of features) join();
