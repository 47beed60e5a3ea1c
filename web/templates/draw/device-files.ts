/** Models, pictures and textures of devices. */
const FOLDER = "/devices-lab/";

/** Without a connection, what the browser kept of a file is good enough. */
export async function fetchDeviceFile(name: string, signal?: AbortSignal): Promise<Response> {
  const address = new URL(FOLDER + name, document.baseURI);
  const answer = await fetch(address, { signal }).catch((error) => {
    if (signal?.aborted) throw error;
    return fetch(address, { signal, cache: "force-cache" });
  });
  if (!answer.ok) throw new Error(`HTTP ${answer.status} for ${name}`);
  return answer;
}
