import { vi } from "vitest";

// Runs before each file of tests that share a process: none finds what another one left behind.
vi.resetModules();
vi.useRealTimers();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
