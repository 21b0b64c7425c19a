import { useQuery, useQueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { requireSameSession } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { DataPlane } from "#core/api/plane.ts";
import { savedItemsQuery } from "#core/api/queries.ts";
import type { SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { createStore } from "#core/page/store.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import {
  folderNameOf,
  matchSavedItems,
  savedFolderLink,
  savedItemPlane,
  wasAlreadySaved,
} from "../saved-items.ts";

export interface SaveAction {
  kind: "save" | "move" | "remove";
  /** Null means "No folder". */
  folder: string | null;
  /** The name of a folder to create and use instead of `folder`. */
  newName?: string;
}

/** The folder to save to, and its name for messages. */
interface SaveTarget {
  id: string | null;
  name: string;
}

export const useSavedFolders = (enabled = true) =>
  useQuery({ queryKey: qk.workspaces, queryFn: endpoints.workspaces, staleTime: 30_000, enabled });

/**
 * The folder that hasn't been created yet. The menu closes before the service responds, so if this fails, the next menu
 * that opens prefills the name.
 */
const uncreatedFolder = createStore<{ name: string; isSameSession: () => boolean } | null>(null);

export function getUncreatedFolderName(): string {
  const folder = uncreatedFolder.get();
  return folder?.isSameSession() ? folder.name : "";
}

export async function createFolder(newName: string): Promise<SaveTarget> {
  uncreatedFolder.set({ name: newName, isSameSession: createSessionCheck() });
  const { id, name } = await endpoints.createWorkspace({ name: newName, description: null, shared: false });
  uncreatedFolder.set(null);
  return { id, name };
}

/** The query keys of everything that shows saved items or folders. The folders' key also covers their counts. */
export const SAVED_RESEARCH_KEYS = [qk.savedItemsAll, qk.workspaces];

/**
 * Returns toast options with an "Open" button for the folder. If the folder is shared but the item isn't, they also
 * explain that teammates can't see the item yet.
 */
export function useFolderToastOptions() {
  const navigate = useAppNavigate();
  const cache = useQueryClient();
  const isShared = (folderId: string | null) =>
    cache.getQueryData<SavedFolder[]>(qk.workspaces)?.some(({ id, shared }) => id === folderId && shared);
  return (folderId: string | null, plane: DataPlane, movedItem?: SavedItem) => ({
    description:
      isShared(folderId) && !movedItem?.shared
        ? "Teammates only see an item once you share the item itself."
        : undefined,
    action: { label: "Open", onClick: () => navigate(savedFolderLink(folderId, plane)) },
  });
}

/**
 * Saves, moves or removes an item in Saved Research. All controls for one kind of item and one plane share a query, so
 * a page full of them only sends one request.
 */
export function useSaveToFolder(item: SavedItemInput, existingKeys: readonly string[] = []) {
  const getToastOptions = useFolderToastOptions();
  const plane = savedItemPlane(item);
  const filter = { entity_type: item.entity_type };
  const savedItems = useQuery({ ...savedItemsQuery(filter, plane), staleTime: 15_000 });
  const folders = useSavedFolders();
  const matches = matchSavedItems(savedItems.data, item, existingKeys);

  /** Performs the action, and returns a function that shows the result. */
  async function performAction({ kind, folder, newName }: SaveAction): Promise<() => void> {
    const isSameSession = createSessionCheck();
    if (kind === "remove") {
      for (const { id } of matches) {
        requireSameSession(isSameSession);
        await endpoints.deleteSaved(id, plane);
      }
      return () => toast.success("Removed from Saved Research");
    }
    const target = newName
      ? await createFolder(newName)
      : { id: folder, name: folderNameOf(folder, folders.data) };
    requireSameSession(isSameSession);
    const [match, ...otherMatches] = matches;
    if (kind === "move" && match && otherMatches.length === 0) {
      await endpoints.updateSaved(match.id, { workspace_id: target.id }, plane);
      return () => toast.success(`Moved to ${target.name}`, getToastOptions(target.id, plane, match));
    }
    const toastOptions = getToastOptions(target.id, plane);
    const { created_at } = await endpoints.saveItem({ ...item, workspace_id: target.id });
    return wasAlreadySaved(created_at)
      ? () => toast.info(`Already saved in ${target.name}: updated`, toastOptions)
      : () => toast.success(`Saved to ${target.name}`, toastOptions);
  }

  const write = useWrite({
    send: performAction,
    invalidates: SAVED_RESEARCH_KEYS,
    awaitsRefetch: true,
    errorMessage: "Couldn't save",
    onSuccess: (showResult) => showResult(),
  });

  return { saved: savedItems, folders, matches, write, loading: savedItems.isLoading };
}
