/*
 * Fetches a device file by name from a fixed folder, and throws when the answer's status is not
 * ok.
 */
import { fetchOrKept } from "@ground/page";

/** Models, pictures and textures of devices. */
const FOLDER = "/devices-lab/";

export async function fetchDeviceFile(name: string, signal?: AbortSignal): Promise<Response> {
  const answer = await fetchOrKept(new URL(FOLDER + name, document.baseURI), signal);
  if (!answer.ok) throw new Error(`HTTP ${answer.status} for ${name}`);
  return answer;
}
