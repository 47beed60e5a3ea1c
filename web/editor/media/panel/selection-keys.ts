// Folders and files are selected together: a folder goes by a name that no file's id has.
const FOLDER_KEY = "folder:";
export const folderSelectionKey = (id: string): string => FOLDER_KEY + id;
export const folderIdFromSelectionKey = (key: string): string | null =>
  key.startsWith(FOLDER_KEY) ? key.slice(FOLDER_KEY.length) : null;
/** The selection key of a tile or row. */
export const keyOfElement = ({ dataset }: HTMLElement): string | undefined =>
  dataset.folderId ? folderSelectionKey(dataset.folderId) : dataset.assetId;
