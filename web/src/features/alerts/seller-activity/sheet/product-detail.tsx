/*
 * Shows everything known about one seller's offer on one product. Most of it comes straight from
 * the product record passed in, so it appears at once. Two parts load their own data: the research
 * block, which deals with the user's account, and the observation history. Values that may be
 * unknown are shown as such and not as a "no" or a zero, a distinction the helpers here are
 * careful to keep.
 */
import { useQuery } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferWatchProduct } from "#core/api/records/alerts.ts";
import { formatDateTime, formatInteger, humanizeLabel, joinWithDots, yesNo } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { useAge } from "#ui/hooks/use-age.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { offerFulfillmentLabel, offerPriceText } from "../../offer-change-text.ts";
import { describeObservation, describeProduct, formatShipping } from "./offer-texts.ts";
import { ObservationSourceText, WatchedOfferStateText } from "./parts.tsx";
import { ProductResearch } from "./product-research.tsx";

/**
 * Limits the rows drawn, not the rows fetched: of 45 observations the first 30 are shown, in the
 * order the endpoint returns them.
 */
const MAX_OBSERVATIONS = 30;

/**
 * Null means that Amazon gave no answer or nothing was recorded, which must stay distinct from a
 * "no".
 */
const yesNoUnknown = (value: boolean | null) => yesNo(value) ?? "Unknown";

interface ProductProps {
  product: OfferWatchProduct;
}

/**
 * The product list mounts this with the offer's key, so picking another row starts the research
 * and the history from scratch. The heading falls back to the ASIN if the title is missing or
 * blank.
 */
export const OfferWatchProductDetail = ({ product }: ProductProps) => (
  <>
    <div className="grid gap-1">
      <p className="flex items-baseline gap-2">
        <WatchedOfferStateText state={product.state} />
        <ObservationSourceText product={product} />
      </p>
      <h3 className="font-semibold text-ink text-subhead">{product.title || product.asin}</h3>
      <p className="text-ink-3 text-label">{describeProduct(product)}</p>
    </div>
    <ProductResearch product={product} />
    <SellerOffer product={product} />
    <Competition product={product} />
    <ObservationHistory product={product} />
  </>
);

const DetailSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <div>
    <PanelSubhead as="h4">{title}</PanelSubhead>
    {children}
  </div>
);

/**
 * The price is split into listing price and shipping only when shipping is above zero. The
 * conversion to a number also hides the split for null and for text that isn't a number, since
 * neither compares as greater than zero. The "No longer observed since" row appears only once
 * there is a removal time.
 */
const SellerOffer = ({ product }: ProductProps) => (
  <DetailSection title={`${product.competitor_name}'s offer`}>
    <p className="flex flex-wrap items-baseline gap-x-2">
      <span className={`${FIGURE_STYLE} text-stat`}>{offerPriceText(product.price)}</span>
      {Number(product.shipping) > 0 && (
        <span className="text-ink-3 text-label">{formatShipping(product)}</span>
      )}
    </p>
    <KeyValueList>
      <KeyValueRow label="Fulfillment">{offerFulfillmentLabel(product.fulfillment)}</KeyValueRow>
      <KeyValueRow label="Prime">{yesNoUnknown(product.is_prime)}</KeyValueRow>
      <KeyValueRow label="Has the Buy Box">{yesNoUnknown(product.is_buy_box)}</KeyValueRow>
      <KeyValueRow label="First observed by Zanquill">
        {formatDateTime(product.first_observed_at)}
      </KeyValueRow>
      <KeyValueRow label="Last observed">{formatDateTime(product.last_observed_at)}</KeyValueRow>
      {product.removed_at && (
        <KeyValueRow label="No longer observed since">{formatDateTime(product.removed_at)}</KeyValueRow>
      )}
    </KeyValueList>
  </DetailSection>
);

/**
 * An unknown total hides the whole breakdown and reads "Unknown". With a known total, a missing
 * part counts as 0: a total of 5 with 3 FBA and no merchant figure reads "5 (3 FBA, 0 merchant)".
 * The remark about the lowest 20 offers explains why the counts may be incomplete after a partial
 * check.
 */
function Competition({ product }: ProductProps) {
  const { total_offers, fba_offers, fbm_offers, research } = product;
  // Runs on every render, even when there was no eligibility check, because a hook can't be called
  // inside the condition that shows its result.
  const eligibilityAge = useAge(research.eligibility_checked_at);
  return (
    <DetailSection title="Competition on this listing">
      <KeyValueList>
        <KeyValueRow label="Buy Box price">{offerPriceText(product.buy_box_price)}</KeyValueRow>
        <KeyValueRow label="New offers">
          {total_offers == null
            ? "Unknown"
            : `${formatInteger(total_offers)} (${formatInteger(fba_offers ?? 0)} FBA, ${formatInteger(fbm_offers ?? 0)} merchant)`}
        </KeyValueRow>
        <KeyValueRow label="Amazon sells it">{yesNoUnknown(product.amazon_on_listing)}</KeyValueRow>
        <KeyValueRow
          label="Last checked"
          detail={
            product.last_check_status === "partial" && "More than 20 offers: Amazon returned the lowest 20"
          }
        >
          <RelativeTime timestamp={product.last_checked_at} fallback="Not yet" />
        </KeyValueRow>
        <KeyValueRow label="In your leads">
          {research.lead_status ? humanizeLabel(research.lead_status) : "No"}
        </KeyValueRow>
        <KeyValueRow label="On a watchlist">{yesNoUnknown(research.in_watchlist)}</KeyValueRow>
        <KeyValueRow label="Your last eligibility check">
          {research.eligibility
            ? joinWithDots(humanizeLabel(research.eligibility), eligibilityAge)
            : "Not checked"}
        </KeyValueRow>
      </KeyValueList>
      <p className="mt-1 text-ink-3 text-label">
        Zanquill doesn't estimate competitors' sales, revenue or stock; Amazon doesn't publish them.
      </p>
    </DetailSection>
  );
}

/**
 * The history belongs to a seller and an ASIN together, so two sellers of the same product have
 * separate histories. Each row uses its observation time as the React key, which relies on no two
 * observations in a history sharing a time.
 */
function ObservationHistory({ product: { competitor_id, asin } }: ProductProps) {
  // Both parts of the pair are in the key; with the ASIN alone, one seller's history would appear
  // under another.
  const query = useQuery({
    queryKey: qk.competitorHistory(competitor_id, asin),
    queryFn: () => endpoints.competitorHistory(competitor_id, asin),
  });
  // An empty history is a normal result and gets a sentence of its own, apart from the loading and
  // error states that QueryContent handles.
  return (
    <DetailSection title="Observation history">
      <QueryContent query={query} dataName="the observations" loading={<TableSkeleton rows={3} />}>
        {(observations) =>
          observations.length === 0 ? (
            <p className="text-ink-3">No observations stored yet. They build up with each check.</p>
          ) : (
            <KeyValueList className="text-label *:min-h-8">
              {observations.slice(0, MAX_OBSERVATIONS).map((observation) => (
                <KeyValueRow key={observation.observed_at} label={formatDateTime(observation.observed_at)}>
                  {describeObservation(observation)}
                </KeyValueRow>
              ))}
            </KeyValueList>
          )
        }
      </QueryContent>
    </DetailSection>
  );
}
