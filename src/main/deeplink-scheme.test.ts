/*
 * Checks when protocolAction registers the application for its links and when it releases them.
 */
import { expect, test } from "vitest";
import { protocolAction } from "./deeplink-scheme.ts";

/**
 * Meets every condition for registering from source, so a row can take one away.
 */
const fromSource = {
  isPackaged: false,
  defaultApp: true,
  execPath: "/bin/shell",
  appPath: "/src/app",
  platform: "linux",
  env: { ZQ_REGISTER_PROTOCOL: "1" },
};

test.each([
  ["an installed application", { isPackaged: true, env: {} }, { action: "register" }],
  [
    "a run from source with ZQ_REGISTER_PROTOCOL",
    {},
    { action: "register", command: { executable: "/bin/shell", args: ["/src/app"] } },
  ],
  ["a run from source", { env: {} }, { action: "release" }],
  ["a run from source on macOS", { platform: "darwin" }, { action: "release" }],
  ["a run without a path", { appPath: undefined }, { action: "release" }],
])("%s", (_, facts, expected) => {
  // Spreading an undefined appPath still overrides the path above.
  expect(protocolAction({ ...fromSource, ...facts })).toEqual(expected);
});
