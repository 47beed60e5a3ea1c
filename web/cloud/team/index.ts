export { createTeamEditLock, editorName, type TeamReadOnly } from "./edit-lock";
export { TeamReadOnlyNotice } from "./read-only-notice";
