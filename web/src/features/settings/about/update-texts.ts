/*
 * Turns updater values into the sentences shown to the user, and raw release notes into paragraphs
 * and lists. The functions keep no state and call nothing on the host, so the same input gives the
 * same text.
 */
import type { InstallResult, UpdateProgress, UpdateState } from "#shared/ipc.ts";

/**
 * All the texts are built before the status picks one, so each entry must cope with missing
 * values. That is why error is read with ?. even though it matters for one status.
 */
export const updateStatusText = ({ status, latestVersion, disabledReason, error }: UpdateState): string =>
  ({
    disabled: disabledReason || "This build doesn't receive updates.",
    idle: "Zanquill checks for updates in the background.",
    checking: "Checking for updates…",
    "up-to-date": "You're on the latest version.",
    available: `Version ${latestVersion} is available.`,
    downloading: `Downloading version ${latestVersion}…`,
    downloaded: `Version ${latestVersion} is ready. Restart to finish updating.`,
    error: error?.message || "Zanquill couldn't finish the update. Try again.",
  })[status];

export function autoDownloadText({ canDownload, autoDownload }: UpdateState): string {
  if (!canDownload) return "This copy of Zanquill can't download updates itself.";
  return autoDownload
    ? "On: Zanquill downloads new versions in the background. Restart when you're ready to install."
    : "Off: Zanquill tells you about new versions, and you choose when to download them.";
}

export function installResultNotice(
  result: InstallResult,
): { tone: "warning" | "error"; text: string } | undefined {
  // Success needs no notice. Of the failures, busy is a mere warning because the user can still
  // force the restart, and reasons not named below fall through to the last text.
  if (result.ok) return undefined;
  const { reason, detail } = result;
  if (reason === "busy")
    return { tone: "warning", text: `${detail || "A task is still running."} Finish it or restart anyway.` };
  if (reason === "install_disabled")
    return { tone: "error", text: detail || "This build can't install updates on its own." };
  return { tone: "error", text: "The update isn't ready yet." };
}

type ReleaseNoteBlock = { text: string } | { items: string[] };

/**
 * Blank lines are dropped before grouping, so they don't split a list: "Fixes", "- One", an empty
 * line and "- Two" give one text block and one list of two items. A paragraph between items does
 * start a new list.
 */
export function parseReleaseNotes(notes: string): ReleaseNoteBlock[] {
  const lines = notes
    .split(/[\r\n]/)
    .map((line) => line.trim())
    .filter(Boolean);
  const blocks: ReleaseNoteBlock[] = [];
  for (const line of lines) {
    // The marker must be followed by white space, so "-5 degrees" stays a paragraph.
    const item = /^[-*•]\s+(.*)/s.exec(line)?.[1];
    const lastBlock = blocks.at(-1);
    if (item === undefined) blocks.push({ text: line });
    else if (lastBlock && "items" in lastBlock) lastBlock.items.push(item);
    else blocks.push({ items: [item] });
  }
  return blocks;
}

/**
 * Counts 1024 × 1024 bytes as one MB, so 1,572,864 bytes read "1.5 MB".
 */
const formatMegabytes = (bytes: number) => `${(bytes / 1024 / 1024).toFixed(1)} MB`;

/**
 * The rate is left out while it is 0, as in "50% · 5.0 MB of 10.0 MB".
 */
export function formatProgress({ percent, transferred, total, bytesPerSecond }: UpdateProgress): string {
  const rate = bytesPerSecond > 0 ? ` · ${formatMegabytes(bytesPerSecond)}/s` : "";
  return `${percent}% · ${formatMegabytes(transferred)} of ${formatMegabytes(total)}${rate}`;
}
