import { RefreshCw } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import type { KeepaOffer } from "#core/api/records/keepa.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { TableBody, TableCell, TableRow } from "#ui/table/table.tsx";
import { MarketTable } from "../parts/market-table.tsx";
import type { ShareMap } from "./competition-words.ts";
import {
  FeedbackCell,
  OffersHeader,
  priceOrUnknown,
  primeWord,
  SELLER_LINK,
  ShareCell,
} from "./offer-cells.tsx";
import { useAllOffers } from "./use-all-offers.ts";

interface AllOffersPanelProps {
  asin: string;
  total: number;
  share: ShareMap;
  onOffers: (offers: KeepaOffer[]) => void;
}

export function AllOffersPanel({ asin, total, share, onOffers }: AllOffersPanelProps) {
  const list = useAllOffers(asin, total, onOffers);
  const { state } = list;
  return (
    <Panel
      flush
      headingAs="h3"
      title={`All ${formatInteger(total)} offers`}
      description={
        state.step === "done"
          ? `${formatInteger(state.offers.length)} sellers offering it new right now, cheapest first.`
          : `Every seller on the listing, up to ${list.count}, beyond the 20 Amazon returns.`
      }
      actions={
        (state.step === "done" || state.step === "error") && (
          <Button
            type="button"
            size="sm"
            aria-label="Refresh all offers"
            disabled={state.step === "error" && state.unavailable}
            onClick={list.start}
          >
            <RefreshCw aria-hidden="true" /> Refresh
          </Button>
        )
      }
    >
      <Step key={state.step} {...list} share={share} />
    </Panel>
  );
}

function Step({
  state,
  start,
  confirm,
  decline,
  share,
}: ReturnType<typeof useAllOffers> & { share: ShareMap }) {
  switch (state.step) {
    case "estimating":
      return <Busy>Checking what this list costs…</Busy>;
    case "loading":
      return <Busy>Loading every seller…</Busy>;
    case "idle":
      return (
        <Prompt text="The full list isn't loaded.">
          <Button type="button" size="sm" onClick={start}>
            List every seller
          </Button>
        </Prompt>
      );
    case "confirm":
      return (
        <Prompt
          role="group"
          aria-label="Confirm Keepa tokens"
          text={`Listing every seller uses about ${formatInteger(state.tokens)} Keepa tokens (cached for an hour).`}
        >
          <Button type="button" size="sm" variant="keepa" onClick={confirm}>
            Load all offers
          </Button>
          <Button type="button" size="sm" onClick={decline}>
            Not now
          </Button>
        </Prompt>
      );
    case "error":
      return (
        <Prompt role="alert" text={state.message}>
          {state.unavailable ? (
            <LinkButton href="/integrations" size="sm">
              Integrations
            </LinkButton>
          ) : (
            <Button type="button" size="sm" onClick={start}>
              Try again
            </Button>
          )}
        </Prompt>
      );
    case "done":
      return state.offers.length > 0 ? (
        <AllOffersTable offers={state.offers} share={share} />
      ) : (
        <QuietLine>{state.note || "Keepa lists no live new offers right now."}</QuietLine>
      );
  }
}

const Busy = ({ children }: { children: ReactNode }) => (
  <div aria-busy="true" className="grid gap-2 px-panel pb-panel">
    <Skeleton className="h-6" />
    <Skeleton className="h-6" />
    <Skeleton className="h-6" />
    <p role="status" className="text-ink-3 text-label">
      {children}
    </p>
  </div>
);

const Prompt = ({ text, children, ...attributes }: ComponentProps<"div"> & { text: string }) => (
  <div className="flex flex-wrap items-center gap-2 px-panel pb-panel" {...attributes}>
    <p className="mr-2 text-copy text-ink-2">{text}</p>
    {children}
  </div>
);

const AllOffersTable = ({ offers, share }: { offers: KeepaOffer[]; share: ShareMap }) => (
  <MarketTable aria-label="All offers" stickyHeader>
    <OffersHeader share={share} withStock />
    <TableBody>
      {offers.map((offer, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a seller can have several offers
        <TableRow key={`${offer.seller_id} ${place}`}>
          <TableCell>
            <span className="flex items-center gap-2">
              {offer.seller_id ? (
                <Link href={sellerLink(offer.seller_id)} className={`max-w-48 truncate ${SELLER_LINK}`}>
                  {offer.seller_name || offer.seller_id}
                </Link>
              ) : (
                <PlainUnknownValue why="Keepa didn't give the seller" />
              )}
              {offer.is_amazon && <Badge variant="caution">Amazon</Badge>}
            </span>
          </TableCell>
          <TableCell>{offer.condition}</TableCell>
          <TableCell>{offer.is_amazon ? "Amazon" : offer.is_fba ? "FBA" : "Merchant"}</TableCell>
          <TableCell numeric>{priceOrUnknown(offer.total_price, "Keepa has no current price")}</TableCell>
          <TableCell>{primeWord(offer.is_prime)}</TableCell>
          <TableCell numeric priority="low">
            {formatInteger(offer.stock) ?? <PlainUnknownValue why="Keepa has no stock reading" />}
          </TableCell>
          <FeedbackCell
            percent={offer.rating_pct}
            count={offer.rating_count}
            unknown="Keepa has no feedback"
          />
          <ShareCell share={share} sellerId={offer.seller_id} />
        </TableRow>
      ))}
    </TableBody>
  </MarketTable>
);
