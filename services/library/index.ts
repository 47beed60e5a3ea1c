/*
 * Joins the library's routes, tables and tidying into one area; tidying bins what deleted projects
 * left before it empties the bin.
 */
import type { Area } from "../server";
import { binMediaOfDeletedProjects, binRoutes, tidyBin } from "./bin";
import { folderRoutes } from "./folders";
import tables from "./library.sql?raw";
import { rowRoutes } from "./rows";

export const libraryArea: Area = {
  name: "library",
  routes: [...rowRoutes, ...folderRoutes, ...binRoutes],
  migrations: [tables],
  async tidyForAll(service) {
    await binMediaOfDeletedProjects(service);
    await tidyBin(service);
  },
};
