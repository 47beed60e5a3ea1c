export { isChatAvailable } from "./host/chat-host";
export { chatPlaces } from "./places";
export { FrameAiMenu } from "./quick-actions/frame-menu";
