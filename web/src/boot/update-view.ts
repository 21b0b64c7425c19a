/*
 * Turns the updater's state into the content of a dialog. `updateViewOf` reduces the state to one
 * kind, and `updateSteps` takes that kind with the same state to label each step and mark how far
 * it is. `manualSteps` words a manual installation from the state alone. The functions share no
 * mutable state, so the same input gives the same result.
 */
import { WEBSITE } from "#shared/company.ts";
import type { UpdateProgress, UpdateState } from "#shared/ipc.ts";

export type UpdateView =
  | { kind: "checking" | "ready" | "unpublished" | "download" | "manual" }
  | ({ kind: "downloading" } & Pick<UpdateProgress, "percent" | "transferred" | "total">)
  | { kind: "error" | "unavailable"; message: string };

/** Returns the content of the dialog for a required update. */
export function updateViewOf(state: UpdateState): UpdateView {
  // The order of the checks below matters, because a state can meet several of them and the first
  // match wins.
  const { status, progress } = state;
  if (status === "downloading") {
    // Progress may be missing, and then all three numbers are 0.
    const { percent = 0, transferred = 0, total = 0 } = progress ?? {};
    return { kind: "downloading", percent, transferred, total };
  }
  // A downloaded update that can't be installed here falls through and can still become "manual"
  // or "unavailable".
  if (status === "downloaded" && state.canInstall) return { kind: "ready" };
  if (status === "checking" || status === "idle") return { kind: "checking" };
  // Comes before the checks for errors and downloads, so a version below the minimum isn't offered
  // even if `canDownload` is set. Only an explicit `false` counts.
  if (state.policy.updateMeetsMinimum === false) return { kind: "unpublished" };
  if (status === "error")
    return {
      kind: "error",
      message: state.error?.message ?? "Zanquill couldn't check for the update.",
    };
  if (status === "available" && state.canDownload) return { kind: "download" };
  // Reached only if the app can't download or install the update itself, so a manual download is
  // the second choice.
  if ((status === "available" || status === "downloaded") && state.manualDownloadAvailable)
    return { kind: "manual" };
  // Covers the "disabled" status, and also an available or downloaded update that offers no way to
  // continue.
  return {
    kind: "unavailable",
    message:
      state.disabledReason ??
      `This copy of Zanquill can't update itself. Download the latest version from ${new URL(WEBSITE).host}.`,
  };
}

const MANUAL_INSTALL_TEXT =
  "Quit Zanquill, open the downloaded file and install it over this version. You keep your sign-in and settings.";

/** Explains a manual installation in one sentence for each step. */
export const manualSteps = ({
  installDisabledReason,
  latestVersion,
}: UpdateState): [reason: string, download: string, install: string] => [
  installDisabledReason ??
    "This version can't install updates on its own. Download the verified installer and run it yourself.",
  `Download the installer for ${latestVersion ?? "the latest version"} from the Zanquill update server.`,
  MANUAL_INSTALL_TEXT,
];

export interface UpdateStep {
  id: "page" | "find" | "installer" | "download" | "restart" | "install";
  label: string;
  hint?: string;
  state: "done" | "current" | "problem" | "next";
}

function getSearchState(kind: UpdateView["kind"]): UpdateStep["state"] {
  if (kind === "checking") return "current";
  if (kind === "error" || kind === "unpublished") return "problem";
  // The remaining kinds, such as "download" and "ready", are only reached once a version was
  // found.
  return "done";
}

function getDownloadState(kind: UpdateView["kind"]): UpdateStep["state"] {
  if (kind === "ready") return "done";
  if (kind === "download" || kind === "downloading") return "current";
  return "next";
}

export function updateSteps(state: UpdateState, { kind }: UpdateView): UpdateStep[] {
  const { minimumVersion, minimumUnreadable, updateMeetsMinimum } = state.policy;
  // An unreadable minimum isn't shown, so the label becomes "Find the required version".
  const minimum = minimumUnreadable ? null : minimumVersion;
  // If the latest version is too old, the steps name the minimum: with 1.9.0 on offer and a
  // minimum of 2.0.0, the target is 2.0.0.
  const availableVersion = updateMeetsMinimum === false ? null : state.latestVersion;
  const targetVersion = availableVersion ?? minimum ?? "the update";

  // Returns before the search step is built, because `getSearchState` would mark it as done for
  // this kind.
  if (kind === "unavailable")
    return [
      { id: "page", label: "Get the latest version from the download page", state: "current" },
      {
        id: "install",
        label: "Install it over this version",
        hint: "You keep your sign-in and settings.",
        state: "next",
      },
    ];

  const searchStep: UpdateStep = {
    id: "find",
    label: minimum ? `Find version ${minimum} or later` : "Find the required version",
    state: getSearchState(kind),
  };
  if (kind === "manual")
    return [
      searchStep,
      { id: "installer", label: `Download the installer for ${targetVersion}`, state: "current" },
      {
        id: "install",
        label: "Install it over this version",
        hint: MANUAL_INSTALL_TEXT,
        state: "next",
      },
    ];
  return [
    searchStep,
    { id: "download", label: `Download ${targetVersion}`, state: getDownloadState(kind) },
    { id: "restart", label: "Restart to install", state: kind === "ready" ? "current" : "next" },
  ];
}
