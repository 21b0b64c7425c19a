/*
 * Shows every new offer for one ASIN, behind prompts because loading the list costs Keepa tokens.
 * useAllOffers owns the current step and its data. The panel picks its description and Refresh
 * button from that step, and StepContent picks the body. Buttons call the hook's start, confirm or
 * decline, and the next step comes back as new state. Once offers have arrived, they are drawn as
 * a table.
 */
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
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { TableBody, TableCell, TableRow } from "#ui/table/table.tsx";
import { MarketTable } from "../parts/market-table.tsx";
import type { ShareMap } from "./competition-format.ts";
import {
  FeedbackCell,
  OffersHeader,
  priceOrUnknown,
  renderPrime,
  SELLER_LINK_STYLE,
  ShareCell,
} from "./offer-cells.tsx";
import { useAllOffers } from "./use-all-offers.ts";

interface AllOffersPanelProps {
  asin: string;
  /**
   * Known before the list is loaded. The title keeps showing it afterwards, while the description
   * counts the offers that were loaded, so the two numbers can differ.
   */
  total: number;
  shareBySeller: ShareMap;
  /**
   * Handed to useAllOffers, which is what calls back with offers. The panel doesn't call it
   * itself.
   */
  onOffers: (offers: KeepaOffer[]) => void;
}

export function AllOffersPanel({ asin, total, shareBySeller, onOffers }: AllOffersPanelProps) {
  const allOffers = useAllOffers(asin, total, onOffers);
  const { state } = allOffers;
  // Refresh appears once an attempt has ended, and runs the same start action as the first load.
  // The key on StepContent builds a new body for each step. Without it, React would reuse the
  // elements of one Prompt for the next, for example turning the idle prompt into the error alert
  // in place.
  return (
    <Panel
      flush
      headingAs="h3"
      title={`All ${formatInteger(total)} offers`}
      description={
        state.step === "done"
          ? `${formatInteger(state.offers.length)} sellers offering it new right now, cheapest first.`
          : `Every seller on the listing, up to ${allOffers.count}, beyond the 20 Amazon returns.`
      }
      actions={
        (state.step === "done" || state.step === "error") && (
          <Button
            type="button"
            size="sm"
            aria-label="Refresh all offers"
            disabled={state.step === "error" && state.unavailable}
            onClick={allOffers.start}
          >
            <RefreshCw aria-hidden="true" /> Refresh
          </Button>
        )
      }
    >
      <StepContent key={state.step} {...allOffers} shareBySeller={shareBySeller} />
    </Panel>
  );
}

/**
 * Handles each step of AllOffersState, with no default case. The switch also narrows the type, so
 * tokens, message and offers can be read only in the step that carries them. A new step needs its
 * own case here, or the body would be empty.
 */
function StepContent({
  state,
  start,
  confirm,
  decline,
  shareBySeller,
}: ReturnType<typeof useAllOffers> & { shareBySeller: ShareMap }) {
  switch (state.step) {
    case "estimating":
      return <LoadingMessage>Checking what this list costs…</LoadingMessage>;
    case "loading":
      return <LoadingMessage>Loading every seller…</LoadingMessage>;
    case "idle":
      return (
        <Prompt text="The full list isn't loaded.">
          <Button type="button" size="sm" onClick={start}>
            List every seller
          </Button>
        </Prompt>
      );
    // The cost is shown before the list is loaded, and loading waits for the user's choice. The
    // group role and label tie the question to its two buttons for screen readers.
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
    // If Keepa isn't connected, trying again would fail the same way, so the prompt links to the
    // integrations page instead. The Refresh button in the header is disabled for the same reason.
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
    // An empty list is a valid result, not an error. It shows the note that came with the result,
    // or a general message if there is none.
    case "done":
      return state.offers.length > 0 ? (
        <AllOffersTable offers={state.offers} shareBySeller={shareBySeller} />
      ) : (
        <MutedParagraph>{state.note || "Keepa lists no live new offers right now."}</MutedParagraph>
      );
  }
}

/**
 * The bars are placeholders for the table. The status role lets screen readers announce which of
 * the two waits is going on.
 */
const LoadingMessage = ({ children }: { children: ReactNode }) => (
  <div aria-busy="true" className="grid gap-2 px-panel pb-panel">
    <Skeleton className="h-6" />
    <Skeleton className="h-6" />
    <Skeleton className="h-6" />
    <p role="status" className="text-ink-3 text-label">
      {children}
    </p>
  </div>
);

/**
 * Other attributes go onto the outer element, which is how the callers add a role and label. They
 * are spread after className, so passing a className would replace the layout classes.
 */
const Prompt = ({ text, children, ...attributes }: ComponentProps<"div"> & { text: string }) => (
  <div className="flex flex-wrap items-center gap-2 px-panel pb-panel" {...attributes}>
    <p className="mr-2 text-copy text-ink-2">{text}</p>
    {children}
  </div>
);

/**
 * Amazon is checked first, so an offer with both flags set reads "Amazon" and not "FBA".
 */
function getFulfillment({ is_amazon, is_fba }: KeepaOffer): string {
  if (is_amazon) return "Amazon";
  return is_fba ? "FBA" : "Merchant";
}

/**
 * Keeps the order it's given and doesn't sort. The header's showsStock goes with the stock cell in
 * each row, and shareBySeller goes to both the header and the share cells, so change these pairs
 * together. A seller without a name is shown by ID. One without an ID gets an unknown mark and no
 * link.
 */
const AllOffersTable = ({ offers, shareBySeller }: { offers: KeepaOffer[]; shareBySeller: ShareMap }) => (
  <MarketTable aria-label="All offers" stickyHeader>
    <OffersHeader shareBySeller={shareBySeller} showsStock />
    <TableBody>
      {offers.map((offer, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a seller can have several offers
        <TableRow key={`${offer.seller_id} ${index}`}>
          <TableCell>
            <span className="flex items-center gap-2">
              {offer.seller_id ? (
                <Link href={sellerLink(offer.seller_id)} className={`max-w-48 truncate ${SELLER_LINK_STYLE}`}>
                  {offer.seller_name || offer.seller_id}
                </Link>
              ) : (
                <PlainUnknownValue why="Keepa didn't give the seller" />
              )}
              {offer.is_amazon && <Badge variant="caution">Amazon</Badge>}
            </span>
          </TableCell>
          <TableCell>{offer.condition}</TableCell>
          <TableCell>{getFulfillment(offer)}</TableCell>
          <TableCell numeric>{priceOrUnknown(offer.total_price, "Keepa has no current price")}</TableCell>
          <TableCell>{renderPrime(offer.is_prime)}</TableCell>
          <TableCell numeric priority="low">
            {formatInteger(offer.stock) ?? <PlainUnknownValue why="Keepa has no stock reading" />}
          </TableCell>
          <FeedbackCell
            percent={offer.rating_pct}
            count={offer.rating_count}
            unknownReason="Keepa has no feedback"
          />
          <ShareCell shareBySeller={shareBySeller} sellerId={offer.seller_id} />
        </TableRow>
      ))}
    </TableBody>
  </MarketTable>
);
