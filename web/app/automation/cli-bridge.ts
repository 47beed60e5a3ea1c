import { CLI_WIRE } from "@contracts/channels";
import type { CliHandshake, CliReply, CliRequest } from "@contracts/cli";
import { desktopBridge } from "@ground/desktop";

/** Answers the procedure of a path; nothing when there is none of that name. */
export type CliCaller = (path: string) => ((input: unknown) => Promise<unknown>) | undefined;

/** The page's end of the command line: it connects to each client that the desktop process names, and answers it. */
export class CliBridge {
  constructor(private readonly loadRouter: () => Promise<CliCaller>) {
    desktopBridge()?.on(CLI_WIRE.CONNECT, (handshake: CliHandshake) => this.connect(handshake));
  }

  private connect({ port, token }: CliHandshake): void {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/?token=${token}`);
    socket.onmessage = ({ data }) => {
      let request: CliRequest;
      try {
        request = JSON.parse(data);
      } catch (error) {
        console.error("[cli-bridge] malformed CLI request", error);
        socket.close();
        return;
      }
      void this.dispatch(request, socket);
    };
  }

  private async dispatch({ path, input }: CliRequest, connection: Pick<WebSocket, "send">): Promise<void> {
    let reply: CliReply;
    try {
      const procedure = (await this.loadRouter())(path);
      if (!procedure) throw new Error(`There is no procedure "${path}". “help” lists them.`);
      reply = { ok: true, data: await procedure(input ?? {}) };
    } catch (error) {
      reply = { ok: false, error: error instanceof Error ? error.message : String(error) };
    }
    let text: string;
    try {
      text = JSON.stringify(reply);
    } catch (error) {
      const message = `Failed to serialize reply for ${path}: ${(error as Error).message}`;
      text = JSON.stringify({ ok: false, error: message } satisfies CliReply);
    }
    connection.send(text);
  }
}
