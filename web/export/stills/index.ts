export { copyAsPng } from "./clipboard";
export { type ExportMember, velkExportMembersOf, velkStillFrameOf } from "./members";
export { downloadOriginal } from "./original";
export { hasBackgroundFills, type RenderedStill, renderStill } from "./render";
export { exportCurrentFrame, exportSceneImage, exportStill, exportStills, type StillResult } from "./save";
