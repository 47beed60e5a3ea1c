export * from "./ease-segments";
export { claimEditTicket, type EditTicketKind, watchStyleChoice } from "./edit-tickets";
export { getLiveEngine, registerLiveEngine, unregisterLiveEngine } from "./live-engine";
export * from "./memory";
export * from "./readers";
