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
