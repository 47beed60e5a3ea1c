/*
 * Joins the upload and media routes, the tables and the cleanup into one area, and passes on what
 * other code may use of files and objects.
 */
import type { Area } from "../server";
import { removeFilesOfNobody } from "./files";
import tables from "./files.sql?raw";
import { mediaRoutes, removeOldReferences } from "./media";
import { removeOldUploads, uploadRoutes } from "./uploads";

export { checkStore } from "./check";
export {
  dropFiles,
  hasRoom,
  keepFile,
  readFile,
  removeFile,
  removeFilesOfNobody,
  type StoredFile,
  storeBody,
  storeBytes,
  storeDocument,
} from "./files";
export {
  type Answering,
  addObject,
  copyForNobody,
  findObject,
  findSameObject,
  keyOfNobody,
  mediaSize,
  readObject,
  removeObjects,
  type StoredObject,
  sendMedia,
  sendObject,
  signMedia,
} from "./media";
export { mediaAddress, thumbKeyOf } from "./uploads";

export const objectsArea: Area = {
  name: "objects",
  routes: [...uploadRoutes, ...mediaRoutes],
  migrations: [tables],
  async tidyForAll(service) {
    await removeOldUploads(service);
    await removeOldReferences(service);
    // Comes last because the step before drops files: those without a person can then go in this
    // same run, while a person's stay a day from their release. A rejection above skips this step.
    await removeFilesOfNobody(service);
  },
};
