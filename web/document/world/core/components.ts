import type { PathGeometry } from "../geometry/path";
import type {
  AnimationPhase,
  AnimationType,
  BlendMode,
  CaptionType,
  ConstraintMode,
  EffectType,
  FontStyle,
  GeometryKind,
  ListStyle,
  PaintKind,
  ScaleMode,
  StrokeAlign,
  StrokeCap,
  StrokeJoin,
  TextAlign,
  TextAnimatorBasis,
  TextAnimatorOrigin,
  TextBaseline,
  TextCase,
  TextDecoration,
  TextMotion,
  TextPosition,
  TextUnitOrder,
  TransitionType,
} from "./codes";

/** One value an entity, indexed by entity id; an empty slot reads as undefined. */
export type Column<T> = T[];

/** A component without data: only membership counts. */
export interface Tag {
  readonly tag: true;
}

export type RecordStore = Record<string, Column<unknown>>;
export type Component = Tag | Column<unknown> | RecordStore;

/** What `setComponent` takes for a component: a value for a column, some fields for a record. */
export type ComponentData<C> = C extends Tag
  ? undefined | Record<string, never>
  : C extends Column<infer T>
    ? T
    : { [K in keyof C]?: C[K] extends Column<infer T> ? T : never };

export interface PathShape {
  d: string;
  rule?: "nonzero" | "evenodd";
}
export interface VectorPathValue {
  paths: PathShape[];
  w: number;
  h: number;
  polygon?: number;
}
export interface PathStartValue {
  first: number[];
  reverse: boolean[];
}
export type LayoutGuideEntry = Record<string, unknown>;
/** Values of the channels that a custom text transform animates. */
export type AnimatorChannels = Record<string, number>;

const tag = (): Tag => ({ tag: true });
const column = <T>(): Column<T> => [];

