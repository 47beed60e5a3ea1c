export { Collaboration } from "./collaboration";
export { PresenceFaces } from "./faces";
