// Fields of a panel are those of the kit.
export {
  Checkbox,
  CheckboxControl,
  CheckboxInput,
  CheckboxLabel,
} from "../kit/checkbox";
export {
  DropdownMenuCheckboxItem,
  DropdownMenuRadioItem,
  DropdownMenuSubTrigger,
} from "../kit/menu";
export { TextFieldInput, TextFieldLabel, TextFieldTextArea } from "../kit/text-field";
export { useAltKeyHeld } from "./alt-key";
export { evaluateArithmetic, formatToStep, parseSliderText, readNumbers } from "./arithmetic";
export * from "./auth";
export { closeOnBack } from "./back";
export { HslInputs, RgbInputs } from "./color-channels";
export { SavedColorsRow } from "./color-chips";
export { ColorField, type ColorFieldProps, FloatingPanelClose } from "./color-field";
export { ColorPicker, type ColorPickerProps } from "./color-picker";
export { ColorSwatch, checkerboardStyle, swatchEdge } from "./color-swatch";
export { useDeletionKeys } from "./deletion-keys";
export { OpenDesktopAppButtons } from "./desktop-app";
export { DocumentContext, useDocument } from "./document";
export { documentColors } from "./document-colors";
export { createDraft, draftPlace } from "./draft";
export { EngineContext, useEngine, useOptionalEngine } from "./engine";
export { type KeptInEntry, keepInEntry } from "./entry";
export { capturePointer, createDoubleClickHandler } from "./events";
export { FillColorPicker } from "./fill-color-picker";
export * from "./floating-panel";
export * from "./forms";
export { FRAME_RATE_PRESETS, FrameRateSelect } from "./frame-rate-select";
export { KeyButton, KeyframeToggle, KeyMark } from "./keyframe-toggle";
export { createLazyIntersectionObserver } from "./lazy-observer";
export { useNearViewport } from "./near-view";
export { NumberField, type NumberFieldProps } from "./number-field";
export { laterPage, onDemand } from "./on-demand";
export { openOutside } from "./open-outside";
export * from "./pace";
export { CommittedText, PaintField, type PaintFieldProps } from "./paint-field";
export { type PermissionAnswer, readPermission, usePermissionState } from "./permission";
export { PreviewPlaybackBar, ProgressSlider } from "./playback-bar";
export { type DragPoint, usePointerDrag, usePointerFollower } from "./pointer-drag";
export * from "./reading";
export { RemoveBadge } from "./remove-badge";
export { RetryButton } from "./retry";
export * from "./rows";
export * from "./saved-paints";
export { LabelledSelectRow } from "./select-row";
export * from "./selection";
export * from "./settings";
export { SliderField, type SliderFieldProps } from "./slider-field";
export { TextField } from "./text-field";
export { useSliderTransaction, useTypingStep } from "./undo-step";
