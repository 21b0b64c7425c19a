import { availableParallelism, totalmem } from "node:os";
import { defineConfig } from "vitest/config";
import { answerShapes } from "./scripts/lib/answer-shapes.ts";

// Tests use fixed times, and would fail in some time zones. Those about time zones set their own.
process.env.TZ = "UTC";

/** A container may have less memory than the machine. */
const memory = Math.min(process.constrainedMemory() || Infinity, totalmem());

const limits = {
  // Even on a busy machine, only a test that hangs takes this long.
  testTimeout: 180_000,
  hookTimeout: 180_000,
  expect: { poll: { timeout: 15_000 } },
  // In MB. The tests need a third of this. Without a limit, Node.js would collect garbage too rarely.
  execArgv: ["--max-old-space-size=1536"],
  // Each worker needs up to 2 GB.
  maxWorkers: Math.max(1, Math.min(availableParallelism() - 1, Math.floor(memory / 2 ** 31))),
};

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...limits,
          name: "host",
          environment: "node",
          isolate: false,
          include: ["{src,service,scripts}/**/*.test.ts"],
        },
      },
      {
        plugins: [answerShapes()],
        test: {
          ...limits,
          name: "page",
          environment: "happy-dom",
          environmentOptions: { happyDOM: { settings: { handleDisabledFileLoadingAsSuccess: true } } },
          isolate: false,
          include: ["web/src/**/*.test.{ts,tsx}"],
          setupFiles: ["web/src/testing/setup.ts"],
          // Let Vite load this package. Its modules import each other without file extensions, which Node.js
          // doesn't support.
          server: { deps: { inline: ["@zxing/library"] } },
        },
      },
    ],
  },
});
