/*
 * Reads, changes, tags and exports leads on either data plane. A lead belongs to the plane that
 * its source selects, so `createLead` works the plane out itself, while the functions that take an
 * ID rely on the caller to pass the matching one. Creating, changing and deleting tags uses one
 * fixed path without a plane.
 */
import { apiClient } from "../client.ts";
import { type DataPlane, planeOf } from "../plane.ts";
import type {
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
} from "../records/leads.ts";
import { path, pathOn } from "./path.ts";

export const leads = (query: LeadListQuery, plane?: DataPlane) =>
  apiClient.get<LeadListPage>(pathOn(plane)`/leads`, { query });

export const lead = (id: string, plane?: DataPlane) => apiClient.get<Lead>(pathOn(plane)`/leads/${id}`);

/** Analysing asks Amazon, so a lead of the Keepa plane is never analysed with it. */
export function createLead(newLead: NewLead) {
  const plane = planeOf(newLead.source);
  // `analyze` is set after the spread, so it replaces a true value from the caller.
  const body = plane === "keepa" ? { ...newLead, analyze: false } : newLead;
  return apiClient.post<LeadCreated>(pathOn(plane)`/leads`, { body });
}

/**
 * Reanalysis is requested on the Amazon plane alone: with `reanalyze` true, "amazon" sends true
 * and "keepa" sends null. The default is needed because an undefined plane would fail the
 * comparison and drop the request.
 */
export const patchLead = (id: string, changes: LeadChanges, reanalyze = false, plane: DataPlane = "amazon") =>
  apiClient.patch<Lead>(pathOn(plane)`/leads/${id}`, {
    query: { reanalyze: plane === "amazon" && reanalyze ? true : null },
    body: changes,
  });

/**
 * Uses its own `/fields` path and has no reanalysis option, unlike `patchLead`.
 */
export const autosaveLead = (id: string, fields: LeadChanges, plane?: DataPlane) =>
  apiClient.patch<Lead>(pathOn(plane)`/leads/${id}/fields`, { body: fields });

export const deleteLead = (id: string, plane?: DataPlane) => apiClient.delete(pathOn(plane)`/leads/${id}`);

export const leadTags = (plane?: DataPlane) => apiClient.get<LeadTag[]>(pathOn(plane)`/lead-tags`);

export const createLeadTag = (tag: NewLeadTag) => apiClient.post("/lead-tags", { body: tag });

export const updateLeadTag = (id: string, changes: Partial<NewLeadTag>) =>
  apiClient.patch(path`/lead-tags/${id}`, { body: changes });

export const deleteLeadTag = (id: string) => apiClient.delete(path`/lead-tags/${id}`);

export const bulkLeads = (command: LeadBulkRequest, plane?: DataPlane) =>
  apiClient.post<{ updated?: number; requested?: number }>(pathOn(plane)`/leads/bulk`, { body: command });

export const exportLeads = (query: LeadFilterQuery, plane?: DataPlane) =>
  apiClient.blob(pathOn(plane)`/leads/export.csv`, { query });
