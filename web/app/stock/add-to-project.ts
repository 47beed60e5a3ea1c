/*
 * Fetches stock pictures and either hands them to a project or saves them as downloads. Both ways
 * pass through one queue held by this module, so an add and a download asked for here don't
 * overlap. An answer that carries an error ends in a toast, and the promise then still resolves.
 */
import type { StockQuality } from "@contracts/stock";
import { downloadFile } from "@ground/desktop";
import { fetchStockImageBlob, type StockImage, velkStockBlobForProject } from "@library/stock";
import { toast } from "@ui/kit";
import { addImageToProject } from "../handoff/add-image";
import { trackEvent } from "../start/analytics";

export interface StockAddToProjectTarget {
  id: string;
  name: string;
}

let last: Promise<unknown> = Promise.resolve();
/** Pictures that are asked for while another one comes follow it. */
function inTurn(work: () => Promise<void>): Promise<void> {
  // Starts once the turn before has settled: a download asked for during an add waits for that
  // add.
  const turn = last.then(work);
  // The queue goes on from a promise without the failure, or one rejected turn would keep the
  // later ones from running. The caller still gets the rejection through turn.
  last = turn.catch(() => {});
  return turn;
}

/** Puts a picture into a project, or into a new one. The person is told how that ended. */
export const addStockImageToProject = (
  image: StockImage,
  target: StockAddToProjectTarget | undefined,
  navigate: (route: string) => void,
): Promise<void> => inTurn(() => add(image, target, navigate));

async function add(
  image: StockImage,
  target: StockAddToProjectTarget | undefined,
  navigate: (route: string) => void,
): Promise<void> {
  // Sent before the fetch, so a try that fails is counted too.
  trackEvent("stock_added_to_project", { id: image.id, created: !target });
  const label = target ? `Adding to "${target.name}"` : "Adding to new project";
  const answer = await fetchStockImageBlob(image, "large", { label });
  if ("error" in answer) return void toast.error(answer.error);
  const { blob, filename, contentType } = await velkStockBlobForProject(answer);
  // A fixed time keeps the file's date independent of when it was fetched.
  const file = new File([blob], filename, { type: contentType, lastModified: 0 });
  await addImageToProject({ file, title: image.title, projectId: target?.id, navigate });
}

/** Saves a picture among the person's downloads. */
export const downloadStockImage = (image: StockImage, quality: StockQuality): Promise<void> =>
  inTurn(() => download(image, quality));

async function download(image: StockImage, quality: StockQuality): Promise<void> {
  trackEvent("stock_image_downloaded", { id: image.id, size: quality });
  const answer = await fetchStockImageBlob(image, quality);
  if ("error" in answer) return void toast.error(answer.error);
  await downloadFile(answer.blob, answer.filename);
  toast.success(`Downloaded “${image.title}”`);
}
