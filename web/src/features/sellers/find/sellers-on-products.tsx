import { Search } from "lucide-react";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import type { BuyBoxHolderSellers, CurrentOfferSellers } from "#core/api/records/sellers.ts";
import { countOf } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { Panel } from "#ui/page/panel.tsx";
import { useResultsInSight } from "#ui/page/use-results-in-sight.ts";
import { Contained } from "#ui/status/contained.tsx";
import { asinOrNothing, splitEntries } from "../seller-search.ts";
import { useKeepaRequest } from "../use-keepa-request.ts";
import { BuyBoxHolderList, CurrentOfferSellersTable } from "./product-sellers.tsx";

const MOST_ASINS = 20;

const SOURCES = {
  keepa: "Who held the Buy Box over the last 90 days.",
  amazon: "Current offers, from your Amazon account.",
};

interface SellersOnProductsProps {
  hasKeepa: boolean;
  hasAmazon: boolean;
  text: string;
  onText: (text: string) => void;
}

export function SellersOnProducts({ hasKeepa, hasAmazon, text, onText }: SellersOnProductsProps) {
  const [holders, setHolders] = useState<BuyBoxHolderSellers>();
  const [offers, setOffers] = useState<CurrentOfferSellers>();
  const keepa = useKeepaRequest(
    { key: ["sellers", "on-products"], send: endpoints.sellersFromProductsKeepa },
    setHolders,
  );
  const amazon = useWrite({
    send: endpoints.sellersFromProductsAmazon,
    fails: (error) => (isApiError(error) ? keepaErrorText(error) : "Couldn't check offers"),
    onSuccess: setOffers,
  });
  const { area, expect } = useResultsInSight<HTMLDivElement>(holders ?? offers);
  const plane = hasAmazon && !hasKeepa ? "amazon" : "keepa";
  const request = { keepa, amazon }[plane];
  const isAvailable = hasKeepa || hasAmazon;
  const asins = splitEntries(text).flatMap((entry) => asinOrNothing(entry) ?? []);
  const isTooMany = asins.length > MOST_ASINS;

  return (
    <>
      <Panel
        title="Sellers on these products"
        description={`Paste up to ${MOST_ASINS} ASINs to see who sells them. ${SOURCES[plane]}`}
        bodyClassName="grid gap-2.5 text-ink-3 text-label"
      >
        <Textarea
          rows={3}
          aria-label="ASINs"
          placeholder="ASINs, one per line"
          spellCheck={false}
          value={text}
          onChange={(event) => onText(event.target.value)}
          {...PAGE_SEARCH_MARK}
        />
        <div className="flex items-center gap-3">
          <Button
            type="button"
            variant={plane}
            loading={request.pending}
            disabled={asins.length === 0 || isTooMany || !isAvailable || request.pending}
            onClick={() => {
              expect(true);
              void request.run(asins);
            }}
          >
            <Search aria-hidden="true" />
            Find sellers
          </Button>
          <span aria-live="polite" className={isTooMany ? "text-negative" : undefined}>
            {asins.length > 0 && countOf(asins.length, "ASIN")}
            {isTooMany && `: up to ${MOST_ASINS} at a time`}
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
      {keepa.dialog}
      <div ref={area} className="empty:hidden">
        <Contained thing="the sellers">
          {plane === "keepa" && holders && <BuyBoxHolderList answer={holders} />}
          {plane === "amazon" && offers && <CurrentOfferSellersTable answer={offers} />}
        </Contained>
      </div>
    </>
  );
}
