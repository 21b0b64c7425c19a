/*
 * Adds up the per-plane item counts of a folder and words the warning shown before the folder is
 * deleted. mergeFolderCounts looks the folder up in the amazon and keepa lists, and
 * folderDeleteText turns the merged result into a sentence. Both are pure functions, so the text
 * is only as current as the counts passed in.
 */
import type { DataPlane } from "#core/api/plane.ts";
import type { FolderCount, SavedFolder } from "#core/api/records/sourcing.ts";
import { formatCount } from "#shared/format.ts";

export interface MergedCount extends Record<DataPlane, number> {
  visible: number;
  othersPrivate: number;
  /** True if the counts of both planes have loaded. */
  isComplete: boolean;
}

/** Adds up a folder's items on both planes. Returns undefined if neither count includes the folder. */
export function mergeFolderCounts(
  id: string,
  { amazon, keepa }: Record<DataPlane, FolderCount[] | undefined>,
): MergedCount | undefined {
  const isThisFolder = ({ workspace_id }: FolderCount) => workspace_id === id;
  const amazonCount = amazon?.find(isThisFolder);
  const keepaCount = keepa?.find(isThisFolder);
  // Returning undefined instead of zeros lets folderDeleteText fall back to the folder's own item
  // count.
  if (!amazonCount && !keepaCount) return undefined;
  return {
    amazon: amazonCount?.items ?? 0,
    keepa: keepaCount?.items ?? 0,
    visible: (amazonCount?.items ?? 0) + (keepaCount?.items ?? 0),
    othersPrivate: (amazonCount?.others_private ?? 0) + (keepaCount?.others_private ?? 0),
    isComplete: amazon !== undefined && keepa !== undefined,
  };
}

export function folderDeleteText(
  { name, items }: Pick<SavedFolder, "name" | "items">,
  counts?: MergedCount,
): string {
  const visible = counts?.visible ?? items ?? 0;
  const hidden = counts?.othersPrivate ?? 0;
  if (visible + hidden === 0) return `"${name}" is empty. Deleting it removes only the folder.`;

  // Planes with 0 items are left out. For amazon 3, keepa 0 and othersPrivate 1, the brackets hold
  // only "3 Amazon research", and the total of 4 selects "all of them move".
  const planeCounts: string[] = [];
  if (counts?.amazon) planeCounts.push(`${counts.amazon} Amazon research`);
  if (counts?.keepa) planeCounts.push(`${counts.keepa} Keepa research`);

  let contents = `It holds ${formatCount(visible, "saved item")} you can see`;
  if (planeCounts.length > 0) contents += ` (${planeCounts.join(", ")})`;
  if (hidden > 0) contents += ` and ${formatCount(hidden, "private item")} of teammates you can't see`;
  const movedItems = visible + hidden === 1 ? "that item moves" : "all of them move";
  const text = `${contents}. Deleting "${name}" removes only the folder: ${movedItems} to "No folder" and nothing is deleted.`;
  // Compares with false because missing counts should add no note.
  return counts?.isComplete === false
    ? `${text} (One source's count couldn't load; the number may be higher.)`
    : text;
}
