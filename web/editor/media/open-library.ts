import { openLibrary } from "@library/picker";

/** Files that are chosen there come into the project. */
export const openMediaLibrary = (): void =>
  openLibrary({
    target: { kind: "project-media" },
    commit: (action, assetIds) => action === "add" && assetIds.length > 0,
  });
