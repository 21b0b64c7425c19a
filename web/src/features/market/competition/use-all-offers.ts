import { useEffect, useEffectEvent, useRef, useState } from "react";
import { keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaOffer } from "#core/api/records/keepa.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { type AllOffersState, failedState, liveNewOffers, offersLimit } from "./all-offers.ts";

/**
 * Loads every offer of a listing from Keepa. Checks the cost automatically, but only spends tokens after the user
 * confirms.
 */
export function useAllOffers(asin: string, total: number | null, onOffers?: (offers: KeepaOffer[]) => void) {
  const count = offersLimit(total);
  const [state, setState] = useState<AllOffersState>({ step: "estimating" });
  /**
   * Identifies the latest request. Responses to earlier ones are ignored, and so are all responses after the panel
   * closes.
   */
  const latest = useRef<symbol>(undefined);
  const loaded = useRef<AllOffersState>(undefined);
  // If the user leaves the page and returns, this joins the request that is still running.
  const list = useWrite({
    key: ["market", "offers", asin, count],
    send: (confirm: boolean) => keepaApi.offers(asin, count, confirm),
    joins: () => true,
    fails: false,
  });

  function begin(step: "estimating" | "loading") {
    const own = Symbol();
    latest.current = own;
    setState({ step });
    return () => latest.current === own;
  }

  async function load(confirm: boolean) {
    const isWanted = begin("loading");
    try {
      const answer = await list.runAsync(confirm);
      if (!isWanted()) return;
      const offers = liveNewOffers(answer.offers ?? []);
      loaded.current = { step: "done", offers, note: answer.offers_note };
      setState(loaded.current);
      onOffers?.(offers);
    } catch (error) {
      const tokens = keepaTokenEstimate(error);
      if (isWanted()) setState(tokens === null ? failedState(error) : { step: "confirm", tokens });
    }
  }

  async function start() {
    if (list.pending) return load(false);
    const isWanted = begin("estimating");
    try {
      const { cached, sample, tokens } = await keepaApi.offersEstimate(asin, count);
      if (!isWanted()) return;
      if (cached || sample || tokens === 0) await load(false);
      else setState({ step: "confirm", tokens });
    } catch (error) {
      if (isWanted()) setState(failedState(error));
    }
  }

  const startByItself = useEffectEvent(start);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each ASIN
  useEffect(() => {
    void startByItself();
    return () => {
      latest.current = undefined;
      loaded.current = undefined;
    };
  }, [asin]);

  return {
    state,
    count,
    start,
    confirm: () => load(true),
    decline: () => setState(loaded.current ?? { step: "idle" }),
  };
}
