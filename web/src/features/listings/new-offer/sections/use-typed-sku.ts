import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { useSkuCheck } from "../../data/queries.ts";
import type { OfferFlow } from "../use-offer-draft.ts";

/** What is known of the typed SKU, once the typing rests. */
export function useTypedSku({ form }: OfferFlow) {
  const sku = form.sku.trim();
  const rested = useDebouncedValue(sku, 400);
  const check = useSkuCheck(rested).data;
  return rested === sku ? check : undefined;
}
