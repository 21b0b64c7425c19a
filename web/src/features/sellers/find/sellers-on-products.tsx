/*
 * Takes pasted ASINs and finds who sells those products, from either Keepa or Amazon. The access
 * flags pick one source, and that choice drives the description, the button style, the request and
 * which result is drawn. The parent owns the text, while the results live here, in one state per
 * source. ASINs are parsed again on each render, so the count and the button's disabled state
 * follow the typing, and a request starts only from the button.
 */
import { Search } from "lucide-react";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import type { BuyBoxHolderSellers, CurrentOfferSellers } from "#core/api/records/sellers.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { Panel } from "#ui/page/panel.tsx";
import { useScrollToResults } from "#ui/page/use-scroll-to-results.ts";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { parseAsin, splitEntries } from "../seller-search.ts";
import { useKeepaRequest } from "../use-keepa-request.ts";
import { BuyBoxHolderList, CurrentOfferSellersTable } from "./product-sellers.tsx";

/**
 * A longer list is never cut short. With 21 ASINs the button is disabled and the count turns into
 * a warning; with 20 it can run.
 */
const MAX_ASINS = 20;

/**
 * Keyed by the same names as `plane`, which also serves as the button's variant.
 */
const SOURCE_DESCRIPTIONS = {
  keepa: "Who held the Buy Box over the last 90 days.",
  amazon: "Current offers, from your Amazon account.",
};

interface SellersOnProductsProps {
  hasKeepa: boolean;
  hasAmazon: boolean;
  text: string;
  onTextChange: (text: string) => void;
}

export function SellersOnProducts({ hasKeepa, hasAmazon, text, onTextChange }: SellersOnProductsProps) {
  const [holders, setHolders] = useState<BuyBoxHolderSellers>();
  const [offers, setOffers] = useState<CurrentOfferSellers>();
  // This request has a dialog, which has to be rendered below for the user to see it. The Amazon
  // request has none.
  const keepaRequest = useKeepaRequest(
    { key: ["sellers", "on-products"], send: endpoints.sellersFromProductsKeepa },
    setHolders,
  );
  const amazonRequest = useWrite({
    send: endpoints.sellersFromProductsAmazon,
    // Only API errors carry details that can be turned into a specific message. Anything else gets
    // the general text.
    errorMessage: (error) => (isApiError(error) ? keepaErrorText(error) : "Couldn't check offers"),
    onSuccess: setOffers,
  });
  // Watches whichever result exists, with holders first.
  const { resultsRef, expectResults } = useScrollToResults<HTMLDivElement>(holders ?? offers);
  // Amazon is used only when it is the sole source. With both, Keepa wins. With neither, this
  // still says `keepa` so the lookups by name work, and `isAvailable` keeps the button disabled.
  const plane = hasAmazon && !hasKeepa ? "amazon" : "keepa";
  // Both requests offer `pending` and `run`, so the button below doesn't need to know which source
  // it is using.
  const request = { keepa: keepaRequest, amazon: amazonRequest }[plane];
  const isAvailable = hasKeepa || hasAmazon;
  // Entries that don't parse as ASINs are left out without an error. The count beside the button
  // covers only the recognized ones, so two ASINs and a stray word count as 2.
  const asins = splitEntries(text)
    .map(parseAsin)
    .filter((asin) => asin !== undefined);
  const hasTooManyAsins = asins.length > MAX_ASINS;

  return (
    <>
      <Panel
        title="Sellers on these products"
        description={`Paste up to ${MAX_ASINS} ASINs to see who sells them. ${SOURCE_DESCRIPTIONS[plane]}`}
        bodyClassName="grid gap-2.5 text-ink-3 text-label"
      >
        <Textarea
          rows={3}
          aria-label="ASINs"
          placeholder="ASINs, one per line"
          spellCheck={false}
          value={text}
          onChange={(event) => onTextChange(event.target.value)}
          {...PAGE_SEARCH_MARK}
        />
        <div className="flex items-center gap-3">
          <Button
            type="button"
            variant={plane}
            loading={request.pending}
            disabled={asins.length === 0 || hasTooManyAsins || !isAvailable || request.pending}
            onClick={() => {
              // Comes before the request starts, so the scroll is already expected when the
              // results arrive.
              expectResults({ isUserStarted: true });
              void request.run(asins);
            }}
          >
            <Search aria-hidden="true" />
            Find sellers
          </Button>
          <span aria-live="polite" className={hasTooManyAsins ? "text-negative" : undefined}>
            {asins.length > 0 && formatCount(asins.length, "ASIN")}
            {hasTooManyAsins && `: up to ${MAX_ASINS} at a time`}
          </span>
        </div>
        {!isAvailable && (
          <p>Seller lookups aren't available yet: connect your Amazon account or ask about Keepa access.</p>
        )}
        {plane === "amazon" && (
          <p>
            Runs only when you choose Find sellers. Amazon returns up to 20 current offers per product and no
            seller names.
          </p>
        )}
      </Panel>
      {keepaRequest.dialog}
      <div ref={resultsRef} className="empty:hidden">
        <RetryErrorBoundary contentName="the sellers">
          {plane === "keepa" && holders && <BuyBoxHolderList response={holders} />}
          {plane === "amazon" && offers && <CurrentOfferSellersTable response={offers} />}
        </RetryErrorBoundary>
      </div>
    </>
  );
}
