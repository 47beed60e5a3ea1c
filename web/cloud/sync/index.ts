export { startAccountSync } from "./closed";
export { keepSavedInAccount } from "./keep-saved";
export { mayBeInAccount, prepareProjectOpen } from "./open";
export { requestRestore } from "./restore";
export { type SyncStatus, syncStatus } from "./status";
