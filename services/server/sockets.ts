import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import type { Area, Service } from "./route";

/** What browsers are told when the program ends: another copy or the next start answers them. */
const GOING_AWAY = 1001;
/** Whoever doesn't answer a farewell is cut off. */
const FAREWELL_MS = 1000;

/** The sockets of all areas. */
export function createSocketDoors(areas: readonly Area[], wake: () => Promise<Service>) {
  const doors = areas
    .flatMap(({ sockets = [] }) => sockets)
    .map((door) => ({
      door,
      pattern: new RegExp(`^${door.path.replace(/:(\w+)/g, "(?<$1>[^/]+)")}$`),
      server: new WebSocketServer({
        noServer: true,
        maxPayload: door.maxBytes,
        // Frames are small and many; packing them takes longer than sending them.
        perMessageDeflate: false,
        handleProtocols: (offered) => offered.has(door.protocol) && door.protocol,
      }),
    }));
  let isClosed = false;

  return {
    open(request: IncomingMessage, stream: Duplex, head: Buffer) {
      const address = request.url?.split("?")[0] ?? "";
      for (const { door, pattern, server } of doors) {
        const match = pattern.exec(address);
        if (!match || isClosed) continue;
        server.handleUpgrade(request, stream, head, (socket) => {
          socket.on("error", () => {});
          socket.pause();
          wake()
            .then((service) => door.open({ ...service, socket, request, path: { ...match.groups } }))
            .catch((error) => {
              console.error(`The socket ${door.path} failed:`, error instanceof Error ? error.stack : error);
              socket.close(1011);
            })
            .finally(() => socket.resume());
        });
        return;
      }
      stream.destroy();
    },
    close() {
      isClosed = true;
      const sockets = doors.flatMap(({ server }) => [...server.clients]);
      for (const socket of sockets) socket.close(GOING_AWAY);
      setTimeout(() => {
        for (const socket of sockets) socket.terminate();
      }, FAREWELL_MS).unref();
    },
  };
}
