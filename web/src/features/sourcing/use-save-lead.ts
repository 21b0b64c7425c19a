/*
 * Saves a product as a lead and shows the outcome in a toast with a button that opens the lead.
 * After a successful write, the message depends on whether the lead already existed. For an
 * existing one it also mentions a rejected stage and a saved cost that differs from the entered
 * one.
 */
import { toast } from "sonner";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import { type DataPlane, planeOf } from "#core/api/plane.ts";
import type { Lead, LeadCreated, NewLead } from "#core/api/records/sourcing.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";

/**
 * Only the Keepa plane is named in the link, as in `/leads?lead=7&plane=keepa`. The id is encoded
 * so that special characters can't break the query string.
 */
export const leadLink = (lead: Pick<Lead, "id" | "origin">, plane: DataPlane = planeOf(lead.origin)) =>
  `/leads?lead=${encodeURIComponent(lead.id)}${plane === "keepa" ? "&plane=keepa" : ""}`;

/** Says which cost an existing lead keeps, if a different one was just entered. */
function describeUnchangedCost(
  { acquisition_cost: savedCost }: Lead,
  { acquisition_cost: enteredCost }: NewLead,
): string {
  // Compares numbers rather than text, so a saved "12.50" and an entered "12.5" count as the same
  // cost.
  if (!enteredCost || toNumberOrNull(savedCost) === Number(enteredCost)) return "";
  return savedCost ? ` Its cost stays ${formatCurrency(savedCost)}.` : " It has no cost yet.";
}

/** Shows the result of saving a lead, with a button that opens it. */
function notifyLeadSaved(lead: LeadCreated, newLead: NewLead, navigate: (to: string) => void): void {
  // Uses the source that was just submitted, not the saved lead's origin, which `leadLink` would
  // fall back to.
  const plane = planeOf(newLead.source);
  const onClick = () => navigate(leadLink(lead, plane));
  if (lead.existing) {
    const stageNote = lead.status === "rejected" ? " Its stage is Rejected." : "";
    const costNote = describeUnchangedCost(lead, newLead);
    toast.info("Already in your leads", {
      description: `${lead.asin} was saved before; nothing new was added.${stageNote}${costNote}`,
      action: { label: "Open existing", onClick },
    });
    return;
  }
  toast.success("Saved as lead", {
    description: `${lead.asin} added to Discovered.`,
    action: { label: "Open lead", onClick },
  });
  for (const warning of lead.warnings) toast.warning(warning);
}

/** Saves a product as a lead, from any page. */
export function useSaveLead(options?: Pick<WriteOptions<NewLead, LeadCreated>, "key" | "errorMessage">) {
  const navigate = useAppNavigate();
  return useWrite({
    ...options,
    send: endpoints.createLead,
    // Saving with `analyze` also makes the cached analysis and product data outdated, so more is
    // refreshed than for a plain save.
    invalidates: ({ analyze, asin }) =>
      analyze ? [...affectedBy.lead, ...affectedBy.analysis, qk.productAll(asin)] : affectedBy.lead,
    onSuccess: (lead, newLead) => notifyLeadSaved(lead, newLead, navigate),
  });
}
