export { escapeHtml, sendOwnPage } from "./own-page";
export {
  type Area,
  openRoute,
  type Person,
  plainRoute,
  Refusal,
  type Route,
  refuse,
  route,
  type Service,
} from "./route";
export { type Part, sendBytes } from "./send";
export { senderOf } from "./sender";
export { isLocal, isLoopback, readSettings, type Settings } from "./settings";
