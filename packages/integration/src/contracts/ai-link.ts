/** The link to an outside assistant client, the chat host, and the library's organise-with-AI. */
export const AI_LINK_CHANNELS = {
  AI_LINK_ATTACH: "velk:ai-link-attach",
  AI_LINK_REPLY: "velk:ai-link-reply",
  AI_LINK_SETUP: "velk:ai-link-setup",
  AI_LINK_INSTALL_CLAUDE: "velk:ai-link-install-claude",
  AI_LINK_CALL: "velk:ai-link-call",
  AI_AGENT_CALL: "velk:ai-agent-call",
  AI_AGENT_PUSH: "velk:ai-agent-push",
  ORVEL_ORGANISE: "velk:orvel-organise",
  ORVEL_ORGANISE_SEND: "velk:orvel-organise-send",
} as const;

/** The name by which the application's own chat calls; every other client is from outside. */
export const CHAT_CLIENT = "velk-chat";

/** A tab offers its project to assistants, or takes it back. */
export interface AiLinkAttach {
  on: boolean;
  projectId: string;
  /** The person has let nobody in from outside. */
  onlyChat?: boolean;
}

/** What an assistant asks of a tab. */
export interface AiLinkCall {
  id: string;
  method: string;
  params: Record<string, unknown>;
}

/** A tab's one answer to a call. */
export interface AiLinkReply {
  id: string;
  result?: unknown;
  /** Why there is no result. */
  error?: string;
}

/** What starts the program that assistants talk to: an entry of their `mcpServers`. */
export interface McpCommand {
  command: string;
  args: string[];
  env: Record<string, string>;
}

export interface AiLinkSetupInfo {
  mcp: McpCommand;
  /** The entry's name. */
  serverName: string;
  claudeConfigPath: string;
  /** Claude Desktop has the entry. */
  claudeInstalled: boolean;
}

export type AiLinkInstallAnswer = { ok: true; path: string } | { ok: false; path: string; error: string };
