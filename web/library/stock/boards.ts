import {
  createStockBoard,
  deleteStockBoard,
  listSavedStockIds,
  listStockBoards,
  renameStockBoard,
  type StockBoard,
  type StockSaveState,
  setStockInBoard,
  setStockSaved,
} from "@contracts/stock";
import { type Answer, callProcedure, currentUser } from "@service/session";

export type { StockBoard, StockSaveState };

async function dataOf<T>(asked: () => Promise<Answer<T>>): Promise<T> {
  if (!currentUser()) throw new Error("Not signed in");
  const { data, error } = await asked();
  if (error) throw error;
  return data as T;
}

/** In the order of the person's boards. */
export const listBoards = async (): Promise<StockBoard[]> =>
  currentUser() ? dataOf(() => callProcedure(listStockBoards)) : [];

/** All that the person keeps. */
export const listSavedIds = async (): Promise<string[]> =>
  currentUser() ? (await dataOf(() => callProcedure(listSavedStockIds))).map(String) : [];

/** Keeps a picture among all assets, or takes it out of them and of every board. */
export const setSaved = (imageId: string, saved: boolean): Promise<StockSaveState> =>
  dataOf(() => callProcedure(setStockSaved, { p_image_id: Number(imageId), p_saved: saved }));

/** Puts a picture on a board or takes it off, as `isIn` says: what another device did meanwhile doesn't turn it round. */
export const toggleImageInBoard = (
  imageId: string,
  boardId: string,
  isIn: boolean,
): Promise<StockSaveState> =>
  dataOf(() =>
    callProcedure(setStockInBoard, { p_image_id: Number(imageId), p_folder_id: boardId, p_in: isIn }),
  );

export const createBoard = (name: string): Promise<StockBoard> =>
  dataOf(() => callProcedure(createStockBoard, { p_name: name.trim() }));

export const renameBoard = (boardId: string, name: string): Promise<unknown> =>
  dataOf(() => callProcedure(renameStockBoard, { p_folder_id: boardId, p_name: name.trim() }));

/** Its pictures stay among all assets. */
export const deleteBoard = (boardId: string): Promise<unknown> =>
  dataOf(() => callProcedure(deleteStockBoard, { p_folder_id: boardId }));
