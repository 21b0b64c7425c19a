import { useEffect, useState } from "react";
import { initialStep, parseStep, type ShipmentStep } from "../plan-stages.ts";
import { readUrlQuery, writeUrlQuery } from "./url-query.ts";

const stepInAddress = () => parseStep(readUrlQuery("step"));

/** The step on screen, which the address and the history follow. */
export function useShipmentStep(stage: string) {
  const [first] = useState(() => stepInAddress() ?? initialStep(stage));
  const [step, setStep] = useState(first);

  useEffect(() => {
    const { pathname } = location;
    const follow = () => {
      const named = location.pathname === pathname && stepInAddress();
      if (named) setStep(named);
    };
    writeUrlQuery({ step: first });
    window.addEventListener("popstate", follow);
    return () => window.removeEventListener("popstate", follow);
  }, [first]);

  function show(next: ShipmentStep) {
    setStep(next);
    writeUrlQuery({ step: next }, { push: true });
  }
  return [step, show] as const;
}
