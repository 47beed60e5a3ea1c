import type { Area } from "../server";
import { removeLooseFiles } from "./files";
import { mediaRoutes } from "./media";
import tables from "./tables.sql?raw";
import { removeOldUploads, uploadRoutes } from "./uploads";

export { dropFiles, keepFile, readFile, removeFile, type StoredFile, storeBody } from "./files";
export { findObject, removeObjects } from "./media";
export { mediaAddress } from "./uploads";

export const objectsArea: Area = {
  name: "objects",
  routes: [...uploadRoutes, ...mediaRoutes],
  migrations: [tables],
  async tidy(service) {
    await removeOldUploads(service);
    await removeLooseFiles(service);
  },
};
