// Programs run while developing only: no released page loads this.
export { insertProgramNodes, type NodePatch, patchProgramNodes } from "./commands";
export { restorePageContent } from "./page-content";
