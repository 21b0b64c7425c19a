/*
 * Keeps a workspace's list of lead tags and serves the routes to list, create, change and delete
 * them. The list holds each tag's ID, name and color, while leads, workflows and saved searches
 * store only the name. Changing a name therefore has to rewrite those places as well, and names
 * must stay unique regardless of case.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { LeadTag } from "#core/api/records/sourcing.ts";
import { getWorkflows } from "#service/areas/repricer/workflows/workflows.ts";
import { createUuid } from "#service/kernel/random.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { changeLead, getLeads, hasTag, removeDuplicateTags } from "./leads/leads.ts";
import { SAMPLE_TAGS } from "./leads/seed.ts";
import { getAllSavedSearches } from "./saved-searches.ts";

/**
 * A new tag must send a color, though it may be null. The update route makes both fields optional.
 */
const leadTag = z.object({ name: z.string().trim().min(1).max(60), color: z.string().nullable() });

/** The workspace's tags, shared by the leads of both planes. */
const getLeadTags = defineState("sourcing.tags", ({ id, mode }: Workspace): LeadTag[] =>
  mode === "setup"
    ? []
    : Object.entries(SAMPLE_TAGS).map(([name, color]) => ({
        id: createUuid(`${id} tag ${name}`),
        name,
        color,
      })),
);

/**
 * An update passes its own tag as the ignored one, so that "toys" can become "Toys" without
 * clashing with itself.
 */
function throwIfTaken(tags: LeadTag[], name: string, ignoredTag?: LeadTag) {
  if (tags.some((tag) => tag !== ignoredTag && tag.name.toLowerCase() === name.toLowerCase())) {
    rejectRequest(409, `There's already a tag named "${name}".`);
  }
}

/** Renames a tag everywhere. Leads, workflow filters and saved searches all refer to tags by name. */
function renameTag(workspace: Workspace, from: string, to: string) {
  const getNewName = (name: string) => (name.toLowerCase() === from.toLowerCase() ? to : name);
  // A lead may already have the new name too.
  const replaceName = (tags: readonly string[]) => removeDuplicateTags(tags.map(getNewName));
  // No plane is given, because the tag list is shared and a rename has to reach the leads of both.
  for (const lead of getLeads(workspace).filter((it) => hasTag(it, from)))
    changeLead(workspace, lead, { tags: replaceName(lead.tags) });
  for (const { filters } of getWorkflows(workspace)) filters.tags = replaceName(filters.tags);
  // Other kinds of saved search are left alone, and so are lead searches that don't filter by a
  // tag.
  for (const { kind, filters } of getAllSavedSearches(workspace))
    if (kind === "leads" && typeof filters.tag === "string") filters.tag = getNewName(filters.tag);
}

const DELETED_MESSAGE = "This tag was already deleted.";

export const leadTagRoutes = [
  get("[/keepa]/lead-tags", "member", ({ workspace, plane }): LeadTag[] => {
    // Usage counts only the leads of the requested plane, so the same tag can show 3 on one and 0
    // on the other.
    const leads = getLeads(workspace, plane);
    return getLeadTags(workspace).map((tag) => ({
      ...tag,
      usage: leads.filter((lead) => hasTag(lead, tag.name)).length,
    }));
  }),
  post("/lead-tags", { permission: "work", audit: "lead_tag.create" }, ({ workspace, parseBody }) => {
    // The schema drops unknown fields, so an ID in the body can't replace the generated one.
    const tag = { id: randomUUID(), ...parseBody(leadTag) };
    throwIfTaken(getLeadTags(workspace), tag.name);
    getLeadTags(workspace).push(tag);
    return respondCreated(tag);
  }),
  patch(
    "/lead-tags/:tag",
    { permission: "work", audit: "lead_tag.update" },
    ({ workspace, params, parseBody }) => {
      const tags = getLeadTags(workspace);
      const tag = requireFound(
        tags.find(({ id }) => id === params.tag),
        DELETED_MESSAGE,
      );
      const changes = parseBody(leadTag.partial());
      // With only a color in the body, the name falls back to the current one, and neither the
      // check nor the rename has any effect.
      const { name = tag.name } = changes;
      throwIfTaken(tags, name, tag);
      // Has to run before Object.assign, which overwrites the old name that the rename searches
      // for. The comparison is exact, so a change of case also counts as a rename.
      if (name !== tag.name) renameTag(workspace, tag.name, name);
      return Object.assign(tag, changes);
    },
  ),
  del(
    "/lead-tags/:tag",
    { permission: "work", audit: "lead_tag.delete" },
    ({ workspace, params, addAuditDetails }) => {
      const tags = getLeadTags(workspace);
      const tag = requireFound(
        tags.find(({ id }) => id === params.tag),
        DELETED_MESSAGE,
      );
      addAuditDetails({ target: tag.name });
      tags.splice(tags.indexOf(tag), 1);
    },
  ),
];
