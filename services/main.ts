/*
 * Starts the service with the settings from the environment, or copies its data elsewhere when the
 * first argument is `move`. Without a database in the settings it first claims the data folder,
 * and waits while another service holds it. A program that started this one over a channel hears
 * the port and the outbox in messages; otherwise the console tells them.
 */
import { moveOut } from "./move";
import { outboxPath } from "./outbox";
import { claimFolder } from "./place";
import { isLocal, readSettings, type Settings } from "./server";
import { startService } from "./start";

/** Tells the program that started this one, if any did, where the service answers. */
const tell = (news: { port?: number; outbox?: string }) => process.send?.(news);

try {
  await run();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}

async function move(settings: Settings) {
  const other = await claimFolder(settings.dataFolder, Promise.resolve(0));
  if (other) throw new Error("End the service that uses this data folder first.");
  await moveOut(settings);
  console.log(
    `Everything in ${settings.dataFolder} is copied. Start the service with the same settings now.`,
  );
  process.exit();
}

async function run() {
  const settings = readSettings(process.env);
  if (process.argv[2] === "move") return move(settings);
  let tellPort = (_port: number) => {};
  // A promise runs its function at once, so `tellPort` is the real one before the folder is
  // claimed, while the port is known only after the start.
  const port = new Promise<number>((told) => (tellPort = told));
  // Whoever started us has ended, however that came.
  process.on("disconnect", () => process.exit());
  while (!settings.database) {
    const other = await claimFolder(settings.dataFolder, port);
    if (!other) break;
    if (!process.send)
      throw new Error(`The service of this data folder runs already, on port ${other.port}.`);
    tell({ port: other.port });
    // Then the claim is tried anew, as another process may have been quicker.
    await other.gone;
  }
  const service = await startService(settings);
  tellPort(service.port);
  tell({ port: service.port });

  // The process ends even if closing fails.
  const end = () => service.close().finally(() => process.exit());
  process.on("SIGTERM", end);
  process.on("SIGINT", end);
  // From here on, losing the program that started this one closes the service first instead of
  // ending at once.
  process.removeAllListeners("disconnect");
  process.on("disconnect", end);

  const address = isLocal(settings) ? `http://localhost:${service.port}` : settings.origins[0];
  if (!process.send) console.log(`Velk's service answers at ${address}`);
  if (!isLocal(settings) && settings.proxies.rules.length === 0) {
    console.warn("VELK_PROXIES names no server in front, so limits on sign-ins count all people as one.");
  }
  // Elsewhere than on one's own machine nobody gets in without a mail.
  const outbox = await outboxPath(await (isLocal(settings) ? service.awake : service.wake()));
  if (outbox) tell({ outbox });
  if (outbox && !process.send) console.log(`It sends no mails. They lie at ${address}${outbox}`);
}
