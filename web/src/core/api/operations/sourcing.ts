/*
 * Sends the requests for leads, tags, watchlists, saved searches, saved items and sourcing
 * settings. Much of this data lives on a data plane, and `pathForPlane` builds the path for it.
 * The plane comes from the caller, from the source of a new record or from the kind of a saved
 * search. A record has to be read, changed and deleted with the plane it was created on. Folders,
 * settings and changes to tags take no plane.
 */
import { apiClient } from "../client.ts";
import { planeOf, savedSearchPlane } from "../plane.ts";
import type { DataPlane } from "../records/common.ts";
import type {
  FolderCount,
  Lead,
  LeadBulkRequest,
  LeadChanges,
  LeadCreated,
  LeadFilterQuery,
  LeadListPage,
  LeadListQuery,
  LeadTag,
  NewLead,
  NewLeadTag,
  RetentionSetting,
  SavedFolder,
  SavedFolderInput,
  SavedItem,
  SavedItemChanges,
  SavedItemInput,
  SavedItemQuery,
  SavedSearch,
  SettingsScope,
  SettingsTemplates,
  SourcingScope,
  StoredSourcingSettings,
  WatchItem,
  WatchItemInput,
  Watchlist,
} from "../records/sourcing.ts";
import { path, pathForPlane } from "./path.ts";

export const leads = (query: LeadListQuery, plane?: DataPlane) =>
  apiClient.get<LeadListPage>(pathForPlane(plane)`/leads`, { query });

export const lead = (id: string, plane?: DataPlane) => apiClient.get<Lead>(pathForPlane(plane)`/leads/${id}`);

/** Leads from Keepa are saved without an analysis, because an analysis would send a request to Amazon. */
export function createLead(newLead: NewLead) {
  // The plane follows from the lead's source, so a caller can't save a lead to a plane that
  // disagrees with it.
  const plane = planeOf(newLead.source);
  // `analyze` comes after the spread, so it overrides a true value from the caller. The copy also
  // leaves the caller's object unchanged.
  const body = plane === "keepa" ? { ...newLead, analyze: false } : newLead;
  return apiClient.post<LeadCreated>(pathForPlane(plane)`/leads`, { body });
}

/**
 * The plane defaults to "amazon" here, because the check on `reanalyze` needs a definite value.
 * Only that plane can ask for a new analysis: with `reanalyze` true and the plane "keepa", the
 * query holds null.
 */
export const patchLead = (id: string, changes: LeadChanges, reanalyze = false, plane: DataPlane = "amazon") =>
  apiClient.patch<Lead>(pathForPlane(plane)`/leads/${id}`, {
    query: { reanalyze: plane === "amazon" && reanalyze ? true : null },
    body: changes,
  });

/**
 * Writes to the `/fields` path and has no `reanalyze` option, so use `patchLead` when a change
 * should lead to a new analysis.
 */
export const autosaveLead = (id: string, fields: LeadChanges, plane?: DataPlane) =>
  apiClient.patch<Lead>(pathForPlane(plane)`/leads/${id}/fields`, { body: fields });

export const deleteLead = (id: string, plane?: DataPlane) =>
  apiClient.delete(pathForPlane(plane)`/leads/${id}`);

/**
 * Reading tags takes a plane, while creating, changing and deleting them uses one fixed path.
 */
export const leadTags = (plane?: DataPlane) => apiClient.get<LeadTag[]>(pathForPlane(plane)`/lead-tags`);

export const createLeadTag = (tag: NewLeadTag) => apiClient.post("/lead-tags", { body: tag });

export const updateLeadTag = (id: string, changes: Partial<NewLeadTag>) =>
  apiClient.patch(path`/lead-tags/${id}`, { body: changes });

export const deleteLeadTag = (id: string) => apiClient.delete(path`/lead-tags/${id}`);

/**
 * Both counts are optional in the answer, so check for each before showing it. `canReturnEmpty`
 * tells the client that an answer without content is acceptable, and `recordIds` names the leads
 * the command is about.
 */
export const bulkLeads = (command: LeadBulkRequest, plane?: DataPlane) =>
  apiClient.post<{ updated?: number; requested?: number }>(pathForPlane(plane)`/leads/bulk`, {
    body: command,
    canReturnEmpty: true,
    isIdempotent: true,
    recordIds: command.ids,
  });

/**
 * Returns a CSV blob. It takes the filter type, where `leads` takes the list query.
 */
export const exportLeads = (query: LeadFilterQuery, plane?: DataPlane) =>
  apiClient.blob(pathForPlane(plane)`/leads/export.csv`, { query });

export const watchlists = (plane?: DataPlane) => apiClient.get<Watchlist[]>(pathForPlane(plane)`/watchlists`);

