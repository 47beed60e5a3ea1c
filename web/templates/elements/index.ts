// Programs run while developing only: no released page loads this.
export { insertProgramNodes, type NodePatch, patchProgramNodes } from "./commands";
export { type ProgramMediaRequest, programMedia } from "./generate";
export { resumePrograms } from "./running";
