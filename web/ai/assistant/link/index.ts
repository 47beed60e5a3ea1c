export { AiLinkConnector } from "./connector";
export { availableCarriers, openLinkSetup } from "./link-state";