export const createWatchlist = (name: string, plane?: DataPlane) =>
  apiClient.post<Watchlist>(pathForPlane(plane)`/watchlists`, { body: { name } });

export const deleteWatchlist = (id: string, plane?: DataPlane) =>
  apiClient.delete(pathForPlane(plane)`/watchlists/${id}`);

/** If the product is already in the list, this updates its cost and note. */
export const addWatchItem = (listId: string, item: WatchItemInput, plane?: DataPlane) =>
  apiClient.post<WatchItem>(pathForPlane(plane)`/watchlists/${listId}/items`, {
    body: item,
    isIdempotent: true,
  });

export const deleteWatchItem = (listId: string, itemId: string, plane?: DataPlane) =>
  apiClient.delete(pathForPlane(plane)`/watchlists/${listId}/items/${itemId}`);

/**
 * The kind does two jobs: it selects the plane for the path and it filters the list in the query.
 */
export const savedSearches = (kind?: string) =>
  apiClient.get<SavedSearch[]>(pathForPlane(savedSearchPlane(kind))`/saved-searches`, { query: { kind } });

export const createSavedSearch = (search: Omit<SavedSearch, "id">) =>
  apiClient.post<SavedSearch>(pathForPlane(savedSearchPlane(search.kind))`/saved-searches`, { body: search });

/**
 * The id alone is not enough, because the plane is derived from the kind. Pass the kind that the
 * search was created with.
 */
export const deleteSavedSearch = (id: string, kind: string) =>
  apiClient.delete(pathForPlane(savedSearchPlane(kind))`/saved-searches/${id}`);

/** The folders of Saved Research. */
export const workspaces = () => apiClient.get<SavedFolder[]>("/workspaces");

export const createWorkspace = (folder: SavedFolderInput) =>
  apiClient.post<SavedFolder>("/workspaces", { body: folder });

export const updateWorkspace = (id: string, changes: Partial<SavedFolderInput>) =>
  apiClient.patch(path`/workspaces/${id}`, { body: changes });

export const deleteWorkspace = (id: string) => apiClient.delete(path`/workspaces/${id}`);

export const workspaceCounts = (plane?: DataPlane) =>
  apiClient.get<FolderCount[]>(pathForPlane(plane)`/saved/workspace-counts`);

export const savedItems = (query: SavedItemQuery = {}, plane?: DataPlane) =>
  apiClient.get<SavedItem[]>(pathForPlane(plane)`/saved`, { query });

/**
 * The source sits inside `item.data`, so that must be present: it is read before any request is
 * sent.
 */
export function saveItem(item: SavedItemInput) {
  return apiClient.post<SavedItem>(pathForPlane(planeOf(item.data.source))`/saved`, { body: item });
}

/**
 * The changes don't tell the plane as a new item's source does, so the caller passes it.
 */
export const updateSaved = (id: string, changes: SavedItemChanges, plane?: DataPlane) =>
  apiClient.patch(pathForPlane(plane)`/saved/${id}`, { body: changes });

export const deleteSaved = (id: string, plane?: DataPlane) =>
  apiClient.delete(pathForPlane(plane)`/saved/${id}`);

export const getSourcingSettings = () => apiClient.get<StoredSourcingSettings>("/settings/sourcing");

/**
 * Reads the same address as `getSourcingSettings`, which sends no scope; this one asks for the
 * workspace's settings by name.
 */
export const getWorkspaceSourcingSettings = () =>
  apiClient.get<StoredSourcingSettings>("/settings/sourcing", { query: { scope: "workspace" } });

/**
 * Only the workspace scope is named in the query. The personal scope is sent as null, as it is the
 * default: without a second argument the settings are saved as personal.
 */
export const putSourcingSettings = (settings: StoredSourcingSettings, scope: SettingsScope = "personal") =>
  apiClient.put<StoredSourcingSettings>("/settings/sourcing", {
    query: { scope: scope === "workspace" ? scope : null },
    body: settings,
  });

export const getSourcingScope = () => apiClient.get<SourcingScope>("/settings/sourcing/scope");

/**
 * Deletes just the personal settings. The answer is typed as stored settings, so the caller can
 * show what applies after the reset.
 */
export const resetSourcingSettings = () =>
  apiClient.delete<StoredSourcingSettings>("/settings/sourcing/personal");

export const getSettingsTemplates = () => apiClient.get<SettingsTemplates>("/settings/sourcing/templates");

export const getRetention = () => apiClient.get<RetentionSetting>("/settings/retention");

export const putRetention = (retention: RetentionSetting) =>
  apiClient.put<RetentionSetting>("/settings/retention", { body: retention });