/** Fresh stores of every component of one world. The key of a store is the component's name. */
export function createComponentStores() {
  return {
    // Structure and hierarchy
    Geometry: column<GeometryKind>(),
    Group: tag(),
    Scene: tag(),
    Audio: tag(),
    AdjustmentLayer: tag(),
    AdjustTargets: { eids: column<number[]>() },
    ItemIndex: column<number>(),
    Sequential: tag(),
    Expanded: tag(),
    ClipHeight: column<number>(),
    IsMask: tag(),
    MaskMode: column<number>(),
    ClipsContent: tag(),
    AutoHeight: tag(),
    Hidden: tag(),
    Name: column<string>(),
    Key: column<string>(),
    MountScript: { mountId: column<string>(), scriptAssetId: column<string>() },
    MountPath: { mountId: column<string>(), path: column<string>() },
    /** What a placed template is and shows. Its program says the same, for those who know no settings but by it. */
    Template: {
      family: column<string>(),
      name: column<string>(),
      /** Its photos among them. The entries of lists lie apart, each under its id. */
      params: column<Readonly<Record<string, unknown>>>(),
      /** Of the program from which its settings came first; 0 where nothing tells. */
      version: column<number>(),
      /** The program that was read last, or written. Another one in `MountScript` is news from elsewhere. */
      program: column<string>(),
    },
    SceneFps: column<number>(),
    LayoutGuides: { entries: column<LayoutGuideEntry[]>() },
    ExportSettings: {
      templateId: column<string | null>(),
      format: column<string>(),
      videoEnabled: column<boolean>(),
      videoCodec: column<string>(),
      videoBitrate: column<number>(),
      /** Null until someone chooses: the film has the scene's own rate, size and sound. */
      videoFps: column<number | null>(),
      videoResolution: column<number | null>(),
      audioEnabled: column<boolean | null>(),
      audioCodec: column<string>(),
      audioSampleRate: column<number>(),
    },

    // Transform and appearance
    Position: { x: column<number>(), y: column<number>() },
    Offset: { x: column<number>(), y: column<number>() },
    Rotation: column<number>(),
    Scale: { x: column<number>(), y: column<number>() },
    UniformScale: column<number>(),
    Anchor: { x: column<number>(), y: column<number>() },
    Pivot: { x: column<number>(), y: column<number>() },
    Skew: { x: column<number>(), y: column<number>() },
    Size: { width: column<number>(), height: column<number>() },
    AnchorPosition: tag(),
    Flip: { x: column<number>(), y: column<number>() },
    Appearance: { opacity: column<number>(), blendMode: column<BlendMode>() },
    Color: column<number>(),
    Blur: column<number>(),
    CornerRadius: column<number>(),
    MixedCornerRadius: {
      topLeft: column<number>(),
      topRight: column<number>(),
      bottomRight: column<number>(),
      bottomLeft: column<number>(),
    },
    CornerSmoothing: column<number>(),
    Constraint: {
      horizontal: column<ConstraintMode>(),
      vertical: column<ConstraintMode>(),
      /** The size of its frame below which the layer stays a pixel long, as it can't be shorter. */
      leastWidth: column<number | undefined>(),
      leastHeight: column<number | undefined>(),
    },
    KeepAspectRatio: { width: column<number>(), height: column<number>() },

    // Fills, strokes, effects
    Paint: column<PaintKind>(),
    ColorStop: { offset: column<number>(), color: column<number>(), opacity: column<number>() },
    Stroke: tag(),
    StrokeStyle: {
      width: column<number>(),
      join: column<StrokeJoin>(),
      cap: column<StrokeCap>(),
      miterLimit: column<number>(),
      align: column<StrokeAlign>(),
      dash: column<number[] | undefined>(),
      dashLength: column<number>(),
      dashGap: column<number>(),
      dashOffset: column<number>(),
      sides: column<number[] | undefined>(),
    },
    Shadow: tag(),
    InnerShadow: tag(),
    ShadowSpread: column<number>(),
    Effect: { type: column<EffectType>(), value: column<number>() },
    Shader: { code: column<string>(), uniforms: column<Record<string, unknown> | null>() },
    AssetId: column<string>(),
    ScaleMode: column<ScaleMode>(),
    ImageCrop: column<number[]>(),
    Volume: column<number>(),
    Muted: tag(),
    PictureOff: tag(),

    // Paths and text
    VectorPath: column<VectorPathValue>(),
    PathStart: column<PathStartValue>(),
    TextPath: { path: column<VectorPathValue>(), start: column<number>(), offset: column<number>() },
    PathTrim: {
      start: column<number>(),
      end: column<number>(),
      offset: column<number>(),
      mode: column<number>(),
    },
    Chars: column<string>(),
    TextStyle: {
      leading: column<number>(),
      fontSize: column<number>(),
      fontFamily: column<string>(),
      fontWeight: column<string>(),
      fontStyle: column<FontStyle>(),
      textAlign: column<TextAlign>(),
      textBaseline: column<TextBaseline>(),
      textCase: column<TextCase>(),
      letterSpacing: column<number>(),
      textDecoration: column<TextDecoration>(),
      paragraphSpacing: column<number>(),
      paragraphIndent: column<number>(),
      verticalTrim: column<number>(),
      listStyle: column<ListStyle>(),
      listLevel: column<number>(),
      listSpacing: column<number>(),
      hangingList: column<number>(),
      /** Font features as text, such as `"tnum" 1, "liga" 0`. */
      openType: column<string | undefined>(),
      textPosition: column<TextPosition>(),
      lineHeightUnit: column<number>(),
    },
    TextRange: { start: column<number>(), end: column<number | null>() },
    Caption: { type: column<CaptionType>(), colors: column<number[]>(), verticalAlign: column<number>() },
    TypeReel: { scale: column<number>(), width: column<number>(), height: column<number>() },

    // Time and animation
    Delay: column<number>(),
    PlaybackRate: column<number>(),
    Trim: { start: column<number>(), end: column<number>() },
    Playback: { playing: column<number>(), loop: column<number>(), speed: column<number>() },
    Transition: { type: column<TransitionType>(), duration: column<number>() },
    KeyframeTrack: { property: column<string>(), target: column<number>() },
    Keyframe: {
      time: column<number>(),
      value: column<number>(),
      easing: column<string>(),
      path: column<PathGeometry | undefined>(),
    },
    Animation: {
      duration: column<number>(),
      delay: column<number>(),
      type: column<AnimationType>(),
      phase: column<AnimationPhase>(),
    },
    TextAnimator: {
      motion: column<TextMotion>(),
      basis: column<TextAnimatorBasis>(),
      order: column<TextUnitOrder>(),
      overlap: column<number>(),
      amount: column<number>(),
      style: column<number>(),
      channels: column<AnimatorChannels | null>(),
      delay: column<number>(),
      unit: column<number>(),
      linked: column<number>(),
      origin: column<TextAnimatorOrigin>(),
      progress: column<number>(),
    },
    EndAnchor: column<number>(),
    Workarea: { start: column<number>(), end: column<number>() },
    ClipDragOrigin: { delay: column<number>(), start: column<number>(), end: column<number>() },
    KeyframeDragOrigin: { time: column<number>() },
    TrimDragOrigin: { start: column<number>(), end: column<number>() },

    // Never stored: marks of the moment
    Selected: tag(),
    Hovering: tag(),
    Dragging: tag(),
    Culled: tag(),
    Interactive: tag(),
    Generating: tag(),
    Soloed: tag(),
    Deleted: tag(),

    // Never stored: derived values
    Computed: {
      positionX: column<number>(),
      positionY: column<number>(),
      offsetX: column<number>(),
      offsetY: column<number>(),
      originX: column<number>(),
      originY: column<number>(),
      anchorX: column<number>(),
      anchorY: column<number>(),
      rotation: column<number>(),
      scaleX: column<number>(),
      scaleY: column<number>(),
      skewX: column<number>(),
      skewY: column<number>(),
      opacity: column<number>(),
      color: column<number>(),
      blur: column<number>(),
      volume: column<number>(),
      value: column<number>(),
      strokeWidth: column<number>(),
      dash: column<number>(),
      dashGap: column<number>(),
      dashOffset: column<number>(),
      cornerRadius: column<number>(),
      cornerRadiusTopLeft: column<number>(),
      cornerRadiusTopRight: column<number>(),
      cornerRadiusBottomRight: column<number>(),
      cornerRadiusBottomLeft: column<number>(),
      stopOffset: column<number>(),
      stopColor: column<number>(),
      stopOpacity: column<number>(),
      width: column<number>(),
      height: column<number>(),
      start: column<number>(),
      end: column<number>(),
      duration: column<number>(),
      delay: column<number>(),
      localTime: column<number>(),
      localTimeInSeconds: column<number>(),
      visibility: column<number>(),
      fontSize: column<number>(),
      letterSpacing: column<number>(),
      leading: column<number>(),
      chars: column<string>(),
      textKey: column<unknown>(),
      textPathOffset: column<number>(),
      trimStart: column<number>(),
      trimEnd: column<number>(),
      trimOffset: column<number>(),
      path: column<PathGeometry | undefined>(),
    },
    Cache: {
      children: column<readonly number[]>(),
      fills: column<readonly number[]>(),
      shadows: column<readonly number[]>(),
      strokes: column<readonly number[]>(),
      effects: column<readonly number[]>(),
      textRanges: column<readonly number[]>(),
      masks: column<readonly number[]>(),
      animations: column<readonly number[]>(),
      keyframeTracks: column<readonly number[]>(),
      keyframes: column<readonly number[]>(),
    },
    TextCache: {
      tokens: column<unknown>(),
      lineParagraph: column<number[]>(),
      listLayout: column<unknown>(),
      /** From where to where the shown text reaches in a box that keeps the width of another one; else undefined. */
      reach: column<{ left: number; right: number } | undefined>(),
      /** How far the corner stands from its position, as letters that grow in the film do so from the middle or the end. */
      lead: column<number | undefined>(),
    },
    LocalTransform: matrixColumns(),
    WorldTransform: matrixColumns(),
    WorldBounds: {
      minX: column<number>(),
      minY: column<number>(),
      maxX: column<number>(),
      maxY: column<number>(),
    },
    ConstraintCache: {
      childWidth: column<number>(),
      childHeight: column<number>(),
      parentWidth: column<number>(),
      parentHeight: column<number>(),
    },
    Timeline: {
      resolution: column<number>(),
      scrollX: column<number>(),
      scrollY: column<number>(),
      transform: column<unknown>(),
    },
    AudioPlayback: {
      contextOffsetInSeconds: column<number>(),
      timelineOffsetInSeconds: column<number>(),
      wasPlaying: column<number>(),
    },

    // Never stored: live objects of one entity. Their owners narrow the type where they read them.
    AudioBus: column<unknown>(),
    ShaderHost: column<unknown>(),
    SurfaceHost: column<unknown>(),
    HtmlHost: column<unknown>(),
    ImageDecoder: column<unknown>(),
    VideoDecoder: column<unknown>(),
    SequenceDecoder: column<unknown>(),
    CaptionDecoder: column<unknown>(),
    AudioDecoder: column<unknown>(),
  };
}

function matrixColumns() {
  return {
    a: column<number>(),
    b: column<number>(),
    c: column<number>(),
    d: column<number>(),
    e: column<number>(),
    f: column<number>(),
  };
}

export type ComponentStores = ReturnType<typeof createComponentStores>;
export type ComponentName = keyof ComponentStores;
