import type { DataPlane } from "#core/api/plane.ts";
import type { Lead, PlaneLead, SavedItemInput } from "#core/api/records/sourcing.ts";
import { isKeepaOrigin, originOf, productLinkFor } from "#frame/navigation/page-links.ts";
import { parseServerTime } from "#shared/format.ts";

export type LeadRef = Pick<PlaneLead, "id" | "plane">;

/** Returns a key that is unique across both planes. */
export const getLeadKey = ({ plane, id }: LeadRef) => `${plane}:${id}`;

/** Returns the ids of the Amazon leads among these keys. */
export const getAmazonLeadIds = (keys: Iterable<string>) =>
  [...keys].filter((key) => key.startsWith("amazon:")).map((key) => key.slice("amazon:".length));

export const getLeadName = ({ title, asin }: Lead) => title || asin;

export const withPlane =
  (plane: DataPlane) =>
  (lead: Lead): PlaneLead => ({ ...lead, plane });

/**
 * Returns `next` unless it's older than `current`. A new analysis only changes `refreshed_at`, so this compares both
 * times.
 */
export function getNewerLead(current: PlaneLead, next: PlaneLead): PlaneLead {
  // If a time is missing, the difference is NaN, which is neither less nor greater than 0.
  const getDifference = (time: "updated_at" | "refreshed_at") =>
    parseServerTime(next[time] ?? "") - parseServerTime(current[time] ?? "");
  const updateDifference = getDifference("updated_at");
  if (updateDifference < 0) return current;
  if (updateDifference > 0) return next;
  return getDifference("refreshed_at") < 0 ? current : next;
}

export const getResearchAction = (lead: Lead) => ({
  label: isKeepaOrigin(originOf(lead)) ? "Open Keepa analysis" : "Open research",
  href: productLinkFor(lead),
});

export function leadSavedItem(lead: PlaneLead): SavedItemInput {
  const origin = originOf(lead);
  const source = lead.plane === "keepa" || isKeepaOrigin(origin) ? "keepa_research" : origin;
  return {
    entity_type: "lead",
    entity_key: lead.asin,
    label: getLeadName(lead),
    shared: false,
    data: { lead_id: lead.id, ...(source && { source }) },
  };
}
