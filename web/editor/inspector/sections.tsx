/*
 * Decides which sections the panel shows for a selection. An entry names its modes, may narrow
 * them with a `when` test on the selection and the world, and builds its section in `show`, which
 * passes on the whole set of nodes or just the first one. Entries don't exclude one another by
 * themselves: where two would show the same controls, their modes or tests have to be
 * complementary. The small wrappers above the table add conditions that are checked inside a
 * section that already stands.
 */
import {
  isCaptionLayer,
  isFramedLayer,
  isScene,
  isSequence,
  isShapeLayer,
  isTemplateMount,
  isTextLayer,
  isVectorPathLayer,
} from "@canvas/edit/kinds";
import { clipAfterCut } from "@document/clips";
import { type EditorWorld, PaintKind, parentOf } from "@document/world/core";
import { AnimationsSection, InterpolationPanel } from "@editor/animation";
import { isTemplateCutOut, placementsFor } from "@templates/programs";
import { isTypeReel } from "@templates/reels/resize";
import { servesStaff } from "@templates/registry/offers";
import { firstOf, onDemand, useDocumentValue, useWorld } from "@ui/controls";
import { type ParentProps, Show } from "solid-js";
import { TemplatesMissingNotice } from "../templates/missing-notice";
import { coveredTemplate } from "../templates/slots/picked-slots";
import { AdjustmentAppearanceSection, AdjustmentTargetsSection } from "./sections/adjustment";
import { AlignSection } from "./sections/align";
import { AppearanceSection } from "./sections/appearance";
import { AssetInfoSection } from "./sections/asset-info";
import { AudioSection, soundingSurfaceOf, TemplateAudioSection } from "./sections/audio";
import { CaptionSection } from "./sections/captions";
import { EffectsSection } from "./sections/effects";
import { FillsSection } from "./sections/fills/fills";
import { MixedFillsSection } from "./sections/fills/mixed-fills";
import { SelectionColorsSection } from "./sections/fills/selection-colors";
import { FrameSizeSection } from "./sections/frame-size";
import { LayoutGuidesHost } from "./sections/layout-guides";
import { MasksSection } from "./sections/masks";
import { PathSection } from "./sections/path";
import { PlacementSection } from "./sections/placement";
import { SceneSection } from "./sections/scene";
import { ShadersSection } from "./sections/shaders";
import { ShadowsSection } from "./sections/shadows";
import { StrokeSection } from "./sections/stroke";
import { TimeSection } from "./sections/time";
import { TransformSection } from "./sections/transform";
import { TransitionSection } from "./sections/transition";
import { isTextKeySelected, TextChangeSection } from "./sections/typography/text-change";
import { TypographySection } from "./sections/typography/typography";
import { BACKGROUND, type Inspected, type InspectorSection } from "./shown-sections";

/**
 * Loaded by a dynamic import, as are the two below, which keeps the module out of what this one
 * loads statically. One static import of the same module from here would pull it back in.
 */
const TemplateInspector = onDemand(
  async () => (await import("../templates/template-inspector")).TemplateInspector,
);
const PresetAuthoringPanel = onDemand(
  async () => (await import("../templates/authoring/panel")).PresetAuthoringPanel,
);
const ZoomSection = onDemand(async () => (await import("../templates/recording/zoom-section")).ZoomSection);

/** A template's layer that is placed like any other: nothing else draws or holds it. */
const isFreeTemplateLayer = ({ nodes }: Inspected, world: EditorWorld): boolean => {
  // Judges by the first node alone, which is enough for the single host that the template entries
  // work on. A template that is itself a scene isn't free, so it gets the other appearance entry
  // below.
  const eid = firstOf(nodes);
  return isTemplateMount(world, eid) && !isScene(world, eid);
};

/** Of a template's layer; who edits one of its pictures sees nothing but that. */
const UnlessCovered = (props: ParentProps<{ layer: number }>) => {
  // The comparison goes by the layer's Key, not by its entity number, because that is what
  // coveredTemplate gives. The sections inside are taken down while the two are equal and built
  // afresh afterwards, so they must not hold state that has to outlast this.
  const { Key } = useWorld().components;
  return <Show when={coveredTemplate() !== Key[props.layer]}>{props.children}</Show>;
};

/** A frame throws a shadow of its own shape where its template leaves nothing around what it shows. */
const ShadowsOfCutOut = (props: { selection: ReadonlySet<number> }) => {
  // Asked through the document rather than once, so the shadows come and go when an edit to the
  // template changes the answer, without the selection changing.
  const isCutOut = useDocumentValue((world) => isTemplateCutOut(world, firstOf(props.selection)));
  return (
    <Show when={isCutOut()}>
      <ShadowsSection selection={props.selection} />
    </Show>
  );
};

/**
 * One video among several fills is enough. A layer without a cached list of fills counts as having
 * no video, which the `?? false` turns into a plain boolean.
 */
