/*
 * Manages watchlists, saved searches and saved research items, which exist on both data planes,
 * and the research folders, which have a single path. The plane is chosen in three ways: the
 * caller passes it, the kind of a saved search decides it, or the source of a new item does. A
 * later request for the same record must arrive at the same plane, because the ID alone doesn't
 * tell which one holds it.
 */
import { apiClient } from "../client.ts";
import { type DataPlane, planeOf, savedSearchPlane } from "../plane.ts";
import type {
  FolderCount,
  SavedFolder,
  SavedFolderInput,
  SavedItem,
  SavedItemChanges,
  SavedItemInput,
  SavedItemQuery,
  SavedSearch,
  WatchItem,
  WatchItemInput,
  Watchlist,
} from "../records/lists.ts";
import { path, pathOn } from "./path.ts";

export const watchlists = (plane?: DataPlane) => apiClient.get<Watchlist[]>(pathOn(plane)`/watchlists`);

export const createWatchlist = (name: string, plane?: DataPlane) =>
  apiClient.post<Watchlist>(pathOn(plane)`/watchlists`, { body: { name } });

export const deleteWatchlist = (id: string, plane?: DataPlane) =>
  apiClient.delete(pathOn(plane)`/watchlists/${id}`);

export const addWatchItem = (listId: string, item: WatchItemInput, plane?: DataPlane) =>
  apiClient.post<WatchItem>(pathOn(plane)`/watchlists/${listId}/items`, { body: item });

export const deleteWatchItem = (listId: string, itemId: string, plane?: DataPlane) =>
  apiClient.delete(pathOn(plane)`/watchlists/${listId}/items/${itemId}`);

/**
 * `kind` does two jobs: it selects the plane, and it is sent as a filter.
 */
export const savedSearches = (kind?: string) =>
  apiClient.get<SavedSearch[]>(pathOn(savedSearchPlane(kind))`/saved-searches`, { query: { kind } });

export const createSavedSearch = (search: Omit<SavedSearch, "id">) =>
  apiClient.post<SavedSearch>(pathOn(savedSearchPlane(search.kind))`/saved-searches`, { body: search });

/**
 * `kind` isn't sent here. It is required because it leads to the plane on which
 * `createSavedSearch` stored the search.
 */
export const deleteSavedSearch = (id: string, kind: string) =>
  apiClient.delete(pathOn(savedSearchPlane(kind))`/saved-searches/${id}`);

/** The folders of Saved Research. */
export const workspaces = () => apiClient.get<SavedFolder[]>("/workspaces");

export const createWorkspace = (folder: SavedFolderInput) =>
  apiClient.post<SavedFolder>("/workspaces", { body: folder });

export const updateWorkspace = (id: string, changes: Partial<SavedFolderInput>) =>
  apiClient.patch(path`/workspaces/${id}`, { body: changes });

export const deleteWorkspace = (id: string) => apiClient.delete(path`/workspaces/${id}`);

/**
 * The folders are shared, but their items are counted per plane.
 */
export const workspaceCounts = (plane?: DataPlane) =>
  apiClient.get<FolderCount[]>(pathOn(plane)`/saved/workspace-counts`);

export const savedItems = (query: SavedItemQuery = {}, plane?: DataPlane) =>
  apiClient.get<SavedItem[]>(pathOn(plane)`/saved`, { query });

/**
 * The plane comes from the item's own source. To change or delete the item later, pass that same
 * plane to `updateSaved` or `deleteSaved`.
 */
export const saveItem = (item: SavedItemInput) =>
  apiClient.post<SavedItem>(pathOn(planeOf(item.data.source))`/saved`, { body: item });

export const updateSaved = (id: string, changes: SavedItemChanges, plane?: DataPlane) =>
  apiClient.patch(pathOn(plane)`/saved/${id}`, { body: changes });

export const deleteSaved = (id: string, plane?: DataPlane) => apiClient.delete(pathOn(plane)`/saved/${id}`);
