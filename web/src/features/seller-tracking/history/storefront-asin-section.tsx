/*
 * Shows one titled list of products from a storefront comparison, with badges for those already in
 * leads or watchlists and a button that saves one of the others as a lead. The section derives a
 * single origin from the comparison and hands it to both the research link and the save button,
 * where it also decides whether the save asks for an analysis. The save button takes its pending
 * and saved state from useSaveLead and keeps none of its own.
 */
import { Check, Plus } from "lucide-react";
import { useState } from "react";
import type { StorefrontCompare } from "#core/api/records/seller-tracking.ts";
import { useSaveLead } from "#features/sourcing/use-save-lead.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { TRACKING_SOURCE } from "../parts/seller-facts.ts";

/**
 * Longer lists start cut to this length. With 60 products, 25 are shown above a "Show all 60"
 * button; with exactly 25 there is nothing to expand and no button.
 */
const INITIAL_ROWS = 25;

interface StorefrontAsinSectionProps {
  title: string;
  asins: readonly string[];
  comparison: StorefrontCompare;
  emptyMessage: string;
  /**
   * False removes the save button from each row but keeps the links and badges.
   */
  allowSave?: boolean;
}

export function StorefrontAsinSection({
  title,
  asins,
  comparison,
  emptyMessage,
  allowSave = true,
}: StorefrontAsinSectionProps) {
  // Nothing sets this back to false, so an expanded list stays expanded for as long as the section
  // is mounted.
  const [isExpanded, setExpanded] = useState(false);
  const shownAsins = isExpanded ? asins : asins.slice(0, INITIAL_ROWS);
  // The save requests an analysis only if its origin differs from TRACKING_SOURCE, so this choice
  // affects more than the label: only leads from a sample comparison can be sent for analysis.
  const origin = comparison.source === "sample" ? "manual" : TRACKING_SOURCE;
  return (
    <section aria-label={title}>
      <PanelSubhead>
        {title} <span className="ml-1 text-ink-2">{asins.length}</span>
      </PanelSubhead>
      {asins.length === 0 ? (
        <p className="border-rule border-t pt-2 text-ink-3 text-label">{emptyMessage}</p>
      ) : (
        <ul ref={enableRowNavigation}>
          <RowsInView as="li" rows={shownAsins} rowKey={(asin) => asin} maxRows={100}>
            {(asin, rowProps) => {
              // Decides both the badge and the missing save button, so a product that is already a
              // lead isn't offered again. A product that is only watched can still be saved.
              const isLead = comparison.overlap_leads.includes(asin);
              return (
                <li
                  {...rowProps}
                  className="flex min-h-8 flex-wrap items-center gap-x-1.5 border-rule border-t py-0.5"
                >
                  <Link
                    href={researchLink(asin, origin)}
                    className="font-mono text-ink text-label hover:underline"
                  >
                    {asin}
                  </Link>
                  {isLead && <Badge>In your leads</Badge>}
                  {comparison.overlap_watchlists.includes(asin) && <Badge>Watched</Badge>}
                  {allowSave && !isLead && (
                    <SaveStorefrontLeadButton asin={asin} sellerId={comparison.seller_id} origin={origin} />
                  )}
                </li>
              );
            }}
          </RowsInView>
        </ul>
      )}
      {shownAsins.length < asins.length && (
        <Button size="xs" className="mt-1.5" onClick={() => setExpanded(true)}>
          Show all {asins.length}
        </Button>
      )}
    </section>
  );
}

function SaveStorefrontLeadButton({
  asin,
  sellerId,
  origin,
}: {
  asin: string;
  sellerId: string;
  origin: string;
}) {
  // A product can be in two lists. With this key, both of its buttons share one save.
  const { run, pending, lastState } = useSaveLead({
    key: ["storefront-lead", sellerId, asin],
    errorMessage: `Couldn't save ${asin} as a lead`,
  });
  // False before the first save and after a failed one, so the button stays available for another
  // try. After a success it is disabled for good, which prevents a second lead from the same
  // button.
  const isSaved = lastState?.status === "success";
  const canEdit = useCanEdit();
  const Icon = isSaved ? Check : Plus;
  return (
    <Button
      variant="plain"
      size="xs"
      className="ml-auto"
      aria-label={isSaved ? `${asin} saved as lead` : `Save ${asin} as lead`}
      loading={pending}
      disabled={!canEdit || pending || isSaved}
      onClick={() =>
        run({
          asin,
          pack_quantity: 1,
          status: "discovered",
          tags: [`storefront:${sellerId}`],
          notes: `Found on tracked seller ${sellerId}'s storefront.`,
          source: origin,
          analyze: origin !== TRACKING_SOURCE,
        })
      }
    >
      <Icon aria-hidden="true" />
      {isSaved ? "Saved" : "Save as lead"}
    </Button>
  );
}
