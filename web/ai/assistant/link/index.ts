export { AiLinkConnector } from "./connector";
export { availableCarriers, enableLinkForChat, openLinkSetup } from "./link-state";
