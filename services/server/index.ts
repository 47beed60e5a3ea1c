export { Allowances } from "./allowance";
export { whenIdle } from "./idle";
export { LIMITS } from "./limits";
export { type Makers, type RemoteMaker, readMaker } from "./makers";
export { readNewest } from "./newest";
export { escapeHtml, sendOwnPage } from "./own-page";
export {
  type Area,
  type Call,
  type Gate,
  openRoute,
  type Person,
  plainRoute,
  Refusal,
  type Route,
  refuse,
  route,
  type Service,
  type SocketDoor,
  type Wanted,
} from "./route";
export { type Part, sendBytes } from "./send";
export { senderOf } from "./sender";
export { isLocal, isLoopback, readSettings, type Settings } from "./settings";
export { inNameOf, Turns } from "./turns";
export { Weight } from "./weight";
