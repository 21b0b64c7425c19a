import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { LeadTag } from "#core/api/records/sourcing.ts";
import { workflows } from "#service/areas/repricer/workflows/workflows.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { created, del, get, patch, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { changeLead, hasTag, leadsOf, withTags } from "./leads/leads.ts";
import { SAMPLE_TAGS } from "./leads/seed.ts";
import { savedSearchesOf } from "./saved-searches.ts";

const leadTag = z.object({ name: z.string().trim().min(1).max(60), color: z.string().nullable() });

/** The workspace's tags, shared by the leads of both planes. */
const leadTags = stateOf("sourcing.tags", ({ id, mode }: Workspace): LeadTag[] =>
  mode === "setup"
    ? []
    : Object.entries(SAMPLE_TAGS).map(([name, color]) => ({ id: uuidOf(`${id} tag ${name}`), name, color })),
);

function refuseTaken(tags: LeadTag[], name: string, except?: LeadTag) {
  if (tags.some((tag) => tag !== except && tag.name.toLowerCase() === name.toLowerCase())) {
    refuse(409, `There's already a tag named "${name}".`);
  }
}

/** Renames a tag everywhere. Leads, workflow filters and saved searches all refer to tags by name. */
function rename(workspace: Workspace, from: string, to: string) {
  const renamed = (tags: readonly string[]) =>
    withTags(
      [],
      tags.map((name) => (name.toLowerCase() === from.toLowerCase() ? to : name)),
    );
  for (const lead of leadsOf(workspace).filter((it) => hasTag(it, from)))
    changeLead(workspace, lead, { tags: renamed(lead.tags) });
  for (const { filters } of workflows(workspace)) filters.tags = renamed(filters.tags);
  for (const { kind, filters } of savedSearchesOf(workspace))
    if (kind === "leads" && typeof filters.tag === "string") [filters.tag] = renamed([filters.tag]);
}

const missing = "This tag was already deleted.";

export const leadTagRoutes = [
  get("[/keepa]/lead-tags", "member", ({ workspace, plane }): LeadTag[] => {
    const leads = leadsOf(workspace, plane);
    return leadTags(workspace).map((tag) => ({
      ...tag,
      usage: leads.filter((lead) => hasTag(lead, tag.name)).length,
    }));
  }),
  post("/lead-tags", { right: "work", audit: "lead_tag.create" }, ({ workspace, body }) => {
    const tag = { id: randomUUID(), ...body(leadTag) };
    refuseTaken(leadTags(workspace), tag.name);
    leadTags(workspace).push(tag);
    return created(tag);
  }),
  patch("/lead-tags/:tag", { right: "work", audit: "lead_tag.update" }, ({ workspace, params, body }) => {
    const tags = leadTags(workspace);
    const tag = found(
      tags.find(({ id }) => id === params.tag),
      missing,
    );
    const changes = body(leadTag.partial());
    const { name = tag.name } = changes;
    refuseTaken(tags, name, tag);
    if (name !== tag.name) rename(workspace, tag.name, name);
    return Object.assign(tag, changes);
  }),
  del("/lead-tags/:tag", { right: "work", audit: "lead_tag.delete" }, ({ workspace, params, note }) => {
    const tags = leadTags(workspace);
    const tag = found(
      tags.find(({ id }) => id === params.tag),
      missing,
    );
    note({ target: tag.name });
    tags.splice(tags.indexOf(tag), 1);
  }),
];
