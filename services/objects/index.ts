import type { Area } from "../server";
import { removeFilesOfNobody } from "./files";
import { mediaRoutes, removeOldReferences } from "./media";
import tables from "./tables.sql?raw";
import rooms from "./tables-2.sql?raw";
import digests from "./tables-3.sql?raw";
import notes from "./tables-4.sql?raw";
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
  migrations: [tables, rooms, digests, notes],
  async tidyForAll(service) {
    await removeOldUploads(service);
    await removeOldReferences(service);
    await removeFilesOfNobody(service);
  },
};
