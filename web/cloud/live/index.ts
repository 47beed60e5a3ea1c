// How an edit travels, so that a project stays the same for all who have it open:
//
// 1. The project is what a page shows. Its bridge (`world-bridge`) finds what the person changed there: an edit.
// 2. The document is the project as all have it, with own edits on top that are still in flight (`in-flight`).
// 3. The room, which is the service's, writes each edit down, gives it the next number and tells everybody.
// 4. Every page puts it into its document, below its own ones. What comes of it `applyEntityOperations` says from these alone.
// 5. The bridge brings the project to what the document says.
// 6. The journal keeps on the device up to which number its copy goes, and own edits that have none yet (`device-copy`).
// 7. Whoever comes in gets all edits after that number, and what they did meanwhile goes on top (`catch-up`, `merge/replay`).
// 8. An undo takes back what a step did, as far as it still is so (`own-undo`). Work on what is gone brings it back.

export { Collaboration } from "./collaboration";
export { PresenceFaces } from "./faces";
