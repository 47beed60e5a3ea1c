export { TimeSection } from "@editor/timeline";
