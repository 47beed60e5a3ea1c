import { ROOM_PROTOCOL, ROOM_TOKEN_PREFIX, type RoomMessage, roomPath } from "@contracts/live-room";
import { WebSocket } from "ws";

/** Somebody's page in a project's room. */
export interface Visitor {
  socket: WebSocket;
  /** What has come and wasn't taken yet. */
  frames: RoomMessage[];
  say(message: object): void;
  /** The next frame of this kind; those before it are passed over. */
  next<T extends RoomMessage["t"]>(kind: T): Promise<Extract<RoomMessage, { t: T }>>;
  /** The code with which the room has closed the socket. */
  closed: Promise<number>;
}

export function visitRoom(origin: string, token: string, projectId: string): Visitor {
  const address = origin.replace(/^http/, "ws") + roomPath(projectId);
  const socket = new WebSocket(address, [ROOM_PROTOCOL, ROOM_TOKEN_PREFIX + token]);
  const frames: RoomMessage[] = [];
  let look = () => {};
  socket.on("message", (data) => {
    frames.push(JSON.parse(data.toString()));
    look();
  });
  socket.on("error", () => {});
  return {
    socket,
    frames,
    say: (message) => socket.send(JSON.stringify(message)),
    next: <T extends RoomMessage["t"]>(kind: T) =>
      new Promise<Extract<RoomMessage, { t: T }>>((found) => {
        look = () => {
          const at = frames.findIndex(({ t }) => t === kind);
          if (at < 0) return;
          look = () => {};
          found(frames.splice(0, at + 1).at(-1) as Extract<RoomMessage, { t: T }>);
        };
        look();
      }),
    closed: new Promise((closed) => socket.on("close", closed)),
  };
}
