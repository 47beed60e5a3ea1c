import { type Answer, callProcedure, currentUser } from "@engine/cloud";

export interface StockBoard {
  id: string;
  name: string;
  /** Of the newest picture; empty without one. */
  cover: string;
  count: number;
}

/** What a person keeps one picture in. */
export interface StockSaveState {
  /** Whether it is among all assets, as every picture on a board is. */
  saved: boolean;
  boardIds: string[];
}

async function change<T>(name: string, named: object): Promise<T> {
  if (!currentUser()) throw new Error("Not signed in");
  return dataOf(await callProcedure<T>(name, named));
}

function dataOf<T>({ data, error }: Answer<T>): T {
  if (error) throw error;
  return data as T;
}

/** In the order of the person's boards. */
export const listBoards = async (): Promise<StockBoard[]> =>
  currentUser() ? dataOf(await callProcedure<StockBoard[]>("get_boards_with_previews")) : [];

/** All that the person keeps. */
export const listSavedIds = async (): Promise<string[]> =>
  currentUser() ? dataOf(await callProcedure<number[]>("get_saved_image_ids")).map(String) : [];

/** Keeps a picture among all assets, or takes it out of them and of every board. */
export const setSaved = (imageId: string, saved: boolean): Promise<StockSaveState> =>
  change("set_image_saved", { p_image_id: Number(imageId), p_saved: saved });

/** Puts a picture on a board or takes it off, as `isIn` says: what another device did meanwhile doesn't turn it round. */
export const toggleImageInBoard = (
  imageId: string,
  boardId: string,
  isIn: boolean,
): Promise<StockSaveState> =>
  change("set_image_in_board", { p_image_id: Number(imageId), p_folder_id: boardId, p_in: isIn });

export const createBoard = (name: string): Promise<StockBoard> =>
  change("create_board", { p_name: name.trim() });

export const renameBoard = (boardId: string, name: string): Promise<void> =>
  change("rename_board", { p_folder_id: boardId, p_name: name.trim() });

/** Its pictures stay among all assets. */
export const deleteBoard = (boardId: string): Promise<void> =>
  change("delete_board", { p_folder_id: boardId });
