import { useEffect, useEffectEvent, useRef, useState } from "react";
import { keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaOffer } from "#core/api/records/keepa.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { type AllOffersState, getLiveNewOffers, offersLimit, toErrorState } from "./all-offers.ts";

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
  const latestRequest = useRef<symbol>(undefined);
  const loadedState = useRef<AllOffersState>(undefined);
  // If the user leaves the page and returns, this joins the request that is still running.
  const offersRequest = useWrite({
    key: ["market", "offers", asin, count],
    send: (confirm: boolean) => keepaApi.offers(asin, count, confirm),
    isDuplicate: () => true,
    errorMessage: false,
  });

  /** Returns a function that checks whether the new request is still the latest. */
  function startRequest() {
    const request = Symbol();
    latestRequest.current = request;
    return () => latestRequest.current === request;
  }

  async function loadOffers({ confirm }: { confirm: boolean }) {
    const isLatest = startRequest();
    setState({ step: "loading" });
    try {
      const response = await offersRequest.runAsync(confirm);
      if (!isLatest()) return;
      const offers = getLiveNewOffers(response.offers ?? []);
      loadedState.current = { step: "done", offers, note: response.offers_note };
      setState(loadedState.current);
      onOffers?.(offers);
    } catch (error) {
      if (!isLatest()) return;
      const tokens = keepaTokenEstimate(error);
      setState(tokens === null ? toErrorState(error) : { step: "confirm", tokens });
    }
  }

  async function start() {
    if (offersRequest.pending) return loadOffers({ confirm: false });
    const isLatest = startRequest();
    setState({ step: "estimating" });
    try {
      const { cached, sample, tokens } = await keepaApi.offersEstimate(asin, count);
      if (!isLatest()) return;
      if (cached || sample || tokens === 0) await loadOffers({ confirm: false });
      else setState({ step: "confirm", tokens });
    } catch (error) {
      if (isLatest()) setState(toErrorState(error));
    }
  }

  const startAutomatically = useEffectEvent(start);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each ASIN
  useEffect(() => {
    void startAutomatically();
    return () => {
      latestRequest.current = undefined;
      loadedState.current = undefined;
    };
  }, [asin]);

  return {
    state,
    count,
    start,
    confirm: () => loadOffers({ confirm: true }),
    decline: () => setState(loadedState.current ?? { step: "idle" }),
  };
}
