import { Check, Plus } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontFeedItem } from "#core/api/records/seller-tracking.ts";
import { useAppNavigate } from "#core/session/router-hooks.ts";
import { notifyLeadSaved } from "#features/sourcing/lead-saved.ts";
import { Button } from "#ui/controls/button.tsx";
import { formatDate } from "#ui/format.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { TRACKING_SOURCE } from "../parts/seller-facts.ts";
import { trackingErrorText } from "../tracked-sellers.ts";

function useSaveFeedLead(item: StorefrontFeedItem) {
  const navigate = useAppNavigate();
  return useWrite({
    send: () =>
      endpoints.createLead({
        asin: item.asin,
        title: item.title ?? null,
        brand: item.brand ?? null,
        pack_quantity: 1,
        status: "discovered",
        tags: ["competitor"],
        notes: `Seen in ${item.seller_name || item.seller_id || "a tracked seller"}'s storefront (Keepa) on ${formatDate(item.first_observed_at) ?? "an unknown date"}.`,
        analyze: false,
        source: TRACKING_SOURCE,
      }),
    refreshes: [qk.leadsAll, qk.competitorsAll],
    onSuccess: (lead) => notifyLeadSaved(lead, navigate, "keepa"),
    fails: (error) => trackingErrorText(error, "Couldn't save the lead"),
  });
}

export function SaveFeedLeadButton({ item }: { item: StorefrontFeedItem }) {
  const canEdit = useCanEdit();
  const save = useSaveFeedLead(item);
  const isLead = item.in_leads || save.answer !== undefined;
  const Icon = isLead ? Check : Plus;
  return (
    <Button
      variant="ghost"
      size="xs"
      loading={save.pending}
      disabled={!canEdit || isLead || save.pending}
      onClick={() => save.run()}
    >
      <Icon aria-hidden="true" />
      {isLead ? "In leads" : "Save as lead"}
    </Button>
  );
}
