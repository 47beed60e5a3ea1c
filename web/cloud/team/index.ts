export { createTeamEditLock, type TeamReadOnly } from "./edit-lock";
export { TeamReadOnlyNotice } from "./read-only-notice";
