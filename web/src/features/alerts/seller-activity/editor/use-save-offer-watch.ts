import { toast } from "sonner";
import { ApiError, stopUnless } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { isSame } from "#ui/form/values.ts";
import { failsUnder } from "../../page/failure-toast.ts";
import { useOfferWatchWrite } from "../use-offer-watch.ts";
import { offerWatchBulkBody } from "../vocabulary.ts";
import { loadedValue, type OfferWatchFormValue, offerWatchSavePlan, withAllChanges } from "./form-value.ts";

interface Save {
  edited: OfferWatchFormValue;
  /** The values that `edited` is compared with. */
  bases: readonly OfferWatchFormValue[];
  canConfigure: boolean;
  creating: boolean;
}

const REFUSALS_SHOWN = 3;

export const useSaveOfferWatch = () =>
  useOfferWatchWrite({
    send: sendChanges,
    onSuccess(refusals, { creating }) {
      const title = `Seller activity alert ${creating ? "created" : "saved"}`;
      if (refusals.length === 0) toast.success(title);
      else
        toast.warning(title, { description: `Not added: ${refusals.slice(0, REFUSALS_SHOWN).join("; ")}.` });
    },
    ...failsUnder("Couldn't save the seller activity alert"),
  });

/**
 * Applies the user's changes to the service's current data. Returns messages about anything that the service rejected.
 */
async function sendChanges({ edited, bases, canConfigure, creating }: Save): Promise<string[]> {
  const isCurrent = rememberSession();
  if (bases.every((base) => isSame(base, edited))) return [];
  const [sellers, settings, products] = await Promise.all([
    endpoints.competitors(),
    endpoints.competitorSettings(),
    endpoints.monitoredAsins(),
  ]);
  const held = loadedValue({ sellers, settings, products });
  if (!creating && held.sellers.length === 0)
    throw new ApiError("not_found", 404, "Someone else deleted this alert, so nothing was saved.");
  const wanted = withAllChanges(held, bases, edited);
  const plan = offerWatchSavePlan(held, wanted, canConfigure);
  const refusals: string[] = [];

  const { settings: ownSettings, sellersOn, sellersOff, productsAdd, productsRemove } = plan;
  stopUnless(isCurrent);
  if (ownSettings) await endpoints.putCompetitorSettings(ownSettings);
  stopUnless(isCurrent);
  if (sellersOn.length > 0) {
    const { skipped } = await endpoints.offerWatchBulk(offerWatchBulkBody(sellersOn, true));
    refusals.push(...skipped.map(({ seller_id, reason }) => `${seller_id}: ${reason}`));
  }
  stopUnless(isCurrent);
  if (sellersOff.length > 0) await endpoints.offerWatchBulk(offerWatchBulkBody(sellersOff, false));
  stopUnless(isCurrent);
  if (productsAdd.length > 0) {
    const { skipped_over_limit: over, invalid } = await endpoints.addMonitoredAsins(productsAdd);
    if (over.length > 0) refusals.push(`${over.length} products over the limit`);
    if (invalid.length > 0) refusals.push(`${invalid.length} not ASINs`);
  }
  for (const asin of productsRemove) {
    stopUnless(isCurrent);
    await endpoints.removeMonitoredAsin(asin);
  }
  return refusals;
}