const hasVideoFill = (world: EditorWorld, eid: number): boolean => {
  const { Cache, Paint } = world.components;
  return Cache.fills[eid]?.some((fill) => Paint[fill] === PaintKind.VIDEO) ?? false;
};

/**
 * The sections of the panel from top to bottom. One more is its own file in `sections` and one entry here, in
 * this order: missing templates, scene tool, alignment, mixed fills, those of template layers, template, placement, background,
 * animations, time, transform, adjustment, zoom, size, appearance, captions, typography, path, fills, stroke,
 * shadows, effects, shaders, selection colours, transition, masks, audio, layout guides, media file, keyframe.
 */
export const INSPECTOR_SECTIONS: readonly InspectorSection[] = [
  {
    modes: { allBut: [] },
    // This entry is open to every mode, so the test on size is what keeps it away when nothing is
    // selected and firstOf would have no layer to give.
    when: ({ nodes }) => nodes.size > 0,
    show: ({ nodes }) => <TemplatesMissingNotice selection={nodes} />,
  },
  { modes: ["scene-tool"], show: () => <SceneSection /> },
  {
    modes: { allBut: ["asset"] },
    // Several layers can be aligned whatever their kind, but a single one has to be a framed
    // layer. The order of the tests matters: firstOf is reached only when there is exactly one
    // node.
    when: ({ nodes }, world) => nodes.size > 1 || (nodes.size === 1 && isFramedLayer(world, firstOf(nodes))),
    show: ({ nodes }) => (
      <UnlessCovered layer={firstOf(nodes)}>
        <AlignSection multi={nodes.size > 1} />
      </UnlessCovered>
    ),
  },
  {
    modes: { allBut: ["text-multi"] },
    // Every node has to be a scene, shape, text or template, so one audio layer among them hides
    // the section. The mode "text-multi" is left out because the fills entry further down already
    // shows MixedFillsSection for it, and the same controls would stand there twice.
    when: ({ nodes }, world) =>
      nodes.size > 1 &&
      [...nodes].every(
        (eid) =>
          isScene(world, eid) ||
          isShapeLayer(world, eid) ||
          isTextLayer(world, eid) ||
          isTemplateMount(world, eid),
      ),
    show: ({ nodes }) => <MixedFillsSection selection={nodes} />,
  },
  {
    modes: ["template"],
    when: isFreeTemplateLayer,
    // All three sit in one UnlessCovered, so they disappear together while a picture of this
    // template is being edited. The TemplateInspector entry below stays, as it isn't wrapped.
    show: ({ nodes }) => (
      <UnlessCovered layer={firstOf(nodes)}>
        <TransformSection selection={nodes} />
        <AppearanceSection selection={nodes} />
        <ShadowsSection selection={nodes} />
      </UnlessCovered>
    ),
  },
  { modes: ["template"], show: ({ nodes }) => <TemplateInspector host={firstOf(nodes)} /> },
  {
    // Digits set how visible a frame is, too.
    modes: ["template"],
    // The exact opposite of the test on the free template layer above, so a template gets
    // AppearanceSection from one of the two entries and never from both. Change one test and the
    // other has to follow.
    when: (inspected, world) => !isFreeTemplateLayer(inspected, world),
    show: ({ nodes }) => (
      <UnlessCovered layer={firstOf(nodes)}>
        <AppearanceSection selection={nodes} />
        <ShadowsOfCutOut selection={nodes} />
      </UnlessCovered>
    ),
  },
  {
    modes: ["template"],
    // Compared with null instead of tested for truth, because a surface that is entity 0 would
    // otherwise be taken for none.
    when: ({ nodes }, world) => soundingSurfaceOf(world, firstOf(nodes)) !== null,
    show: ({ nodes }) => <TemplateAudioSection host={firstOf(nodes)} />,
  },
  {
    modes: ["shape", "text", "audio", "caption", "group"],
    // Placements are looked up for one layer, so a larger selection is turned away before the
    // lookup. An empty list hides the section as well, which spares the user a heading with
    // nothing under it.
    when: ({ nodes }, world) => nodes.size === 1 && placementsFor(world, firstOf(nodes)).length > 0,
    show: ({ nodes }) => <PlacementSection layer={firstOf(nodes)} />,
  },
  BACKGROUND,
  {
    modes: ["shape", "text", "audio", "caption", "group", "mask"],
    show: ({ nodes }) => <AnimationsSection selection={nodes} />,
  },
  {
    modes: ["shape", "text", "audio", "scene", "caption", "group", "mask", "adjustment"],
    show: ({ nodes }) => <TimeSection selection={nodes} />,
  },
  {
    modes: ["shape", "text", "audio", "scene", "caption", "group", "mask", "adjustment"],
    show: ({ nodes }) => <TransformSection selection={nodes} />,
  },
  { modes: ["adjustment"], show: ({ nodes }) => <AdjustmentAppearanceSection selection={nodes} /> },
  { modes: ["adjustment"], show: ({ nodes }) => <AdjustmentTargetsSection selection={nodes} /> },
  { modes: ["zoom"], show: ({ nodes }) => <ZoomSection selection={nodes} /> },
  {
    modes: ["shape", "text", "audio", "scene", "caption", "mask"],
    // The section serves several modes, and the flag is true for scenes alone.
    show: ({ nodes, mode }) => <FrameSizeSection selection={nodes} sceneFrameRate={mode === "scene"} />,
  },
  {
    modes: ["shape", "text", "text-multi", "scene", "caption", "group", "audio", "mask"],
    show: ({ nodes }) => <AppearanceSection selection={nodes} />,
  },
  {
    modes: ["caption", "text-multi"],
    // In the mode "text-multi" the selection may mix captions with other text, and a single layer
    // that isn't a caption hides these controls. TypographySection below has no such test and
    // remains for the mixture.
    when: ({ nodes }, world) => [...nodes].every((eid) => isCaptionLayer(world, eid)),
    show: ({ nodes }) => <CaptionSection selection={nodes} />,
  },
  {
    modes: { allBut: [] },
    // Open to every mode, since the test looks at the layer itself. The section takes one entity
    // instead of a set, hence the demand for exactly one node.
    when: ({ nodes }, world) => nodes.size === 1 && isVectorPathLayer(world, firstOf(nodes)),
    show: ({ nodes }) => <PathSection selection={firstOf(nodes)} />,
  },
  {
    modes: ["text", "text-multi", "caption"],
    show: ({ nodes }) => <TypographySection selection={nodes} />,
  },
  {
    modes: ["shape", "text", "text-multi", "scene", "caption"],
    // Chosen when the section is built: two texts get MixedFillsSection, one text gets
    // FillsSection. For "text-multi" this is the counterpart of the exception in the mixed fills
    // entry near the top.
    show: ({ nodes }) =>
      nodes.size > 1 ? <MixedFillsSection selection={nodes} /> : <FillsSection selection={nodes} />,
  },
  { modes: ["shape", "text", "scene", "caption"], show: ({ nodes }) => <StrokeSection selection={nodes} /> },
  { modes: ["shape", "text", "scene", "caption"], show: ({ nodes }) => <ShadowsSection selection={nodes} /> },
  {
    modes: ["shape", "text", "scene", "caption", "group", "adjustment"],
    show: ({ nodes }) => <EffectsSection selection={nodes} />,
  },
  { modes: ["shape", "scene", "text", "group"], show: ({ nodes }) => <ShadersSection selection={nodes} /> },
  {
    modes: { allBut: ["asset", "keyframe", "scene-tool", "template"] },
    when: ({ nodes }) => nodes.size > 0,
    // `container` is true for scenes and groups, the modes whose layers hold others.
    show: ({ nodes, mode }) => (
      <SelectionColorsSection selection={nodes} container={mode === "scene" || mode === "group"} />
    ),
  },
  {
    modes: ["shape", "text", "group", "template", "scene"],
    // A transition needs a neighbour. A clip without a parent has none; inside a sequence the
    // section is shown at once, and under any other parent only if clipAfterCut finds a clip that
    // follows on a cut. The check for null comes first because isSequence needs a parent to look
    // at.
    when: ({ nodes }, world) => {
      const clip = firstOf(nodes);
      const parent = parentOf(world, clip);
      return parent !== null && (isSequence(world, parent) || clipAfterCut(world, clip) !== null);
    },
    show: ({ nodes }) => <TransitionSection selection={nodes} />,
  },
  { modes: ["shape", "text", "caption", "group"], show: ({ nodes }) => <MasksSection selection={nodes} /> },
  {
    modes: ["audio", "group", "shape", "scene"],
    // Audio and groups pass by their mode alone. Shapes and scenes have to carry a video fill, and
    // only the first node is examined, so a selection that starts with a plain shape shows no
    // audio section.
    when: ({ mode, nodes }, world) =>
      mode === "audio" || mode === "group" || hasVideoFill(world, firstOf(nodes)),
    show: ({ nodes }) => <AudioSection selection={nodes} />,
  },
  { modes: ["scene"], show: ({ nodes }) => <LayoutGuidesHost selection={nodes} /> },
  {
    modes: ["scene"],
    // The three conditions run from left to right, so isTypeReel is asked only for a single scene
    // and only where servesStaff holds.
    when: ({ nodes }, world) => nodes.size === 1 && servesStaff() && isTypeReel(world, firstOf(nodes)),
    show: ({ nodes }) => <PresetAuthoringPanel host={firstOf(nodes)} />,
  },
  { modes: ["asset"], show: () => <AssetInfoSection /> },
  {
    modes: ["keyframe"],
    // This test and its negation in the next entry split the keyframe mode in two: exactly one of
    // the sections is shown at a time, and both follow the same question to the world.
    when: (_, world) => isTextKeySelected(world),
    show: () => <TextChangeSection />,
  },
  {
    modes: ["keyframe"],
    when: (_, world) => !isTextKeySelected(world),
    show: () => <InterpolationPanel />,
  },
];
