import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join } from "node:path";
import { isServicePath, PAGE_HEADERS } from "@contracts/service";
import { fileInside, keeping, sendFile } from "../ground/files";
import type { KeptService } from "./service";

/** The pages keep everything in storage that belongs to this address, so it must stay the same. */
export const PAGES_PORT = 4870;

export interface PageServer {
  /** "http://localhost:4870" */
  readonly origin: string;
  close(): Promise<void>;
}

/**
 * Serves the built pages to an ordinary browser on this machine, and passes on what the service answers. Port 0 takes
 * any free one.
 */
export async function servePages(
  folder: string,
  port: number = PAGES_PORT,
  service?: KeptService,
): Promise<PageServer> {
  let origin = "";
  const server = createServer(async (request, response) => {
    const refuse = (status: number, headers = {}) => response.writeHead(status, headers).end();
    const path = (request.url ?? "/").split(/[?#]/, 1)[0]!;
    const isForService = service && isServicePath(path);
    if (request.method !== "GET" && request.method !== "HEAD" && !isForService) {
      return refuse(405, { Allow: "GET, HEAD" });
    }
    const host = request.headers.host ?? "";
    // A foreign name that leads to this machine must not read the pages with its own scripts.
    if (host !== new URL(origin).host) {
      const sameMachine = host === new URL(origin).host.replace("localhost", "127.0.0.1");
      return sameMachine ? refuse(308, { Location: origin + request.url }) : refuse(403);
    }
    if (isForService) return service.pass(request, response);
    if (path === "/backend/status") {
      // Pages ask it to know whether there are accounts; a refusal would stand in their console as an error.
      response.writeHead(200, { "Content-Type": "application/json" });
      response.end('{"configured":false}');
      return;
    }
    const file = fileInside(folder, path);
    if (!file) return refuse(400);
    const send = (found: string) =>
      sendFile(request, response, found, { ...PAGE_HEADERS, ...keeping(found) });
    if (await send(path.endsWith("/") ? join(file, "index.html") : file)) return;
    // Addresses of the application's own routes name no file.
    const isRoute = extname(path) === "" && (request.headers.accept ?? "").includes("text/html");
    if (isRoute && (await send(join(folder, "index.html")))) return;
    refuse(404, PAGE_HEADERS);
  });
  server.on("upgrade", (request, stream, head) => {
    const isOurs = request.headers.host === new URL(origin).host && isServicePath(request.url ?? "");
    if (service && isOurs) service.connect(request, stream, head);
    else stream.destroy();
  });
  await new Promise<void>((listening, failed) => {
    server.once("error", (error: NodeJS.ErrnoException) =>
      failed(
        error.code === "EADDRINUSE"
          ? new Error(`Port ${port} is taken. Close the other program, or set VELK_PORT to another port.`)
          : error,
      ),
    );
    server.listen(port, "127.0.0.1", listening);
  });
  origin = `http://localhost:${(server.address() as AddressInfo).port}`;
  return {
    origin,
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}
