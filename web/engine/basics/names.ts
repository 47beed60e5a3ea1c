/**
 * Cuts after the last slash of either kind; without one, -1 + 1 keeps everything.
 */
export const fileBaseName = (path: string) =>
  path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1);
