/*
 * Saves the edited alert by applying the user's changes to freshly loaded data, so that edits made
 * elsewhere in the meantime aren't overwritten. The hook wraps sendChanges, which reads the
 * current state, works out a plan and then writes its parts one after another. Partial refusals by
 * the service are collected as messages and end in a warning toast, while thrown errors take the
 * error toast path.
 */
import { toast } from "sonner";
import { ApiError, requireSameSession } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { isSame } from "#ui/form/values.ts";
import { createErrorToastOptions } from "../../page/error-toast-options.ts";
import { useOfferWatchWrite } from "../use-offer-watch.ts";
import { offerWatchBulkBody } from "../vocabulary.ts";
import { applyAllChanges, type OfferWatchFormValue, offerWatchSavePlan, toFormValue } from "./form-value.ts";

interface SaveInput {
  edited: OfferWatchFormValue;
  /** The values that `edited` is compared with. */
  originals: readonly OfferWatchFormValue[];
  /**
   * Handed to the save plan, which decides what may be written.
   */
  canConfigure: boolean;
  isNew: boolean;
}

/**
 * Limits how many messages the toast lists; the rest are left out.
 */
const MAX_REJECTIONS = 3;

export const useSaveOfferWatch = () =>
  useOfferWatchWrite({
    send: sendChanges,
    // Runs even if some entries were refused, because the rest was saved.
    onSuccess(rejections, { isNew }) {
      const title = `Seller activity alert ${isNew ? "created" : "saved"}`;
      if (rejections.length === 0) toast.success(title);
      else
        toast.warning(title, {
          description: `Not added: ${rejections.slice(0, MAX_REJECTIONS).join("; ")}.`,
        });
    },
    ...createErrorToastOptions("Couldn't save the seller activity alert"),
  });

/**
 * Applies the user's changes to the service's current data. Returns messages about anything that the service rejected.
 */
async function sendChanges({ edited, originals, canConfigure, isNew }: SaveInput): Promise<string[]> {
  // Created before the first request, so each later check compares with the session in which the
  // save began.
  const isSameSession = createSessionCheck();
  // Nothing is sent only if the value equals every original. After a failed save, going back to
  // the first value still differs from the failed one, so it is sent to undo what may have been
  // stored.
  if (originals.every((original) => isSame(original, edited))) return [];
  const [sellers, settings, products] = await Promise.all([
    endpoints.competitors(),
    endpoints.competitorSettings(),
    endpoints.monitoredAsins(),
  ]);
  const current = toFormValue({ sellers, settings, products });
  // The alert had sellers when it was opened. Having none now means it was deleted, and going on
  // would partly bring it back.
  if (!isNew && current.sellers.length === 0)
    throw new ApiError("not_found", 404, "Someone else deleted this alert, so nothing was saved.");
  // If the user added seller A while a colleague added seller B, the result is meant to hold both,
  // because only the user's own differences are carried over.
  const next = applyAllChanges(current, originals, edited);
  const plan = offerWatchSavePlan(current, next, canConfigure);
  const rejections: string[] = [];

  const { settings: newSettings, sellersOn, sellersOff, productsAdd, productsRemove } = plan;
  // Repeated before each write, because the session can change during any wait and the remaining
  // changes must not go to another account.
  requireSameSession(isSameSession);
  if (newSettings) await endpoints.putCompetitorSettings(newSettings);
  requireSameSession(isSameSession);
  if (sellersOn.length > 0) {
    // The service may refuse single sellers without failing the request, so the reasons are
    // collected here.
    const { skipped } = await endpoints.offerWatchBulk(offerWatchBulkBody(sellersOn, true));
    rejections.push(...skipped.map(({ seller_id, reason }) => `${seller_id}: ${reason}`));
  }
  requireSameSession(isSameSession);
  if (sellersOff.length > 0) await endpoints.offerWatchBulk(offerWatchBulkBody(sellersOff, false));
  requireSameSession(isSameSession);
  if (productsAdd.length > 0) {
    const { skipped_over_limit: overLimit, invalid } = await endpoints.addMonitoredAsins(productsAdd);
    if (overLimit.length > 0) rejections.push(`${overLimit.length} products over the limit`);
    if (invalid.length > 0) rejections.push(`${invalid.length} not ASINs`);
  }
  // Removed one at a time. If one fails, the earlier writes stay in effect, which is why the form
  // remembers the value of a failed save.
  for (const asin of productsRemove) {
    requireSameSession(isSameSession);
    await endpoints.removeMonitoredAsin(asin);
  }
  return rejections;
}
