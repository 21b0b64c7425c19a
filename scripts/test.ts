/** Runs all checks and tests. Each step prints one line if it passes, and its full output if it fails. */
import { execFile } from "node:child_process";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { ensureBrowser } from "./lib/browser.ts";
import { hasTool, installTools } from "./lib/system.ts";

const root = join(import.meta.dirname, "..");
const getModulePath = (name: string) => `${root}/node_modules/${name}`;
const TYPES = getModulePath("typescript/bin/tsc");
const VITEST = getModulePath("vitest/vitest.mjs");
const filters = process.argv.slice(2);
/** The window tests need devices, signals and shell scripts that only Linux has. */
const isLinux = process.platform === "linux";

let passedCount = 0;
let failedCount = 0;

/** Runs a script with the same Node.js as this one, and prints the result. */
function runStep(name: string, script: string, ...args: string[]): Promise<boolean> {
  const startedAt = performance.now();
  return new Promise((done) => {
    const env = { ...process.env, NO_COLOR: "1", FORCE_COLOR: undefined };
    const options = { cwd: root, maxBuffer: 64 * 1024 * 1024, env };
    execFile(process.execPath, [script, ...args], options, (failure, stdout, stderr) => {
      const seconds = ((performance.now() - startedAt) / 1000).toFixed(1);
      console.log(`${failure ? "✗" : "✓"} ${name} (${seconds} s)`);
      if (failure) console.log(`${stdout}${stderr}`.trimEnd());
      done(!failure);
    });
  });
}

async function check(name: string, script: string, ...args: string[]) {
  if (!(await runStep(name, script, ...args))) failedCount++;
}

async function runTests(name: string, ...args: string[]) {
  const reportFile = `${root}/.cache/${name.replaceAll(" ", "-")}.json`;
  rmSync(reportFile, { force: true });
  const reporters = ["--reporter=dot", "--reporter=json", `--outputFile.json=${reportFile}`];
  if (filters.length) reporters.push("--passWithNoTests");
  const hasPassed = await runStep(name, VITEST, "run", ...args, ...reporters, ...filters);
  let failedTests = 0;
  try {
    const counts = JSON.parse(readFileSync(reportFile, "utf8"));
    passedCount += counts.numPassedTests;
    failedTests = counts.numFailedTests;
  } catch {}
  // Count at least one failure, because a test file that can't be loaded has no failed tests.
  failedCount += hasPassed ? 0 : Math.max(1, failedTests);
}

mkdirSync(`${root}/.cache`, { recursive: true });
if (isLinux) {
  ensureBrowser();
  const packageByTool = { "dbus-run-session": "dbus", "gnome-keyring-daemon": "gnome-keyring" };
  const missingTools = Object.entries(packageByTool).filter(([tool]) => !hasTool(tool));
  if (missingTools.length) installTools(...missingTools.map(([, packageName]) => packageName));
}

const checks = [check("page build", "scripts/lib/page-build.ts"), runTests("unit tests")];
if (filters.length === 0)
  checks.push(
    check("types of host and service", TYPES, "-p", "tsconfig.json"),
    check("types of the page", TYPES, "-p", "web/tsconfig.json"),
    check("lint and format", getModulePath("@biomejs/biome/bin/biome"), "check"),
  );
await Promise.all(checks);
if (isLinux) await runTests("window tests", "--config", "tests/e2e/vitest.config.ts", "--root", root);

console.log(
  `${passedCount} passed, ${failedCount} failed${isLinux ? "" : " (the window tests only run on Linux)"}`,
);
process.exitCode = failedCount ? 1 : 0;
