/** Runs all checks and tests. Each step prints one line if it passes, and its full output if it fails. */
import { execFile } from "node:child_process";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { ensureBrowser } from "./lib/browser.ts";
import { hasTool, installTools } from "./lib/system.ts";

const root = join(import.meta.dirname, "..");
const bin = (name: string) => `${root}/node_modules/${name}`;
const TYPES = bin("typescript/bin/tsc");
const VITEST = bin("vitest/vitest.mjs");
const words = process.argv.slice(2);
/** The window tests need devices, signals and shell scripts that only Linux has. */
const linux = process.platform === "linux";

let passed = 0;
let failed = 0;

/** Runs a script with the same Node.js as this one, and prints the result. */
function step(name: string, script: string, ...args: string[]): Promise<boolean> {
  const started = performance.now();
  return new Promise((done) => {
    const env = { ...process.env, NO_COLOR: "1", FORCE_COLOR: undefined };
    const options = { cwd: root, maxBuffer: 64 * 1024 * 1024, env };
    execFile(process.execPath, [script, ...args], options, (failure, stdout, stderr) => {
      const seconds = ((performance.now() - started) / 1000).toFixed(1);
      console.log(`${failure ? "✗" : "✓"} ${name} (${seconds} s)`);
      if (failure) console.log(`${stdout}${stderr}`.trimEnd());
      done(!failure);
    });
  });
}

async function check(name: string, script: string, ...args: string[]) {
  if (!(await step(name, script, ...args))) failed++;
}

async function tests(name: string, ...args: string[]) {
  const report = `${root}/.cache/${name.replaceAll(" ", "-")}.json`;
  rmSync(report, { force: true });
  const reporters = ["--reporter=dot", "--reporter=json", `--outputFile.json=${report}`];
  if (words.length) reporters.push("--passWithNoTests");
  const fine = await step(name, VITEST, "run", ...args, ...reporters, ...words);
  let failures = 0;
  try {
    const counts = JSON.parse(readFileSync(report, "utf8"));
    passed += counts.numPassedTests;
    failures = counts.numFailedTests;
  } catch {}
  // Count at least one failure, because a test file that can't be loaded has no failed tests.
  failed += fine ? 0 : Math.max(1, failures);
}

mkdirSync(`${root}/.cache`, { recursive: true });
if (linux) {
  ensureBrowser();
  const keyring = Object.entries({ "dbus-run-session": "dbus", "gnome-keyring-daemon": "gnome-keyring" });
  const missing = keyring.filter(([tool]) => !hasTool(tool)).map(([, name]) => name);
  if (missing.length) installTools(...missing);
}

const checks = [check("page build", "scripts/lib/page-build.ts"), tests("unit tests")];
if (words.length === 0)
  checks.push(
    check("types of host and service", TYPES, "-p", "tsconfig.json"),
    check("types of the page", TYPES, "-p", "web/tsconfig.json"),
    check("lint and format", bin("@biomejs/biome/bin/biome"), "check"),
  );
await Promise.all(checks);
if (linux) await tests("window tests", "--config", "tests/e2e/vitest.config.ts", "--root", root);

console.log(`${passed} passed, ${failed} failed${linux ? "" : " (the window tests only run on Linux)"}`);
process.exitCode = failed ? 1 : 0;
