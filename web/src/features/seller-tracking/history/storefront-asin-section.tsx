import { Check, Plus } from "lucide-react";
import { useState } from "react";
import type { StorefrontCompare } from "#core/api/records/seller-tracking.ts";
import { useSaveLead } from "#features/sourcing/lead-saved.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { TRACKING_SOURCE } from "../parts/seller-facts.ts";

const FIRST_SHOWN = 25;

interface StorefrontAsinSectionProps {
  title: string;
  asins: readonly string[];
  comparison: StorefrontCompare;
  empty: string;
  allowSave?: boolean;
}

export function StorefrontAsinSection({
  title,
  asins,
  comparison,
  empty,
  allowSave = true,
}: StorefrontAsinSectionProps) {
  const [showsAll, setShowsAll] = useState(false);
  const shown = showsAll ? asins : asins.slice(0, FIRST_SHOWN);
  const origin = comparison.source === "sample" ? "manual" : TRACKING_SOURCE;
  return (
    <section aria-label={title}>
      <PanelSubhead>
        {title} <span className="ml-1 text-ink-2">{asins.length}</span>
      </PanelSubhead>
      {asins.length === 0 ? (
        <p className="border-rule border-t pt-2 text-ink-3 text-label">{empty}</p>
      ) : (
        <ul ref={steppedRows}>
          <RowsInView as="li" rows={shown} rowKey={(asin) => asin} most={100}>
            {(asin, marks) => {
              const isLead = comparison.overlap_leads.includes(asin);
              return (
                <li
                  {...marks}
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
      {shown.length < asins.length && (
        <Button size="xs" className="mt-1.5" onClick={() => setShowsAll(true)}>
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
  const { run, pending, last } = useSaveLead({
    key: ["storefront-lead", sellerId, asin],
    fails: `Couldn't save ${asin} as a lead`,
  });
  const saved = last?.status === "success";
  const canEdit = useCanEdit();
  const Icon = saved ? Check : Plus;
  return (
    <Button
      variant="plain"
      size="xs"
      className="ml-auto"
      aria-label={saved ? `${asin} saved as lead` : `Save ${asin} as lead`}
      loading={pending}
      disabled={!canEdit || pending || saved}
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
      {saved ? "Saved" : "Save as lead"}
    </Button>
  );
}
