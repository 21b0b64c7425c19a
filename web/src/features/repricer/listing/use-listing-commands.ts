/*
 * Gathers the three commands that can be run on one listing: reading competitor offers, replaying
 * its strategy, and submitting a stored decision. Each is a separate write with its own pending
 * and error state, while the outcome is reported through a toast. The replay and submit commands
 * share one helper for decisions that were sent, so the wording stays the same for both.
 */
import { toast } from "sonner";
import { affectedBy } from "#core/api/affected-by.ts";
import { repricerApi, repricerKeys } from "#core/api/operations/repricer.ts";
import type { RepricerDecision, RepricerListingDetail } from "#core/api/records/repricer.ts";
import { useRepricerWrite } from "../parts/requests.ts";
import { getChannelName, repricerMoney } from "../parts/vocabulary.ts";

/** A decision that didn't change the price isn't an error, so it gets a neutral message. */
function showDecisionToast(
  { status, new_price, error }: RepricerDecision,
  currency?: string,
  destination = "",
) {
  // Only these two statuses count as sent. For any other status a non-empty `error` is shown, and
  // the status itself is the fallback.
  if (status === "submitted" || status === "accepted")
    toast.success(
      `Sent ${repricerMoney(new_price, currency)}${destination}. When it shows isn't guaranteed.`,
    );
  else toast(error || `Outcome: ${status}. Zanquill didn't retry.`);
}

/** The queries to refetch after a command that doesn't change any price. */
const REPRICER_QUERIES = [repricerKeys.all];

export type ListingCommands = ReturnType<typeof useListingCommands>;

export function useListingCommands(detail: RepricerListingDetail) {
  const { id, channel, currency } = detail.settings;
  const marketRead = useRepricerWrite({
    send: () => repricerApi.marketRead(id),
    // A read can succeed without producing an event, so that case gets a neutral message with the
    // reason instead of an error.
    onSuccess: ({ event, reason }) =>
      event
        ? toast.success("Competitor offers refreshed from Amazon.")
        : toast(reason || "Amazon returned no offers."),
    invalidates: REPRICER_QUERIES,
    errorMessage: "Couldn't read offers",
  });
  const replay = useRepricerWrite({
    send: ({ shouldSubmit }: { shouldSubmit: boolean }) => repricerApi.replay(id, shouldSubmit),
    onSuccess(decision, { shouldSubmit }) {
      if (shouldSubmit) return showDecisionToast(decision, currency, ` to ${getChannelName(channel)}`);
      const outcome =
        decision.new_price === null
          ? "keeps the price"
          : `would price it at ${repricerMoney(decision.new_price, currency)}`;
      toast.success(`Replayed: the strategy ${outcome}.`);
    },
    // A replay that submits may change the price, so it refetches what depends on prices; a dry
    // run only touches the repricer's own queries.
    invalidates: ({ shouldSubmit }) => (shouldSubmit ? affectedBy.price : REPRICER_QUERIES),
    errorMessage: "Replay failed",
  });
  const submit = useRepricerWrite({
    send: (decisionId: string) => repricerApi.submitDecision(decisionId, id),
    onSuccess: (decision) => showDecisionToast(decision, currency),
    errorMessage: "Not sent",
  });
  // One error slot serves all three commands: a replay error hides a market read error, which
  // hides a submit error.
  return { marketRead, replay, submit, error: replay.error ?? marketRead.error ?? submit.error };
}
