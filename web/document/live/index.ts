export * from "./ease-segments";
export { claimEditTicket, type EditTicketKind, watchStyleChoice } from "./edit-tickets";
export * from "./memory";
export * from "./readers";
