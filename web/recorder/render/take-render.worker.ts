/*
 * Renders one take at a time apart from the page's thread. A render request is answered with
 * progress messages and then with either the film or an error, under the id of the request. A
 * cancel request gets no answer of its own: it aborts the signal that the running render was
 * given.
 */
import { type RenderAnswer, RenderError, type RenderRequest } from "./job";
import { renderTake } from "./render-take";

const scope = self as unknown as {
  onmessage: (event: MessageEvent<RenderRequest>) => void;
  postMessage(answer: RenderAnswer): void;
};

let job: { id: string; ending: AbortController } | null = null;

scope.onmessage = async ({ data: request }) => {
  const { id } = request;
  if (request.type === "cancel") {
    if (job?.id === id) job.ending.abort();
    return;
  }
  const fail = (error: unknown) => {
    const { code = "failed", message = "Rendering failed." } = (error ?? {}) as Partial<RenderError>;
    scope.postMessage({ type: "error", id, code, message });
  };
  if (job) return fail(new RenderError("failed", "Another render is still running."));
  const own = { id, ending: new AbortController() };
  // Set before the first await, so a request that comes during the render finds it and is refused.
  job = own;
  try {
    const film = await renderTake(request.document, request.file, {
      id,
      signal: own.ending.signal,
      background: request.background,
      mostBytes: request.mostBytes,
      onProgress: (fraction) => scope.postMessage({ type: "progress", id, fraction }),
    });
    scope.postMessage({ type: "done", id, ...film });
  } catch (error) {
    fail(error);
  } finally {
    if (job === own) job = null;
  }
};
