/** What a file is called, of a path on any system. */
export const fileBaseName = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1);
