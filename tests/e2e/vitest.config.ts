import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

/**
 * The slowest file must run first. Without earlier results, Vitest starts with the largest files, but this
 * one is small.
 */
const isSlow = (file: TestSpecification) => file.moduleId.endsWith("/gallery.e2e.ts");

class SlowFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    return [...sorted.filter(isSlow), ...sorted.filter((file) => !isSlow(file))];
  }
}

export default defineConfig({
  test: {
    name: "window",
    include: ["tests/e2e/**/*.e2e.ts"],
    env: { TZ: "UTC" },
    maxWorkers: 3,
    sequence: { sequencer: SlowFirst },
    // Even on a busy machine, only a test that hangs takes this long.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
