export { saveClosedProjectsSoon, startAccountSync } from "./closed";
export { type ProjectCopies, saveThere } from "./copies";
export { copiesOfProject } from "./device";
export { fillFiles, restoreGeneratedFile, uploadFiles } from "./files";
export { SyncController } from "./keep-saved";
export { NotYoursError, prepareProjectOpen } from "./open";
export { requestVersionRestore } from "./restore";
export { isOfTeamNow, type SyncStatus, saveIsDue, saveNow, syncStatus } from "./status";
