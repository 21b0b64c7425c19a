import { type DataPlane, planeOf } from "#core/api/plane.ts";
import type { SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { parseServerTime } from "#shared/format.ts";
import { isSame } from "#ui/form/values.ts";

export const NO_FOLDER_LABEL = "No folder";

/** In milliseconds. If a save returns an item that is older than this, the item had already been saved. */
const MAX_SAVE_DURATION = 10_000;

export const savedItemPlane = ({ data }: Pick<SavedItemInput, "data">): DataPlane => planeOf(data.source);

const normalizeKey = (type: string, key: string) => (type === "asin" ? key.trim().toUpperCase() : key.trim());

/**
 * Returns the user's saved copies of an item, one per folder. Different searches can share an older key, so copies with
 * an older key must also have the same query.
 */
export function matchSavedItems(
  saved: readonly SavedItem[] | undefined,
  { entity_type, entity_key, data }: Pick<SavedItemInput, "entity_type" | "entity_key" | "data">,
  existingKeys: readonly string[] = [],
): SavedItem[] {
  const key = normalizeKey(entity_type, entity_key);
  const olderKeys = existingKeys.map((it) => normalizeKey(entity_type, it));
  return (saved ?? []).filter((item) => {
    const savedKey = normalizeKey(entity_type, item.entity_key);
    const hasOlderKey = olderKeys.includes(savedKey) && isSame(item.data?.query, data.query);
    return item.mine && item.entity_type === entity_type && (savedKey === key || hasOlderKey);
  });
}

export function folderNameOf(id: string | null | undefined, folders: readonly SavedFolder[] | undefined) {
  if (!id) return NO_FOLDER_LABEL;
  return folders?.find((folder) => folder.id === id)?.name ?? "a folder";
}

export function saveButtonText(
  matches: readonly SavedItem[],
  folders: readonly SavedFolder[] | undefined,
  label = "Save",
): string {
  const [match] = matches;
  if (!match) return label;
  return matches.length > 1
    ? `Saved · ${matches.length} folders`
    : `Saved · ${folderNameOf(match.workspace_id, folders)}`;
}

export function savedFolderLink(folder: string | null | undefined, plane: DataPlane = "amazon"): string {
  return `/saved?${new URLSearchParams({ ...(folder && { folder }), plane })}`;
}

/** Whether the service returned an item that had been saved before. */
export const wasAlreadySaved = (createdAt: string | null | undefined, now = Date.now()): boolean =>
  now - parseServerTime(createdAt ?? "") > MAX_SAVE_DURATION;
