/*
 * Gives one product row its three controls: save the product as a lead, add it to a watchlist, and
 * open its analysis page. The row's origin ties them together: it picks the link and is sent as
 * the source of both the lead and the watchlist entry. Screen width decides whether text shows
 * beside the icons.
 */
import { ChartLine, Check, Plus, ShoppingCart } from "lucide-react";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { useSaveLead } from "#features/sourcing/use-save-lead.ts";
import { getCompetitionLink, getKeepaProductLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";

/** The link to a product's analysis page, by the source of the row's data. */
const ANALYSIS_LINKS = {
  amazon_research: {
    getLink: getCompetitionLink,
    shortLabel: "Buy Box",
    label: "Buy Box analysis",
    Icon: ShoppingCart,
  },
  keepa_seller_tracking: {
    getLink: getKeepaProductLink,
    shortLabel: "Keepa",
    label: "Keepa research",
    Icon: ChartLine,
  },
};

interface ProductRowActionsProps {
  asin: string;
  title?: string | null;
  brand?: string | null;
  /**
   * Must be a key of ANALYSIS_LINKS, since it is used directly as the index. It also decides
   * whether a saved lead is analyzed: only "amazon_research" sends analyze as true.
   */
  origin?: keyof typeof ANALYSIS_LINKS;
}

export function ProductRowActions({
  asin,
  title = null,
  brand = null,
  origin = "keepa_seller_tracking",
}: ProductRowActionsProps) {
  const save = useSaveLead({ errorMessage: "Couldn't save the lead" });
  // At the usual 16px root size, 96rem is 1536px. Below that the buttons show icons only, so the
  // aria-labels, which include the ASIN, have to name the action.
  const isWide = useMediaQuery("(min-width: 96rem)");
  const LeadIcon = save.data ? Check : Plus;
  const { getLink, shortLabel, label, Icon } = ANALYSIS_LINKS[origin];
  return (
    <div className="flex items-center justify-end gap-0.5">
      <Button
        variant="plain"
        size="xs"
        aria-label={`Save ${asin} to leads`}
        title="Save to leads"
        loading={save.pending}
        disabled={save.pending}
        onClick={() =>
          save.run({
            asin,
            title,
            brand,
            pack_quantity: 1,
            status: "discovered",
            tags: [],
            source: origin,
            analyze: origin === "amazon_research",
          })
        }
      >
        <LeadIcon aria-hidden="true" />
        {isWide && "Lead"}
      </Button>
      <AddToWatchlistPopover asin={asin} source={origin} compact iconOnly={!isWide} />
      <LinkButton
        href={getLink(asin)}
        aria-label={`${label} for ${asin}`}
        title={label}
        variant="plain"
        size="xs"
      >
        <Icon aria-hidden="true" />
        {isWide && shortLabel}
      </LinkButton>
    </div>
  );
}
