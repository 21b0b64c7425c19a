import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    name: "window",
    include: ["tests/e2e/**/*.e2e.ts"],
    env: { TZ: "UTC" },
    maxWorkers: 3,
    // Only something that hangs takes this long, however busy the machine is.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
