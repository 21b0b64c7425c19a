/*
 * Button that saves a storefront product as a sourcing lead. A click turns the feed item into a
 * new lead and runs the save; afterwards the button is disabled and shows a check mark, just as
 * for items that were leads already.
 */
import { Check, Plus } from "lucide-react";
import type { StorefrontFeedItem } from "#core/api/records/seller-tracking.ts";
import type { NewLead } from "#core/api/records/sourcing.ts";
import { useSaveLead } from "#features/sourcing/use-save-lead.ts";
import { formatDate } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { TRACKING_SOURCE } from "../parts/seller-facts.ts";
import { trackingErrorText } from "../tracked-sellers.ts";

/**
 * The seller in the note falls back from name to ID to "a tracked seller". This uses || rather
 * than ??, so that an empty name is skipped too.
 */
const toNewLead = (item: StorefrontFeedItem): NewLead => ({
  asin: item.asin,
  title: item.title ?? null,
  brand: item.brand ?? null,
  pack_quantity: 1,
  status: "discovered",
  tags: ["competitor"],
  notes: `Seen in ${item.seller_name || item.seller_id || "a tracked seller"}'s storefront (Keepa) on ${formatDate(item.first_observed_at) ?? "an unknown date"}.`,
  analyze: false,
  source: TRACKING_SOURCE,
});

export function SaveFeedLeadButton({ item }: { item: StorefrontFeedItem }) {
  const canEdit = useCanEdit();
  const save = useSaveLead({ errorMessage: (error) => trackingErrorText(error, "Couldn't save the lead") });
  // A save doesn't change the item here, so save.data marks it as a lead while in_leads is still
  // false.
  const isLead = item.in_leads || save.data !== undefined;
  const Icon = isLead ? Check : Plus;
  return (
    <Button
      variant="ghost"
      size="xs"
      loading={save.pending}
      disabled={!canEdit || isLead || save.pending}
      onClick={() => save.run(toNewLead(item))}
    >
      <Icon aria-hidden="true" />
      {isLead ? "In leads" : "Save as lead"}
    </Button>
  );
}
