import { toast } from "sonner";
import { after } from "#core/api/after.ts";
import { repricerApi, repricerKeys } from "#core/api/operations/repricer.ts";
import type { RepricerDecision, RepricerListingDetail } from "#core/api/records/repricer.ts";
import { useRepricerWrite } from "../parts/requests.ts";
import { channelName, repricerMoney } from "../parts/vocabulary.ts";

/** A decision that didn't change the price isn't an error, so it gets a neutral message. */
function tellDecision({ status, new_price, error }: RepricerDecision, currency?: string, where = "") {
  if (status === "submitted" || status === "accepted")
    toast.success(`Sent ${repricerMoney(new_price, currency)}${where}. When it shows isn't guaranteed.`);
  else toast(error || `Outcome: ${status}. Zanquill didn't retry.`);
}

/** The queries to refetch after a command that doesn't change any price. */
const ONLY_REPRICER = [repricerKeys.all];

export type ListingCommands = ReturnType<typeof useListingCommands>;

export function useListingCommands(detail: RepricerListingDetail) {
  const { id, channel, currency } = detail.settings;
  const marketRead = useRepricerWrite({
    send: () => repricerApi.marketRead(id),
    onSuccess: ({ event, reason }) =>
      event
        ? toast.success("Competitor offers refreshed from Amazon.")
        : toast(reason || "Amazon returned no offers."),
    refreshes: ONLY_REPRICER,
    fails: "Couldn't read offers",
  });
  const replay = useRepricerWrite({
    send: (submits: boolean) => repricerApi.replay(id, submits),
    onSuccess(decision, submits) {
      if (submits) return tellDecision(decision, currency, ` to ${channelName(channel)}`);
      const outcome =
        decision.new_price === null
          ? "keeps the price"
          : `would price it at ${repricerMoney(decision.new_price, currency)}`;
      toast.success(`Replayed: the strategy ${outcome}.`);
    },
    refreshes: (submits) => (submits ? after.price : ONLY_REPRICER),
    fails: "Replay failed",
  });
  const submit = useRepricerWrite({
    send: (decision: string) => repricerApi.submitDecision(decision, id),
    onSuccess: (decision) => tellDecision(decision, currency),
    fails: "Not sent",
  });
  return { marketRead, replay, submit, error: replay.error ?? marketRead.error ?? submit.error };
}
