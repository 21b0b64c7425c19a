/*
 * Checks how an update state becomes a dialog kind and a list of steps. Each table row builds a
 * state, names the expected kind and gives the steps as "label: state" text. The test passes the
 * state to `updateViewOf`, then hands the resulting view and the same state to `updateSteps`.
 */
import { expect, test } from "vitest";
import type { UpdateState } from "#shared/ipc.ts";
import { updateSteps, updateViewOf } from "./update-view.ts";

/**
 * `policy` is merged field by field into the defaults, while `change` replaces whole top-level
 * fields. The cast lets a row leave out the rest of `UpdateState`.
 */
const createState = (change: Partial<UpdateState>, policy: Partial<UpdateState["policy"]> = {}) =>
  ({
    status: "idle",
    latestVersion: "2.1.0",
    policy: { minimumVersion: "2.0.0", minimumUnreadable: false, updateMeetsMinimum: true, ...policy },
    ...change,
  }) as UpdateState;

test.each<[string, UpdateState, string[]]>([
  [
    "checking",
    createState({}),
    ["Find version 2.0.0 or later: current", "Download 2.1.0: next", "Restart to install: next"],
  ],
  [
    "ready",
    createState({ status: "downloaded", canInstall: true }),
    ["Find version 2.0.0 or later: done", "Download 2.1.0: done", "Restart to install: current"],
  ],
  [
    "unpublished",
    createState(
      { status: "available", canDownload: true, latestVersion: "1.9.0" },
      { updateMeetsMinimum: false },
    ),
    ["Find version 2.0.0 or later: problem", "Download 2.0.0: next", "Restart to install: next"],
  ],
  [
    "download",
    createState({ status: "available", canDownload: true }, { minimumUnreadable: true, minimumVersion: "x" }),
    ["Find the required version: done", "Download 2.1.0: current", "Restart to install: next"],
  ],
  [
    "manual",
    createState({ status: "downloaded", manualDownloadAvailable: true }),
    [
      "Find version 2.0.0 or later: done",
      "Download the installer for 2.1.0: current",
      "Install it over this version: next",
    ],
  ],
  [
    "unavailable",
    createState({ status: "disabled" }),
    ["Get the latest version from the download page: current", "Install it over this version: next"],
  ],
])("a required update is shown as %s", (kind, updateState, steps) => {
  const view = updateViewOf(updateState);
  expect(view.kind).toBe(kind);
  expect(updateSteps(updateState, view).map((step) => `${step.label}: ${step.state}`)).toEqual(steps);
});
