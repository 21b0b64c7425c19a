import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { useAmazonResearch } from "#ui/hooks/use-amazon-research.ts";

/**
 * The state of the ASIN field, and the competition check for the last complete ASIN in it. If the ASIN is from a link,
 * only the stored check is loaded.
 */
export function useCompetition(initialAsin: string) {
  const [text, setText] = useState(initialAsin.toUpperCase());
  const [asin, setAsin] = useState(looksLikeAsin(text) ? text : "");
  const [lastCheckedAsin, setLastCheckedAsin] = useState<string>();
  const research = useAmazonResearch({
    queryKey: qk.competition(asin),
    read: () => endpoints.competition(asin),
    run: endpoints.runCompetition,
    keyFor: qk.competition,
    enabled: asin !== "",
  });
  const latestRun = research.getRunState(asin);

  function checkAsin(requestedAsin: string) {
    setLastCheckedAsin(requestedAsin);
    setAsin(requestedAsin);
    research.run(requestedAsin);
  }

  return {
    text,
    asin,
    result: research.data,
    isLoading: research.loading,
    isChecking: latestRun?.status === "pending",
    error: latestRun?.error ?? research.error,
    checkAgain: () => checkAsin(asin),
    changeText(newText: string) {
      setText(newText);
      if (looksLikeAsin(newText) && newText !== lastCheckedAsin) checkAsin(newText);
    },
  };
}
