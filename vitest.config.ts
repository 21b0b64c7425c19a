import { availableParallelism, totalmem } from "node:os";
import { defineConfig } from "vitest/config";
import { answerShapes } from "./scripts/lib/answer-shapes.ts";

// Tests begin at fixed moments, which are midnight somewhere. One that is about a zone names it.
process.env.TZ = "UTC";

/** In a container it may be less than the machine's. */
const memory = Math.min(process.constrainedMemory() || Infinity, totalmem());

const limits = {
  // Only something that hangs takes this long, however busy the machine is.
  testTimeout: 180_000,
  hookTimeout: 180_000,
  expect: { poll: { timeout: 15_000 } },
  // In MB. Pages need a third of it; garbage would fill much more.
  execArgv: ["--max-old-space-size=1536"],
  // Each takes up to 2 GB.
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
          // Its modules import each other without file endings, which Node refuses.
          server: { deps: { inline: ["@zxing/library"] } },
        },
      },
    ],
  },
});
