import { type DataPlane, planeOf } from "#core/api/plane.ts";
import type { SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { parseServerTime } from "#ui/format.ts";

/** What stands in no folder. */
export const NO_FOLDER_LABEL = "No folder";

/** How late an answer may be to its own save, in milliseconds. */
const SAVE_TAKES_AT_MOST = 10_000;

export const savedItemPlane = ({ data }: Pick<SavedItemInput, "data">): DataPlane => planeOf(data.source);

const identityOf = (type: string, key: string) => (type === "asin" ? key.trim().toUpperCase() : key.trim());

/** The person's own entries of a thing, one for each folder that holds it. */
export function matchSavedItems(
  saved: readonly SavedItem[] | undefined,
  { entity_type, entity_key }: Pick<SavedItemInput, "entity_type" | "entity_key">,
  existingKeys: readonly string[] = [],
): SavedItem[] {
  const keys = [entity_key, ...existingKeys].map((key) => identityOf(entity_type, key));
  return (saved ?? []).filter(
    (item) =>
      item.mine &&
      item.entity_type === entity_type &&
      keys.includes(identityOf(entity_type, item.entity_key)),
  );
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
  return `Saved · ${matches.length > 1 ? `${matches.length} folders` : folderNameOf(match.workspace_id, folders)}`;
}

export function savedFolderLink(folder: string | null | undefined, plane: DataPlane = "amazon"): string {
  return `/saved?${new URLSearchParams({ ...(folder && { folder }), plane })}`;
}

/** Whether the server answered a save with an entry that it held before. */
export const wasAlreadySaved = (createdAt: string | null | undefined, now = Date.now()): boolean =>
  now - parseServerTime(createdAt ?? "") > SAVE_TAKES_AT_MOST;
