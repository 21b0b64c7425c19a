import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    name: "window",
    include: ["tests/e2e/**/*.e2e.ts"],
    env: { TZ: "UTC" },
    maxWorkers: 3,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
