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
  const [lastSent, setLastSent] = useState<string>();
  const research = useAmazonResearch({
    queryKey: qk.competition(asin),
    read: () => endpoints.competition(asin),
    run: endpoints.runCompetition,
    keyFor: qk.competition,
    enabled: asin !== "",
  });
  const look = research.runOf(asin);

  function lookAt(wanted: string) {
    setLastSent(wanted);
    setAsin(wanted);
    research.run(wanted);
  }

  return {
    text,
    asin,
    result: research.data,
    reading: research.loading,
    looking: look?.status === "pending",
    error: look?.error ?? research.error,
    lookAgain: () => lookAt(asin),
    type(next: string) {
      setText(next);
      if (looksLikeAsin(next) && next !== lastSent) lookAt(next);
    },
  };
}
