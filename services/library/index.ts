import type { Area } from "../server";
import { binMediaOfDeletedProjects, binRoutes, tidyBin } from "./bin";
import bin from "./bin.sql?raw";
import { folderRoutes } from "./folders";
import folders from "./folders.sql?raw";
import { rowRoutes } from "./rows";
import tables from "./tables.sql?raw";

export const libraryArea: Area = {
  name: "library",
  routes: [...rowRoutes, ...folderRoutes, ...binRoutes],
  migrations: [tables, bin, folders],
  async tidyForAll(service) {
    await binMediaOfDeletedProjects(service);
    await tidyBin(service);
  },
};
