import type { EditorWorld } from "@document/world/core";
import { keysLabel, normalizeKeys } from "./keys";

/**
 * What a person can do with the open project. Keys, menus and the assistant read this one table, and every
 * feature enters its own commands.
 */
export interface Command {
  /** How menus and the assistant ask for it, such as "group". */
  readonly name: string;
  /** As it stands in menus. */
  readonly label: string;
  /** Such as "Shift+Mod+G"; menus show the first. */
  readonly keys?: readonly string[];
  /**
   * `keys` is the combination that was pressed, for commands with several; a menu gives none. Answering false
   * leaves the key to the page.
   */
  perform(world: EditorWorld, keys?: string): unknown;
  /** Whether there is anything to do; otherwise the next command on the same keys is asked. */
  enabled?(world: EditorWorld): boolean;
  /** Asked before the others on its keys: for what keys mean in one mode only. */
  readonly first?: boolean;
  /** Its keys also work while somebody types. */
  readonly whileTyping?: boolean;
  /** Whether a held key goes on, and whether all of it is one undo step. Otherwise only the press counts. */
  readonly repeats?: "in steps" | "as one step";
}

const byName = new Map<string, Command>();
const byKeys = new Map<string, readonly Command[]>();

/** Where each command stands among those that were entered. */
const places = new Map<Command, number>();
/** Rooms may be loaded before the engine is put together, and still come after its own commands. */
const ROOMS_BEGIN = 10_000;

const askedFirst = (a: Command, b: Command): number => {
  const [before, after] = [a, b].map((command) => (command.first ? -1 : 1) * (places.get(command) ?? 0));
  return before - after;
};

function enter(commands: readonly Command[], begin: number): void {
  for (const command of commands) {
    places.set(command, begin + places.size);
    const former = byName.get(command.name);
    for (const keys of (former?.keys ?? []).map(normalizeKeys)) {
      byKeys.set(
        keys,
        commandsOnKeys(keys).filter((other) => other !== former),
      );
    }
    byName.set(command.name, command);
    for (const keys of command.keys ?? []) {
      const known = normalizeKeys(keys);
      const sharing = byKeys.get(known) ?? [];
      byKeys.set(known, [...sharing, command].sort(askedFirst));
    }
  }
}

/** Adds commands; one of a known name takes the other's place, as when a module is loaded anew. */
export const registerCommands = (commands: readonly Command[]): void => enter(commands, ROOMS_BEGIN);
/** Adds the engine's own commands. */
export const registerBaseCommands = (commands: readonly Command[]): void => enter(commands, 0);

export const allCommands = (): readonly Command[] => [...byName.values()];
export const commandsOnKeys = (keys: string): readonly Command[] => byKeys.get(keys) ?? [];

export function getCommand(name: string): Command {
  const command = byName.get(name);
  if (!command) throw new Error(`There is no command "${name}"`);
  return command;
}

export function isCommandEnabled(world: EditorWorld, name: string): boolean {
  const { enabled } = getCommand(name);
  return enabled ? enabled(world) : true;
}

const preparations = new Set<(world: EditorWorld) => void>();
/**
 * Called before a command runs: whoever holds an edit open for the person, such as a text, ends it here. Those that work
 * while somebody types leave them to it.
 */
export function registerCommandPreparation(prepare: (world: EditorWorld) => void): void {
  preparations.add(prepare);
}

export function performCommand(world: EditorWorld, command: Command, keys?: string): unknown {
  if (!command.whileTyping) for (const prepare of preparations) prepare(world);
  return command.perform(world, keys);
}

/** What a menu entry does; nothing while the command is not enabled. */
export function runCommand(world: EditorWorld, name: string): void {
  if (isCommandEnabled(world, name)) performCommand(world, getCommand(name));
}

/** A command's keys as the person's system writes them; undefined when it has none. */
export function commandKeys(name: string): string | undefined {
  const keys = getCommand(name).keys?.[0];
  return keys === undefined ? undefined : keysLabel(keys);
}

/** The keys that run a command now; undefined while another one has them, as "Bold" has those of "Split" beside texts. */
export function keysNow(world: EditorWorld, name: string): string | undefined {
  const keys = getCommand(name).keys?.[0];
  const taker = keys && commandsOnKeys(normalizeKeys(keys)).find((other) => other.enabled?.(world) !== false);
  return !taker || taker.name === name ? commandKeys(name) : undefined;
}
